let height = 0;

/** Pixels at the lower edge of the window that toasts cover. Grids and lists can be scrolled so much further, to show their last rows. */
export const getCoveredBottom = () => height;

export function setCoveredBottom(pixels: number) {
  if (pixels === height) return;
  height = pixels;
  document.body.style.setProperty('--covered-bottom', `${pixels}px`);
}
