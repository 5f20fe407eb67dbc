import type { Unsubscribe } from '../../binding/contracts';
import type { TavrinStore } from '../../shell/contracts';

/** Asks the SDK to report entries that only get another number in short form (`withRenumbered`), as long as the tree is open. */
export function followTree(store: Pick<TavrinStore, 'followTree'>, listId: number): Unsubscribe {
  const notify = (isOver: boolean) => void store.followTree({ listId, isOver }).catch(console.warn);
  notify(false);
  return () => notify(true);
}
