import prettier from 'eslint-config-prettier'
import vue from 'eslint-plugin-vue'
import { defineConfig, globalIgnores } from 'eslint/config'
import ts from 'typescript-eslint'

// The floors of the house, lowest first: a floor imports only from itself and the floors below.
const floors = [
  ['kit'],
  ['config', 'utils', 'mocks'],
  ['store'],
  ['hooks'],
  ['components'],
  ['pages'],
  ['app'],
]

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

const importRules = floors.map((floor, level) => ({
  files: floor.map((folder) => `src/${folder}/**/*.{ts,vue}`),
  ignores: ['**/*.test.ts'],
  rules: {
    'no-restricted-imports': [
      'error',
      {
        patterns: [
          {
            group: [...floors.slice(level + 1).flat(), 'App.vue', 'main'].map((above) => `@/${above}`),
            message: 'Imports go down the house, never up.',
          },
          {
            group: ['parts', 'hooks', 'services'].map((folder) => `@/pages/**/${folder}/**`),
            message: "Take only what the other page's index.ts offers.",
          },
        ],
      },
    ],
  },
}))

export default defineConfig(
  globalIgnores(['dist', '.data', 'public']),
  ts.configs.recommended,
  vue.configs['flat/recommended'],
  { files: ['**/*.vue'], languageOptions: { parserOptions: { parser: ts.parser } } },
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
  { files: ['src/**'], ignores: ['src/kit/log.ts'], rules: { 'no-console': 'error' } },
  importRules,
  prettier,
)
