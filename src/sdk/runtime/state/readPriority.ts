import { wait } from '../../../shared/utils/wait';

/** The longest time in ms that user activity can delay the next part of a read that nobody waits for. */
const LONGEST_PAUSE = 2000;
const BETWEEN_LOOKS = 50;

/** Reading a long list takes seconds of the processor and the disk, which the user would feel with every key. */
export function makeReadPriority(isUserActive: () => boolean) {
  const needs = new Set<{ listId?: number }>();
  const isNeeded = (listId: number) => [...needs].some((need) => need.listId === undefined || need.listId === listId);

  return {
    /** Somebody waits for the entries of the list, or of all lists, until the returned function is called. */
    need(listId?: number): () => void {
      const need = { listId };
      needs.add(need);
      return () => void needs.delete(need);
    },

    /** Called between two parts of a read. Resolves when the user rests, or when somebody needs the entries. */
    async pause(listId: number, hasWaitingWrites: () => boolean) {
      const latest = Date.now() + LONGEST_PAUSE;
      while (isUserActive() && !hasWaitingWrites() && !isNeeded(listId) && Date.now() < latest) await wait(BETWEEN_LOOKS);
    },
  };
}
export type ReadPriority = ReturnType<typeof makeReadPriority>;
