import type { Uuid } from '../../shared/records';
import type { ToastService } from '../../ui/contracts';

/**
 * Adds up the entries that several undos have kept while the message is shown, since pasted lines are undone one by one. An entry that is
 * kept again after a redo counts once.
 */
export function makeKeptEntriesCounter({ toasts$ }: Pick<ToastService, 'toasts$'>) {
  const counts = new Map<string, { total: number; uuids: ReadonlySet<Uuid> }>();
  return (listName = '', count = 0, uuids: readonly Uuid[] = []) => {
    const uniqueKey = `keptEntries ${listName}`;
    const shown = toasts$.getValue().find((toast) => toast.uniqueKey === uniqueKey);
    const earlier = (shown && counts.get(listName)) ?? { total: 0, uuids: new Set() };
    const total = earlier.total + count - uuids.filter((uuid) => earlier.uuids.has(uuid)).length;
    counts.set(listName, { total, uuids: new Set([...earlier.uuids, ...uuids]) });
    shown?.dismiss();
    return { uniqueKey, total };
  };
}
