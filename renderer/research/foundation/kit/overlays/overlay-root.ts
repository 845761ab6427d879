/** Where every overlay is drawn, so that it inherits the research theme. */
export const overlayPortalTarget = (): HTMLElement =>
  document.getElementById('yune-next-overlay-root') ?? document.getElementById('yune-overlay-root') ?? document.body
