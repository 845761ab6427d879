/*
 * Prepares a public link with its QR code whenever the dialog opens or turns to another run, and
 * runs the user's actions on it. Each preparation has its own abort signal; work begun under an
 * older one may finish, but no longer touches the state shown. Image actions and revocations take
 * turns through one busy flag. Revocations under way are also kept at module level, so they
 * outlive the dialog that began them.
 */
import { onScopeDispose, ref, shallowRef, watch } from 'vue'
import { factorsApi } from '@/renderer/research/foundation/endpoints/factors-api'
import { strategiesApi } from '@/renderer/research/foundation/endpoints/strategies-api'
import { ApiError } from '@/renderer/research/foundation/errors/api-error'
import { useI18n } from '@/renderer/research/foundation/i18n'
import { useDialogs } from '@/renderer/research/foundation/kit'
import type { SharedBacktest, SharedFactorAnalysis } from '@/renderer/research/foundation/records/shares'
import { saveDownload } from '@/renderer/research/foundation/save-download'
import { shareUrl } from '@/renderer/research/foundation/urls/share-link'
import { loginSignal } from '@/renderer/shell/auth/login-signal'
import { toast } from '@/renderer/ui/overlays/toast'
import type { RunKind } from '../run/run-api'
import { SHARE_TEXTS } from './share-texts'

/**
 * Has to be reactive: its fields are watched, and read again when an action runs.
 */
export interface ShareTarget {
  open: boolean
  kind: RunKind
  runId: string
  onOpenChange?: (open: boolean) => void
}

interface PreparedShare {
  result: SharedFactorAnalysis | SharedBacktest
  url: string
  /** A PNG data URL. */
  qr: string
}

/**
 * Neither field is set while an action runs or after a successful revocation.
 */
type Outcome = { copied?: 'link' | 'image' | 'download'; error?: string }

const apiFor = (kind: RunKind) => (kind === 'factor' ? factorsApi : strategiesApi)

/** The revocations under way, by run. */
const revocations = new Map<string, Promise<unknown>>()

async function createShare(kind: RunKind, runId: string, signal: AbortSignal): Promise<PreparedShare> {
  // Otherwise the new link would soon be revoked, too.
  await revocations.get(runId)?.catch(() => undefined)
  // The wait may outlast the dialog; without this check a link would be created that nobody asked
  // for any more.
  signal.throwIfAborted()
  // The QR library is loaded alongside the request, so neither waits for the other.
  const [{ token, result }, { toDataURL }] = await Promise.all([
    apiFor(kind).createShare(runId, signal),
    import('qrcode'),
  ])
  const url = shareUrl(kind, token)
  return { result: result ?? {}, url, qr: await toDataURL(url, { width: 360, margin: 4, errorCorrectionLevel: 'M' }) }
}

/** The share of one run, prepared each time the dialog opens, and what the user can do with it. */
export function useShare(target: ShareTarget, renderImage: () => Promise<Blob>) {
  const { t } = useI18n()
  const dialogs = useDialogs()
  const share = shallowRef<PreparedShare>()
  const phase = ref<'loading' | 'error'>('loading')
  /** Of the last action or preparation. */
  const outcome = ref<Outcome>({})
  const busy = ref(false)

  /** Aborted when the dialog closes or prepares again; everything begun before that is then stale. */
  let opening = new AbortController()
  onScopeDispose(() => opening.abort())

  async function prepare(): Promise<void> {
    opening.abort()
    opening = new AbortController()
    const { signal } = opening
    // An action that has become stale returns without clearing the flag, so it is cleared here.
    busy.value = false
    // A closing dialog keeps its content until it has faded out.
    if (!target.open) return
    share.value = undefined
    phase.value = 'loading'
    outcome.value = {}
    try {
      const prepared = await createShare(target.kind, target.runId, signal)
      // Drawing the QR code takes no signal, so a stale share can still arrive and must be
      // dropped.
      if (!signal.aborted) share.value = prepared
    } catch (error) {
      if (signal.aborted) return
      phase.value = 'error'
      outcome.value.error =
        error instanceof ApiError && error.status === 409
          ? SHARE_TEXTS[target.kind].notReady
          : t(
              '无法准备分享海报，请重试。',
              '無法準備分享海報，請重試。',
              'Could not prepare the share image. Try again.',
            )
    }
  }
  // Runs at once too, for a dialog that is created already open.
  watch([() => target.open, () => target.kind, () => target.runId], prepare, { immediate: true })

  /** Runs one action at a time. Whatever makes it fail, the user reads `failure`. */
  async function perform(action: (signal: AbortSignal) => Promise<Outcome>, failure: string): Promise<void> {
    if (!share.value || !target.open || busy.value) return
    const { signal } = opening
    busy.value = true
    outcome.value = {}
    // Turns any rejection into the given text, so the flag below is released after a failure as
    // well.
    const result = await action(signal).catch(() => ({ error: failure }))
    // The state now belongs to a newer opening, which may have an action of its own running.
    if (signal.aborted) return
    outcome.value = result
    busy.value = false
  }

  // Works outside `perform`: it neither waits for a running action nor sets the busy flag.
  async function copyLink(): Promise<void> {
    if (!share.value) return
    outcome.value = {}
    try {
      await navigator.clipboard.writeText(share.value.url)
      outcome.value = { copied: 'link' }
    } catch {
      outcome.value.error = t(
        '复制失败，可手动选中分享链接。',
        '複製失敗，可手動選取分享連結。',
        'Could not copy. Select the link to copy it manually.',
      )
    }
  }

  const imageFailure = () =>
    t('无法生成图片，请重试。', '無法產生圖片，請重試。', 'Could not generate the image. Try again.')

  const downloadImage = () =>
    perform(async (signal) => {
      // Drawing cannot be interrupted, so the signal goes to the saving step that follows it.
      await saveDownload(await renderImage(), SHARE_TEXTS[target.kind].fileName, { signal })
      return { copied: 'download' }
    }, imageFailure())

  const copyImage = () =>
    perform(async (signal) => {
      // The clipboard gets the pending image, because it accepts a write only right after the click.
      const image = renderImage().then((png) => {
        // Rejects the pending image if the dialog was closed during drawing, so that it is not
        // copied afterwards.
        signal.throwIfAborted()
        return png
      })
      try {
        await navigator.clipboard.write([new ClipboardItem({ 'image/png': image })])
        return { copied: 'image' }
      } catch {
        // Tells the two failures apart. If drawing failed, this rejects again and the user reads
        // the image failure; if the image is fine, the clipboard was the problem.
        await image
        return {
          error: t(
            '剪贴板不可用，请下载图片。',
            '剪貼簿無法使用，請下載圖片。',
            'Clipboard unavailable. Download the image instead.',
          ),
        }
      }
    }, imageFailure())

  async function revoke(): Promise<void> {
    if (!share.value || busy.value) return
    // Taken before the question is asked, so a confirmation that comes after the dialog has closed
    // or changed runs revokes nothing.
    const { signal } = opening
    const isConfirmed = await dialogs.confirm({
      title: t('撤销分享链接？', '撤銷分享連結？', 'Revoke this share link?'),
      description: t(
        '已分享的链接和二维码将失效。',
        '已分享的連結和 QR Code 將失效。',
        'The shared link and QR code will stop working.',
      ),
      confirmLabel: t('撤销链接', '撤銷連結', 'Revoke link'),
      danger: true,
    })
    if (!isConfirmed || signal.aborted) return
    // Copied now, because the target may name another run before the response arrives.
    const { kind, runId } = target
    const login = loginSignal()
    const failure = t(
      '无法撤销分享链接，请重试。',
      '無法撤銷分享連結，請重試。',
      'Could not revoke the share link. Try again.',
    )
    await perform(async () => {
      const revocation = apiFor(kind)
        .revokeShare(runId)
        .finally(() => revocations.delete(runId))
      // Registered before the first await, so closing and a new preparation see it at once. The
      // `finally` callback runs later, so it cannot remove the entry too early.
      revocations.set(runId, revocation)
      try {
        await revocation
      } catch (error) {
        // The dialog may be closed before the response.
        if (signal.aborted && !login.aborted) toast.error(failure)
        // Passed on so that `perform` shows the failure if the dialog is still open.
        throw error
      }
      // After a reopening the dialog shows another share, which must stay open.
      if (!signal.aborted) target.onOpenChange?.(false)
      return {}
    }, failure)
  }

  /** An image is drawn from the dialog, which must stay until then. */
  const mayClose = () => !busy.value || revocations.has(target.runId)

  return { mayClose, share, phase, outcome, busy, prepare, copyLink, copyImage, downloadImage, revoke }
}
