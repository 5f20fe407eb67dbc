import type { View } from '../../../shared/records';
import type { Changes, Load, Subscribe } from '../../contracts';

type Compare = (first: View, second: View) => number;

export const bySortOrder: Compare = (first, second) => first.sortOrder - second.sortOrder;
/** Several views of a user may have the same position. */
export const bySortOrderAndUuid: Compare = (first, second) =>
  bySortOrder(first, second) || (first.uuid < second.uuid ? -1 : first.uuid > second.uuid ? 1 : 0);

/** Returns the views after a change, sorted and without archived ones. */
export function applyChanges(views: readonly View[], { added, changed, removed }: Changes<View>, compare: Compare): View[] {
  const arrived = [...(added ?? []), ...(changed ?? [])];
  const replaced = new Set(arrived.map(({ uuid }) => uuid));
  const gone = new Set((removed ?? []).map(({ uuid }) => uuid));
  return [...arrived, ...views.filter(({ uuid }) => !replaced.has(uuid))]
    .filter((view) => !gone.has(view.uuid) && !view.deprecated_at)
    .sort(compare);
}

interface Options {
  load: Load<View[]>;
  subscribe: Subscribe<Changes<View>>;
  compare: Compare;
  /** Set if the loader does not return the views in their order. */
  sortLoaded?: boolean;
}

/** Passes the current views immediately and after every change. */
export const makeViewStream =
  ({ load, subscribe, compare, sortLoaded }: Options): Subscribe<View[]> =>
  (observer) => {
    let views: View[] = [];
    let isStopped = false;
    const show = (next: View[]) => {
      views = next;
      observer(views);
    };

    const unsubscribe = subscribe((changes) => show(applyChanges(views, changes, compare)));
    load().then(
      (loaded) => {
        if (!isStopped) show(sortLoaded ? [...loaded].sort(compare) : loaded);
      },
      // the stream reports changes even if the first load fails
      () => {},
    );

    return () => {
      isStopped = true;
      unsubscribe();
    };
  };
