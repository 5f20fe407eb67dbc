import { union } from 'lodash-es';
import type { Uuid } from '../../shared/records';
import type { ToastService } from '../../ui/contracts';

/**
 * Adds up the entries that several undos have kept while the message is shown, since pasted lines are undone one by one. An entry that is
 * kept again after a redo counts once.
 */
export function makeKeptEntriesCounter({ toasts$ }: Pick<ToastService, 'toasts$'>) {
  const kept = new Map<string, readonly Uuid[]>();
  return (listName = '', uuids: readonly Uuid[] = []) => {
    const uniqueKey = `keptEntries ${listName}`;
    const shown = toasts$.getValue().find((toast) => toast.uniqueKey === uniqueKey);
    const all = union(shown && kept.get(listName), uuids);
    kept.set(listName, all);
    shown?.dismiss();
    return { uniqueKey, total: all.length };
  };
}
