/** Whether text in the element is selected. The click that ends a drag over it is then no click on the element. */
export function holdsSelection(element: Element): boolean {
  const selection = getSelection()
  return !!selection && !selection.isCollapsed && selection.containsNode(element, true)
}

/**
 * The listeners of a card that a click chooses, and in which only some text can be selected. A press on the rest of it
 * keeps what was selected before, which would pass for this click's own selection.
 */
export const choosingCard = (choose: () => void) => ({
  mousedown({ button }: MouseEvent) {
    if (button === 0) getSelection()?.removeAllRanges()
  },
  click({ currentTarget, detail }: MouseEvent) {
    const isByKeyboard = detail === 0
    if (isByKeyboard || !holdsSelection(currentTarget as Element)) choose()
  },
})
