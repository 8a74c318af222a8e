import { readdirSync } from 'node:fs'
import tseslint from 'typescript-eslint'
import reactHooks from 'eslint-plugin-react-hooks'

/** Forbids imports whose path matches one of the patterns, with the reason that the reader sees. */
const forbid = (...rules) => ({
  'no-restricted-imports': ['error', { patterns: rules.map(([regex, message]) => ({ regex, message })) }],
})

const hostByName = ['(^|/)host(/|$)', "Import 'electron'; the build decides what stands behind it."]

/**
 * The folders of each half from the ground up: each may import those before it. What has to point up does so by a
 * lazy `import()`, or calls the small `open….ts` with which a room lets others open its windows.
 */
const PAGE = `
  formulas ui window conversation voice selection images rich question pane assignment
  viewer photo camera chat ask reward
  recite wrongbook companion tutor register review askbag report parent gates marking submit
  board knowledge update settings home
  secondary shell gallery`
const MAIN = `
  base bridge ipc prompts settings ledgers operations services cloud store jobs images
  windows users backup conversations parent schemes update voice dialogue analysis
  marking ask chat companion files register gates recite wrongbook knowledge
  testing app`

/** One block for each folder of `half`; `rules` hold in all of them. */
function inOrder(half, text, ...rules) {
  const order = text.trim().split(/\s+/)
  const folders = readdirSync(new URL(half, import.meta.url), { withFileTypes: true })
    .filter((entry) => entry.isDirectory())
    .map((entry) => entry.name)
  const homeless = folders.filter((name) => !order.includes(name))
  if (homeless.length) throw new Error(`eslint.config.js: say where ${half}/${homeless} stands in the order.`)
  return order.map((name, at) => {
    const above = order.slice(at + 1)
    const why = `${half}/${name} stands below this folder; eslint.config.js has the order.`
    const upwards = [`^(\\.\\./)+(${above.join('|')})(/(?!([^/]+/)*open[A-Z][^/]*$)|$)`, why]
    return {
      files: [`${half}/${name}/**/*.{ts,tsx}`],
      ignores: ['**/*.test.{ts,tsx}', '**/testBed.ts'],
      rules: forbid(...(above.length ? [upwards] : []), ...rules),
    }
  })
}

const oneDoor = 'Use `bridge` of src/bridge.ts, the only door to the main process.'

const pageRules = [
  // What models are asked to write is data, for tests and the gallery.
  [
    '^(\\.\\./)+main(?!/prompts/samples$)(/|$)',
    'The page talks to the main process through the bridge only.',
  ],
  ['^(\\.\\./)+question/(?!question$)', 'question.ts is the only door of src/question.'],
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
  ...inOrder('src', PAGE, ...pageRules),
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
  ...inOrder('main', MAIN, ['^(\\.\\./)+src(/|$)', 'The main process never imports the page.'], hostByName),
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
