import type { SystemPlatform } from '@/common/bridge'
import type { TitleBarOverlay } from '../shell'

/** Data passed between the adapter and the scripts that it injects into a page. */
export interface BridgeFacts {
  platform: SystemPlatform
  isDev: boolean
}

export interface FrameFacts {
  overlay: TitleBarOverlay | undefined
}

export type FrameReport =
  { kind: 'button'; button: WindowButton } | { kind: 'focus' } | { kind: 'resize' } | { kind: 'leave'; url: string }

export type WindowButton = 'minimize' | 'maximize' | 'close'

/** Functions that the adapter exposes to the page; both scripts remove theirs before the page's own code runs. */
export const CALL_BINDING = 'corvaneCall'
export const REPORT_BINDING = 'corvaneReport'

/** Global symbols through which the adapter calls the scripts. */
export const DELIVER = 'corvane.deliver'
export const PAINT_OVERLAY = 'corvane.overlay'

/** A built page script, called with its facts before the page's own code. */
export function pageScript(bundle: string, facts: BridgeFacts | FrameFacts): string {
  return `(() => { if (self !== top) return; ${bundle}\nscript.install(${JSON.stringify(facts)}) })()`
}

export function callInPage(name: string, ...args: unknown[]): string {
  const values = args.map((value) => JSON.stringify(value) ?? 'undefined').join(', ')
  return `void globalThis[Symbol.for('${name}')]?.(${values})`
}
