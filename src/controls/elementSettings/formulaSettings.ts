/*
 * Runs the input for formulas and its list of suggestions. Typing and accepting a suggestion both
 * end in `onInput`, which stores the text, checks it, emits the error state and renews the
 * suggestions. Two requests run beside this: one loads the building blocks for suggestions, the
 * other a readable form of the stored formula, which gives way to anything the user has entered.
 * The keys for choosing a suggestion act only while the list is shown.
 */
import { isEqual } from 'lodash-es';
import { inDigest } from '../../binding/digest';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { isForInputMethod } from '../../binding/utils/focus';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { FormulaBuildingBlock } from '../../shared/records';
import { formulaErrorEvent, formulaReadEvent } from './formulaEvents';
import { type FormulaContext, findSuggestions, hasTooManySelfReferences, insertSuggestion, type Suggestion } from './formulaText';

/** Delay before the list closes, so that the rows below do not move while the user clicks them. */
const BLUR_DELAY_MS = 200;

const icons: Partial<Record<Suggestion['type'], string>> = {
  Number: 'tvi tvi-number',
  Formula: 'tvi tvi-formula',
  Function: 'tvi tvi-formula',
  Aggregation: 'tvi tvi-sum',
  Reference: 'tvi tvi-connected',
};

const controller = inject(
  ['$attrs', '$element', '$scope', '$timeout', 'AuthenticationService', 'TavrinStore', 'connectSettingsEditor', 'utils'],
  ($attrs, $element, $scope, $timeout, AuthenticationService, TavrinStore, connectSettingsEditor, utils) => {
    const { element, elements, list } = connectSettingsEditor($scope, $attrs);
    const { elementData } = element;
    const getInput = () => $element.find('.tavrin-settings-control-formula-editor')[0] as HTMLInputElement;

    let blocks: FormulaBuildingBlock[] = [];
    const subentries = Object.values(TavrinStore.getEcMap()).find(({ name }) => name === 'Subentries');
    // Built anew at each call, so that blocks which arrive late are included. Only a field without
    // an `id` passes the category of the sub-entries, which lets its own name be suggested inside
    // references of that category.
    const getContext = (): FormulaContext => ({
      blocks,
      ownName: element.name,
      subentriesCategoryId: element.id ? undefined : subentries?.id,
    });

    const formula$ = ObservableValue(elementData.formula ?? '');
    const suggestions$ = ObservableValue<Suggestion[]>([]);
    const selectedSuggestionIndex$ = ObservableValue(0);
    const hasError$ = ObservableValue(false);
    const isEnabled$ = ObservableValue(false);
    const isListShown$ = computed(
      $scope,
      [isEnabled$, hasError$, suggestions$],
      (isEnabled, hasError, { length }) => isEnabled && !hasError && length > 0,
    );

    function updateSuggestions() {
      const { value, selectionStart, selectionEnd } = getInput();
      // Only the text left of the caret counts. A selected range gives no suggestions.
      const found = selectionStart === selectionEnd ? findSuggestions(value.slice(0, selectionStart ?? value.length), getContext()) : [];
      // An undefined result keeps the present list. An equal one is skipped too, because setting
      // it would move the highlight back to the first suggestion.
      if (!found || isEqual(found, suggestions$.getValue())) return;
      suggestions$.setValue(found);
      selectedSuggestionIndex$.setValue(0);
    }

    function showSuggestions() {
      isEnabled$.setValue(true);
      updateSuggestions();
    }

    // Once set, the stored formula that is still loading may no longer replace the text.
    let isEdited = false;
    function onInput() {
      const { value } = getInput();
      isEdited = true;
      elementData.formula = value;
      const hasError = hasTooManySelfReferences(value, element.name);
      hasError$.setValue(hasError);
      // Emitted on each input. Undefined as the detail reports that this error is absent.
      $scope.$emit(formulaErrorEvent, hasError ? { code: 'FORM', message: 'Too many self referencing aggregations' } : undefined);
      showSuggestions();
    }

    function onSuggestionSelected(suggestion: Suggestion) {
      const input = getInput();
      const { text, caret } = insertSuggestion(
        { text: input.value, caret: input.selectionStart ?? input.value.length },
        suggestion,
        getContext(),
      );
      // Setting the value moves the caret, so the selection has to be set afterwards.
      input.value = text;
      formula$.setValue(text);
      input.focus();
      input.setSelectionRange(caret, caret);
      selectedSuggestionIndex$.setValue(0);
      // A value set by a script fires no input event, so the handler is called directly. It reads
      // the text and the caret from the input and therefore comes last.
      onInput();
    }

    function moveSelection(step: number) {
      const { length } = suggestions$.getValue();
      // Adding the length keeps the index from going below zero. With three suggestions, one step
      // up from index 0 gives (0 - 1 + 3) % 3 = 2, and one step down from 2 gives 0. The list must
      // not be empty, which `onKeydown` ensures by acting only while it is shown.
      const index = (selectedSuggestionIndex$.getValue() + step + length) % length;
      selectedSuggestionIndex$.setValue(index);
      $element.find('[role="option"]')[index]?.scrollIntoView({ block: 'nearest' });
    }

    function onKeydown(event: JQuery.KeyDownEvent) {
      const { key, shiftKey } = event;
      if (isForInputMethod(event)) return;
      // With the list closed, keys keep their usual effect, and the down arrow also opens it.
      if (!isListShown$.getValue()) {
        if (key === 'ArrowDown') showSuggestions();
        return;
      }
      if (key === 'Enter' || (key === 'Tab' && !shiftKey))
        onSuggestionSelected(suggestions$.getValue()[selectedSuggestionIndex$.getValue()]);
      else if (key === 'ArrowDown' || key === 'ArrowUp') moveSelection(key === 'ArrowDown' ? 1 : -1);
      // Tab accepts suggestions while there are any, so Escape lets keyboard users leave the input.
      else if (key === 'Escape') isEnabled$.setValue(false);
      else return;
      // Reached only by keys that were used for the list. Enter then does not submit a form as
      // well, and Escape does not reach handlers further up.
      event.preventDefault();
      event.stopPropagation();
    }

    // Fields may have been renamed since the formula was entered.
    async function readStoredFormula(formulaWithIds: string) {
      const formula = await utils.getReadableFormulaString({ formulaWithIds, formula: formula$.getValue(), listElements: [...elements] });
      // The user may have typed during the request, and that text takes precedence.
      if (isEdited) return;
      elementData.formula = formula;
      formula$.setValue(formula);
      $scope.$emit(formulaReadEvent, formula);
    }
    async function loadBuildingBlocks() {
      blocks = await TavrinStore.list({ id: list.id }).loadFormulaBuildingBlocks();
      // The user may already be in the input with suggestions enabled, which then have to be
      // renewed with the loaded blocks.
      if (isEnabled$.getValue()) inDigest($scope, updateSuggestions);
    }
    // If either of them fails to load, the user can still type.
    if (elementData.formulaWithIds) readStoredFormula(elementData.formulaWithIds).catch(console.warn);
    if (!AuthenticationService.isGuest()) loadBuildingBlocks().catch(console.warn);

    expose($scope, {
      listId: `tavrin-formula-suggestions-${$scope.$id}`,
      formula$,
      suggestions$,
      selectedSuggestionIndex$,
      hasError$,
      isListShown$,
      getIcon: ({ type }: Suggestion) => icons[type] ?? 'tvi',
      onSuggestionSelected,
      onInput,
      onKeydown,
      showSuggestions,
      onKeyup({ key }: JQuery.KeyUpEvent) {
        // These keys move the caret without an input event, yet the suggestions depend on its
        // position.
        if (['ArrowLeft', 'ArrowRight', 'Home', 'End'].includes(key)) showSuggestions();
      },
      onBlur() {
        // If the focus is back in the input after the delay, as when a suggestion was clicked, the
        // list stays enabled. A list closed by Escape stays closed.
        void $timeout(() => isEnabled$.setValue(isEnabled$.getValue() && document.activeElement === getInput()), BLUR_DELAY_MS);
      },
    });
  },
);

/**
 * A single-line input for formulas, which suggests fields, functions, references and operators. The server checks and evaluates the
 * formula.
 */
lazyModule('tavrin.controls.settings').directive(
  'kelbroUiFormulaSettings',
  inject([], () => ({ restrict: 'E', scope: {}, templateUrl: '/lazy-modules/tavrin.controls.settings/formula_settings', controller })),
);
