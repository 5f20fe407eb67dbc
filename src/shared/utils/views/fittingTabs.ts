export const maxWidthOfTab = 200;

/** Estimates the width in pixels from the name. Measuring it would require rendering every tab first. */
const estimateWidth = ({ name }: { name: string }) => Math.min(maxWidthOfTab, 38 + 8 * name.length);

/** Returns how many of the first views fit next to the existing content. */
export function countFittingTabs(views: readonly { name: string }[], availableWidth: number, takenWidth: number): number {
  let total = takenWidth;
  const overflow = views.findIndex((view) => {
    total += estimateWidth(view);
    return total >= availableWidth;
  });
  return overflow === -1 ? views.length : overflow;
}
