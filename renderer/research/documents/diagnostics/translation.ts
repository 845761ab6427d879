export type Translation = readonly [zhTW: string, en: string]

/** Keyed by the exact message. */
export type Messages = Record<string, Translation>

export type MessagesByCode = Record<string, Messages>
