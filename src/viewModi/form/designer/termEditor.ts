/*
 * Edits a single filter term that its parent owns. Each selection or keystroke builds a new term,
 * mostly with the helpers from the rules module, and passes it to `onChange`; the parent must
 * return it through `term$`. From there `control$` finds the question, and `row$` derives the
 * titles, the options and the kind of input. The text field alone keeps a state of its own,
 * `input$`.
 */
import type { ReadOnlyObservableValue } from '../../../binding/contracts';
import { ObservableValue } from '../../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../../binding/screen';
import type { FormControl, FormPage } from '../../../forms/contracts';
import { inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';
import { filterTermModi } from '../../../shared/constants/filters';
import type { FilterTerm, FilterTermModus } from '../../../shared/records';
import { toNumberInput } from '../../../shared/utils/numbers';
import { readNumberInput } from '../../../shared/utils/readNumbers';
import { categoryNameOf, isComplete, isSelectable, numberOf, type SelectableControl, withElement, withMode, withNumber } from './rules';

interface Bindings {
  term$: ReadOnlyObservableValue<FilterTerm>;
  /**
   * Read once at the start, to collect the questions of every page.
   */
  pages: FormPage[];
  /** Set once the user has tried to save a condition without a value. */
  asksForValue$: ReadOnlyObservableValue<boolean>;
  /**
   * The parent has to store the passed term, since the next change builds on `term$` and would
   * otherwise lose this one.
   */
  onChange(locals: { term: FilterTerm }): void;
  onRemove(): void;
}

/** A value that the user selects instead of typing it. */
interface ValueOption {
  key: string;
  title: string;
  /**
   * The fields of the term that selecting this option overwrites.
   */
  values: Partial<FilterTerm>;
  isChosen: boolean;
}

type Translate = (id: string) => string;

/** Returns null for a control whose values are typed. */
function getValueOptions({ type, options = [], element }: FormControl, term: FilterTerm, translate: Translate): ValueOption[] | null {
  switch (type) {
    case 'multipleChoiceTextInput':
      // A term stores the title of the option and not its key, which is why renameOptionsInRules
      // has to update terms after a renaming.
      return options.map(({ key, title }) => ({ key, title, values: { text: title }, isChosen: title === term.text }));
    case 'categoriesInput':
      // Deprecated categories are not offered. A term that still names one has no chosen option
      // and gets its text from describeMissingValue.
      return (element?.elementData.predefinedCategories ?? [])
        .filter(({ deprecated_at }) => !deprecated_at)
        .map(({ id, uuid, name }) => ({
          key: uuid,
          title: name,
          values: { filterCategories: [id] },
          isChosen: id === term.filterCategories?.[0],
        }));
    // A term without `checked` counts as unchecked, so exactly one of the two is chosen.
    case 'checkboxInput':
      return [
        { key: 'selected', title: translate('CHECKED'), values: { checked: 'selected' }, isChosen: term.checked === 'selected' },
        { key: 'notSelected', title: translate('UNCHECKED'), values: { checked: 'notSelected' }, isChosen: term.checked !== 'selected' },
      ];
    // Null leads to a text input, whereas an empty list would still mean selecting.
    default:
      return null;
  }
}

/** Returns the text for a value that is not among the options. */
function describeMissingValue({ type, element }: FormControl, term: FilterTerm, translate: Translate) {
  // Shows the stored title even if no option has it any more, so the user sees what the condition
  // compares with.
  if (type !== 'categoriesInput') return term.text || translate('BUTTONS.SELECT');
  if (!term.filterCategories?.length) return translate('CONTROLS.CATEGORIES.NO_CATEGORIES_SELECTED');
  // The term has a category here, but not one on offer: either the category is unknown or the
  // field itself is missing.
  return translate(element ? 'UNKNOWN_CATEGORY' : 'ELEMENT_NOT_FOUND');
}

/** Edits one condition of a rule: a question, how its answer is compared, and with which value. */
lazyModule('tavrin.viewModi.form.designer').component('tavrinFormViewTermEditor', {
  templateUrl: '/lazy-modules/tavrin.viewModi.form.designer/term-editor',
  controller: inject(
    ['$attrs', '$injector', '$scope', '$translate', 'tavgularComponentBindings', 'tavrinLazyLoad'],
    ($attrs, $injector, $scope, { instant: translate }, tavgularComponentBindings, { makeDialog }) => {
      const { term$, pages, asksForValue$, onChange, onRemove } = tavgularComponentBindings<Bindings>($scope, $attrs, {
        term$: '$',
        pages: '*',
        asksForValue$: '<',
        onChange: '&',
        onRemove: '&',
      });
      const SelectDialog = makeDialog('tavrin.dialogs', 'TavrinUiSelectDialog');
      // Each copy remembers its page, by which the selection dialog groups the questions.
      const controls = pages.flatMap((page, pageIndex) => page.controls.map((control) => ({ ...control, pageIndex })));
      const titleOf = ({ title }: { title?: string }) => title || translate('UNTITLED');
      // If several pages ask for the same field, the first control in page order is taken. A
      // deleted question gives undefined, which the functions below have to handle.
      const control$ = computed($scope, [term$], ({ elementId }) => controls.find((control) => control.elementId === elementId));
      const getElement = () => control$.getValue()?.element;

      /** Converts the term for the filter editors, which provide the modes of its field and their texts. */
      function toFilterTerm({ modus, negated }: FilterTerm) {
        const element = getElement();
        if (!element) return null;
        // A term holds only the `serverName` of its mode, so the full mode with its texts is
        // looked up among those of the element's category.
        const modes = $injector
          .get('ListFilterService')
          .getModiForElementcategory($injector.get('TavrinStore').getEcMap()[element.elementcategory]);
        const ListFilterTerm = $injector.get('ListFilterTerm');
        return new ListFilterTerm(
          element,
          null,
          modes.find(({ serverName }) => serverName === modus),
          negated,
        );
      }

      // Only `term$` triggers this, yet it reads `control$`, which therefore must already match
      // the new term.
      const row$ = computed($scope, [term$], (term) => {
        const control = control$.getValue();
        const modus = toFilterTerm(term)?.modus;
        // The EMPTY mode compares with no value, so the row then shows neither options nor an
        // input.
        const hasValue = control && term.modus !== filterTermModi.EMPTY;
        const options = hasValue ? getValueOptions(control, term, translate) : null;
        const typedAs = categoryNameOf(getElement()) === 'Number' ? 'decimal' : 'text';
        // Options and input exclude each other. A typed number compared by EQUALS has null options
        // and the input mode 'decimal'; with EMPTY both are null.
        return {
          controlTitle: control ? titleOf(control) : translate('ERRORS.NOT_FOUND.NAME'),
          modeTitle: modus && translate(term.negated ? modus.negatedTranslateId : modus.translateId),
          options,
          valueTitle:
            control && options && (options.find(({ isChosen }) => isChosen)?.title ?? describeMissingValue(control, term, translate)),
          inputMode: hasValue && !options ? typedAs : null,
        };
      });

      // Update the input only if the term was changed elsewhere, so that "1." and "" stay as the user types them.
      const input$ = ObservableValue('');
      const { decimalFormat } = $injector.get('AuthenticationService').getUserSettings();
      const isNumber = () => row$.getValue().inputMode === 'decimal';
      // Field and mode together decide which value the input shows: numberOf reads `numberTo` for
      // LESS_OR_EQUAL and `numberFrom` for other modes.
      onScopeEnd(
        $scope,
        computed($scope, [term$], ({ elementId, modus }) => `${elementId} ${modus}`).stream(() =>
          input$.setValue(isNumber() ? toNumberInput(numberOf(term$.getValue()), decimalFormat) : (term$.getValue().text ?? '')),
        ),
      );

      const elements = controls.flatMap(({ element }) => element ?? []);

      expose($scope, {
        row$,
        showsProblem$: computed($scope, [term$, asksForValue$], (term, asksForValue) => asksForValue && !isComplete(term, elements)),
        input$,
        onRemove,
        getControlDialog() {
          // Leaves out controls whose field has no modes in the rules module, since no term could
          // be built for them.
          const options = controls.filter(isSelectable);
          return SelectDialog({
            titleTranslateId: 'SELECT_CONTROL',
            options,
            key: 'key',
            getTitleForOption: titleOf,
            groupBy: 'pageIndex',
            getTitleForGroup: (pageIndex) => titleOf(pages[Number(pageIndex)]),
            initialOption: options.find(({ elementId }) => elementId === term$.getValue().elementId),
          });
        },
        // Keeps the mode if the new field supports it: from text to number, EQUALS stays, while
        // CONTAINS becomes LESS_OR_EQUAL. Values of the former field can remain in the term until
        // normalizeBlocks removes them.
        setControl: ({ element }: SelectableControl) => onChange({ term: withElement(term$.getValue(), element) }),
        // Returns null instead of a dialog if the question no longer exists.
        getModeDialog() {
          const filterTerm = toFilterTerm(term$.getValue());
          return filterTerm && makeDialog('tavrin.controls.filter', 'SelectFilterModusDialog')({ filterTerm });
        },
        // For a number, the value moves to the bound of the new mode: `numberTo` 5 with
        // LESS_OR_EQUAL becomes `numberFrom` 5 and `numberTo` null with GREATER_OR_EQUAL.
        setMode({ modus, negated }: { modus: { serverName: FilterTermModus }; negated: boolean }) {
          const element = getElement();
          if (element) onChange({ term: withMode(term$.getValue(), element, modus.serverName, negated) });
        },
        getValueDialog() {
          const options = row$.getValue().options ?? [];
          return SelectDialog({
            title: row$.getValue().controlTitle,
            options,
            key: 'key',
            displayKey: 'title',
            initialOption: options.find(({ isChosen }) => isChosen),
          });
        },
        // Overwrites only the value, so field, mode and negation stay.
        setValue: ({ values }: ValueOption) => onChange({ term: { ...term$.getValue(), ...values } }),
        // A typed 5 goes into both bounds for EQUALS and into one for the other comparisons. Text
        // is stored as typed.
        onInput: (text: string) =>
          onChange({
            term: isNumber() ? withNumber(term$.getValue(), readNumberInput(text, decimalFormat)) : { ...term$.getValue(), text },
          }),
      });
    },
  ),
});
