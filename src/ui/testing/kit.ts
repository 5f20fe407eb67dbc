import '../../binding/testing/all';
import { draw, nextFrame, testInjector } from '../../framework/testing';
import '../../framework/styleSheets';

type Options = NonNullable<Parameters<typeof testInjector>[0]>;

/** Creates an injector for tests of widgets, with their templates. Simulates a desktop computer by default. */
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
      TextDrafts: { whenTabsAreKnown: Promise.resolve(), getKeys: () => [], get: () => null, set: () => {} },
      ...provide,
    },
  });
  return injector;
}

export { wait } from '../../shared/utils/wait';
export { draw, nextFrame };
