import { createTypeScriptImportResolver } from 'eslint-import-resolver-typescript'
import importX from 'eslint-plugin-import-x'
import vue from 'eslint-plugin-vue'
import tseslint from 'typescript-eslint'

// Which way imports go. ARCHITECTURE.md says the same in words: change both together, or neither.
const zone = (target, from, message) => ({ target: `./${target}`, from: from.map((room) => `./${room}`), message })

const programs = ['main', 'renderer', 'simulator']
// From the ground up; the rooms that are still to come have their place already.
const researchRooms = [
  'foundation',
  'market',
  'results',
  'conversation-engine',
  'conversation-view',
  'runs',
  'documents',
  'workspace',
  'account',
  'app-shell',
].map((room) => `renderer/research/${room}`)

const zones = [
  zone('common', [...programs, 'e2e', 'tools'], 'common imports nothing of ours'),
  ...programs.map((program) =>
    zone(program, [...programs.filter((other) => other !== program), 'e2e'], 'programs share code only through common'),
  ),
  zone(
    'renderer/utils',
    ['renderer/ui', 'renderer/shell', 'renderer/trading', 'renderer/research'],
    'utils stand lowest',
  ),
  zone('renderer/ui', ['renderer/shell', 'renderer/trading', 'renderer/research'], 'ui stands under the shell'),
  zone(
    'renderer/shell',
    ['renderer/trading', 'renderer/research', 'renderer/host-pages'],
    'the shell reaches pages by lazy routes only',
  ),
  zone(
    'renderer/trading',
    ['renderer/research', 'renderer/host-pages'],
    'the two business areas never import each other',
  ),
  zone(
    'renderer/research',
    ['renderer/trading', 'renderer/host-pages'],
    'the two business areas never import each other',
  ),
  ...researchRooms
    .slice(0, -1)
    .map((room, at) => zone(room, researchRooms.slice(at + 1), 'a research room imports only rooms below it')),
]

export default tseslint.config(
  { ignores: ['dist/**', 'release/**', '.run/**', 'node_modules/**'] },
  ...tseslint.configs.recommended,
  ...vue.configs['flat/recommended'],
  // For every file, not only *.vue: the import rules parse the components that a *.ts file imports with its options.
  { languageOptions: { parserOptions: { parser: tseslint.parser } } },
  {
    plugins: { 'import-x': importX },
    settings: {
      'import-x/resolver-next': [
        createTypeScriptImportResolver({
          project: ['tsconfig.json', 'renderer/tsconfig.json', 'renderer/tsconfig.tests.json'],
          noWarnOnMultipleProjects: true,
        }),
      ],
      'import-x/extensions': ['.ts', '.js', '.vue'],
      'import-x/parsers': { '@typescript-eslint/parser': ['.ts'], 'vue-eslint-parser': ['.vue'] },
    },
    rules: {
      'import-x/no-restricted-paths': ['error', { zones }],
      'import-x/no-cycle': ['error', { ignoreExternal: true }],
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', varsIgnorePattern: '^_' }],
      '@typescript-eslint/no-explicit-any': 'error',
      'vue/multi-word-component-names': 'off',
      // Layout is the formatter's matter.
      ...Object.fromEntries(
        [
          'max-attributes-per-line',
          'singleline-html-element-content-newline',
          'html-self-closing',
          'html-indent',
          'html-closing-bracket-newline',
          'multiline-html-element-content-newline',
          'first-attribute-linebreak',
        ].map((rule) => [`vue/${rule}`, 'off']),
      ),
      'vue/require-default-prop': 'off',
    },
  },
  {
    // The one place where the shell names the pages above it.
    files: ['renderer/shell/routes/**'],
    rules: { 'import-x/no-restricted-paths': 'off', 'import-x/no-cycle': 'off' },
  },
)
