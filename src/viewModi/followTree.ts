import type { Unsubscribe } from '../binding/contracts';
import type { TavrinStore } from '../shell/contracts';

/** Of entries that only get another number, this page is then told no more than that (`withRenumbered`). */
export function followTree(store: Pick<TavrinStore, 'followTree'>, listId: number): Unsubscribe {
  const tell = (isOver: boolean) => void store.followTree({ listId, isOver }).catch(console.warn);
  tell(false);
  return () => tell(true);
}
