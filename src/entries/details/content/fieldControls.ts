import { inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';
import type { ElementCategoryName, ListElement } from '../../../shared/records';
import { getElementCategoryName } from '../../../shared/utils/elementCategoryName';

type ControlNames = Partial<Record<ElementCategoryName, string>>;

/** Decides how the details show a field. */
export interface FieldControls {
  /** Returns the component that shows and edits the field's value, or null if there is none. */
  getComponentName(element: ListElement): string | null;
  /** Whether the field needs the whole width, as texts, files and entries do. Other values are shown beside the field's name. */
  isWide(element: ListElement): boolean;
}

declare module '../../../framework/injectables' {
  interface Injectables {
    ElementcategoryControlComponents: Readonly<ControlNames>;
    FieldControls: FieldControls;
  }
}

const wideCategories = new Set<string>(['Textfield', 'Files', 'References', 'Subentries', 'Dependencies'] satisfies ElementCategoryName[]);

lazyModule('tavrin.collection.entry')
  .constant('ElementcategoryControlComponents', {
    Textfield: 'kelbro-ui-textfield',
    Date: 'kelbro-ui-date',
    Categories: 'tavrin-ui-categories',
    Persons: 'kelbro-ui-persons',
    Checkbox: 'kelbro-ui-checkbox',
    Link: 'kelbro-ui-link',
    Hierarchy: 'kelbro-ui-hierarchy',
    References: 'kelbro-ui-references',
    Number: 'kelbro-ui-numbertextfield',
    Formula: 'kelbro-ui-formula',
    Files: 'kelbro-ui-files',
    Subentries: 'kelbro-ui-subentries',
    Dependencies: 'kelbro-ui-dependencies',
  })
  .factory(
    'FieldControls',
    inject(['ElementcategoryControlComponents', 'TavrinStore'], (names, TavrinStore) => {
      const categoryOf = (element: ListElement) => getElementCategoryName(element, TavrinStore.getEcMap());
      return {
        getComponentName: (element) => names[categoryOf(element)] ?? null,
        isWide: (element) => wideCategories.has(categoryOf(element)),
      };
    }),
  );
