/*
 * Gives a view over many lists a common set of virtual fields, and translates fields, categories
 * and filters between them and a single list. Setup and translation go through hooks from
 * `appConfig`, which receive the context and a `fallback`. The filter translation builds on the
 * others: it finds the list's field for each key, and passes on a function that maps its
 * categories.
 */
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { ListElement } from '../../shared/records';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';
import type { VirtualElement, VirtualElementsService } from '../contracts';
import { concretizeFilterTree } from './concretizeFilterTree';

const VIRTUAL_ELEMENT_KEYS = {
  PRIMARY_ELEMENT: 'primary-element',
  FIRST_DATE_ELEMENT: 'first-date-element',
  FIRST_CATEGORIES_ELEMENT: 'first-categories-element',
  FIRST_PERSONS_ELEMENT: 'first-persons-element',
  FIRST_NUMBER_ELEMENT: 'first-number-element',
} as const;

const keysOf = ({ elementData }: VirtualElement) => (elementData?.predefinedCategories ?? []).map(({ key }) => key);
/**
 * Has to keep the same order as `keysOf`, since keys and ids are matched by position.
 */
const idsOf = ({ elementData }: ListElement) => (elementData?.predefinedCategories ?? []).map(({ id }) => id as number);

/**
 * With `from` as `['a', 'b']` and `to` as `[5, 6]`, "b" gives 6. An unknown value has the index
 * -1, where nothing is found, and so gives null.
 */
const mapByPosition = <From, To>(values: readonly From[], from: From[], to: To[]) => values.map((value) => to[from.indexOf(value)] ?? null);

/**
 * Maps the fields of a view over many lists to those of each list. The edition's hooks decide, and can call the default
 * implementation as `fallback`.
 */
module('tavrin.collection').factory(
  'VirtualElementsService',
  inject(['$translate', 'appConfig', 'TavrinStore'], ($translate, appConfig, TavrinStore) => {
    // Runs at the time of the call, as it needs the category map from the store, which has to
    // contain "Textfield".
    const getPrimaryOnly = (): VirtualElement[] => [
      {
        key: VIRTUAL_ELEMENT_KEYS.PRIMARY_ELEMENT,
        name: $translate.instant('NEW_LIST_TEMPLATE.ELEMENTS.TITLE'),
        elementcategory: Object.values(TavrinStore.getEcMap()).find(({ name }) => name === 'Textfield')!.id,
        isPrimary: true,
      },
    ];

    const service: VirtualElementsService = {
      VIRTUAL_ELEMENT_KEYS,

      // A fallback given by the caller takes precedence over the one with just the primary field.
      setupVirtualElementsForUserView: (parameters) =>
        appConfig.getInContext('VirtualElementsService.setupVirtualElementsForUserView', {
          ...parameters,
          fallback: parameters.fallback ?? getPrimaryOnly,
        }),

      concretizeVirtualElement: ({ list, listElements, virtualElement }) =>
        appConfig.getInContext('VirtualElementsService.concretizeVirtualElement', {
          list,
          listElements,
          virtualElement,
          // Picks the first field of the same category. In a list with two date fields, the second
          // is not used.
          fallback: () => listElements.find(({ elementcategory }) => elementcategory === virtualElement.elementcategory),
        }),

      concretizeVirtualCategoryKeys: (parameters) =>
        appConfig.getInContext('VirtualElementsService.concretizeVirtualCategoryKeys', {
          ...parameters,
          // Only correct if the virtual field and the list's field hold their categories in the
          // same order.
          fallback: () => mapByPosition(parameters.virtualCategoryKeys, keysOf(parameters.virtualElement), idsOf(parameters.listElement)),
        }),

      virtualizeConcreteCategoryIds: (parameters) =>
        appConfig.getInContext('VirtualElementsService.virtualizeConcreteCategoryIds', {
          ...parameters,
          fallback: () => mapByPosition(parameters.categoryIds, idsOf(parameters.listElement), keysOf(parameters.virtualElement)),
        }),

      concretizeVirtualFilterTree: ({ virtualFilterTree, virtualElements, list, listElements }) =>
        concretizeFilterTree(virtualFilterTree, list.id, (elementKey) => {
          const virtualElement = virtualElements.find(({ key }) => key === elementKey);
          // Goes through the service and not the fallback, so the hooks also decide which field a
          // filter term refers to.
          const listElement = virtualElement && service.concretizeVirtualElement({ list, listElements, virtualElement });
          // Undefined tells `concretizeFilterTree` that the list lacks the field, for which it
          // throws.
          if (!listElement) return undefined;
          // If the hook returns nothing, each key counts as having no category in this list.
          const mapCategoryKeys = (virtualCategoryKeys: string[]) =>
            service.concretizeVirtualCategoryKeys({ list, listElement, virtualElement, virtualCategoryKeys }) ??
            virtualCategoryKeys.map(() => null);
          // Other fields get no mapping function, as their terms hold no category keys to
          // translate.
          const hasCategories = getElementCategoryName(listElement, TavrinStore.getEcMap()) === 'Categories';
          return { elementId: listElement.id, ...(hasCategories && { mapCategoryKeys }) };
        }),

      // The two kinds are told apart by a string `key` and a numeric `id`. Both checks accept
      // undefined and return false for it.
      isVirtualElement: (element): element is VirtualElement => typeof (element as VirtualElement | undefined)?.key === 'string',
      isConcreteElement: (element): element is ListElement => Number.isFinite((element as ListElement | undefined)?.id),
      offerToOrderByVirtualElement: (element) => appConfig.get('VirtualElementsService.offerToOrderByVirtualElement')(element),
    };
    return service;
  }),
);
