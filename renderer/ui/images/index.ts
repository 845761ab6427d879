/** Each image follows the theme of its container. */
export { default as closeIconUrl } from './close.svg'
/** @public The check box itself takes these two from its style sheet. */
export { default as checkboxCheckedUrl } from './checkbox-checked.svg'
/** @public */
export { default as checkboxUncheckedUrl } from './checkbox-unchecked.svg'
export { default as brandAnimationUrl } from './brand-animation.svg'
