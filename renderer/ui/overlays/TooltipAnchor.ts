import { injectTooltipRootContext } from 'reka-ui'
import { defineComponent } from 'vue'

/** Registers an existing element as the trigger of the surrounding Reka tooltip. */
export default defineComponent(
  (props: { id: string; element: HTMLElement }) => {
    const context = injectTooltipRootContext()
    context.contentId = props.id
    context.onTriggerChange(props.element)
    return () => null
  },
  { props: ['id', 'element'] },
)
