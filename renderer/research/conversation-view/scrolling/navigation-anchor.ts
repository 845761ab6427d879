/** Where a round of the conversation begins, and the text that stands for it in a preview. */
export const navigationAnchorId = (kind: 'anchor' | 'preview', key: string): string => `yune-navigation-${kind}:${key}`
