import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vite'
import manifest from './package.json' with { type: 'json' }
import { appFont } from './scripts/app-font.ts'
import { layoutUnits } from './scripts/layout-units.ts'
import { servedSettings } from './scripts/served-settings.ts'

/**
 * Code that every page needs is built into a few files: a phone loads those faster than forty. The kit has its own
 * file, because it runs before the storage is read and everything else after that.
 */
const groups = [
  { name: 'vue', test: /node_modules\/(@vue|vue|pinia)/ },
  { name: 'kit', test: /src\/kit\/(pages\/)?[^/]+$/, minShareCount: 2 },
  { name: 'shared', test: /src\/(config|store|hooks|utils)\//, minShareCount: 2 },
]

/** Three builds: development, test (built, with controls and stand-ins) and production. */
export default defineConfig(({ mode }) => ({
  plugins: [vue(), appFont(), servedSettings()],
  resolve: {
    alias: {
      '@': new URL('./src', import.meta.url).pathname,
      '@contract': new URL('./contract', import.meta.url).pathname,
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
    target: 'chrome108',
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
