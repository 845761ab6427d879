/*
 * Checks the import rules by linting short made-up sources as if they lay in a given folder. Each
 * row of the table names that folder, a specifier and the one rule that must report it, or
 * undefined where the import is allowed. The path rule compares resolved files, so moduleIn
 * supplies specifiers of modules that exist. All rows share one ESLint instance, which uses the
 * project's configuration with type checks and the cycle rule switched off.
 */
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { ESLint } from 'eslint'
import tseslint from 'typescript-eslint'
import { expect, test } from 'vitest'
import { root } from './build-info.js'

// The files below don't exist, so they have no types and can close no cycle.
const eslint = new ESLint({
  cwd: root,
  overrideConfig: [tseslint.configs.disableTypeChecked, { rules: { 'import-x/no-cycle': 'off' } }] as never,
})

/** A real module of the folder: imports that don't resolve are left to the type checker. */
function moduleIn(folder: string): string {
  // The names are relative to the folder and include its subfolders, so the second condition
  // passes over files in a testing folder as well as *.test.ts.
  const files = readdirSync(join(root, folder), { recursive: true, encoding: 'utf8' })
  return `@/${folder}/${files.find((name) => name.endsWith('.ts') && !name.includes('test'))}`
}

const PATHS = 'import-x/no-restricted-paths'

// The rows for unlisted folders import "vue" because a package breaks no path rule, which leaves
// the folder itself as the only thing to report.
test.each([
  ['common', moduleIn('main'), PATHS],
  ['main', moduleIn('simulator'), PATHS],
  ['renderer/shell/routes', moduleIn('main'), PATHS],
  ['renderer/shell', moduleIn('renderer/trading/api'), PATHS],
  ['renderer/utils', moduleIn('renderer/ui'), PATHS],
  ['renderer/trading/api', moduleIn('renderer/trading/shared'), PATHS],
  ['renderer/trading/shared', moduleIn('renderer/trading/accounts'), PATHS],
  ['renderer/trading/cockpit', moduleIn('renderer/trading/futures'), PATHS],
  ['renderer/trading/risk', moduleIn('renderer/research/foundation'), PATHS],
  ['renderer/research/composer', moduleIn('renderer/research/conversation-view'), PATHS],
  ['renderer/research/extras', 'vue', 'layers/no-unlisted-folder'],
  ['renderer/trading/extras', 'vue', 'layers/no-unlisted-folder'],
  ['renderer/extras', 'vue', 'layers/no-unlisted-folder'],
  ['renderer/research/market', '../foundation/testing/helpers', 'layers/no-test-code'],
  ['main/windows', 'electron', 'layers/no-electron'],
  ['main/desktop', 'electron', undefined],
  ['renderer/trading/cockpit', moduleIn('renderer/trading/shared'), undefined],
  ['renderer/research/market/testing', '../../foundation/testing/helpers', undefined],
])(
  '%s importing %s: %s',
  async (folder, specifier, rule) => {
    // A re-export, a dynamic import and a Vue script reach the rules through different syntax
    // nodes and parsers, so each row must hold for all three.
    for (const [name, code] of [
      ['static.ts', `export * from '${specifier}'`],
      ['lazy.ts', `void import('${specifier}')`],
      ['Probe.vue', `<script setup lang="ts">\nimport '${specifier}'\n</script>`],
    ]) {
      // The file path selects the configuration blocks that apply; the file is not read.
      const [{ messages }] = await eslint.lintText(code, { filePath: join(root, folder, name) })
      // The comparison is exact: a second report, even from an unrelated rule, fails the row.
      expect(messages.map(({ ruleId }) => ruleId)).toEqual(rule ? [rule] : [])
    }
  },
  120_000,
)
