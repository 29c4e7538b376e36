import { dirname, join, relative } from 'node:path'
import { defineConfig, globalIgnores } from 'eslint/config'
import prettier from 'eslint-config-prettier'
import importSort from 'eslint-plugin-simple-import-sort'
import vue from 'eslint-plugin-vue'
import ts from 'typescript-eslint'

// The folders of src in order: a folder imports only from itself and from folders before it.
const layers = [['kit'], ['config', 'utils'], ['store'], ['hooks'], ['components'], ['pages'], ['app']]

const browserGlobals = [
  'window',
  'document',
  'navigator',
  'localStorage',
  'sessionStorage',
  'indexedDB',
  'fetch',
  'WebSocket',
  'XMLHttpRequest',
  'location',
  'history',
].map((name) => ({ name, message: 'Only src/kit touches the browser.' }))

const layerOf = (file) => {
  if (['src/App.vue', 'src/main.ts', 'src/boot.ts', 'src/pages.ts'].includes(file)) return layers.length
  return layers.findIndex((floor) => floor.some((folder) => file.startsWith(`src/${folder}/`)))
}

/** Checks the file that an import leads to, however it is written. */
const importRule = {
  create(context) {
    const importer = relative(import.meta.dirname, context.filename)
    const check = ({ source }) => {
      const path = String(source?.value ?? '')
      if (!path.startsWith('@/') && !path.startsWith('.')) return
      const target = path.startsWith('@/') ? `src/${path.slice(2)}` : join(dirname(importer), path)
      if (layerOf(target) > layerOf(importer)) {
        context.report({
          node: source,
          message: 'Import only from folders earlier in the list `layers` of eslint.config.js.',
        })
      }
      const page = /^(src\/pages\/.+?)\/((parts|hooks|services|components)\/|[^/]+$)/.exec(target)?.[1]
      if (page && !importer.startsWith(`${page}/`) && !importer.startsWith(`${page}.`)) {
        context.report({
          node: source,
          message: "Import from another page's folder only what its index.ts exports.",
        })
      }
    }
    return {
      ImportDeclaration: check,
      ImportExpression: check,
      ExportNamedDeclaration: check,
      ExportAllDeclaration: check,
    }
  },
}

// The floors of the played services, lowest first: records and state, the calls on them, first content, the server.
const serviceFloors = ['records', 'calls', 'seed', 'server']

const serviceRules = serviceFloors.map((floor, level) => {
  const above = serviceFloors.slice(level + 1).flatMap((name) => [`**/${name}`, `**/${name}/**`])
  const group = [...above, '**/start', '!**/contract/**']
  return {
    files: [`backend/${floor}/**/*.ts`],
    ignores: ['**/*.test.ts'],
    rules: {
      'no-restricted-imports': [
        'error',
        { patterns: [{ group, message: 'Imports of the services go down, never up.' }] },
      ],
    },
  }
})

export default defineConfig(
  globalIgnores(['dist', '.data', 'public']),
  ts.configs.recommended,
  vue.configs['flat/recommended'],
  { files: ['**/*.vue'], languageOptions: { parserOptions: { parser: ts.parser } } },
  {
    files: ['src/**/*.{ts,vue}'],
    ignores: ['**/*.test.ts', 'src/testing/**'],
    plugins: { app: { rules: { 'import-order': importRule } } },
    languageOptions: { parserOptions: { project: 'tsconfig.json', extraFileExtensions: ['.vue'] } },
    rules: { 'app/import-order': 'error', '@typescript-eslint/no-floating-promises': 'error' },
  },
  {
    files: ['{src,tests,scripts}/**'],
    plugins: { 'import-sort': importSort },
    rules: { 'import-sort/imports': ['error', { groups: [['^\\u0000', '^@?\\w', '^@/', '^\\.']] }] },
  },
  {
    rules: {
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', varsIgnorePattern: '^_' }],
      'vue/multi-word-component-names': 'off',
      'vue/require-default-prop': 'off',
      'vue/v-bind-style': ['error', 'shorthand', { sameNameShorthand: 'always' }],
    },
  },
  {
    files: ['src/**/*.{ts,vue}'],
    ignores: ['src/kit/**', 'src/testing/**', '**/*.test.ts'],
    rules: { 'no-restricted-globals': ['error', ...browserGlobals] },
  },
  {
    files: ['{src,contract}/**/*.{ts,vue}'],
    ignores: ['**/*.test.ts'],
    rules: {
      'no-restricted-syntax': [
        'error',
        {
          selector: 'Literal[regex.pattern=/\\(\\?<[=!]/]',
          message: "iOS before 16.4 can't load such a file.",
        },
        {
          selector:
            'Identifier[name=/^(to(Reversed|Sorted|Spliced)|groupBy|withResolvers|canParse|fromAsync)$/]',
          message: 'Chrome 108 and iOS 15 lack it.',
        },
        {
          selector: 'MemberExpression[object.name="AbortSignal"][property.name="any"]',
          message: 'Chrome 108 and iOS 15 lack it.',
        },
      ],
    },
  },
  { files: ['src/**'], ignores: ['src/kit/log.ts'], rules: { 'no-console': 'error' } },
  {
    files: ['src/**/*.vue'],
    rules: {
      'no-restricted-imports': [
        'error',
        {
          name: '@/utils/request',
          importNames: ['call'],
          message: 'Use a function that makes the call and reads its answer.',
        },
      ],
    },
  },
  {
    files: ['backend/**'],
    plugins: { 'import-sort': importSort },
    rules: { 'import-sort/imports': ['error', { groups: [['^\\u0000', '^node:', '^@?\\w', '^\\.']] }] },
  },
  ...serviceRules,
  prettier,
)
