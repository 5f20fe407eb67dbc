/*
 * Connects an Angular model to the picker widget in both directions. Model changes pass through
 * the formatter, which updates the widget and returns the text. Typed text passes through the
 * parser, which updates the model at once but the widget only after a pause. A pick in the widget
 * goes through takeDate, which sends the date through the same parser and writes the input's text
 * itself. A new minimum can also change the date. The timeout and the widget end with the scope.
 */
import { onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { startOfTheWeekValues } from '../../shared/constants/formats';
import { type Moment, moment } from '../../shared/dateTime';
import { makePickerWidget, type PickerFormat, type PickerOptions } from './pickerWidget';

/** Three numbers, so the input is complete enough to be a date. */
const wholeDate = /\d{1,2}[./]\d{1,2}[./]\d{2,4}/;
/**
 * Rejects strings and native dates as well as invalid moments.
 */
const isDate = (value: unknown): value is Moment => moment.isMoment(value) && value.isValid();

/**
 * Binds a text input, or a picker inside an element, to a date: `<div kelbro-ui-date-time-picker datetimepicker-format="date"
 * ng-model="…">`.
 */
lazyModule('tavrin.controls.dateTimePicker').directive(
  'kelbroUiDateTimePicker',
  inject(
    ['$timeout', '$translate', 'AuthenticationService', 'DateControlService', 'TavrinLanguageService'],
    ($timeout, $translate, AuthenticationService, DateControlService, TavrinLanguageService) => ({
      restrict: 'A',
      require: '?ngModel',
      link(scope: angular.IScope, element: JQLite, attributes: angular.IAttributes, model?: angular.INgModelController) {
        if (!model) {
          console.error('kelbroUiDateTimePicker needs a model controller on its element.');
          return;
        }
        const { datetimepickerFormat, minDate, startHidden } = attributes;
        // A missing or unknown format counts as "full", which the options below may still reduce
        // to a date.
        const parts: PickerFormat = datetimepickerFormat === 'date' || datetimepickerFormat === 'time' ? datetimepickerFormat : 'full';
        const evaluated = scope.$eval(attributes.kelbroUiDateTimePicker);
        // The attribute may yield an object or a function returning one. It is evaluated once, so
        // later changes to the options have no effect.
        const given: Partial<PickerOptions> = (typeof evaluated === 'function' ? evaluated() : evaluated) ?? {};
        const getFormat = () => given.format ?? DateControlService.getFormat(parts);
        const input = element.is('input') ? (element[0] as HTMLInputElement) : null;

        const { startOfTheWeek } = AuthenticationService.getUserSettings();
        // Given options override the defaults above them. With the format "YYYY-MM" and no format
        // attribute, for example, parts becomes "date". The icons are merged separately, so giving
        // one of them keeps the default of the other.
        const options: PickerOptions = {
          // if the format has no hours, the picker offers no time
          parts: parts === 'full' && !/[Hhk]|LT|LLL/.test(getFormat()) ? 'date' : parts,
          format: getFormat(),
          locale: TavrinLanguageService.getSelectedLanguage()?.momentKey ?? 'en',
          firstWeekday: Object.values(startOfTheWeekValues).find(({ id }) => id === startOfTheWeek)?.isoWeekday ?? 1,
          texts: {
            previousMonth: $translate.instant('DATE_AND_TIME.PREVIOUS_MONTH'),
            nextMonth: $translate.instant('DATE_AND_TIME.NEXT_MONTH'),
            previousYear: $translate.instant('DATE_AND_TIME.PREVIOUS_YEAR'),
            nextYear: $translate.instant('DATE_AND_TIME.NEXT_YEAR'),
            hour: $translate.instant('DATE_AND_TIME.HOUR'),
            minute: $translate.instant('DATE_AND_TIME.MINUTE'),
          },
          ...given,
          icons: { previous: 'tvi tvi-scroll-left', next: 'tvi tvi-scroll-right', ...given.icons },
        };

        const takeDate = (date: Moment) => {
          // The parser receives a moment instead of a string here, so it starts no delayed widget
          // update.
          model.$setViewValue(isDate(date) ? date : '', 'change');
          // $setViewValue does not render, so the text has to be written by hand.
          if (input) input.value = isDate(date) ? date.format(getFormat()) : '';
        };
        // Picks come from DOM events outside Angular, and $evalAsync makes sure that a digest
        // follows.
        const widget = makePickerWidget(element[0], options, (date) => scope.$evalAsync(() => takeDate(date)));
        // The bare attribute has an empty string as its value and hides the picker too; only
        // "false" or no attribute leaves it as it is.
        if (startHidden !== undefined && startHidden !== 'false') widget.hide();

        let pendingUpdate: angular.IPromise<void> | undefined;
        // A key press stops the waiting update before the text changes, so the widget does not
        // jump to a date that is still being edited.
        input?.addEventListener('keydown', () => $timeout.cancel(pendingUpdate));

        // Returns the date even if it is invalid, so validators and the model's owner see it.
        // Empty input becomes null and clears the widget immediately.
        model.$parsers.push((value: unknown) => {
          $timeout.cancel(pendingUpdate);
          if (!value) {
            widget.setDate(null);
            return null;
          }
          const parsed = moment(value as string, getFormat());
          const date = parts === 'full' ? parsed : DateControlService.formatDate(parsed, parts);
          // "5.3.2024" updates the widget, while "5.3." only reaches the model, since it has two
          // numbers.
          if (typeof value === 'string' && wholeDate.test(value) && parsed.isValid()) {
            // wait until the user has stopped typing
            pendingUpdate = $timeout(() => widget.setDate(date), 750);
          }
          return date;
        });
        // Null clears the widget, but an invalid date only empties the text and leaves the
        // widget's last date.
        model.$formatters.push((value: unknown) => {
          if (value === null || value === undefined) widget.setDate(null);
          if (!isDate(value)) return '';
          widget.setDate(value);
          return value.format(getFormat());
        });

        if (minDate) {
          const getEarliest = () => {
            const value = scope.$eval(minDate);
            return isDate(value) ? value : null;
          };
          // Compare the time, not the object: only a new minimum may change the date, and not the user's typing.
          scope.$watch(
            () => getEarliest()?.valueOf(),
            () => {
              const earliest = getEarliest();
              // The limit is set first, because setDate below keeps the cursor within it.
              widget.setMinDate(earliest);
              const date = widget.getDate();
              // Without a time only the day counts: a value at midnight on the day of the minimum
              // stays, even if the minimum is at 15:00.
              if (!earliest || !date?.isBefore(earliest, options.parts === 'date' ? 'day' : 'minute')) return;
              widget.setDate(earliest);
              // setDate does not notify, so the model and the text are updated separately.
              takeDate(earliest.clone());
            },
          );
        }
        // Without the cancellation, a waiting update could still draw into the removed widget.
        onScopeEnd(scope, () => {
          $timeout.cancel(pendingUpdate);
          widget.destroy();
        });
      },
    }),
  ),
);
