import type { SharedConstants } from '../../shared/constants';
import type { TavrinErrorCodes } from '../../shared/errorCodes';
import type { produceState } from '../../shared/produceState';
import type { ElementCategory, ListElement } from '../../shared/records';

declare module '../../framework/injectables' {
  interface Injectables {
    TavrinControlsShared: SharedConstants;
    TavrinErrorCodes: typeof TavrinErrorCodes;
    produceState: typeof produceState;
    /** Maps the ids of element categories to the categories. */
    ElementcategoryHashmap: new (
      categories: readonly ElementCategory[],
    ) => Record<number, ElementCategory>;
    /** Colours of category chips. */
    KelbroUiCategoryConfig: Readonly<Record<'backgroundColorInactive' | 'backgroundColorActiveDefault' | 'textColorActiveDefault', string>>;
    KelbroUiNumbertextfieldConfig: {
      /** Removes the field's currency symbol from the end of the input. */
      currencyParser(element: ListElement): (text: string) => string;
    };
  }
}
