import { readdirSync } from 'node:fs'
import tseslint from 'typescript-eslint'
import reactHooks from 'eslint-plugin-react-hooks'

/** Forbids imports whose path matches one of the patterns, with the reason that the reader sees. */
const forbid = (...rules) => ({
  'no-restricted-imports': ['error', { patterns: rules.map(([regex, message]) => ({ regex, message })) }],
})

const hostByName = ['(^|/)host(/|$)', "Import 'electron'; the build decides what stands behind it."]

// These folders carry the features, so they may not know them.
const foundation = [
  'base',
  'operations',
  'store',
  'conversations',
  'images',
  'ledgers',
  'settings',
  'services',
  'prompts',
  'dialogue',
]
const foldersOf = (half) =>
  readdirSync(new URL(half, import.meta.url), { withFileTypes: true })
    .filter((entry) => entry.isDirectory())
    .map((entry) => entry.name)
const features = foldersOf('main').filter((name) => !foundation.includes(name))
const screens = foldersOf('src').filter((name) => name !== 'ui')

const oneDoor = 'Use `bridge` of src/bridge.ts, the only door to the main process.'

const pageRules = [
  // What models are asked to write is data, for tests and the gallery.
  [
    '^(\\.\\./)+main(?!/prompts/samples$)(/|$)',
    'The page talks to the main process through the bridge only.',
  ],
  ['^(node:|electron$)', 'The page has neither Node nor Electron.'],
  hostByName,
]

export default tseslint.config(
  { ignores: ['node_modules', 'build', 'dist', 'release', 'test-results'] },
  ...tseslint.configs.recommended,
  {
    files: ['**/*.{ts,tsx}'],
    languageOptions: { parserOptions: { projectService: true, tsconfigRootDir: import.meta.dirname } },
    rules: {
      '@typescript-eslint/no-floating-promises': 'error',
      '@typescript-eslint/no-misused-promises': ['error', { checksVoidReturn: { attributes: false } }],
      '@typescript-eslint/switch-exhaustiveness-check': [
        'error',
        { considerDefaultExhaustiveForUnions: true },
      ],
      '@typescript-eslint/consistent-type-imports': 'error',
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', varsIgnorePattern: '^_' }],
      eqeqeq: ['error', 'always', { null: 'ignore' }],
    },
  },
  {
    files: ['src/**/*.{ts,tsx}'],
    plugins: { 'react-hooks': reactHooks },
    rules: {
      ...reactHooks.configs.recommended.rules,
      ...forbid(...pageRules),
    },
  },
  {
    files: ['src/**/*.{ts,tsx}'],
    // The error sink reports from before the door stands and when it is broken.
    ignores: ['src/bridge.ts', 'src/ui/errors/sink.ts', '**/*.test.{ts,tsx}'],
    rules: {
      'no-restricted-properties': ['error', { property: 'veskoAPI', message: oneDoor }],
      'no-restricted-globals': ['error', { name: 'veskoAPI', message: oneDoor }],
    },
  },
  {
    files: ['src/ui/**/*.{ts,tsx}'],
    ignores: ['**/*.test.{ts,tsx}'],
    rules: forbid(
      [`^(\\.\\./)+(${screens.join('|')})(/|$)`, 'The controls know no feature of the page.'],
      ...pageRules,
    ),
  },
  {
    files: ['src/**/*.tsx'],
    ignores: ['src/rich/Formula.tsx'],
    rules: {
      'no-restricted-syntax': [
        'error',
        {
          selector: "JSXAttribute[name.name='dangerouslySetInnerHTML']",
          message:
            'This page holds the bridge: HTML as a text comes from the typesetter only, through Formula.',
        },
      ],
    },
  },
  {
    files: ['main/**/*.ts'],
    ignores: ['**/*.test.ts'],
    rules: forbid(['^(\\.\\./)+src(/|$)', 'The main process never imports the page.'], hostByName),
  },
  {
    files: [`main/{${foundation.join(',')}}/**/*.ts`],
    ignores: ['**/*.test.ts', '**/channels.ts'],
    rules: forbid(
      ['^(\\.\\./)+src(/|$)', 'The main process never imports the page.'],
      [`^(\\.\\./)+(${features.join('|')})(/|$)`, 'The foundation never imports a feature.'],
      hostByName,
    ),
  },
  {
    files: ['common/**/*.ts'],
    ignores: ['**/*.test.ts'],
    rules: forbid(
      ['^(\\.\\./)+(main|src|test)(/|$)', 'common is imported by both halves and imports neither.'],
      ['^(node:|electron$|react)', 'common runs everywhere and needs no platform.'],
      hostByName,
    ),
  },
  {
    files: ['host/**/*.ts'],
    rules: forbid(['^(\\.\\./)+(main|src|common)(/|$)', 'host knows nothing of the application.']),
  },
)
