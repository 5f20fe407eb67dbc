import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/screen';
import type { ListEntry } from '../../shared/records';

interface EntryModel {
  load(): PromiseLike<ListEntry>;
  subscribe(callback: (entry: ListEntry) => void, options: { catchUp: true }): () => void;
}

/**
 * Follows an entry, and returns a function that reloads it. Needed for data that arrives without an event, such as the values of a
 * new field.
 */
export function followEntry(scope: angular.IScope, model: EntryModel, initial: ListEntry) {
  const listEntry$ = ObservableValue<ListEntry>(initial);
  let isReloading = false;
  let isOutdated = false;

  onScopeEnd(
    scope,
    model.subscribe(
      (entry) => {
        isOutdated = true;
        listEntry$.setValue(entry);
      },
      { catchUp: true },
    ),
  );

  async function reload() {
    isOutdated = true;
    if (isReloading) return;
    isReloading = true;
    try {
      while (isOutdated) {
        isOutdated = false;
        const loaded = await model.load();
        // The response may have been read before a change that has arrived in the meantime.
        if (!isOutdated) listEntry$.setValue(loaded);
      }
    } catch (error) {
      console.info(error); // keep showing the current data
    }
    isReloading = false;
  }

  return { listEntry$, reload };
}
