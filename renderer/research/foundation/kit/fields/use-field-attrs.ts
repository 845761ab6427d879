import { computed, useAttrs } from 'vue'

/** Class and style stay with the frame, so that the styles of a screen reach it; all else belongs to the control. */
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
