/*
 * Edits the number of a filter term as text in the user's decimal format, and keeps it in the term
 * as a string with a decimal point. The text in value$ is parsed on each change; a new result goes
 * into number, and write puts that into the bounds which the current modus uses. A change of the
 * modus runs write again without parsing the text, so number outlives modi that store no bound.
 */
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { filterTermModi } from '../../shared/constants/filters';
import type { ListElement } from '../../shared/records';
import { toNumberInput } from '../../shared/utils/numbers';
import { readNumberInput } from '../../shared/utils/readNumbers';
import { isInModus } from './isTermActive';
import { editorDirective } from './termEditor';

const { EMPTY, EQUALS, GREATER_OR_EQUAL, LESS_OR_EQUAL } = filterTermModi;

lazyModule('tavrin.controls.filter').directive(
  'kelbroUiNumbertextfieldFilter',
  inject(['AuthenticationService', 'connectTermEditor'], (AuthenticationService, connectTermEditor) =>
    editorDirective('/lazy-modules/tavrin.controls.filter/numbertextfieldFilter', (scope, attributes) => {
      const editor = connectTermEditor(scope, attributes);
      const { filterTerm } = editor;
      const { decimalFormat } = AuthenticationService.getUserSettings();
      const { currencyFormat } = (filterTerm.element as ListElement | undefined)?.elementData ?? {};

      // An "equals" term holds the same number in both bounds, so numberFrom serves for it as
      // well.
      const bound = isInModus(filterTerm, LESS_OR_EQUAL) ? filterTerm.numberTo : filterTerm.numberFrom;
      // A bound of 0 becomes the string "0" and is kept; only a missing or empty bound ends up as
      // null.
      let number = String(bound ?? '') || null;
      const value$ = ObservableValue<string>(toNumberInput(number, decimalFormat));
      // Fractions are also valid for integer fields, since "less than 1.5" makes sense.
      const read = () => readNumberInput(value$.getValue() ?? '', decimalFormat, { elementData: { currencyFormat } });
      const isValid$ = computed(scope, [value$], () => read() !== undefined);

      // Clears the bound that the modus does not use. With "5", GREATER_OR_EQUAL writes 5 and
      // null, LESS_OR_EQUAL null and 5, EQUALS 5 twice, and EMPTY null twice.
      const write = () =>
        editor.change({
          numberFrom: isInModus(filterTerm, GREATER_OR_EQUAL, EQUALS) ? number : null,
          numberTo: isInModus(filterTerm, LESS_OR_EQUAL, EQUALS) ? number : null,
        });
      let numberBeforeTyping = number;
      function onChange() {
        // The result is undefined for invalid input and null for no number, and the two are
        // treated differently below: the first restores the earlier number, the second removes it.
        const typed = read();
        // Terms use a decimal point, regardless of the user's format. "1:30" is not valid, but began with a 1.
        const next = typed === undefined ? numberBeforeTyping : typed === null ? null : String(typed);
        if (next === number) return;
        number = next;
        write();
      }
      onScopeEnd(scope, value$.onChange(onChange));
      // when the comparison changes, the number moves to the matching bound, even if the input is invalid
      scope.$watch(
        () => filterTerm.modus?.serverName,
        (modus, previous) => {
          if (modus !== previous) write();
        },
      );

      expose(editor, {
        isEmptyMode: () => isInModus(filterTerm, EMPTY),
        numberModel: {
          value$,
          isValid$,
          onChange,
          // Marks the number to return to. If the term had "5" on focus, typing "1:30" first
          // writes "1", and the invalid rest then brings back "5".
          onFocus() {
            numberBeforeTyping = number;
          },
          clear: () => value$.setValue(''),
        },
      });
    }),
  ),
);
