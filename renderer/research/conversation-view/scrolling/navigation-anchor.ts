/** The anchor of a conversation turn, and its preview text. */
export const navigationAnchorId = (kind: 'anchor' | 'preview', key: string): string => `yune-navigation-${kind}:${key}`
