import { computed, useAttrs } from 'vue'

/** Class and style go on the wrapper, so that a page's styles reach it; all other attributes go on the control. */
export function useFieldAttrs() {
  const attrs = useAttrs()
  return {
    frame: computed(() => ({ class: attrs.class, style: attrs.style as string | undefined })),
    control: computed(() => {
      const { class: _class, style: _style, ...rest } = attrs
      return rest
    }),
  }
}
