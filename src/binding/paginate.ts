import type { ReadOnlyObservableValue } from './contracts';
import { ObservableValue } from './observableValue';
import { computed } from './screen';

/** Shows the first rows of a list; `showMore` adds `step` rows. */
export function paginate<Item>(scope: angular.IScope, all$: ReadOnlyObservableValue<readonly Item[]>, size: number, step = size) {
  const limit$ = ObservableValue(size);
  return {
    all$,
    shown$: computed(scope, [all$, limit$], (all, limit) => all.slice(0, limit)),
    hasMore$: computed(scope, [all$, limit$], ({ length }, limit) => length > limit),
    showMore: () => limit$.setValue(limit$.getValue() + step),
    reset: () => limit$.setValue(size),
  };
}
