import { ObservableValue } from '../../binding/observableValue';
import { testInjector } from '../../framework/testing';
import { dateFormats, decimalFormats, timeFormats } from '../../shared/constants/formats';
import { ELEMENT_CATEGORIES, type ElementCategoryName, type ListElement } from '../../shared/records';
import { ecMap } from '../../shared/testing/ecMap';

let lastId = 0;

/** Creates a field of the given type, with the server's default settings. */
export function makeField(name: ElementCategoryName, values: Partial<ListElement> = {}): ListElement {
  const category = ELEMENT_CATEGORIES.find((candidate) => candidate.name === name)!;
  lastId += 1;
  return {
    id: lastId,
    uuid: `field-${name.toLowerCase()}`,
    listId: 1,
    name,
    elementcategory: category.id,
    isPrimary: false,
    businessData: structuredClone(category.businessDataDefaults),
    elementData: structuredClone(category.elementDataDefaults),
    ...values,
  } as ListElement;
}

export const userSettings = {
  dateFormat: dateFormats.DMY_DOT,
  timeFormat: timeFormats.CLOCK_24,
  decimalFormat: decimalFormats.DECIMAL_COMMA,
};

/** Returns the id of a text, followed by its values. */
const $translate = { instant: (id: string, values?: object) => (values ? `${id} ${JSON.stringify(values)}` : id) };

/** An injector for the services of field values, with the element categories and a user whose formats are 31.12.2024 and 1.234,5. */
export const controlInjector = (provide: NonNullable<Parameters<typeof testInjector>[0]>['provide'] = {}) =>
  testInjector({
    modules: [
      'tavgular',
      'kelbro.globals',
      'kelbro.utils',
      'tavrin.shortcut',
      'tavrin.ui',
      'tavrin.collection.entry',
      'kelbro.ui.controls',
    ],
    provide: {
      $translate,
      // the translation filter for templates
      ...({ translateFilter: (id: string) => id } as object),
      TavrinStore: { getEcMap: () => ecMap },
      AuthenticationService: {
        getCurrentUserId: () => 1,
        getUserSettings: () => userSettings,
        currentUser$: ObservableValue(null),
        userSettings$: ObservableValue(userSettings),
        isRegistered: () => true,
        isRegistered$: ObservableValue(true),
      },
      globals: { appType: 'fendra' },
      mobileAppIsPaused$: ObservableValue(false),
      tavrinIsOnMobile: false,
      tavrinIsOnTouchScreen: false,
      tavrinIsInsideAnIframe: false,
      SessionStorageService: { getItem: () => null, setItem: () => {} },
      TavrinFileService: { shouldPastedTextBeIgnored: () => false },
      ...provide,
    },
  });
