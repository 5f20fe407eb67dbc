/*
 * Draws the accessory bar and the contents of two fields as separate trees, then checks the bar's
 * text as the fields come and go.
 */
import { expect, test } from 'vitest';
import { draw, testInjector } from '../../framework/testing';
import '../../binding/testing/all';
import './accessoryBar';
import { ObservableValue } from '../../binding/observableValue';

// The four texts follow the steps: first field added, second added, second released, first
// released. Off a phone the contents are not rendered, so the default button stays.
test.each([
  [true, ['First', 'Second', 'First', 'Done']],
  [false, ['Done', 'Done', 'Done', 'Done']],
])('on a phone (%s) the bar above the keyboard shows the buttons of the latest field', (isOnMobile, expected) => {
  const accessoryBarIsVisible$ = ObservableValue(true);
  const injector = testInjector({
    modules: ['tavgular', 'kelbro.utils'],
    provide: { TavrinMobileService: { accessoryBarIsVisible$ } },
  });
  // Set on the prototype that scopes share, because isolated scopes do not inherit from
  // $rootScope. It must precede drawing, since the content's template binds it once.
  Object.getPrototypeOf(injector.get('$rootScope')).isOnMobile = isOnMobile;
  const bar = draw(injector, '<div><tavrin-mobile-accessory-bar></tavrin-mobile-accessory-bar></div>');
  const offer = (text: string) =>
    draw(injector, `<div><tavrin-mobile-accessory-bar-content>${text}</tavrin-mobile-accessory-bar-content></div>`);
  const shown = () => {
    bar.digest();
    // translations are not loaded in this test
    return bar.element.text().trim() || (bar.element.find('[translate="BUTTONS.DONE"]').length ? 'Done' : '');
  };

  const first = offer('First');
  const seen = [shown()];
  const second = offer('Second');
  seen.push(shown());
  second.release();
  seen.push(shown());
  first.release();
  seen.push(shown());
  expect(seen).toEqual(expected);
  accessoryBarIsVisible$.setValue(false);
  bar.digest();
  expect(bar.element.find('.tavrin-mobile-accessory-bar')).toHaveLength(0);
  bar.release();
});
