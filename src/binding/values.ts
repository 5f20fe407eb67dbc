/*
 * Registers shared values under the names by which other code injects them: key codes, a change
 * callback mixin, a class that looks up categories by id, and settings for two controls. The
 * registrations do not depend on each other, and the mixin is handed out as the function itself,
 * so each caller creates its own set of callbacks.
 */
import { escapeRegExp, keyBy } from 'lodash-es';
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import type { ElementCategory } from '../shared/records';
import { ChangeCallbackMixin } from '../shared/utils/changeCallback';
import type { EventKeyCodes } from './contracts';

/** Codes of keys, not of characters: the "9" key also produces the left parenthesis. */
export const eventKeyCodes: EventKeyCodes = {
  Backspace: 8,
  Tabulator: 9,
  Enter: 13,
  ESC: 27,
  Space: 32,
  PageUp: 33,
  PageDown: 34,
  End: 35,
  Home: 36,
  LeftArrow: 37,
  UpArrow: 38,
  RightArrow: 39,
  DownArrow: 40,
  Delete: 46,
  LeftParenthesis: 57,
  A: 65,
  B: 66,
  C: 67,
  F: 70,
  I: 73,
  K: 75,
  M: 77,
  O: 79,
  P: 80,
  U: 85,
  X: 88,
  Y: 89,
  Z: 90,
  F1: 112,
  F2: 113,
  F3: 114,
  F4: 115,
  F5: 116,
  F6: 117,
  F7: 118,
  F8: 119,
  F9: 120,
  F10: 121,
  F11: 122,
  F12: 123,
  Plus: 187,
  Minus: 189,
  LeftSquareBracket: 219,
};

module('kelbro.utils')
  .constant('EventKeyCodes', eventKeyCodes)
  .factory(
    'TavrinChangeCallbackMixin',
    inject([], () => ChangeCallbackMixin),
  )
  .factory(
    'ElementcategoryHashmap',
    inject(
      [],
      () =>
        class {
          [id: number]: ElementCategory;

          constructor(categories: readonly ElementCategory[]) {
            // Turns the array into properties of the instance, so that a category with id 3 is
            // read as map[3]. If two categories share an id, the later one wins.
            Object.assign(this, keyBy(categories, 'id'));
          }
        },
    ),
  );

module('kelbro.ui.controls')
  .constant('KelbroUiCategoryConfig', {
    backgroundColorInactive: 'white',
    backgroundColorActiveDefault: '#428BCA',
    textColorActiveDefault: 'black',
  })
  .constant('KelbroUiNumbertextfieldConfig', {
    currencyParser: (element) => (text) => {
      const { format, currencyFormat } = element.elementData;
      if (!text || format?.name !== 'currency' || !currencyFormat) return text;
      // The symbol is escaped because one like "$" has a meaning of its own in a pattern. The
      // group repeats, so "12 $ $" becomes "12".
      return text.replace(new RegExp(`(?:\\s?${escapeRegExp(currencyFormat.symbol)})+$`), '');
    },
  });
