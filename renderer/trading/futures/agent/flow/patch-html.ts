/**
 * Makes the children of `target` equal to those of `source`, replacing only what differs. A growing reply is then laid
 * out only at its end, and selected text, scroll positions and opened tables before that survive.
 */
function patchChildren(target: Node, source: Node): void {
  const present = [...target.childNodes]
  const wanted = [...source.childNodes]
  for (const [at, node] of wanted.entries()) {
    const old = present.at(at)
    if (!old) target.appendChild(node)
    else if (old.isEqualNode(node)) continue
    else if (old instanceof Element && old.cloneNode().isEqualNode(node.cloneNode())) patchChildren(old, node)
    else old.replaceWith(node)
  }
  for (const node of present.slice(wanted.length)) node.remove()
}

/** `html` must come from the chat's renderers, which escape all agent and user text. */
export function patchHtml(target: HTMLElement, html: string): void {
  const template = document.createElement('template')
  template.innerHTML = html
  patchChildren(target, template.content)
}
