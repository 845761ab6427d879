import { contextBridge, ipcRenderer } from 'electron'
import type { SystemPlatform } from '@/common/bridge'
import type { BridgeFactory } from '@/main/bridge/desktop-api'
import { CALL, EVENT, FACTS, type CallResult } from './channels'

/** Called by a preload script: puts `desktopApi` into the page. */
export function exposeBridge(createApi: BridgeFactory): void {
  // An empty window that a page opens inherits its opener's preferences, the preload script included.
  if ((globalThis as unknown as { location: URL }).location.protocol === 'about:') return
  const { isDev } = JSON.parse(process.argv.find((argument) => argument.startsWith(FACTS))!.slice(FACTS.length))

  const desktopApi = createApi(
    {
      async invoke(channel, ...args) {
        const result: CallResult = await ipcRenderer.invoke(CALL, channel, ...args)
        if ('refused' in result) throw new Error(result.refused)
        return result.value
      },
      subscribe(channel, listener) {
        const forward = (_: unknown, sent: string, payload: unknown) => {
          if (sent === channel) listener(payload)
        }
        ipcRenderer.on(EVENT, forward)
        return () => void ipcRenderer.off(EVENT, forward)
      },
    },
    { platform: process.platform as SystemPlatform, isDev },
  )
  contextBridge.exposeInMainWorld('desktopApi', desktopApi)
}
