import type { TavrinStore } from '../../shell/contracts';
import type { CardScope } from './cardScope';

/** Delay in milliseconds before an entry shows that a change is pending. Most changes are sent sooner. */
const pendingDelay = 1000;

/** Shows pending changes after a delay, and their completion immediately. Created once for all cards. */
export function makeQueueFollower(TavrinStore: TavrinStore, redraw: (card: CardScope) => void) {
  const timers = new Map<CardScope, ReturnType<typeof setTimeout>>();
  const read = (card: CardScope) => {
    if (TavrinStore.getQueue().length === 0) return [];
    const { uuid } = card.listEntry$.getValue();
    return TavrinStore.getQueuedActionsFor({ resource: 'LIST_ENTRY', identifiers: { uuid, listId: card.list$.getValue().id } });
  };
  function show(card: CardScope) {
    timers.delete(card);
    const queued = read(card);
    if (queued.length === 0 && card.queuedActions.length === 0) return;
    card.queuedActions = queued;
    redraw(card);
  }
  return {
    update(card: CardScope) {
      if (read(card).length === 0) {
        if (card.queuedActions.length > 0) show(card);
      } else if (!timers.has(card)) timers.set(card, setTimeout(show, pendingDelay, card));
    },
    end(card: CardScope) {
      clearTimeout(timers.get(card));
      timers.delete(card);
    },
  };
}
