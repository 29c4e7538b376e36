import vue from 'eslint-plugin-vue'
import prettier from 'eslint-config-prettier'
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

const importRules = floors.map(([first, ...rest], level) => ({
  files: [first, ...rest].map((floor) => `src/${floor}/**/*.{ts,vue}`),
  ignores: ['**/*.test.ts'],
  rules: {
    'no-restricted-imports': [
      'error',
      {
        patterns: [
          {
            group: [
              ...floors
                .slice(level + 1)
                .flat()
                .map((floor) => `@/${floor}/**`),
              '@/App.vue',
              '@/main',
            ],
            message: 'Imports go down the house, never up.',
          },
          {
            group: ['@/pages/**/parts/**', '@/pages/**/hooks/**', '@/pages/**/services/**'],
            message: "Take only what the other page's index.ts offers.",
          },
          { group: ['../../*/../**'], message: 'Use the @/ alias.' },
        ],
      },
    ],
  },
}))

export default ts.config(
  { ignores: ['dist', '.data', 'public', 'node_modules'] },
  ...ts.configs.recommended,
  ...vue.configs['flat/recommended'],
  { files: ['**/*.vue'], languageOptions: { parserOptions: { parser: ts.parser } } },
  {
    rules: {
      '@typescript-eslint/no-explicit-any': 'error',
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', varsIgnorePattern: '^_' }],
      'vue/multi-word-component-names': 'off',
      'vue/require-default-prop': 'off',
      'vue/no-v-html': 'error',
      'no-console': 'error',
      'no-undef': 'off',
    },
  },
  {
    files: ['src/**/*.{ts,vue}'],
    ignores: ['src/kit/**', '**/*.test.ts'],
    rules: { 'no-restricted-globals': ['error', ...browserGlobals] },
  },
  ...importRules,
  {
    files: ['scripts/**', 'backend/**', 'tests/**', '*.config.*', 'src/kit/log.ts'],
    rules: { 'no-console': 'off' },
  },
  prettier,
)
