/** The main process's own sentence, without what the bridge puts in front of it. */
export function bridgeErrorText(error: unknown, fallback: string): string {
  if (!(error instanceof Error)) return fallback
  return error.message.replace(/^Error invoking remote method '[^']*': (Error: )?/, '')
}
