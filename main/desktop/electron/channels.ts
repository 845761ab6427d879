/** The two IPC channels between a page's bridge script and the main process. */
export const CALL = 'corvane:call'
export const EVENT = 'corvane:event'

/** An error is returned as a value: Electron would prefix the message of a thrown one. */
export type CallResult = { value: unknown } | { refused: string }

/** The command-line argument that carries the bridge script's configuration. */
export const FACTS = '--corvane-facts='
