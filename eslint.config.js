import { createTypeScriptImportResolver } from 'eslint-import-resolver-typescript'
import importX from 'eslint-plugin-import-x'
import vue from 'eslint-plugin-vue'
import tseslint from 'typescript-eslint'
import { importRules, TEST_CODE } from './tools/import-rules.js'

/** Short cuts that save a line and cost the reader a second look. */
const shortCuts = [
  ['ObjectExpression > SpreadElement > ObjectExpression', 'Write the properties themselves.'],
  [':not(ExpressionStatement, ForStatement, ArrowFunctionExpression) > AssignmentExpression', 'Assign in a statement.'],
  [':matches(LogicalExpression, ConditionalExpression, ArrayExpression) > UpdateExpression', 'Count in a statement.'],
  [
    ':matches([callee.name="expect"], [callee.object.name="expect"] > ArrowFunctionExpression) > ArrayExpression[elements.length>1]',
    'Name the values: expect({ a, b }).',
  ],
].map(([selector, message]) => ({ selector, message }))

/** The core rule against them does not read templates. */
const nestedChoice = {
  selector: 'ConditionalExpression > ConditionalExpression',
  message: 'Name the choice in the script.',
}

const typesFrom = (files, project) => ({ files, languageOptions: { parserOptions: { project } } })

export default tseslint.config(
  { ignores: ['dist/**', 'release/**', '.run/**', 'node_modules/**'] },
  ...tseslint.configs.recommended,
  ...vue.configs['flat/recommended'],
  // For every file, not only *.vue: the import rules parse the components that a *.ts file imports with its options.
  { languageOptions: { parserOptions: { parser: tseslint.parser, tsconfigRootDir: import.meta.dirname } } },
  {
    plugins: { 'import-x': importX },
    settings: {
      'import-x/resolver-next': [createTypeScriptImportResolver({ project: 'tsconfig.base.json' })],
      'import-x/extensions': ['.ts', '.js', '.vue'],
      'import-x/parsers': { '@typescript-eslint/parser': ['.ts'], 'vue-eslint-parser': ['.vue'] },
    },
    rules: {
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', varsIgnorePattern: '^_' }],
      '@typescript-eslint/no-explicit-any': 'error',
      'no-nested-ternary': 'error',
      'no-sequences': 'error',
      'no-restricted-syntax': ['error', ...shortCuts],
      'vue/no-restricted-syntax': ['error', ...shortCuts, nestedChoice],
      'vue/multi-word-component-names': 'off',
      // Prettier owns the layout.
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
  ...importRules,

  // Each file names its one project, so a run builds every program at most once.
  typesFrom(['**/*.ts', 'tools/**/*.js'], 'tsconfig.json'),
  typesFrom(['main/desktop/chromium/page/**/*.ts'], 'main/desktop/chromium/page/tsconfig.json'),
  typesFrom(['renderer/**/*.ts'], 'renderer/tsconfig.json'),
  typesFrom(
    TEST_CODE.map((pattern) => ['renderer/**/*.ts', pattern]),
    'renderer/tsconfig.tests.json',
  ),
  {
    // A component's script reaches TypeScript only as the Vue parser extracts it, which needs the project service.
    files: ['renderer/**/*.vue'],
    ignores: TEST_CODE,
    languageOptions: { parserOptions: { projectService: true, extraFileExtensions: ['.vue'] } },
  },
  {
    files: ['**/*.ts', '**/*.vue', 'tools/**/*.js'],
    ignores: ['**/testing/**/*.vue'],
    rules: {
      '@typescript-eslint/no-floating-promises': 'error',
      '@typescript-eslint/no-misused-promises': 'error',
    },
  },
)
