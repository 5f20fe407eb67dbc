/*
 * Holds the filter of a user view while it is edited and stores it in the view's settings once
 * changes pause. Each change updates the empty flag at once, while the debounced copy and the save
 * wait for the quiet time.
 */
import { ObservableValue } from '../binding/observableValue';
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import type { FilterTree } from '../shared/records';
import { isFilterEmpty } from '../shared/utils/filters/filterTrees';

/** Milliseconds to wait after the last change before the filter is stored in its view. */
const quiet = 500;

module('tavrin.viewModi').factory(
  'UserViewFilterLogic',
  inject([], () => ({ userView, initialFilterTree }) => {
    // An empty filter passed in counts as none, so the stored one is used. If the view has no
    // settings either, the filter starts as an empty object.
    const initial = isFilterEmpty(initialFilterTree) ? userView.getSettings()?.filterTree : initialFilterTree;
    const virtualFilterTree$ = ObservableValue<FilterTree>(initial ?? {});
    const filterIsEmpty$ = ObservableValue<boolean>(isFilterEmpty(virtualFilterTree$.getValue()));
    const debouncedVirtualFilterTree$ = ObservableValue.debounce(virtualFilterTree$, quiet);

    let timer: ReturnType<typeof setTimeout> | undefined;
    // The returned function only ends the subscription. It leaves a running timer alone, so
    // `destroy` does not cancel a pending save.
    const stop = virtualFilterTree$.onChange((filterTree) => {
      filterIsEmpty$.setValue(isFilterEmpty(filterTree));
      clearTimeout(timer);
      // also save the last change if its screen is already closed
      timer = setTimeout(() => {
        userView.extendSettings({ filterTree });
        userView.save().catch((error) => console.error(error));
      }, quiet);
    });

    return {
      virtualFilterTree$,
      debouncedVirtualFilterTree$: debouncedVirtualFilterTree$.readOnly(),
      filterIsEmpty$: filterIsEmpty$.readOnly(),
      // Goes through the same observable as any other change, so the empty filter is saved after
      // the quiet time too.
      clearFilter: () => virtualFilterTree$.setValue({}),
      destroy: stop,
    };
  }),
);
