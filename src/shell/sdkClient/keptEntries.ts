import type { ToastService } from '../../ui/contracts';

/** Adds up the entries that several undos have kept while the message is shown, since pasted lines are undone one by one. */
export function makeKeptEntriesCounter({ toasts$ }: Pick<ToastService, 'toasts$'>) {
  const counts = new Map<string, number>();
  return (listName = '', count = 0) => {
    const uniqueKey = `keptEntries ${listName}`;
    const shown = toasts$.getValue().find((toast) => toast.uniqueKey === uniqueKey);
    const total = count + ((shown && counts.get(listName)) ?? 0);
    counts.set(listName, total);
    shown?.dismiss();
    return { uniqueKey, total };
  };
}
