import { render } from 'vitest-browser-vue'
import { defineComponent, h, type VNodeChild } from 'vue'
import { NextContextMenuProvider, NextDialogProvider, NextFeedbackProvider } from '..'

/** Renders content as the research app does: inside its root, with its providers and the overlay container. */
export function renderInResearch(setup: () => () => VNodeChild) {
  const Content = defineComponent({ setup })
  const within = (provider: object, child: VNodeChild) => h(provider, () => child)
  return render({
    render: () =>
      h('main', { class: 'yune-next-root', 'data-theme': 'dark' }, [
        within(NextFeedbackProvider, within(NextContextMenuProvider, within(NextDialogProvider, h(Content)))),
        h('div', { id: 'yune-next-overlay-root' }),
      ]),
  })
}

export const layerOf = (selector: string) => Number(getComputedStyle(document.querySelector(selector)!).zIndex)
