/*
 * Supplies the settings of text outputs, text inputs and email inputs. A text output is edited in
 * a lazily loaded rich text editor, which reads and writes the control through a small set of
 * functions. A text input keeps its fields in observables that are converted and written as one
 * group, with dialogs for the text type and for suggested patterns. An email input passes on its
 * list of permitted domains in normalized form.
 */
import { uniq } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { lazyModule } from '../../framework/modules';
import { filterOperators } from '../../shared/constants/filters';
import { textTypes } from '../../shared/constants/texts';
import type { TextId } from '../../shared/textIds';
import { compilePattern } from '../controls/rules';
import { settingsController } from './connectSettings';
import { parseCharacterLimit } from './parsing';

/**
 * Built on demand because the titles need the translate function. Backslashes are doubled for the
 * string literal, so the expression itself sees \d. The phone pattern takes a plus sign and 7 to
 * 15 digits: its example has 11, of which 10 match the repeated group and one the final digit.
 */
const getPatternSuggestions = (translate: (id: TextId) => string) => [
  { id: 'time', pattern: '[0-9]?[0-9]:[0-9][0-9]', title: translate('TIME'), icon: 'tvi tvi-time', example: '17:50' },
  { id: 'phone', pattern: '(\\+(?:[0-9] ?){6,14}[0-9])', title: translate('PHONE_NUMBER'), icon: 'fa fa-phone', example: '+49 123 456789' },
  {
    id: 'zipCode',
    pattern: '\\d{5}-\\d{4}|\\d{5}',
    title: translate('ZIP_CODE'),
    icon: 'fa fa-map-marker',
    example: `90807 ${translate(filterOperators.OR.translateId)} 92064-3404`,
  },
  {
    id: 'fullName',
    pattern: '([\\w\\-]+)\\s*,\\s*(\\w+)\\s*',
    title: `${translate('LAST_NAME')}, ${translate('FIRST_NAME')}`,
    icon: 'tvi tvi-members-o',
    example: 'Doe, John',
  },
];

/**
 * The order matters, because the first entry, PLAIN, is the fallback for a control without a known
 * text type.
 */
const textTypeOptions = (['PLAIN', 'HTML', 'MARKDOWN'] as const).map((name) => ({
  type: textTypes[name],
  translateId: `RICH_TEXT_EDITOR.EDITOR_TYPES.${name}`,
}));

lazyModule('tavrin.forms.settings')
  .component('tavrinFormViewTextOutputControlSettings', {
    templateUrl: '/lazy-modules/tavrin.forms.settings/text-output',
    controller: settingsController(({ scope, control, control$, update }, $injector) => {
      // Contains the key of the control, so that requests for different text outputs can be told
      // apart.
      const identifier = `tavrinFormViewTextOutputControlSettings:${control.key}`;
      // the dialog still handles Escape
      const releaseKeys = $injector
        .get('TavrinGlobalEventService')
        .requestExclusiveKeyListenerAccess(identifier, ({ key }) => key !== 'Escape');
      // Ends the exclusive access to the keyboard together with the settings. The void operator
      // discards the return value.
      onScopeEnd(scope, () => void releaseKeys());
      // Stays false if loading fails; the error is then logged to the console.
      const isEditorLoaded$ = ObservableValue(false);
      $injector
        .get('tavrinLazyLoad')
        .load('tavrin.controls.richTextEditor')
        .then(() => isEditorLoaded$.setValue(true), console.error);

      expose(scope, {
        isEditorLoaded$,
        textApi: {
          // Reads the control at the time of the call, so the editor gets the latest text.
          getText: () => control$.getValue().text ?? '',
          // Text and type are written together, so a control stored with another type becomes
          // Markdown with its first edit.
          setText: (text: string) => update({ text, textType: textTypes.MARKDOWN }),
          getTextType: () => textTypes.MARKDOWN,
          // Does nothing because the type is fixed to Markdown here.
          setTextType: () => {},
        },
      });
    }),
  })

  .component('tavrinFormViewTextInputControlSettings', {
    templateUrl: '/lazy-modules/tavrin.forms.settings/text-input',
    controller: settingsController(({ scope, control, control$, writeTogether, translate, SelectDialog }, $injector) => {
      const placeholder$ = ObservableValue(control.placeholder ?? '');
      const multiline$ = ObservableValue(Boolean(control.multiline));
      // Held as text because the user types it. It is parsed when written, so "1.000" is stored as
      // 1000 and an empty input as null.
      const maxLength$ = ObservableValue(String(control.maxLength ?? ''));
      const pattern$ = ObservableValue(control.pattern ?? '');
      const patternErrorMessage$ = ObservableValue(control.patternErrorMessage ?? '');
      // Empty texts are stored as null. Switching multiline off also resets the text type to
      // plain. While multiline is on, textType is left out of the result, so this group does not
      // overwrite the type chosen in the dialog.
      writeTogether(
        { placeholder: placeholder$, multiline: multiline$, maxLength: maxLength$, pattern: pattern$, message: patternErrorMessage$ },
        ({ placeholder, multiline, maxLength, pattern, message }) => ({
          placeholder: placeholder || null,
          multiline,
          maxLength: parseCharacterLimit(maxLength),
          pattern: pattern || null,
          patternErrorMessage: message || null,
          ...(!multiline && { textType: textTypes.PLAIN }),
        }),
      );

      // An absent or unknown type is shown as plain text.
      const textTypeOption$ = computed(
        scope,
        [control$],
        ({ textType }) => textTypeOptions.find(({ type }) => type === textType) ?? textTypeOptions[0],
      );
      expose(scope, {
        placeholder$,
        multiline$,
        maxLength$,
        pattern$,
        patternErrorMessage$,
        textTypeOption$,
        helpUrl: $injector.get('operatorSettings').patternsHelpUrl,
        patternError$: computed(scope, [pattern$], (pattern) => (compilePattern(pattern) ? null : translate('FORMS.INVALID_PATTERN'))),
        getTextTypeDialog: () =>
          SelectDialog({
            titleTranslateId: 'RICH_TEXT_EDITOR.EDITOR_TYPES.HEADING',
            options: textTypeOptions,
            key: 'type',
            displayKey: 'translateId',
            translateOptions: true,
            initialOption: textTypeOption$.getValue(),
          }),
        getSuggestionsDialog: () =>
          SelectDialog({
            titleTranslateId: 'SUGGESTIONS',
            options: getPatternSuggestions(translate),
            key: 'id',
            // Shows the example behind the title, such as "Time (17:50)" for a title translated as
            // Time.
            getTitleForOption: ({ title, example }) => `${title} (${example})`,
            getSubTitleForOption: ({ pattern }) => pattern,
            getIconClassNamesForOption: ({ icon }) => icon,
          }),
      });
    }),
  })

  .component('tavrinFormViewEmailInputControlSettings', {
    templateUrl: '/lazy-modules/tavrin.forms.settings/email-input',
    controller: settingsController(({ scope, control$, update }, $injector) => {
      const { isValidEmailDomain } = $injector.get('TavrinUrlService');
      expose(scope, {
        isValidEmailDomain,
        // Lower-casing and trimming come before uniq, so that spellings which differ in case or
        // outer spaces merge into one entry at the position of the first. The text list section
        // compares exact texts and would let them through.
        updateEmailDomains: (domains: string[]) =>
          update({ validEmailDomains: uniq(domains.map((domain) => domain.toLowerCase().trim())) }),
      });
    }),
  });
