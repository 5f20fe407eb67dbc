let height = 0;

/**
 * The height in pixels that toasts cover at the bottom of the window. Grids and lists add this space at the end, so that their last
 * rows can be scrolled into view.
 */
export const getCoveredBottom = () => height;

export function setCoveredBottom(pixels: number) {
  if (pixels === height) return;
  height = pixels;
  document.body.style.setProperty('--covered-bottom', `${pixels}px`);
}
