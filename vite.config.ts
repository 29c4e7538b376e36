import { join } from 'node:path'
import vue from '@vitejs/plugin-vue'
import type { ChunkingContext, CodeSplittingGroup } from 'rolldown'
import { defineConfig, normalizePath } from 'vite'
import manifest from './package.json' with { type: 'json' }
import { appFont } from './scripts/app-font.ts'
import { layoutUnits } from './scripts/layout-units.ts'
import { missingSettings } from './scripts/missing-settings.ts'
import { pdfFiles } from './scripts/pdf-files.ts'
import { quickStart } from './scripts/quick-start.ts'
import { servedSettings } from './scripts/served-settings.ts'

/** As Vite names its modules. */
const moduleAt = (path: string) => normalizePath(join(import.meta.dirname, path))

/** These modules, all that they import, and what that imports. */
function importsOf(ids: string[], context: ChunkingContext): Set<string> {
  const found = new Set(ids)
  for (const one of found)
    for (const imported of context.getModuleInfo(one)?.importedIds ?? []) found.add(imported)
  return found
}

/** One file for all that some modules need, as far as no group before it has taken it. */
function fileFor(name: string, ...paths: string[]): CodeSplittingGroup {
  let modules: Set<string> | undefined
  return {
    debugName: name,
    name(id, context) {
      modules ??= importsOf(paths.map(moduleAt), context)
      return modules.has(id) ? name : null
    },
  }
}

/**
 * What every start needs comes in a few files: a phone loads those faster than forty. The first part runs before the
 * storage is read, and everything else after that. What only other pages share comes with these pages.
 */
const groups: CodeSplittingGroup[] = [
  { name: 'vue', test: /node_modules\/(@vue|vue|pinia)/ },
  fileFor('boot', './src/boot.ts'),
  fileFor('start', './src/main.ts', './src/pages/launch/index.vue'),
  fileFor('home', './src/pages/home/index.vue', './src/pages/home/components/moment/index.vue'),
]

/** Three builds: development, test (built, with controls and stand-ins) and production. */
export default defineConfig(({ mode }) => ({
  plugins: [vue(), appFont(), pdfFiles(), servedSettings(), quickStart(), missingSettings()],
  resolve: {
    alias: {
      '@': moduleAt('src'),
      '@contract': moduleAt('contract'),
    },
  },
  define: {
    __APP_VERSION__: JSON.stringify(manifest.version),
    __CONTROLS__: mode !== 'production',
    __STAND_INS__: mode !== 'production',
  },
  // Prepares the packages of all pages. Otherwise the first opening of a page would reload the app.
  optimizeDeps: { entries: ['index.html', 'src/**/*.vue', 'src/kit/**/!(*.test).ts'] },
  css: { postcss: { plugins: [layoutUnits()] } },
  build: {
    outDir: mode === 'production' ? 'dist/app' : `dist/${mode}`,
    // iPhones before iOS 16.4 can't read `static { … }`. With "safari15.4" class fields would be rewritten too.
    target: ['chrome108', 'safari16'],
    // iPhones need their own names for some properties.
    cssTarget: ['chrome108', 'safari15.4'],
    rolldownOptions: { output: { codeSplitting: { groups } } },
  },
  server: {
    port: Number(process.env.PORT ?? 5173),
    strictPort: true,
    cors: false,
    // Only the app's own files: the project's folder also holds the services' data.
    fs: { allow: ['index.html', 'src', 'contract', 'node_modules'] },
  },
}))
