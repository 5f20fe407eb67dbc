import { debounce } from 'lodash-es';
import { detectBrowser } from '../../binding/browser';
import { inject } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import { runBlock } from '../../framework/runBlocks';
import { afterSecondPart } from '../../framework/secondPart';

/** The distance in pixels from the top of the text cursor to the end of its line, and the space below it. */
const lineHeight = 20;
const space = 60;

/** Keeps the text cursor visible, because browsers on iOS do not scroll it out from under the keyboard. */
export const keepCaretInView = inject(
  ['$window', 'TavrinGlobalEventService', 'TavrinMobileService', 'tavrinIsOnMobilePhone', 'utils'],
  ($window, TavrinGlobalEventService, TavrinMobileService, isOnPhone, utils) => {
    const isOnIos = detectBrowser($window.navigator.userAgent).system === 'iOS';
    const { visualViewport } = $window;
    if (!isOnPhone || !isOnIos || !visualViewport || TavrinMobileService.isMobileApp()) return;

    const scroll = debounce(() => {
      const hidden = utils.getCaretPositionOnScreen().top + lineHeight - visualViewport.height;
      const pane = TavrinGlobalEventService.focusedElement$.getValue()?.closest('[tavrin-ui-scrollpane]');
      if (hidden > 0 && pane?.length) pane.animate({ scrollTop: (pane.scrollTop() ?? 0) + hidden + space }, 100);
    }, 50);
    // this part provides the position of the text cursor
    void afterSecondPart().then(() => (jQuery(document.body) as JQuery).on('input', scroll));
  },
);

runBlock('tavrin.mobile', 'iosTextInputs', keepCaretInView);
