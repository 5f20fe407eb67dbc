/*
 * Registers the settings editors of checkbox, link, file, person, text, date and number fields.
 * Each one calls connectSettingsEditor first, because that call fills in the missing elementData
 * and businessData which the editors read next. The current choice is kept in observables for the
 * template, and the setters update the observable and the field together. The date editor also
 * controls the format for converting texts to dates, which goes into the migration parameters and
 * not into the field.
 */
import { ObservableValue } from '../../binding/observableValue';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { currencies, dateElementBusinessDataNow, numberFormats, timeFormats } from '../../shared/constants/formats';
import { textTypes } from '../../shared/constants/texts';
import { moment } from '../../shared/dateTime';
import type { Currency, ListElement } from '../../shared/records';
import type { TextId } from '../../shared/textIds';
import { path } from '../../shared/urls';
import { getDecimalPattern } from '../../shared/utils/numbers';
import { type MigrationParameters, settingsDirective } from './settingsEditor';

/** An option in a menu. */
interface Choice {
  /**
   * Identifies the option. Lookups compare this and never the text, which depends on the language
   * or the current time.
   */
  name: string;
  text: string;
}

/**
 * These types show nothing, but connecting still makes sure that the field has its elementData and
 * businessData objects.
 */
const withoutSettings = inject(['connectSettingsEditor'], (connectSettingsEditor) =>
  settingsDirective(null, (scope, attributes) => connectSettingsEditor(scope, attributes)),
);

lazyModule('tavrin.controls.settings')
  .directive('kelbroUiCheckboxSettings', withoutSettings)
  .directive('kelbroUiLinkSettings', withoutSettings)
  .directive('kelbroUiFilesSettings', withoutSettings)

  .directive(
    'kelbroUiPersonsSettings',
    inject(['connectSettingsEditor'], (connectSettingsEditor) =>
      settingsDirective('/lazy-modules/tavrin.controls.settings/persons_settings', (scope, attributes) =>
        connectSettingsEditor(scope, attributes).addSwitches({ multiple: true }),
      ),
    ),
  )

  .directive(
    'kelbroUiTextfieldSettings',
    inject(
      ['connectSettingsEditor', 'tavrinLazyLoad', 'TextfieldControlService'],
      (connectSettingsEditor, tavrinLazyLoad, TextfieldControlService) =>
        settingsDirective('/lazy-modules/tavrin.controls.settings/textfield_settings', (scope, attributes) => {
          const editor = connectSettingsEditor(scope, attributes);
          const { businessData } = editor.element;
          const textTypeOptions = TextfieldControlService.getTextTypeOptions();
          type Option = (typeof textTypeOptions)[number];
          // A missing or empty type counts as plain text, and an unknown one shows the first
          // option. Opening the editor does not write this fallback to the field.
          const textTypeOption$ = ObservableValue<Option>(
            textTypeOptions.find(({ type }) => type === (businessData.textType || textTypes.PLAIN)) ?? textTypeOptions[0],
          );
          expose(editor, {
            textTypeOptions,
            selected: { textTypeOption$ },
            selectTextTypeOption(option: Option | null) {
              // A selection can be empty, and the field then keeps its type.
              if (!option) return;
              textTypeOption$.setValue(option);
              businessData.textType = option.type;
            },
            // Built on each call, so that the dialog starts with the type that is selected at that
            // moment.
            getTextTypeDialog: () =>
              tavrinLazyLoad.makeDialog(
                'tavrin.dialogs',
                'TavrinUiSelectDialog',
              )({
                titleTranslateId: 'ELEMENT_SETTINGS.TEXT_TYPE',
                key: 'type',
                displayKey: 'displayString',
                options: textTypeOptions,
                initialOption: textTypeOption$.getValue(),
              }),
          });
        }),
    ),
  )

  .directive(
    'kelbroUiDateSettings',
    inject(
      ['$translate', 'TavrinRest', 'connectSettingsEditor', 'tavrinLazyLoad'],
      ($translate, TavrinRest, connectSettingsEditor, tavrinLazyLoad) =>
        settingsDirective('/lazy-modules/tavrin.controls.settings/date_settings', (scope, attributes) => {
          const editor = connectSettingsEditor(scope, attributes);
          const { businessData } = editor.element;
          const { needsMigration, migrationParameters } = editor;
          editor.addSwitches({ highlightOverdue: false });

          // Any stored value other than this constant counts as no default.
          const defaultsToNow$ = ObservableValue<boolean>(businessData.date === dateElementBusinessDataNow);
          const hasTime$ = ObservableValue<boolean>(businessData.hasTime === true);

          // Shows the current date in the given format. On the fourth of March, the first option
          // begins with 03/04 and the second with 04/03, so the user can tell them apart.
          const example = (id: string, format: string) => $translate.instant(id, { example: moment().format(format) });
          const dateFormats: Choice[] = [
            { name: 'month', text: example('CONTROLS.DATE.MIGRATION.MONTH_FIRST_FORMAT', 'MM/DD/YYYY') },
            { name: 'day', text: example('CONTROLS.DATE.MIGRATION.DAY_FIRST_FORMAT', 'DD/MM/YYYY') },
            { name: 'year', text: example('CONTROLS.DATE.MIGRATION.YEAR_FIRST_FORMAT', 'YYYY/MM/DD') },
          ];
          // The names of the times are the format patterns themselves, apart from "no_time", while
          // the dates above use short keys. The names returned by the server must follow the same
          // scheme to be found.
          const timeChoices: Choice[] = [
            { name: 'no_time', text: $translate.instant('CONTROLS.DATE.MIGRATION.NO_TIME_FORMAT') },
            ...Object.values(timeFormats).map((format) => ({ name: format, text: moment().format(format) })),
          ];
          // Day first and no time are selected until the server proposes something else or the
          // user chooses.
          const dateFormat$ = ObservableValue<Choice>(dateFormats[1]);
          const timeFormat$ = ObservableValue<Choice>(timeChoices[0]);
          if (needsMigration && migrationParameters) {
            // Writes into the given object instead of replacing it, and stores names only, such as
            // "day" and "no_time".
            ObservableValue.stream([dateFormat$, timeFormat$], (dateFormat, timeFormat) => {
              Object.assign(migrationParameters, { dateFormat: dateFormat.name, timeFormat: timeFormat.name });
            });
            // Not awaited, so the editor can be used while the request is running.
            void proposeWrittenFormat();
          }

          function setFrom(choices: Choice[], chosen$: typeof dateFormat$) {
            return (choice: Choice | null) => {
              // Looks up the listed option by name, since a proposal from the server arrives with
              // an empty text. Null and unknown names leave the selection as it is.
              const known = choices.find(({ name }) => name === choice?.name);
              if (known) chosen$.setValue(known);
            };
          }

          /** Selects the format in which the texts are written, unless the user has already selected another one. */
          async function proposeWrittenFormat() {
            // Remembers the selection before the request, to notice whether the user changes it in
            // the meantime.
            const [date, time] = [dateFormat$.getValue(), timeFormat$.getValue()];
            const url = path`lists/${editor.list.id}/elements/${editor.element.uuid}/migrate/date-format`;
            // without it, the conversion still says which texts do not fit
            const written = await TavrinRest.get<Required<MigrationParameters>>(url).catch(() => null);
            // Options are compared by identity, which works because setFrom selects only objects
            // from the two lists. If the user has changed just one of the two, the proposal is
            // dropped for both, as its parts belong together.
            if (!written || dateFormat$.getValue() !== date || timeFormat$.getValue() !== time) return;
            setFrom(dateFormats, dateFormat$)({ name: written.dateFormat, text: '' });
            setFrom(timeChoices, timeFormat$)({ name: written.timeFormat, text: '' });
          }

          // Returns a function, so the initial option is read when the dialog opens and not when
          // the editor is created.
          const dialogFor = (choices: Choice[], chosen$: typeof dateFormat$, titleTranslateId: TextId) => () =>
            tavrinLazyLoad.makeDialog(
              'tavrin.dialogs',
              'TavrinUiSelectDialog',
            )({ titleTranslateId, key: 'name', displayKey: 'text', options: choices, initialOption: chosen$.getValue() });

          expose(editor, {
            hasTime$,
            toggleHasTime() {
              hasTime$.setValue(!hasTime$.getValue());
              businessData.hasTime = hasTime$.getValue();
            },
            defaultDateHandler: {
              defaultsToNow$,
              toggleDefaultsToNow() {
                // Computed before anything is set, so that a refused switch leaves both the
                // observable and the field untouched. Switching off is possible during a
                // conversion too.
                const isOn = !defaultsToNow$.getValue();
                // converted entries are not new, so their dates must not default to now
                if (isOn && needsMigration) return;
                defaultsToNow$.setValue(isOn);
                // Null removes the default, and the comparison above then reads it as off.
                businessData.date = isOn ? dateElementBusinessDataNow : null;
              },
            },
            migrationControl: {
              dateFormat$,
              dateFormats,
              setDateFormat: setFrom(dateFormats, dateFormat$),
              getDateFormatDialog: dialogFor(dateFormats, dateFormat$, 'ELEMENT_SETTINGS.DATE_FORMAT'),
              timeFormat$,
              timeFormats: timeChoices,
              setTimeFormat: setFrom(timeChoices, timeFormat$),
              getTimeFormatDialog: dialogFor(timeChoices, timeFormat$, 'ELEMENT_SETTINGS.TIME_FORMAT'),
            },
          });
        }),
    ),
  )

  .directive(
    'kelbroUiNumbertextfieldSettings',
    inject(['$translate', 'connectSettingsEditor', 'tavrinLazyLoad'], ($translate, connectSettingsEditor, tavrinLazyLoad) =>
      settingsDirective('/lazy-modules/tavrin.controls.settings/numbertextfield_settings', (scope, attributes) => {
        const editor = connectSettingsEditor(scope, attributes);
        const { elementData }: ListElement = editor.element;
        type Format = (typeof numberFormats)[number];
        const findFormat = (name: string | undefined) => numberFormats.find((format) => format.name === name);
        // The stored format lacks its translateId, so the full format is found again by name.
        // Missing and unknown names show "decimal".
        const selectedFormat$ = ObservableValue<Format>(findFormat(elementData.format?.name) ?? (findFormat('decimal') as Format));
        // Unlike the format, a stored currency is used as it is, without looking it up in the
        // list. The euro is only preselected and gets stored once the currency format or a
        // currency is chosen.
        const selectedCurrencyFormat$ = ObservableValue<Currency>(
          elementData.currencyFormat ?? (currencies.find(({ symbol }) => symbol === '€') as Currency),
        );

        expose(editor, {
          numberFormats,
          currencies,
          numberPattern: getDecimalPattern(),
          translateNumberFormat: ({ translateId }: Format) => $translate.instant(translateId),
          selectedFormat$,
          selectedCurrencyFormat$,
          setFormat(format: Format | null) {
            if (!format) return;
            selectedFormat$.setValue(format);
            // Removes the id of the display text, which translateNumberFormat takes from the full
            // format and the field does not need.
            const { translateId: _, ...stored } = format;
            elementData.format = stored;
            // Other formats clear the stored currency, but the observable keeps it. Going from
            // dollars to "decimal" and back to "currency" therefore stores dollars again.
            elementData.currencyFormat = format.name === 'currency' ? selectedCurrencyFormat$.getValue() : null;
          },
          setCurrencyFormat(currency: Currency | null) {
            if (!currency) return;
            selectedCurrencyFormat$.setValue(currency);
            elementData.currencyFormat = currency;
          },
          getFormatDialog: () =>
            tavrinLazyLoad.makeDialog(
              'tavrin.dialogs',
              'TavrinUiSelectDialog',
            )({
              titleTranslateId: 'ELEMENT_SETTINGS.NUMBER_FORMAT',
              key: 'name',
              displayKey: 'translateId',
              translateOptions: true,
              options: numberFormats,
              initialOption: selectedFormat$.getValue(),
            }),
          // The title joins two properties, so this dialog gets a function instead of a
          // displayKey.
          getCurrencyDialog: () =>
            tavrinLazyLoad.makeDialog(
              'tavrin.dialogs',
              'TavrinUiSelectDialog',
            )({
              titleTranslateId: 'NUMBER_FORMATS.CURRENCY',
              key: 'code',
              getTitleForOption: ({ symbol, name }: Currency) => `${symbol} ${name}`,
              options: currencies,
              initialOption: selectedCurrencyFormat$.getValue(),
            }),
        });
      }),
    ),
  );
