import { isEqual } from 'lodash-es';

interface WithSettings {
  settings?: Record<string, unknown> | null;
}

/**
 * The page gets a copy of each view with every load and change, and that of a mind map has a place for each of its entries. While
 * they are the same as those of `holder`, only its own stay in memory. Places are therefore replaced, never changed.
 */
export function shareNodePositions(copy: WithSettings, holder: WithSettings): void {
  const held = holder.settings?.nodePositions;
  if (copy.settings && held && isEqual(copy.settings.nodePositions, held)) copy.settings.nodePositions = held;
}
