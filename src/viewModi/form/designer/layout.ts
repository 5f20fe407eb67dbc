const pageWidth = 510;

/** Returns the space to the right of the pages with which the last page can scroll to the middle of the view. */
export function getCanvasMargin(containerWidth: number, pageCount: number): number {
  if (pageCount <= 1) return 0;
  const gap = Math.max(0, (containerWidth - pageWidth * pageCount) / 2);
  return Math.max(0, Math.round(containerWidth / 2) - pageWidth / 2 - gap);
}
