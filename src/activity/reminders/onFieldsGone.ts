import type { Injectables } from '../../framework/injectables';
import type { ListElement } from '../../shared/records';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';

type OfField = { listId: number; elementId: number | null };

/**
 * Calls back when a list or field is removed, or a field changes its type. The callback gets a function that tests whether a record
 * belongs to one of them.
 */
export function onFieldsGone(
  { $rootScope, TavrinStore }: Pick<Injectables, '$rootScope' | 'TavrinStore'>,
  drop: (isGone: (record: OfField) => boolean) => void,
) {
  const dropFields = (elements: ListElement[]) => drop(({ elementId }) => elements.some(({ id }) => id === elementId));
  const isOfOtherCategory = (element: ListElement) => (getElementCategoryName(element, TavrinStore.getEcMap()) ?? 'Date') !== 'Date';
  $rootScope.$on('tavrin-list-elements-changed', (_event, elements) => dropFields(elements.filter(isOfOtherCategory)));
  $rootScope.$on('tavrin-list-elements-removed', (_event, elements) => dropFields(elements));
  $rootScope.$on('tavrin-list-removed', (_event, { list }) => drop(({ listId }) => listId === list?.id));
}
