import { isEqual } from 'lodash-es';

interface WithSettings {
  settings?: Record<string, unknown> | null;
}

/**
 * Reduces the memory of mind maps. The page receives a copy of each view with every load and change, which contains the positions of
 * all nodes. If they are the same as those of `holder`, its object is reused. So never modify positions in place.
 */
export function shareNodePositions(copy: WithSettings, holder: WithSettings): void {
  const held = holder.settings?.nodePositions;
  if (copy.settings && held && isEqual(copy.settings.nodePositions, held)) copy.settings.nodePositions = held;
}
