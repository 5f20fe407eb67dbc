import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { filterTermModi } from '../../shared/constants/filters';
import { decimalFormats } from '../../shared/constants/formats';
import { getDecimalPattern, parseNumberFromInput } from '../../shared/utils/numbers';
import { isInModus } from './isTermActive';
import { editorDirective } from './termEditor';

const { EMPTY, EQUALS, GREATER_OR_EQUAL, LESS_OR_EQUAL } = filterTermModi;

lazyModule('tavrin.controls.filter').directive(
  'kelbroUiNumbertextfieldFilter',
  inject(['AuthenticationService', 'connectTermEditor'], (AuthenticationService, connectTermEditor) =>
    editorDirective('/lazy-modules/tavrin.controls.filter/numbertextfieldFilter', (scope, attributes) => {
      const editor = connectTermEditor(scope, attributes);
      const { filterTerm } = editor;
      const decimalFormat = Number(AuthenticationService.getUserSettings().decimalFormat ?? decimalFormats.DECIMAL_POINT);

      const bound = isInModus(filterTerm, LESS_OR_EQUAL) ? filterTerm.numberTo : filterTerm.numberFrom;
      let number = String(bound ?? '') || null;
      const text = number ?? '';
      const value$ = ObservableValue<string>(decimalFormat === decimalFormats.DECIMAL_COMMA ? text.replace('.', ',') : text);
      const isValid$ = computed(scope, [value$], (value) => !value || getDecimalPattern().test(value));

      const write = () =>
        editor.change({
          numberFrom: isInModus(filterTerm, GREATER_OR_EQUAL, EQUALS) ? number : null,
          numberTo: isInModus(filterTerm, LESS_OR_EQUAL, EQUALS) ? number : null,
        });
      function onChange() {
        if (!isValid$.getValue()) return;
        const numberInput = value$.getValue();
        // Terms use a decimal point, regardless of the user's format. Fractions are also valid for integer fields, since "less than
        // 1.5" makes sense.
        number = numberInput ? String(parseNumberFromInput({ decimalFormat, numberInput, listElement: {} })) : null;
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
        numberModel: { value$, isValid$, onChange, clear: () => value$.setValue('') },
      });
    }),
  ),
);
