/*
 * Builds the rows of the profile settings: each pairs a title with an observable of the selected
 * option, a function that makes a select dialog, and a `select` that sends the choice. Values flow
 * from the user settings through `makeRow` into `selected$`, and choices go back through
 * `updateUserSettings`. The language row differs at both ends: it takes its value from the
 * language service and sends its change through `reportLanguageChange`.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { computed, expose, followChanges } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { dateFormats, decimalFormats, startOfTheWeekValues, timeFormats } from '../../shared/constants/formats';
import { moment } from '../../shared/dateTime';
import type { TextId } from '../../shared/textIds';
import { getLocaleForDecimalFormat } from '../../shared/utils/numbers';
import type { DispatchOptions } from '../../shell/contracts';

interface Option {
  value: string | number;
  text: string;
}

type SelectedSetting = 'language' | 'dateFormat' | 'timeFormat' | 'startOfTheWeek' | 'decimalFormat';

lazyModule('tavrin.dialogs').component('tavrinProfileSettingsRows', {
  templateUrl: '/templates/authentication/profile/profile-settings-rows',
  controller: inject(
    ['$scope', '$translate', 'AuthenticationService', 'reportLanguageChange', 'TavrinLanguageService', 'tavrinLazyLoad'],
    ($scope, $translate, AuthenticationService, reportLanguageChange, TavrinLanguageService, { makeDialog }) => {
      const t = (id: TextId) => $translate.instant(id);

      function makeRow(titleId: TextId, setting: SelectedSetting, options: Option[], shown$?: ReadOnlyObservableValue<unknown>) {
        const value$ = shown$ ?? computed($scope, [AuthenticationService.userSettings$], (settings) => settings[setting]);
        // The comparison is strict, so a stored '1' does not match an option with the value 1. A
        // value without a match, such as an unset one, shows the first option, which makes the
        // order of `options` matter.
        const selected$ = computed($scope, [value$], (value) => options.find((option) => option.value === value) ?? options[0]);
        const title = t(titleId);
        return {
          title,
          selected$,
          getDialog: () =>
            makeDialog(
              'tavrin.dialogs',
              'TavrinUiSelectDialog',
            )({ title, options, key: 'value', displayKey: 'text', initialOption: selected$.getValue() }),
          /** Resolves with whether a change was sent. */
          async select({ value }: Option, dispatchOptions?: DispatchOptions) {
            // Compares with the stored setting and not with `selected$`. If nothing is stored and
            // the row shows its first option as a fallback, choosing that option still sends it.
            if (AuthenticationService.getUserSettings()[setting] === value) return false;
            await AuthenticationService.updateUserSettings({ [setting]: value }, dispatchOptions);
            return true;
          },
        };
      }

      const language$ = followChanges($scope, TavrinLanguageService, () => TavrinLanguageService.getSelectedLanguage()?.key);
      const languages = TavrinLanguageService.availableLanguages.map(({ key, name }) => ({ value: key, text: name }));
      const languageRow = makeRow('PROFILE.SETTINGS.LANGUAGE.TITLE', 'language', languages, language$);

      // Both example lists share this moment. At 14:37 it is 14:00, so the time samples show a
      // full hour.
      const hour = moment().startOf('hour');
      // Each format string serves twice: as the value to store and as the pattern for its sample
      // text.
      const examples = (formats: object) => Object.values(formats).map((value) => ({ value, text: hour.format(value) }));
      const { MONDAY, SUNDAY, SATURDAY } = startOfTheWeekValues;
      // The decimal row formats 123456.789, which is long enough to show grouping as well as the
      // decimal sign, and whose three decimals survive the default rounding of `toLocaleString`.
      expose($scope, {
        rows: [
          {
            ...languageRow,
            // Must come after the spread, or the plain `select` would replace it. The callback
            // passes the dispatch options it receives on to that plain `select`.
            select: (option: Option) => reportLanguageChange(String(option.value), (options) => languageRow.select(option, options)),
          },
          makeRow('PROFILE.SETTINGS.DATE_FORMAT', 'dateFormat', examples(dateFormats)),
          makeRow('PROFILE.SETTINGS.TIME_FORMAT', 'timeFormat', examples(timeFormats)),
          makeRow('PROFILE.SETTINGS.START_OF_WEEK.TITLE', 'startOfTheWeek', [
            { value: MONDAY.id, text: t('PROFILE.SETTINGS.START_OF_WEEK.MONDAY') },
            { value: SUNDAY.id, text: t('PROFILE.SETTINGS.START_OF_WEEK.SUNDAY') },
            { value: SATURDAY.id, text: t('PROFILE.SETTINGS.START_OF_WEEK.SATURDAY') },
          ]),
          makeRow(
            'PROFILE.SETTINGS.DECIMAL_FORMAT',
            'decimalFormat',
            [decimalFormats.DECIMAL_COMMA, decimalFormats.DECIMAL_POINT].map((value) => ({
              value,
              text: (123_456.789).toLocaleString(getLocaleForDecimalFormat(value)),
            })),
          ),
        ],
      });
    },
  ),
});
