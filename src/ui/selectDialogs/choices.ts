/*
 * Prepares the options of a selection dialog for display. The caller's parameters are checked and
 * turned into a reader, which gives the key, title and group of an option. The option list is
 * observed, filtered by the search text, grouped and exposed to the scope as rows. Typing also
 * updates the dialog's scrollbar after a short pause. The helpers for reading lists and initial
 * selections accept plain values as well as observables.
 */
import { isEqual } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import type { Injector } from '../../framework/injectables';
import { isFoundBy } from '../../shared/utils/foldText';
import { validateParameters } from '../../shared/utils/validateParameters';
import type { DialogPage, MultiSelectDialogParams, SelectDialogParams } from '../contracts';

type Params<Option> = SelectDialogParams<Option> & MultiSelectDialogParams<Option>;

/** Dialogs with up to this number of options have no search field. */
const mostWithoutSearch = 7;

const text = { type: ['string', 'undefined', 'null'] } as const;
const flag = { type: ['boolean', 'undefined'] } as const;

/** Reads the functions that identify and name the options. Throws if they are missing. */
export function readOptions<Option>(params: Params<Option>, translate: (id: string) => string) {
  const names = ['title', 'key', 'displayKey', 'nullOptionTitle', 'createButtonText', 'noOptionsMessage'] as const;
  const flags = ['nullable', 'translateOptions', 'submitOnSelect', 'allowEmptySelection'] as const;
  // Only the listed settings are copied and checked. Functions and other parameters are not part
  // of this validation.
  const checked = Object.fromEntries([...names, ...flags].map((name) => [name, params[name]]));
  validateParameters(checked, {
    ...Object.fromEntries(names.map((name) => [name, text])),
    ...Object.fromEntries(flags.map((name) => [name, flag])),
  });
  const { key, getKeyForOption, displayKey, getTitleForOption, translateOptions, groupBy, createOptionButtonTranslateId } = params;
  // A property name or a function is enough. If both are given, the function is used.
  if (!key && !getKeyForOption) throw new Error('Either key or getKeyForOption is required');
  if (!displayKey && !getTitleForOption) throw new Error('Either displayKey or getTitleForOption is required');

  const read = (option: Option, name: string) => option[name as keyof Option];
  const getTitle = (option: Option): string => {
    // Titles from the function are shown as they are, even with translateOptions.
    if (getTitleForOption) return getTitleForOption(option) ?? '';
    // A missing value becomes an empty title, while 0 becomes '0'.
    const value = String(read(option, displayKey!) ?? '');
    // An empty title is not passed to the translation, as there is no id to look up.
    return translateOptions && value ? translate(value) : value;
  };
  return {
    getKey: (option: Option) => (getKeyForOption ? getKeyForOption(option) : read(option, key!)),
    getTitle,
    // Groups are identified by strings, so a group 3 becomes '3'. Without groupBy, or if an option
    // has no value for it, the group is 'null', which getTitleForGroup also receives as a string.
    getGroup: (option: Option) =>
      String((typeof groupBy === 'function' ? groupBy(option) : groupBy ? read(option, groupBy) : null) ?? null),
    createText: createOptionButtonTranslateId
      ? translate(createOptionButtonTranslateId)
      : params.createButtonText || translate('BUTTONS.CREATE'),
  };
}

/** Groups the options. Groups with integer keys come first. */
function groupOptions<Option>(options: readonly Option[], getGroup: (option: Option) => string) {
  // objects sort their keys in this way
  const groups: Record<string, Option[]> = {};
  // Options keep their order within a group. Groups that appear as 'b', '10', '2' are returned as
  // '2', '10', 'b': integers ascending, then the others in the order of their first option.
  for (const option of options) {
    const group = getGroup(option);
    groups[group] ??= [];
    groups[group].push(option);
  }
  return Object.entries(groups).map(([key, members]) => ({ key, options: members }));
}

/** Options can be passed as an array or as an observable. */
export function readList<Option>(
  dialogName: string,
  options: readonly Option[] | ReadOnlyObservableValue<readonly Option[]> | undefined,
): ReadOnlyObservableValue<readonly Option[]> {
  // An observable is returned itself, so its later changes reach the dialog. An array is wrapped
  // once, and a missing list is logged and shown as empty.
  if (options && 'getValue' in options) return options;
  if (!Array.isArray(options)) console.error(`${dialogName}: Expected passed options to be an array. Got`, options);
  return ObservableValue(Array.isArray(options) ? options : []);
}

/** Reads an initial selection once. Later changes of an observable that the caller passed are ignored. */
export function readOnce<Value>(value: Value, warning: string): Value {
  // Plain values, including null and undefined, are returned without a warning.
  if (!ObservableValue.isObservable(value)) return value;
  console.warn(warning);
  return value.getValue();
}

/** Only compares the properties of the option, because the selected object may have more. */
export const isSameOption = <Option>(option: Option, selected: Option) =>
  Object.keys(option as object).every((key) => isEqual(option[key as keyof Option], selected[key as keyof Option]));

/** Sets up the content that both selection dialogs share: a search field, the grouped options, and a row that creates a new option. */
export function showOptions<Option>({
  params,
  options$,
  scope,
  dialog,
  $injector,
}: {
  params: Params<Option>;
  options$: ReadOnlyObservableValue<readonly Option[]>;
  scope: angular.IScope;
  dialog: DialogPage;
  $injector: Injector;
}) {
  const translate = (id: string) => $injector.get('$translate').instant(id);
  // This throws for incomplete parameters, so it comes before anything is subscribed or exposed.
  const reader = readOptions(params, translate);
  const query$ = ObservableValue<string>('');
  onScopeEnd(
    scope,
    ObservableValue.debounce(query$, 100).onChange(() => dialog.updateScrollbar()),
  );

  // Whether there is a search field depends on the unfiltered options, so it does not disappear
  // while a query narrows the list. It is shown from 8 options on.
  expose(scope, {
    query$,
    hasOptions$: computed(scope, [options$], ({ length }) => length > 0),
    hasSearch$: computed(scope, [options$], ({ length }) => length > mostWithoutSearch),
    groups$: computed(scope, [options$, query$], (options, query) => {
      // Filtering comes before grouping, so a group without matches is left out together with its
      // title.
      return groupOptions(
        options.filter((option) => isFoundBy(query, reader.getTitle(option))),
        reader.getGroup,
      ).map((group) => ({
        key: group.key,
        title: params.getTitleForGroup?.(group.key) ?? '',
        rows: group.options.map((option) => ({
          key: reader.getKey(option),
          option,
          title: reader.getTitle(option),
          subTitle: params.getSubTitleForOption?.(option) ?? '',
          icon: params.getIconClassNamesForOption?.(option) ?? '',
          style: params.getStyleForOption?.(option) ?? {},
          isDisabled: Boolean(params.isOptionDisabled?.(option)),
        })),
      }));
    }),
    hasIcons: Boolean(params.getIconClassNamesForOption),
    offersCreation: Boolean(params.createOption),
    createText: reader.createText,
    noOptionsMessage: params.noOptionsMessage || translate('NO_OPTIONS_TO_SELECT'),
  });
  // The calling dialog gets the same reader, so that its keys and titles match those of the rows.
  return reader;
}
