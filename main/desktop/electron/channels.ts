/** The two ways between a page's bridge script and the main process. */
export const CALL = 'corvane:call'
export const EVENT = 'corvane:event'

/** A refusal crosses as a value: the runtime would put its own words in front of an error's message. */
export type CallAnswer = { value: unknown } | { refused: string }

/** The command-line argument by which the main process tells a page's bridge script its facts. */
export const FACTS = '--corvane-facts='
