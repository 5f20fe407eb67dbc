import '../../binding/testing/all';
import { draw, nextFrame, testInjector } from '../../framework/testing';
import '../../framework/styleSheets';

type Options = NonNullable<Parameters<typeof testInjector>[0]>;

/** An injector for tests of widgets: with their templates, on a desktop computer unless the test says otherwise. */
export function kitInjector(provide: NonNullable<Options['provide']> = {}, more: NonNullable<Options['modules']> = []) {
  const injector = testInjector({
    modules: ['tavgular', 'kelbro.globals', 'kelbro.utils', 'tavrin.shortcut', 'tavrin.ui', 'tavrin.localization', ...more],
    provide: {
      globals: { isMobileApp: false },
      tavrinIsOnMobile: false,
      tavrinIsOnMobilePhone: false,
      tavrinIsOnTablet: false,
      tavrinIsOnTouchScreen: false,
      tavrinIsInsideAnIframe: false,
      TavrinMobileHapticFeedbackService: { isSupported: () => false },
      TavrinFileService: { shouldPastedTextBeIgnored: () => false },
      SessionStorageService: { getItem: () => null, setItem: () => {} },
      ...provide,
    },
  });
  return injector;
}

export { wait } from '../../shared/utils/wait';
export { draw, nextFrame };
