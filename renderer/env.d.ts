import type { DesktopApi } from '@/common/bridge'
import type { BuildInfo, ClientSettings } from '@/common/settings'

declare global {
  // Absent where a page runs without the client around it.

  var desktopApi: DesktopApi | undefined

  var corvaneSettings: { settings: ClientSettings; buildInfo: BuildInfo } | undefined
}
