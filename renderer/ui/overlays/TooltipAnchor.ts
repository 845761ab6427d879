import { injectTooltipRootContext } from 'reka-ui'
import { defineComponent, type PropType } from 'vue'

/** Registers an existing element as the trigger of the surrounding Reka tooltip. */
export default defineComponent(
  (props: { id: string; element: HTMLElement }) => {
    const context = injectTooltipRootContext()
    context.contentId = props.id
    context.onTriggerChange(props.element)
    return () => null
  },
  {
    props: { id: { type: String, required: true }, element: { type: Object as PropType<HTMLElement>, required: true } },
  },
)
