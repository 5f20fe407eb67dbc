import type { QueuedAction } from '../contracts';

/** Settings in which the client stores what was opened or searched. */
const notes = new Set(['recentListShortIds', 'recentListEntries', 'recentGlobalSearchQueries', 'releaseNotesWatermark']);

const isNote = ({ action, error, payload }: QueuedAction) =>
  action === 'UPDATE_USER_SETTINGS' && !error && Object.keys(payload ?? {}).every((key) => notes.has(key));

/** Returns the queued changes that the user has made deliberately. */
export const changesOfUser = (queue: readonly QueuedAction[]): readonly QueuedAction[] => queue.filter((action) => !isNote(action));
