/*
 * Drives an input row: it validates the model, decides which label, error and info text the
 * template gets, and handles focus and keys. The constructor reads the bindings and derives the
 * error and the active state from the model. $onInit then adds what depends on the optional form,
 * registers the error there and exposes the state and handlers to the template. The error exists
 * twice: error$ is the raw result and goes to the form, while activeError$ is null as long as
 * errors are hidden.
 */
import { isEmpty, uniqueId } from 'lodash-es';
import type { ObservableValue as Observable } from '../../../binding/contracts';
import { ObservableValue } from '../../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../../binding/screen';
import { labelled } from '../../../binding/utils/labelled';
import { inject } from '../../../framework/injectables';
import { module } from '../../../framework/modules';
import type { TavrinFormController } from '../../contracts';

/**
 * The isEmpty of lodash is true for any number, so numbers are excepted: 0 counts as a value,
 * while '', null, undefined and an empty array do not.
 */
const hasNoValue = (value: unknown) => typeof value !== 'number' && isEmpty(value);

/** Returns the limit if it is a number, and otherwise undefined. */
const boundOf = (value: unknown) => (value === null || value === '' || !Number.isFinite(Number(value)) ? undefined : Number(value));

interface Bindings {
  model$?: Observable<unknown>;
  placeholder$?: Observable<string | null | undefined>;
  placeholderActive$?: Observable<string | null | undefined>;
  accessibleName?: string;
  type?: string;
  autocomplete?: string;
  inputmode?: string;
  min$?: Observable<number | string | null | undefined>;
  max$?: Observable<number | string | null | undefined>;
  icon$?: Observable<string | null | undefined>;
  showErrors$?: Observable<boolean>;
  errorMessage$?: Observable<string | null | undefined>;
  infoText$?: Observable<string | null | undefined>;
  required$: Observable<boolean>;
  clearable: boolean;
  multiline$: Observable<boolean>;
  materialPlaceholderStyle$?: Observable<boolean>;
  onFocus?: () => unknown;
  onBlur?: () => unknown;
  onEnter?: (locals?: object) => unknown;
  onEsc?: (locals?: object) => unknown;
  onChange?: (locals?: object) => unknown;
  blurOnEnter: boolean;
  blurOnEsc: boolean;
  inputSuggestionsDialog?: () => unknown;
  inputSuggestionsValueKey?: string;
}

/** A list row with an input, its icon, label and error message. */
module('tavrin.ui').component('tavrinUiListRowInput', {
  require: { form: '?^^tavrinForm' },
  templateUrl: '/templates/tavrinUi/tavrin-ui-list-row-input',
  controller: inject(
    ['$scope', '$element', '$attrs', '$translate', 'tavgularComponentBindings', 'tavrinIsOnMobile'],
    function (this: angular.IController, $scope, $element, $attrs, $translate, tavgularComponentBindings, tavrinIsOnMobile) {
      const bindings = tavgularComponentBindings<Bindings>($scope, $attrs, {
        model$: '?=tavModel',
        placeholder$: '?$',
        placeholderActive$: '?$',
        // the name for screen readers, if the placeholder does not describe the field
        accessibleName: '?*',
        type: '?@',
        autocomplete: '?@',
        // determines the on-screen keyboard
        inputmode: '?@',
        min$: '?$',
        max$: '?$',
        icon$: '?$',
        showErrors$: '?$',
        errorMessage$: '?$',
        infoText$: '?$',
        required$: '!$',
        clearable: '!',
        multiline$: '!$',
        materialPlaceholderStyle$: '?!$',
        onFocus: '?&',
        onBlur: '?&',
        onEnter: '?&',
        onEsc: '?&',
        onChange: '?&',
        blurOnEnter: '!',
        blurOnEsc: '!',
        inputSuggestionsDialog: '?&',
        inputSuggestionsValueKey: '?@',
      });
      const constant = <Value>(value: Value) => ObservableValue.withOptions<Value>(value);

      // Without a binding, a local observable takes its place, so the code below can read and
      // write the model without checking for it.
      const model$ = bindings.model$ ?? constant('');
      const placeholder$ = bindings.placeholder$ ?? constant('');
      const placeholderActive$ = bindings.placeholderActive$ ?? constant(null);
      const infoText$ = bindings.infoText$ ?? constant('');
      const icon$ = bindings.icon$ ?? constant(null);
      const min$ = bindings.min$ ?? constant(null);
      const max$ = bindings.max$ ?? constant(null);
      const errorMessage$ = bindings.errorMessage$ ?? constant(null);
      const materialPlaceholderStyle$ = bindings.materialPlaceholderStyle$ ?? constant(true);
      const { type = 'text', autocomplete, required$, clearable, multiline$, blurOnEnter, blurOnEsc } = bindings;
      const isFocused$ = ObservableValue(false);

      const outOfBounds = (text: string, bound: number) => labelled($translate.instant(text), bound);
      // The first matching rule wins: a missing required value goes before the message of the
      // caller, and the limits come last.
      const error$ = computed(
        $scope,
        [model$, required$, errorMessage$, min$, max$],
        (value, isRequired, errorMessage, min, max): string | null => {
          if (isRequired && hasNoValue(value)) return $translate.instant('VALUE_IS_REQUIRED');
          if (errorMessage) return errorMessage;
          // Limits apply to the type 'number' alone, and an optional field may stay empty even if
          // it has a minimum.
          if (type !== 'number' || hasNoValue(value)) return null;
          // Limits may arrive as strings, so they are converted before the comparison. With min
          // '1' and max '', the value 0 is below 1 and gets the MIN text, while 500 passes, since
          // '' means no upper limit. A value equal to a limit is valid.
          const [lowest, highest] = [boundOf(min), boundOf(max)];
          if (lowest !== undefined && Number(value) < lowest) return outOfBounds('AGGREGATION_MODI.MIN', lowest);
          if (highest !== undefined && Number(value) > highest) return outOfBounds('AGGREGATION_MODI.MAX', highest);
          return null;
        },
      );
      // A filled row stays active after it loses the focus, and so keeps the label for active
      // rows.
      const isActive$ = computed($scope, [isFocused$, model$], (isFocused, value) => isFocused || !hasNoValue(value));

      // The element is looked up on each call instead of being stored, so the result matches what
      // the template currently contains.
      const field = () => $element.find('input, .tavrin-ui-dynamic-input').first();
      const focus = () => {
        // A field that already has the focus is left alone, so its focus handlers are not
        // triggered again.
        if (!field().is(document.activeElement!)) field().trigger('focus');
      };

      // keys without a handler here are passed to the dialog
      this.usesEnter = Boolean(bindings.onEnter) || blurOnEnter;
      this.usesEscape = Boolean(bindings.onEsc) || blurOnEsc;

      this.$onInit = () => {
        const form: TavrinFormController | null = this.form;
        // The binding of the row goes before the setting of the form, and a row that has neither
        // shows its errors at once.
        const showErrors$ = bindings.showErrors$ ?? form?.showErrors$ ?? constant(true);
        const activeError$ = computed($scope, [error$, showErrors$], (error, showErrors) => (showErrors ? error : null));
        // The form gets error$ and not activeError$, so it is invalid even while the error is
        // hidden. The registration ends with the scope, so a removed row no longer keeps the form
        // invalid.
        if (form) onScopeEnd($scope, form.registerErrorMessage(String($scope.$id), error$));

        expose($scope, {
          errorId: uniqueId('tavrin-input-error-'),
          model$,
          accessibleName: bindings.accessibleName,
          type,
          inputmode: bindings.inputmode,
          autocomplete: autocomplete === 'off' ? 'false' : autocomplete,
          min$,
          max$,
          icon$,
          infoText$,
          required$,
          clearable,
          multiline$,
          materialPlaceholderStyle$,
          isActive$,
          activeError$,
          iconClasses$: computed($scope, [icon$, activeError$], (icon, error) => [icon, error && 'tavrin-color-dangerzone']),
          label$: computed($scope, [isActive$, placeholder$, placeholderActive$], (isActive, placeholder, active) =>
            isActive && active ? active : placeholder,
          ),
          isEmpty$: computed($scope, [model$], (value) => typeof value !== 'string' || value === ''),
          hasMore$: computed($scope, [activeError$, infoText$, model$], (error, infoText, value) =>
            Boolean(error || infoText || (clearable && value) || bindings.inputSuggestionsDialog),
          ),
          inputSuggestionsDialog: bindings.inputSuggestionsDialog,

          focus,
          /** Clicking the buttons at the end of the row does not move the focus. */
          onRowClick(event: JQuery.TriggeredEvent) {
            // Using closest also covers a click on an element inside a button, such as its icon.
            if (!(event.target as Element).closest('button')) focus();
          },
          // The empty string counts as no value, so clearing a required field sets its error.
          clear: () => model$.setValue(''),
          useSuggestion(suggestion?: Record<string, unknown>) {
            const value = bindings.inputSuggestionsValueKey && suggestion?.[bindings.inputSuggestionsValueKey];
            // With the key 'name', the suggestion { name: 'Ann' } writes 'Ann' into the model. A
            // suggestion without that property changes nothing, whereas 0 and '' are written like
            // other values.
            if (value !== null && value !== undefined && bindings.inputSuggestionsValueKey) model$.setValue(value);
          },
          onFocus() {
            bindings.onFocus?.();
            isFocused$.setValue(true);
          },
          onBlur() {
            bindings.onBlur?.();
            isFocused$.setValue(false);
          },
          onEnter() {
            // The handler of the caller runs before the blur, so it is called while the field
            // still has the focus.
            bindings.onEnter?.();
            // screen keyboards have no Shift+Enter for a new line
            if (blurOnEnter && !(tavrinIsOnMobile && multiline$.getValue())) field().trigger('blur');
          },
          onEsc() {
            bindings.onEsc?.();
            if (blurOnEsc) field().trigger('blur');
          },
          // The expression of the caller can use the new value under the name value, for example
          // save(value).
          onChange: (value: unknown) => bindings.onChange?.({ value }),
        });
      };
    },
  ),
});
