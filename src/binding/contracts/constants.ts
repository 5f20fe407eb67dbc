import type { SharedConstants } from '../../shared/constants';
import type { TavrinErrorCodes } from '../../shared/errorCodes';
import type { produceState } from '../../shared/produceState';
import type { ElementCategory, ListElement } from '../../shared/records';

/** Class names, event names and durations (in milliseconds) shared by the directives for custom scrollbars. */
export interface TavrinPerfectScrollbarInterface {
  readonly classes: Readonly<Record<'xContainer' | 'yContainer' | 'scrolling', string>>;
  readonly events: Readonly<
    Record<'namespace' | 'scrollXStart' | 'scrollYStart' | 'scrollX' | 'scrollY' | 'scrollXEnd' | 'scrollYEnd', string>
  >;
  readonly durations: Readonly<Record<'scrollEnd' | 'scrollRate', number>>;
}

declare module '../../framework/injectables' {
  interface Injectables {
    TavrinControlsShared: SharedConstants;
    TavrinErrorCodes: typeof TavrinErrorCodes;
    produceState: typeof produceState;
    TavrinPerfectScrollbarInterface: TavrinPerfectScrollbarInterface;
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
