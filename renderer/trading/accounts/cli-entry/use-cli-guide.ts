/*
 * Copies the client's CLI guide for the selected account and exposes the progress as a state that
 * returns to idle. The gate and the account are checked before the start and again around the
 * awaits, since both can change while the guide loads. Telemetry and the success toast follow only
 * a copy that was still wanted at its end.
 */
import { onScopeDispose, ref, type ComputedRef } from 'vue'
import { toast } from '@/renderer/ui/overlays/toast'
import type { RealAccount } from '@/renderer/trading/api/real-account'
import { isDirectCli } from '../account-state'
import { copyTextToClipboard } from '../copy-text'
import { reportCliGuideCopied } from '@/renderer/trading/api/cli-entry-api'
import { reportFailure } from '@/renderer/trading/shared/report-failure'
import type { useCliEntryGate } from './use-cli-entry-gate'

const COPIED_MS = 2400

/** Copies the text that tells an AI assistant how to use the client's CLI. */
export function useCliGuide(
  selectedAccount: ComputedRef<RealAccount | undefined>,
  { canUseCliEntry, captureSessionGuard }: ReturnType<typeof useCliEntryGate>,
) {
  const state = ref<'idle' | 'copying' | 'copied'>('idle')
  let timer: ReturnType<typeof setTimeout> | undefined
  onScopeDispose(() => clearTimeout(timer))

  async function copyCliGuide(): Promise<void> {
    const account = selectedAccount.value
    if (state.value === 'copying' || !account || !isDirectCli(account) || !canUseCliEntry()) return
    // Must be taken before the first await, or a login change during the read would go unnoticed.
    const isSameLogin = captureSessionGuard()
    const isWanted = () => {
      const present = selectedAccount.value
      return (
        isSameLogin() && canUseCliEntry() && present?.realAccountId === account.realAccountId && isDirectCli(present)
      )
    }
    // Without this, the timer of a copy made less than 2.4 seconds ago would set the state to idle
    // in the middle of this one.
    clearTimeout(timer)
    state.value = 'copying'
    let isCopied = false
    try {
      const readGuide = globalThis.desktopApi?.getLiveCliGuide
      if (!readGuide) throw new Error('请在完整客户端中复制内置 CLI 接入指引')
      // The check is passed along for the time between reading and writing, and repeated here
      // because the login or account can also change during the write.
      isCopied = (await copyTextToClipboard(await readGuide(), isWanted)) && isWanted()
    } catch (error) {
      if (isWanted()) reportFailure(error, '复制失败，请再试一次')
    }
    // Runs for unwanted copies as well; a state left at "copying" would block every later call.
    state.value = isCopied ? 'copied' : 'idle'
    if (!isCopied) return
    reportCliGuideCopied(account.realAccountId)
    toast.success('已复制，粘贴给你的 AI 即可')
    timer = setTimeout(() => (state.value = 'idle'), COPIED_MS)
  }

  return { state, copyCliGuide }
}
