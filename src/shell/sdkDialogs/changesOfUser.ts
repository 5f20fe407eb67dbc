import type { QueuedAction } from '../contracts';

/** Settings in which the client notes what was opened or searched. */
const notes = new Set(['recentListShortIds', 'recentListEntries', 'recentGlobalSearchQueries', 'releaseNotesWatermark']);

const isNote = ({ action, error, payload }: QueuedAction) =>
  action === 'UPDATE_USER_SETTINGS' && !error && Object.keys(payload ?? {}).every((key) => notes.has(key));

/** Filters the queued changes down to those that the user made on purpose. */
export const changesOfUser = (queue: readonly QueuedAction[]): readonly QueuedAction[] => queue.filter((action) => !isNote(action));
