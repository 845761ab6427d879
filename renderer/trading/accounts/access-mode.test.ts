/*
 * Checks, for one account record at a time, that the block on the mode switch and the hint beside
 * it agree.
 */
import { expect, test } from 'vitest'
import { readRealAccount } from '@/renderer/trading/api/real-account'
import { isModeSwitchBlocked, modeHint } from './access-mode'

const known = { cliRuntimeStateKnown: true }
const running = { ...known, runningAssetUnitCount: 2 }
const cli = { accountMode: 'DIRECT_CLI' }

// Columns: the record, whether a switch is under way, whether the CLI is permitted, whether the
// switch is blocked, and a part of the hint. `running` alone is blocked, but together with `cli`
// it is not, since leaving the CLI stays possible.
test.each<[object, boolean, boolean, boolean, string]>([
  [known, false, true, false, '可开启 CLI'],
  [running, false, true, true, '请先停止该账号下正在运行的资金单元'],
  [{}, false, true, true, '暂时无法确认策略运行状态'],
  [known, true, true, true, '切换中…'],
  [{ ...cli, ...known }, false, true, false, 'CLI 已开启'],
  [{ ...cli, ...running }, false, true, false, '请先停止该账号下正在运行的资金单元'],
  [cli, false, false, false, 'CLI 授权不可用，仍可关闭'],
])('%j (switching %s, CLI permitted %s): blocked %s, %s', (record, isSwitching, isVisible, isBlocked, hint) => {
  const account = readRealAccount({ id: 1, ...record })
  expect(isModeSwitchBlocked(account, isSwitching)).toBe(isBlocked)
  expect(modeHint(account, isSwitching, isVisible)).toContain(hint)
})
