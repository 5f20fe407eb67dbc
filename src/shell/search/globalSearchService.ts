import { ObservableValue } from '../../binding/observableValue';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { GlobalSearchService } from '../contracts';

const FOCUS_INPUT_EVENT = 'tavrin-global-search-focus-input';

/** Knows whether the search is open. The toggles in the navigation open and close the dialog through `isDialogOpen$`. */
module('tavrin.globalSearch').factory(
  'GlobalSearchService',
  inject(['$rootScope'], ($rootScope): GlobalSearchService => {
    const isDialogOpen$ = ObservableValue<boolean>(false);
    const emitFocusInputEvent = () => void $rootScope.$emit(FOCUS_INPUT_EVENT);

    return {
      isDialogOpen$,
      FOCUS_INPUT_EVENT,
      emitFocusInputEvent,
      handleShortcut() {
        if (isDialogOpen$.getValue()) emitFocusInputEvent();
        else isDialogOpen$.setValue(true);
      },
    };
  }),
);
