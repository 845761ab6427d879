/** Each image follows the theme of its container. */
export { default as closeIconUrl } from './close.svg'
export { default as checkboxCheckedUrl } from './checkbox-checked.svg'
export { default as checkboxUncheckedUrl } from './checkbox-unchecked.svg'
export { default as brandAnimationUrl } from './brand-animation.svg'
