import type { SetupApi } from '@/common/setup-bridge'

/** In the setup program's window `desktopApi` is the setup bridge, not the client's. */
export const setupApi = () => globalThis.desktopApi as unknown as SetupApi | undefined
