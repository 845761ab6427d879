import { contextBridge, ipcRenderer } from 'electron'
import type { SystemPlatform } from '@/common/bridge'
import { createDesktopApi } from '@/main/bridge/desktop-api'
import { CALL, EVENT, FACTS, type CallResult } from './channels'

const { isDev } = JSON.parse(process.argv.find((argument) => argument.startsWith(FACTS))!.slice(FACTS.length))

const desktopApi = createDesktopApi(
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
      return () => ipcRenderer.off(EVENT, forward)
    },
  },
  { platform: process.platform as SystemPlatform, isDev },
)
// An empty window that a page opens inherits its opener's preferences, this script included.
const { location } = globalThis as unknown as { location: URL }
if (location.protocol !== 'about:') contextBridge.exposeInMainWorld('desktopApi', desktopApi)
