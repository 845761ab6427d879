/** Listeners for `v-on`: the second click of a double click and the repeats of a held key do nothing. */
export const singlePress = (action: () => unknown) => ({
  click: (event: MouseEvent) => event.detail < 2 && action(),
  keydown: (event: KeyboardEvent) => event.repeat && event.key === 'Enter' && event.preventDefault(),
})
