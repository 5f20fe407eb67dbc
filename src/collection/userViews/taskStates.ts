/*
 * Offers one task state field for a view over many lists, and translates its states to and from
 * the category ids of each list. `setUp` replaces the empty category field among the default
 * elements with a field whose states are merged from all task lists, and keeps it current through
 * `followStates`. `keyOf` ties both directions together: the keys made while merging are the ones
 * that `toIds` and `toKeys` look up later.
 */
import { isEqual, sortBy } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { ElementCategoryName, List, ListElement, PredefinedCategory } from '../../shared/records';
import type { VirtualCategory, VirtualElement, VirtualTaskStates } from '../contracts';

/**
 * Returns a key that is equal for the same state in all lists. "To do" and "Done" have tags, since lists can rename them. All other
 * states are compared by name.
 */
function keyOf({ name, resourceTags }: PredefinedCategory): string {
  const role = resourceTags?.find(({ tag }) => tag === 'todo' || tag === 'done');
  return role?.tag ?? `name:${name.trim().toLowerCase()}`;
}

/**
 * Deprecated states are left out here for merging and for both translations, so no key leads to a
 * deprecated id.
 */
const statesOf = ({ elementData }: ListElement) => (elementData?.predefinedCategories ?? []).filter(({ deprecated_at }) => !deprecated_at);

/** Merges the states of the given fields without duplicates, from "To do" to "Done". */
export function mergeTaskStates(taskElements: readonly ListElement[]): VirtualCategory[] {
  const states = new Map<string, VirtualCategory & { listIds: number[] }>();
  for (const element of taskElements) {
    for (const state of statesOf(element)) {
      const key = keyOf(state);
      // The first field that has a state determines its name and colour. Later ones only add their
      // list id.
      const merged = states.get(key) ?? { key, name: state.name, colorHex: state.colorHex ?? undefined, listIds: [] };
      merged.listIds.push(element.listId);
      states.set(key, merged);
    }
  }
  // The sort is stable, so the states between "To do" and "Done" stay in the order in which they
  // were first met.
  return sortBy([...states.values()], ({ key }) => (key === 'todo' ? 0 : key === 'done' ? 2 : 1));
}

/** Default hooks of `VirtualElementsService`. Categories cannot be compared across lists, but task states can. */
module('tavrin.collection').factory(
  'VirtualTaskStates',
  inject(
    ['$translate', 'TavrinStore', 'WorkspacesAndListsLiveCache', 'utils'],
    ($translate, TavrinStore, { lists$ }, utils): VirtualTaskStates => {
      const getCategories = () => Object.values(TavrinStore.getEcMap());
      const idOf = (categoryName: ElementCategoryName) => getCategories().find(({ name }) => name === categoryName)!.id;
      const findElement = ({ list, listElements }: { list: List; listElements: readonly ListElement[] }) =>
        utils.getTaskData({ list, listElements, elementcategories: getCategories() })?.listElement;

      /** Calls back with the states of all task lists, and again whenever a list or field changes. */
      function followStates(callback: (states: VirtualCategory[]) => void) {
        const taskLists$ = ObservableValue.withOptions<List[]>([], { distinctUntilChanged: true });
        const stopLists = lists$.stream((lists) => taskLists$.setValue(lists.filter((list) => utils.isTaskList({ list }))));
        let stopFields: (() => void)[] = [];
        // Loads can overlap and finish in any order. If load 1 ends after load 2 has started, 1 no
        // longer equals the counter and its result is dropped.
        let latestRequest = 0;

        async function reload() {
          const request = ++latestRequest;
          const loadTaskElement = async (list: List) =>
            findElement({ list, listElements: await TavrinStore.elements({ listId: list.id }).load() });
          // Lists whose fields fail to load are left out. The view reports the failure when it loads the list.
          const results = await Promise.allSettled(taskLists$.getValue().map(loadTaskElement));
          // Drops failed loads and also lists in which no task field was found.
          const elements = results.flatMap((result) => (result.status === 'fulfilled' && result.value) || []);
          if (request === latestRequest) callback(mergeTaskStates(elements));
        }
        const stopReloading = taskLists$.stream((lists) => {
          // The old subscriptions have to end first, or lists that are gone would still trigger
          // reloads and the others would do so several times.
          for (const stop of stopFields) stop();
          stopFields = lists.map(({ id: listId }) => TavrinStore.elements({ listId }).subscribe(() => void reload()));
          // Needed even without any task list: no field subscription exists then, and the callback
          // still has to receive an empty array.
          void reload();
        });
        return () => {
          // Outdates a load that is still running, so the callback is not called after the stop.
          latestRequest++;
          for (const stop of [stopLists, stopReloading, ...stopFields]) stop();
        };
      }

      return {
        setUp({ virtualElements$, fallback }) {
          const elements = fallback();
          const labels = elements.find(
            ({ elementcategory, elementData }) => elementcategory === idOf('Categories') && !elementData?.predefinedCategories?.length,
          );
          // Without a category field that lacks its own states there is nothing to follow, so the
          // elements are set once and no stop function is returned.
          if (!labels) return void virtualElements$.setValue(elements);

          const date: VirtualElement = {
            key: 'first-date-element',
            name: $translate.instant('ELEMENTCATEGORIES.DATE'),
            elementcategory: idOf('Date'),
          };
          const withDate = elements.some(({ elementcategory }) => elementcategory === date.elementcategory)
            ? elements
            : [...elements, date];
          return followStates((predefinedCategories) => {
            // Keeps the key of the replaced field, so filters that refer to it still find it.
            const stage = {
              ...labels,
              name: $translate.instant('USER_VIEWS.STAGE'),
              isTaskState: true,
              elementData: { predefinedCategories },
            };
            const next = withDate.map((element) => (element === labels ? stage : element));
            // A reload often yields the same states. Comparing by content spares the observers an
            // update.
            if (!isEqual(next, virtualElements$.getValue())) virtualElements$.setValue(next);
          });
        },
        findElement,
        // The result has the length and order of the keys, with null for each state that this list
        // lacks.
        toIds: ({ listElement, virtualCategoryKeys }) =>
          virtualCategoryKeys.map((key) => statesOf(listElement).find((state) => keyOf(state) === key)?.id ?? null),
        toKeys: ({ listElement, categoryIds }) =>
          categoryIds.map((id) => {
            const state = statesOf(listElement).find((candidate) => candidate.id === id);
            return state ? keyOf(state) : null;
          }),
      };
    },
  ),
);
