import { wait } from '../../../shared/utils/wait';

/** The maximum time in ms for which user activity delays a background read. */
const LONGEST_PAUSE = 2000;
const BETWEEN_LOOKS = 50;

/** Delays reading a long list while the user is active, because it takes seconds of CPU time and would slow down every key press. */
export function makeReadPriority(isUserActive: () => boolean) {
  const needs = new Set<{ listId?: number }>();
  const isNeeded = (listId: number) => [...needs].some((need) => need.listId === undefined || need.listId === listId);

  return {
    /** Marks the entries of a list, or of all lists, as needed until the returned function is called. */
    need(listId?: number): () => void {
      const need = { listId };
      needs.add(need);
      return () => void needs.delete(need);
    },

    /** Called between two parts of a read. Resolves when the user is inactive, or when the entries are needed. */
    async pause(listId: number, hasWaitingWrites: () => boolean) {
      const latest = Date.now() + LONGEST_PAUSE;
      while (isUserActive() && !hasWaitingWrites() && !isNeeded(listId) && Date.now() < latest) await wait(BETWEEN_LOOKS);
    },
  };
}
export type ReadPriority = ReturnType<typeof makeReadPriority>;
