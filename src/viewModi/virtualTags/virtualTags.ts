/*
 * Wraps the virtual fields supplied by VirtualTaskStates and inserts a field with merged tags
 * behind the stage. The wrapped service writes its fields to a private observable. From there, a
 * computed value picks the tag field of each list, merges the tags by name and hands the result to
 * the caller's observable. The name-based keys made while merging are also what toIds and toKeys
 * translate to and from the IDs of a single list.
 */
import { uniq } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { computed, onScopeEnd } from '../../binding/screen';
import type { VirtualCategory, VirtualElement, VirtualTaskStates } from '../../collection/contracts';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { ListElement, PredefinedCategory } from '../../shared/records';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';
import { findByResourceTag } from '../../shared/utils/entries/tasks';
import { distinct, followListElements, type ListWithElements } from '../userViewShared/userViewFrame';

/**
 * The same tag can have another ID in each list, so the name identifies it: " Press" and "press"
 * both give "name:press".
 */
const keyOf = ({ name }: PredefinedCategory) => `name:${name.trim().toLowerCase()}`;
const tagsOf = ({ elementData }: ListElement) => (elementData?.predefinedCategories ?? []).filter(({ deprecated_at }) => !deprecated_at);

/** Merges tags with the same name. They get the colour of the first one. */
function mergeTags(elements: readonly ListElement[]): VirtualCategory[] {
  // A Map keeps the position of a key that is set again, so tags stay in the order in which they
  // first occur.
  const merged = new Map<string, VirtualCategory>();
  for (const element of elements) {
    for (const tag of tagsOf(element)) {
      const known = merged.get(keyOf(tag)) ?? { key: keyOf(tag), name: tag.name, colorHex: tag.colorHex ?? undefined };
      // Two tags of one list can share a key, and uniq then keeps the list from being named twice.
      merged.set(known.key, { ...known, listIds: uniq([...(known.listIds ?? []), element.listId]) });
    }
  }
  return [...merged.values()];
}

/**
 * Adds the tags of projects to the virtual fields of the project edition. They come from the field marked as "tags", or else from the
 * first category field other than the stage.
 */
lazyModule('tavrin.corvano.virtualTags').factory(
  'VirtualTags',
  inject(
    ['$injector', '$rootScope', '$translate', 'TavrinStore', 'VirtualTaskStates', 'WorkspacesAndListsLiveCache'],
    ($injector, $rootScope, $translate, TavrinStore, VirtualTaskStates, { lists$ }): VirtualTaskStates => {
      function findElement(source: ListWithElements) {
        const stage = VirtualTaskStates.findElement(source);
        const labels = source.listElements.filter(
          (element) => element !== stage && getElementCategoryName(element, TavrinStore.getEcMap()) === 'Categories',
        );
        // Undefined if the list has no suitable field. The flatMap below drops such lists.
        return findByResourceTag(labels, { appType: 'corvano', tag: 'tags' }) ?? labels[0];
      }

      return {
        setUp({ virtualElements$, fallback }) {
          const $scope = $rootScope.$new();
          const defaults$ = ObservableValue<VirtualElement[]>();
          const stopDefaults = VirtualTaskStates.setUp({ virtualElements$: defaults$ as typeof virtualElements$, fallback });
          // The tags take their place and category from the stage, so no lists are followed until
          // there is one.
          const stageLists$ = computed($scope, [defaults$, lists$], (elements, lists) =>
            elements?.some(({ isTaskState }) => isTaskState) ? lists : [],
          );

          const withTags$ = computed(
            $scope,
            [defaults$, followListElements({ $injector, $scope }, stageLists$)],
            (elements, elementsByListId) => {
              const [stage, lists] = [elements?.find(({ isTaskState }) => isTaskState), stageLists$.getValue()];
              if (!elements || !stage) return elements;
              // Undefined is not passed on below, so the target keeps its former value instead of
              // showing the tags of only some lists.
              if (!elementsByListId || lists.some(({ id }) => !elementsByListId[id])) return undefined;
              const predefinedCategories = mergeTags(
                lists.flatMap((list) => findElement({ list, listElements: elementsByListId[list.id] }) ?? []),
              );
              if (predefinedCategories.length === 0) return elements;
              const tags = {
                key: 'tags-element',
                name: $translate.instant('CHARTS.TAGS'),
                elementcategory: stage.elementcategory,
                elementData: { predefinedCategories },
              };
              // toSpliced returns a copy, which leaves the array held by defaults$ as it was.
              return elements.toSpliced(elements.indexOf(stage) + 1, 0, tags);
            },
            distinct,
          );
          onScopeEnd(
            $scope,
            withTags$.stream((elements) => elements && virtualElements$.setValue(elements)),
            () => stopDefaults?.(),
          );
          return () => $scope.$destroy();
        },
        findElement,
        // The result is parallel to the given keys, with null where this list has no current tag
        // of that name.
        toIds: ({ listElement, virtualCategoryKeys }) =>
          virtualCategoryKeys.map((key) => tagsOf(listElement).find((tag) => keyOf(tag) === key)?.id ?? null),
        // Deprecated tags are not searched, so their IDs give null, just like unknown ones.
        toKeys: ({ listElement, categoryIds }) =>
          categoryIds.map((id) => {
            const tag = tagsOf(listElement).find((candidate) => candidate.id === id);
            return tag ? keyOf(tag) : null;
          }),
      };
    },
  ),
);
