/*
 * Registers one function with the shell through which every page call passes. A call is first
 * checked for its sender: it must come from a client page in a top frame and, where the channel
 * has a rule, from the window that the current state names. Only then is the handler looked up and
 * called with the accepted window in front of the page's arguments. Refusals are thrown as errors,
 * so the call rejects with their message.
 */
import type { BridgeChannels, InvokeChannel } from '@/common/bridge'
import type { BridgeCaller, DesktopWindow } from '../desktop/shell'
import type { ClientState, Host } from '../host'
import { isClientPage } from '../windows/urls'

type Result<C extends InvokeChannel> = ReturnType<BridgeChannels[C]>
type Handler<C extends InvokeChannel> = (
  caller: DesktopWindow,
  ...args: Parameters<BridgeChannels[C]>
) => Result<C> | Promise<Result<C>>

/** Each area of the main process supplies the handlers of its own channels. */
export type BridgeHandlers = { [C in InvokeChannel]?: Handler<C> }

interface SenderRule {
  window(state: ClientState): DesktopWindow | undefined
  refusal: string
}

/**
 * While an update window is set, the login window is refused; it counts only when there is no
 * update window.
 */
const updateJobWindow: SenderRule = {
  window: (state) => state.updateWindow ?? state.loginWindow,
  refusal: '请从更新窗口重新操作。',
}
const uninstallWindow: SenderRule = {
  window: (state) => state.uninstallConfirmWindow,
  refusal: '请从卸载窗口重新操作。',
}
const mainWindow = (refusal: string): SenderRule => ({ window: (state) => state.mainWindow, refusal })

/** Channels that belong to one window, with the error message that every other caller gets. */
const SENDERS: { [C in InvokeChannel]?: SenderRule } = {
  'update-dialog-state': mainWindow('仅允许客户端主页面调整标题栏'),
  'set-title-bar-theme': mainWindow('仅允许客户端主页面调整标题栏'),
  'send-agent-message': mainWindow('仅允许客户端主页面向策略智能体发送消息'),
  'read-agent-reply': mainWindow('仅允许客户端主页面读取策略智能体的回复'),
  'stop-agent-reply': mainWindow('仅允许客户端主页面停止策略智能体的回复'),
  'live-cli:guide': mainWindow('仅允许客户端主页面读取 CLI 接入指引'),
  'live-cli:read': mainWindow('仅允许客户端主页面读取 CLI 账号数据'),
  'live-cli:reconcile': mainWindow('仅允许客户端主页面核验历史 CLI 订单'),
  'update-backend': updateJobWindow,
  'download-client-update': updateJobWindow,
  'start-uninstall': uninstallWindow,
  'confirm-uninstall': uninstallWindow,
  'cancel-uninstall': uninstallWindow,
}

/** Handles `desktopApi` calls, but only from the top frame of one of our own windows at our own page. */
export function handleBridgeCalls(host: Host, handlers: Required<BridgeHandlers>): void {
  host.shell.handleCalls(async (caller, name, args) => {
    // The cast checks nothing: the name can be any string, hence the own-key tests on both tables.
    const channel = name as InvokeChannel
    const window = acceptedCaller(host, caller, channel)
    // A plain lookup of 'constructor' would find the function that objects inherit; as no own key
    // it is refused like an unknown channel.
    const handler = Object.hasOwn(handlers, channel) ? handlers[channel] : undefined
    if (!handler) throw new Error('当前版本不支持此操作。')
    return (handler as (caller: DesktopWindow, ...args: unknown[]) => unknown)(window, ...args)
  })
}

export function isFromClientPage(host: Host, caller: BridgeCaller): boolean {
  return caller.window !== undefined && caller.isTopFrame && isClientPage(host, caller.frameUrl)
}

function acceptedCaller(host: Host, caller: BridgeCaller, channel: InvokeChannel): DesktopWindow {
  const rule = Object.hasOwn(SENDERS, channel) ? SENDERS[channel] : undefined
  // If the rule's window is not open, the rule yields undefined. The first test has already
  // ensured a defined caller window, so the two differ and the call is refused.
  if (!isFromClientPage(host, caller) || (rule && rule.window(host.state) !== caller.window)) {
    throw new Error(rule?.refusal ?? '仅允许客户端自己的页面执行此操作')
  }
  return caller.window as DesktopWindow
}
