/** Whether text in the element is selected. The click that ends a drag over it is then no click on the element. */
export function holdsSelection(element: Element): boolean {
  const selection = getSelection()
  return !!selection && !selection.isCollapsed && selection.containsNode(element, true)
}
