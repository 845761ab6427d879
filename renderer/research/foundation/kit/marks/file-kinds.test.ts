/*
 * Checks that an asset's kind wins over its path, and that extensions match in either case but
 * only as a whole.
 */
import { expect, test } from 'vitest'
import { fileKindOf } from './file-kinds'

test.each([
  ['file', 'out/report.CSV', 'csv'],
  ['file', 'archive.tar.gz', 'archive'],
  ['file', 'archive.tar.gz7', 'generic'],
  ['file', 'log', 'text'],
  ['file', 'Makefile', 'generic'],
  ['file', '', 'generic'],
  ['strategy_backtest', 'a.py', 'strategy'],
  ['factor_analysis', '', 'factor'],
])('%s at %j is of the kind %s', (kind, path, found) => expect(fileKindOf(kind, path)).toBe(found))
