/*
 * Lets the user describe how an entry repeats and creates the rule when the dialog is confirmed.
 * The factory narrows the rule types to those the app supports and passes them to the controller,
 * which keeps each choice in its own observable. Choosing a date element changes start$, and seed
 * then refills the dependent choices from the new date. On closing, buildRule gathers the current
 * values into one rule, and RecurrenceService stores it before the dialog resolves.
 */
import { range, toSafeInteger, xor } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import type { DateEditResult } from '../../controls/contracts';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { type Moment, moment } from '../../shared/dateTime';
import type { List, ListElement, ListEntry, RecurrenceRule } from '../../shared/records';
import type { TextId } from '../../shared/textIds';
import { getOwnTimezone } from '../../shared/utils/dates/timezones';
import { getEntryValue } from '../../shared/utils/entries/entryValue';
import { getFrequencyForUnit, getWeekdays, type Weekday, weekdayCodes } from './rules';

const ruleTypes = [
  { id: 'auto', text: 'RECURRENCE.AUTO_RULE', explanation: 'RECURRENCE.AUTO_RULE_EXPLANATION' },
  { id: 'task', text: 'RECURRENCE.TASK_RULE', explanation: 'RECURRENCE.TASK_RULE_EXPLANATION' },
] as const;
/**
 * nth follows the recurrence convention of counting from the end with negative numbers: 1 is the
 * first such weekday of a month, -1 the last. Undefined marks the mode that uses a day number,
 * which getDays relies on.
 */
const monthModes = [
  { id: 'day-of-month', text: 'RECURRENCE.REPEAT_ENTRY.SAME_DATE_EVERY_MONTH', nth: undefined },
  { id: 'first-weekday', text: 'RECURRENCE.REPEAT_ENTRY.FIRST_WEEKDAY_MONTH', nth: 1 },
  { id: 'last-weekday', text: 'RECURRENCE.REPEAT_ENTRY.LAST_WEEKDAY_MONTH', nth: -1 },
] as const;
/**
 * The ids double as keys of the ends object in buildRule, so a new mode needs an entry there too.
 */
const endModes = [
  { id: 'never', text: 'RECURRENCE.REPEAT_ENTRY.REPEAT_END.NEVER' },
  { id: 'until', text: 'RECURRENCE.REPEAT_ENTRY.REPEAT_END.ON' },
  { id: 'count', text: 'RECURRENCE.REPEAT_ENTRY.REPEAT_END.AFTER' },
] as const;

/**
 * Turns typed text into a whole number of at least 1: "2.7" gives 2, while an empty input, "abc"
 * and "-3" give 1.
 */
const toWholeNumber = (typed: unknown) => Math.max(1, toSafeInteger(typed));

interface Options {
  list: List;
  elements: readonly ListElement[];
  entry: ListEntry;
  /**
   * When set, the rule is bound to this element and the selection of another one is hidden.
   */
  dateElement?: ListElement;
}

/**
 * supportedRuleTypes must not be empty, since its first item is preselected and buildRule reads
 * its id. The factory below checks this before it calls.
 */
const makeController = ({ list, elements, entry, dateElement }: Options, supportedRuleTypes: (typeof ruleTypes)[number][]) =>
  inject(
    ['$dialog', '$scope', '$translate', 'DateControlService', 'RecurrenceService', 'TavrinStore', 'TavrinUiSelectDialog', 'tavrinLazyLoad'],
    ($dialog, $scope, $translate, DateControlService, RecurrenceService, TavrinStore, TavrinUiSelectDialog, { makeDialog }) => {
      const { DAY, WEEK, MONTH, YEAR } = DateControlService.DURATION_UNITS;
      const dateCategories = Object.values(TavrinStore.getEcMap()).filter(({ name }) => name === 'Date');
      // Both branches create a new array, so setDateElement can push to it without changing the
      // elements of the caller.
      const dateElements = dateElement
        ? [dateElement]
        : elements.filter(({ elementcategory }) => elementcategory === dateCategories[0]?.id);
      const weekdays = getWeekdays();

      // Stays undefined if the list has no date element. isDisabled$ is then true, and the close
      // handler creates nothing.
      const selectedDateElement$ = ObservableValue<ListElement | undefined>(dateElements[0]);
      const selectedRuleType$ = ObservableValue(supportedRuleTypes[0]);
      // keep the text as typed, so that the user can clear the input before typing another number
      const [intervalInput$, countInput$] = [ObservableValue<unknown>(1), ObservableValue<unknown>(10)];
      // The rule and the texts use these cleaned numbers, while the inputs stay bound to the raw
      // text.
      const interval$ = computed($scope, [intervalInput$], toWholeNumber);
      const count$ = computed($scope, [countInput$], toWholeNumber);
      const selectedFrequency$ = ObservableValue(WEEK);
      const selectedWeekdays$ = ObservableValue<Weekday[]>([]);
      const selectedMonthMode$ = ObservableValue<(typeof monthModes)[number]>(monthModes[0]);
      const selectedDayOfMonth$ = ObservableValue(1);
      const selectedWeekdayOfMonth$ = ObservableValue(weekdays[0]);
      const selectedEndMode$ = ObservableValue<(typeof endModes)[number]>(endModes[0]);
      const untilDate$ = ObservableValue(moment());

      const start$ = computed($scope, [selectedDateElement$], (element) => {
        // An empty value must become undefined, because moment(undefined) is the current time but
        // moment(null) is invalid. A value that cannot be parsed also falls back to now, so start$
        // holds a valid moment in each case.
        const date = moment((element && getEntryValue(entry, element, 'date')) || undefined);
        return date.isValid() ? date : moment();
      });
      // Resets weekdays, day of month and end date to fit the start. For Wednesday 3 March 2027
      // with an interval of 1 week, this selects WE and day 3, and sets the end date to 10 March.
      // Earlier choices in these fields are overwritten. Interval and frequency are merely read
      // here, so changing them later does not run it again.
      function seed(start: Moment) {
        // isoWeekday counts from 1 for Monday to 7 for Sunday, the array from 0.
        const weekday = weekdayCodes[start.isoWeekday() - 1];
        selectedWeekdays$.setValue([weekday]);
        selectedDayOfMonth$.setValue(start.date());
        selectedWeekdayOfMonth$.setValue(weekdays.find(({ unit }) => unit === weekday) ?? weekdays[0]);
        // Moments are mutable, so without the clone add would move the value held by start$.
        untilDate$.setValue(start.clone().add(interval$.getValue(), selectedFrequency$.getValue().value));
      }
      // Ends the subscription together with the scope.
      onScopeEnd($scope, start$.stream(seed));
      const getEarliestEnd = () => start$.getValue().clone().startOf('day');

      // Returns the part of the rule that names days. Daily and yearly rules get none and depend
      // on the start alone.
      function getDays(): Partial<RecurrenceRule> {
        const unit = selectedFrequency$.getValue();
        // With no weekday selected this is an empty byDay, for which stringifyRule names the
        // weekday of the start instead.
        if (unit.value === WEEK.value) return { byDay: selectedWeekdays$.getValue().map((weekday) => ({ weekday })) };
        if (unit.value !== MONTH.value) return {};
        // For the last Friday of a month, nth is -1 and the result is byDay with nth -1 and
        // weekday FR. For the same date every month, nth is undefined and the day number goes into
        // byMonthDay.
        const { nth } = selectedMonthMode$.getValue();
        return nth
          ? { byDay: [{ nth, weekday: selectedWeekdayOfMonth$.getValue().unit }] }
          : { byMonthDay: [selectedDayOfMonth$.getValue()] };
      }

      function buildRule(): Partial<RecurrenceRule> {
        // All three variants are built, but the selected one alone is spread into the rule, so
        // until and count never occur together. The clone keeps the English locale, needed for
        // plain digits in the date, away from the moment that is displayed.
        const ends = {
          never: {},
          until: { until: untilDate$.getValue().clone().locale('en').format('YYYY-MM-DD') },
          count: { count: count$.getValue() },
        };
        // toISOString gives the start in UTC, so the timezone has to go along for weekdays and
        // local times to be worked out from it.
        return {
          timezone: getOwnTimezone(),
          interval: interval$.getValue(),
          frequency: getFrequencyForUnit(selectedFrequency$.getValue().value),
          type: selectedRuleType$.getValue().id,
          dateTimeStart: start$.getValue().toISOString(),
          ...getDays(),
          ...ends[selectedEndMode$.getValue().id],
        };
      }

      const getFrequencyDispalyString = ({ translateIds }: typeof WEEK, interval: number) =>
        $translate.instant(interval > 1 ? translateIds.plural : translateIds.singular);
      // Titles also serve as keys, so the options of one dialog need titles that differ from each
      // other.
      const choose = <Option>(
        titleTranslateId: TextId,
        options: readonly Option[],
        initialOption: Option,
        getTitleForOption: (option: Option) => string,
      ) => TavrinUiSelectDialog({ titleTranslateId, options, initialOption, getTitleForOption, getKeyForOption: getTitleForOption });
      const textOf = ({ text }: { text: string }) => $translate.instant(text);

      expose($scope, {
        showDateElementSelection: !dateElement,
        supportedRuleTypes,
        weekdays,
        selectedDateElement$,
        selectedRuleType$,
        intervalInput$,
        countInput$,
        interval$,
        selectedFrequency$,
        selectedWeekdays$,
        selectedMonthMode$,
        selectedDayOfMonth$,
        selectedWeekdayOfMonth$,
        selectedEndMode$,
        untilDate$,
        isDisabled$: computed($scope, [selectedDateElement$], (element) => !element),
        getFrequencyDispalyString,
        formatDate: (date: Moment) => date.format(DateControlService.getFormat('date')),
        // xor removes a weekday that is present and appends one that is not: MO, WE toggled with
        // WE leaves MO, and then toggled with FR gives MO, FR. It returns a new array, and the
        // order is that of the clicks rather than of the week.
        toggleWeekday: (weekday: Weekday) => selectedWeekdays$.setValue(xor(selectedWeekdays$.getValue(), [weekday])),
        // An edit without a date keeps the previous end date.
        setUntilDate: ({ date }: DateEditResult) => date && untilDate$.setValue(moment(date)),
        // Accepts elements that are not yet known, such as one just created, and adds them so that
        // the selection dialog offers them the next time. Null leaves the selection as it is.
        setDateElement(element: ListElement | null) {
          if (!element) return;
          if (!dateElements.some(({ uuid }) => uuid === element.uuid)) dateElements.push(element);
          selectedDateElement$.setValue(element);
        },

        SelectDateElementDialog: () =>
          makeDialog(
            'tavrin.dialogs',
            'SelectOrCreateElementDialog',
          )({
            list,
            elements: dateElements,
            validElementcategories: dateCategories,
            selectedElementUUID: selectedDateElement$.getValue()?.uuid,
            dialogTitleTranslateId: 'RECURRENCE.REPEAT_ENTRY.DATE_ELEMENT',
          }),
        // The units are titled for the current interval, in the singular for 1 and in the plural
        // from 2.
        SelectFrequencyDialog: () =>
          choose('REMINDERS.OFFSET_CONTROL.UNIT_PLACEHOLDER', [DAY, WEEK, MONTH, YEAR], selectedFrequency$.getValue(), (unit) =>
            getFrequencyDispalyString(unit, interval$.getValue()),
          ),
        SelecteMonthModeDialog: () => choose('RECURRENCE.REPEAT_ENTRY.REPEAT_ON', monthModes, selectedMonthMode$.getValue(), textOf),
        // The end of range is excluded, so this offers the days 1 to 31.
        SelecteDayOfMonthDialog: () => choose('RECURRENCE.REPEAT_ENTRY.DAY_OF_MONTH', range(1, 32), selectedDayOfMonth$.getValue(), String),
        SelectWeekdayDialog: () =>
          choose('RECURRENCE.REPEAT_ENTRY.REPEAT_ON', weekdays, selectedWeekdayOfMonth$.getValue(), ({ long }) => long),
        SelectRepeatEndMode: () => choose('RECURRENCE.REPEAT_ENTRY.REPEAT_END.ENDS', endModes, selectedEndMode$.getValue(), textOf),
        SelectUntilDateDialog: () =>
          makeDialog(
            'tavrin.dialogs',
            'SelectDayDialog',
          )({
            title: $translate.instant('RECURRENCE.REPEAT_ENTRY.REPEAT_END.END_DATE'),
            date: untilDate$.getValue(),
            minDate: getEarliestEnd(),
          }),
      });

      // Cancelling rejects. Without a date element the handler neither resolves nor rejects. If
      // creating the rule fails, the await throws before resolve is reached, so the dialog is not
      // resolved with a missing rule.
      $dialog.setCloseHandler(async ({ isCancel, resolve, reject }) => {
        if (isCancel) return reject();
        const element = selectedDateElement$.getValue();
        if (!element) return undefined;
        return resolve(
          await RecurrenceService.createRecurrenceRule({ listId: list.id, elementId: element.id, entryId: entry.id, rule: buildRule() }),
        );
      });
    },
  );

/** Creates a recurrence rule for an entry, based on the date in one of its fields. */
lazyModule('tavrin.dialogs').factory(
  'CreateRecurrenceRuleDialog',
  inject(['$translate', 'TavrinUiDialogService', 'appConfig'], ($translate, TavrinUiDialogService, appConfig) => (options) => {
    // Keeps the configured order, which decides the preselected type. Unknown names are logged and
    // dropped, as flatMap removes the empty array.
    const supported = (appConfig.getInContext('supportedRecurrenceRuleTypes', { list: options.list }) ?? []).flatMap((name) => {
      const type = ruleTypes.find(({ id }) => id === name);
      if (!type) console.warn(`Invalid recurrence rule type "${name}"`);
      return type ?? [];
    });
    // Callers get undefined instead of a dialog here and have to allow for it.
    if (supported.length === 0) {
      console.warn('At least one rule type must be supported, by the app.');
      return undefined;
    }
    return TavrinUiDialogService.createDialog({
      listId: options.list.id,
      title: $translate.instant('REPEATER'),
      dialogClassNames: ['tavrin-ui-dialog--small'],
      isAction: true,
      templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-create-recurrence-rule-dialog',
      controller: makeController(options, supported),
    });
  }),
);
