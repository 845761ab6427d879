export const LIVE_CLI_GUIDE = ''
export const protocolPage = (_name: string): string | undefined => undefined
