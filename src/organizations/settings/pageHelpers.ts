import type { ObservableValue as Observable, ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed, onScopeEnd } from '../../binding/screen';
import { mergeChanges } from '../../shared/utils/entries/mergeChanges';
import type { DialogPage } from '../../ui/contracts';

const SEARCH_DELAY = 200;

/** Provides the text of a search field, and a debounced copy for filtering. */
export function makeSearch(scope: angular.IScope) {
  const query$ = ObservableValue('');
  return { query$, settledQuery$: computed(scope, [ObservableValue.debounce(query$, SEARCH_DELAY)], (query) => query.trim()) };
}

/** An editable copy of a stored value. It follows the changes of others, and keeps those that the user has not saved yet. */
export function makeDraft<Value>(scope: angular.IScope, stored$: ReadOnlyObservableValue<Value>): Observable<Value> {
  const draft$ = ObservableValue(stored$.getValue());
  onScopeEnd(
    scope,
    stored$.onChange((stored, former) => draft$.setValue(mergeChanges(former, draft$.getValue(), stored) as Value)),
  );
  return draft$;
}

/** Follows a record when its collection is reloaded, and closes the page when the record is gone. */
export function followRecord<Item extends { id: number }>(
  scope: angular.IScope,
  page: DialogPage,
  initial: Item,
  items$: ReadOnlyObservableValue<readonly Item[]>,
): ReadOnlyObservableValue<Item> {
  const item$ = ObservableValue(initial);
  onScopeEnd(
    scope,
    items$.onChange((items) => {
      const item = items.find(({ id }) => id === initial.id);
      if (item) return item$.setValue(item);
      page.cancel();
    }),
  );
  return item$.readOnly();
}

/** Wraps a click handler. Cancelling a question changes nothing, and the sender of a failed request has reported it. */
export const handled =
  <Parameters extends unknown[]>(action: (...parameters: Parameters) => PromiseLike<unknown>) =>
  (...parameters: Parameters): void =>
    void action(...parameters).then(undefined, (reason) => reason instanceof Error && console.error(reason));

/** A switch that shows the stored value. It does not change on a click, but when the organization has been reloaded. */
export interface SwitchRow {
  id: string;
  title: string;
  isOn: boolean;
  iconClassNames?: string;
  toggle(): void;
}
