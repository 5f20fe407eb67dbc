import { ObservableValue } from '../../binding/observableValue';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';

module('tavrin.mobile').factory(
  'mobileAppIsPaused$',
  inject(['globals'], ({ isMobileApp }) => {
    const isPaused$ = ObservableValue<boolean>(false);
    if (isMobileApp) {
      document.addEventListener('pause', () => isPaused$.setValue(true));
      document.addEventListener('resume', () => isPaused$.setValue(false));
    }
    return isPaused$.readOnly();
  }),
);
