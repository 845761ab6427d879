/*
 * Checks the syntax of PowerShell scripts without running them or needing PowerShell.
 */
import { createRequire } from 'node:module'
import { Language, Parser } from 'web-tree-sitter'

/** Tells of each script whether PowerShell's grammar accepts it. */
export async function parseAsPowerShell(...scripts: string[]): Promise<boolean[]> {
  await Parser.init()
  const grammar = createRequire(import.meta.url).resolve('tree-sitter-powershell/tree-sitter-powershell.wasm')
  const parser = new Parser().setLanguage(await Language.load(grammar))
  // A missing tree yields undefined, which is not false, so the script counts as rejected.
  return scripts.map((script) => parser.parse(script)?.rootNode.hasError === false)
}
