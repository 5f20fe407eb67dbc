export const maxWidthOfTab = 200;

/** Estimated from the name, because measuring would mean drawing every tab first. In pixels. */
const estimateWidth = ({ name }: { name: string }) => Math.min(maxWidthOfTab, 38 + 8 * name.length);

/** How many of the first views have room beside what is there already. */
export function countFittingTabs(views: readonly { name: string }[], availableWidth: number, takenWidth: number): number {
  let total = takenWidth;
  const overflow = views.findIndex((view) => {
    total += estimateWidth(view);
    return total >= availableWidth;
  });
  return overflow === -1 ? views.length : overflow;
}
