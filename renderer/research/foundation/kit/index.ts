/** The controls of every research screen. */
export { default as Button } from './Button.vue'

export { default as Dialog } from './overlays/Dialog.vue'
export { default as NextDialogProvider } from './overlays/NextDialogProvider.vue'
export { default as Tooltip } from './overlays/Tooltip'
export { usePopupLayerStyle } from './overlays/use-dialog-layer'
export { useDialogs, type DialogService } from './overlays/use-dialogs'
export { overlayPortalTarget } from './overlays/overlay-root'
export { useHoverPopover } from './overlays/use-hover-popover'

export { default as FeedbackHost } from './notices/FeedbackHost.vue'
export { default as FeedbackMessage } from './notices/FeedbackMessage.vue'
export { default as NextFeedbackProvider } from './notices/NextFeedbackProvider.vue'
export { default as NextFeedbackScope } from './notices/NextFeedbackScope.vue'
export { makeScopeKey, type FeedbackController } from './notices/feedback-store'
export { useFeedback } from './notices/use-feedback'

export { default as DateInput } from './fields/DateInput.vue'
export { default as Input } from './fields/Input.vue'
export { default as NumberInput } from './fields/NumberInput.vue'
export { default as Select } from './fields/Select.vue'
export { default as Textarea } from './fields/Textarea.vue'
export type { SelectOption } from './fields/select-options'

export { default as Dropdown } from './menus/Dropdown.vue'
export { default as DropdownItem } from './menus/DropdownItem.vue'
export { default as NextContextMenuProvider } from './menus/NextContextMenuProvider.vue'
export { useContextMenu, type ContextMenuEntry } from './menus/use-context-menu'

export { default as OverflowName } from './names/OverflowName.vue'
export { default as OverflowReveal } from './names/OverflowReveal.vue'
export { default as SessionLabel } from './names/SessionLabel.vue'

export { default as BrandLogo } from './marks/BrandLogo.vue'
export { default as ChannelIcon } from './marks/ChannelIcon.vue'
export { default as FileTypeIcon } from './marks/FileTypeIcon.vue'

export { acquireOverlayScrollbars } from './scrollbars/shared-layer'
export { IM_PROVIDERS, type ImProvider } from './marks/im-providers'
