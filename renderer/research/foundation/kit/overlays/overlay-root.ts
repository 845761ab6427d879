/** The container of all overlays, so that they inherit the research theme. */
export const overlayPortalTarget = (): HTMLElement =>
  document.getElementById('yune-next-overlay-root') ?? document.getElementById('yune-overlay-root') ?? document.body
