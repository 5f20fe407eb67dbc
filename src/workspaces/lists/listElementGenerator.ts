import { cloneDeep, find, pickBy } from 'lodash-es';
import { v4 as createUuid } from 'uuid';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { ElementCategory, ElementCategoryName, List, ListElement } from '../../shared/records';
import { validateParameters } from '../../shared/utils/validateParameters';
import type { NewListElement } from '../contracts';

module('kelbro.list').factory(
  'ListElementGenerator',
  inject(['$translate', 'TavrinStore'], ($translate, TavrinStore) => {
    /** A generated name is replaced when the user selects another category, but not a typed one. */
    let lastGeneratedName: string | null = null;

    const defaultsOf = ({ businessDataDefaults, elementDataDefaults }: ElementCategory) => ({
      businessData: cloneDeep(businessDataDefaults),
      elementData: cloneDeep(elementDataDefaults),
    });

    interface Where {
      list: Pick<List, 'id' | 'workspaceId'>;
      elementcategories: readonly ElementCategory[];
    }

    async function findOrCreate(categoryName: ElementCategoryName, { list, elementcategories }: Where) {
      const elements = TavrinStore.elements({ listId: list.id });
      const existing = await elements.load();
      const category = find(elementcategories, { name: categoryName });
      if (!category) throw new Error(`There is no element category named ${categoryName}.`);
      const first = existing.find(({ elementcategory }) => elementcategory === category.id);
      if (first) return first;

      await TavrinStore.currentUser().checkPermissions({
        listId: list.id,
        workspaceId: list.workspaceId,
        permissions: ['createListElements'],
      });
      const element: NewListElement = {
        uuid: createUuid(),
        listId: list.id,
        elementcategory: category.id,
        name: $translate.instant(category.translateId),
        deprecated_at: null,
        isPrimary: false,
        ...defaultsOf(category),
      };
      // The store has told the user about the failure: reject without a reason, as if they had cancelled.
      return TavrinStore.dispatch<ListElement>(elements.create(element)).catch(() => Promise.reject());
    }

    function getOrCreate(categoryName: ElementCategoryName) {
      /** Fields that are being created, by list. Files dropped on two entries in a row need only one field. */
      const underWay = new Map<number, Promise<ListElement>>();
      return (where: Where) => {
        const { id } = where.list;
        const element = underWay.get(id) ?? findOrCreate(categoryName, where).finally(() => underWay.delete(id));
        underWay.set(id, element);
        return element;
      };
    }

    return {
      createListElementFor(parameters) {
        const { elementcategory, listElements, name, description, listId, listElementUuid } = validateParameters(parameters, {
          elementcategory: { type: 'object' },
          listElements: { type: 'array' },
          name: { type: ['string', 'null', 'undefined'] },
          description: { type: ['string', 'null', 'undefined'] },
          listId: { type: ['number', 'null', 'undefined'] },
          listElementUuid: { type: ['string', 'undefined'] },
        });

        let chosenName = name;
        if (!chosenName || chosenName === lastGeneratedName) {
          const sameCategory = listElements.filter((element: ListElement) => element.elementcategory === elementcategory.id).length;
          chosenName = $translate.instant(elementcategory.translateId) + (sameCategory ? ` ${sameCategory + 1}` : '');
          lastGeneratedName = chosenName;
        }

        return {
          uuid: listElementUuid ?? createUuid(),
          elementcategory: elementcategory.id,
          name: chosenName,
          deprecated_at: null,
          isPrimary: false,
          ...defaultsOf(elementcategory),
          ...pickBy({ listId, description }),
        };
      },

      setDefaultValuesOfListElementForEC: (element, elementcategory) => Object.assign(element, defaultsOf(elementcategory)),

      getOrCreateFileElementForList: getOrCreate('Files'),
      getOrCreateCategoriesElementForList: getOrCreate('Categories'),
      getOrCreatePersonElementForList: getOrCreate('Persons'),
      getOrCreateDateElementForList: getOrCreate('Date'),
      getOrCreateSubentriesElementForList: getOrCreate('Subentries'),
    };
  }),
);
