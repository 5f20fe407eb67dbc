/*
 * Creates the dialog that turns the current workload into CSV text. The user's range and delimiter
 * are held in observables, generateExport reads them together with the plan's data, and its result
 * is kept until the next run for download or copying. A run that fails leaves no result and tells
 * the user.
 */
import { startAttempt } from '../../binding/failureToast';
import { ObservableValue } from '../../binding/observableValue';
import { expose } from '../../binding/screen';
import type { DateEditResult } from '../../controls/contracts';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { moment } from '../../shared/dateTime';
import { formulaStart } from '../userChartShared/csvFormulas';
import { buildWorkloadTable, defaultReach } from './csvTable';

/** Exports the hours of the people in the plan for each period, as a file or to the clipboard. */
lazyModule('tavrin.viewModi.userResourcePlanning').factory(
  'UserResourcePlanningCSVExport',
  inject(
    ['$injector', '$translate', 'TavrinCSVService', 'TavrinUiDialogService', 'tavrinLazyLoad'],
    ($injector, $translate, TavrinCSVService, TavrinUiDialogService, tavrinLazyLoad) =>
      ({ workloadStatsPerUserAndUnit$, users$, unit$ }) =>
        TavrinUiDialogService.createDialog({
          title: $translate.instant('LIST_SETTINGS_DIALOG.ACTIONS.EXPORT_AS_CSV'),
          isForm: false,
          templateUrl: '/templates/viewModi/userResourcePlanning/export-dialog',
          controller: inject(['$scope'], ($scope) => {
            // Read once, to choose the initial range; the table takes the unit anew on each run.
            const unit = unit$.getValue();
            // The default reaches equally far into past and future: by day, 31 days each way.
            const range$ = ObservableValue({
              startDate: moment().subtract(defaultReach[unit], unit),
              endDate: moment().add(defaultReach[unit], unit),
            });
            const delimiter$ = ObservableValue(TavrinCSVService.getDefaultExportDelimiter());
            /** The filename contains the exported range, even if the user has selected another one since. */
            const exported$ = ObservableValue<{ text: string; filename: string } | null>(null);
            const isRunning$ = ObservableValue(false);

            async function generateExport() {
              // Ignores a second call while one is running, so two runs cannot overwrite each
              // other's result.
              if (isRunning$.getValue()) return;
              const tellFailure = startAttempt($injector, { textId: 'EXPORT_FAILED', action: 'resource plan export' });
              isRunning$.setValue(true);
              // Clears the former result first, so it is not offered while a new one is being made
              // or after a failure.
              exported$.setValue(null);
              // Taken once before the await, so the table and the filename describe the same range
              // even if the user changes it meanwhile.
              const { startDate, endDate } = range$.getValue();
              try {
                const table = buildWorkloadTable({
                  statistics: workloadStatsPerUserAndUnit$.getValue(),
                  users: users$.getValue(),
                  unit: unit$.getValue(),
                  startDate,
                  endDate,
                  // Wrapped in a function so that instant is called on its service and receives
                  // nothing but the id.
                  translate: (id) => $translate.instant(id),
                  decimalFormat: $injector.get('AuthenticationService').getUserSettings().decimalFormat,
                });
                // Names in the table are free text and could begin like a spreadsheet formula,
                // which is why formulaStart is passed along for escaping.
                const text = await TavrinCSVService.stringify(table, {
                  delimiter: delimiter$.getValue().delimiter ?? ',',
                  escapeFormulae: formulaStart,
                });
                exported$.setValue({ text, filename: `${startDate.format('YYYY-MM-DD')}--${endDate.format('YYYY-MM-DD')}.csv` });
              } catch (error) {
                console.error('The resource plan could not be exported.', error);
                // The error ends here and is not thrown on, so the line that resets isRunning$ is
                // reached after a failure too and the user can try again.
                tellFailure();
              }
              isRunning$.setValue(false);
            }

            expose($scope, {
              range$,
              delimiter$,
              exported$,
              isRunning$,
              generateExport,
              // Uses the date format from the user's settings, unlike the filename, whose fixed
              // year-month-day format sorts by date and contains no slashes.
              getTimeSpanDisplayString: ({ startDate, endDate }: ReturnType<typeof range$.getValue>) =>
                [startDate, endDate]
                  .map((date) => date.format($injector.get('AuthenticationService').getUserSettings().dateFormat))
                  .join(' - '),
              // The dialog gets clones, because moments are mutable and the ones in range$ must
              // change only through onTimeSpanSelected.
              DateEditDialog: () =>
                tavrinLazyLoad.makeDialog(
                  'tavrin.dialogs',
                  'DateEditDialog',
                )({
                  title: $translate.instant('ELEMENTCATEGORIES.DATE'),
                  date: range$.getValue().startDate.clone(),
                  endDate: range$.getValue().endDate.clone(),
                  hasTime: false,
                  showHasTime: false,
                  showEndDate: true,
                  showDuration: false,
                  showReminder: false,
                  showClearDate: false,
                }),
              // Without an end date the range is the single chosen day. Without a date the former
              // range stays.
              onTimeSpanSelected: ({ date, endDate }: DateEditResult) =>
                date && range$.setValue({ startDate: moment(date), endDate: moment(endDate ?? date) }),
              DelimiterSelectDialog: () =>
                TavrinCSVService.getDelimiterSelectionDialog({
                  delimiters: TavrinCSVService.getExportDelimiters(),
                  selectedDelimiter: delimiter$.getValue(),
                }),
              // Text and filename are passed in together from one exported result, so they match
              // each other.
              downloadExport: ({ text, filename }: { text: string; filename: string }) =>
                $injector.get('TavrinFileService').downloadBlob({ blob: new Blob([text], { type: 'text/csv' }), filename }),
              copyExportToClipboard: (text: string) => $injector.get('utils').copyToClipboardWithToast(text),
            });
          }),
        }),
  ),
);
