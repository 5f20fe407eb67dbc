/*
 * Shows a rule with its start, its text and its next occurrence, and lets the user delete it. The
 * date element of the rule is loaded first and injected into the controller, which needs it for
 * the name and for reading the date of the entry. The next occurrence is computed afterwards and
 * fills in its observable once known. Deleting asks for confirmation, and the dialog is submitted
 * after the request has succeeded.
 */
import { startAttempt } from '../../binding/failureToast';
import { ObservableValue } from '../../binding/observableValue';
import { expose } from '../../binding/screen';
import { type Injector, inject, local } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { type Moment, moment } from '../../shared/dateTime';
import type { List, ListElement, ListEntry, RecurrenceRule } from '../../shared/records';
import { followTaskDate } from '../../shared/utils/dates/recurrence';
import { getEntryValue } from '../../shared/utils/entries/entryValue';

interface ShownRule {
  list: List;
  rule: RecurrenceRule;
  entry: ListEntry;
}

/** Task rules are based on the date of the entry, all others on their own start. */
async function findNextOccurrence($injector: Injector, { rule, entry }: ShownRule, element: ListElement): Promise<Moment> {
  const { getNextOccurrenceMoment } = $injector.get('RecurrenceService');
  // The false excludes an occurrence that falls exactly on the current moment.
  if (rule.type !== 'task') return getNextOccurrenceMoment(rule, moment(), false);
  // the first entry has the number 0
  if (!entry.occurrence || (rule.count && entry.occurrence.sequence + 1 >= rule.count)) return moment.invalid();
  // The English locale keeps the digits of today's date plain, as some locales of moment write
  // others.
  const next = followTaskDate(rule, getEntryValue(entry, element, 'date'), moment().locale('en').format('YYYY-MM-DD'));
  return getNextOccurrenceMoment(next.rule, next.after, false);
}

/** Shows a recurrence rule. Rules cannot be changed, only deleted. */
function makeRuleDialog($injector: Injector, shown: ShownRule) {
  const { list, rule, entry } = shown;
  const { instant } = $injector.get('$translate');
  const resolve = {
    dateElement: inject(['TavrinStore'], async (TavrinStore) => {
      // The rule holds just the id of its element, so the element is looked up among those of the
      // list. If it is gone, the error rejects the resolve, and the controller does not run
      // without it.
      const element = (await TavrinStore.elements({ listId: list.id }).load()).find(({ id }) => id === rule.elementId);
      if (!element) throw new Error('Could not find element for rule');
      return element;
    }),
  };

  return $injector.get('TavrinUiDialogService').createDialog({
    listId: list.id,
    title: instant('REPEATER'),
    isForm: false,
    dialogClassNames: ['tavrin-ui-dialog--medium'],
    templateUrl: '/templates/entries/tavrin-static-recurrence-rule-modal',
    resolve,
    controller: inject(
      ['$dialog', '$scope', 'DateControlService', 'RecurrenceService', 'TavrinConfirmService', local(resolve, 'dateElement')],
      ($dialog, $scope, DateControlService, RecurrenceService, TavrinConfirmService, dateElement) => {
        const isTaskRule = rule.type === 'task';
        // Only task rules can show a time, and only if the date of the entry has one.
        const hasTime = isTaskRule && Boolean(getEntryValue(entry, dateElement, 'hasTime'));
        // local() switches the passed moment itself to the time zone of the user, so pass one that
        // is not used elsewhere.
        const format = (date: Moment) => DateControlService.getDisplayString({ startDate: date.local(), hasTime }) ?? '';
        const nextOccurrence$ = ObservableValue('');
        const isDeleting$ = ObservableValue(false);
        // Wraps the native promise in $q, so that the view is updated when the result arrives.
        // Until then, and after an error, the text stays empty.
        $injector
          .get('$q')
          .when(findNextOccurrence($injector, shown, dateElement))
          .then((date) => nextOccurrence$.setValue(date.isValid() ? format(date) : instant('RECURRENCE.NO_MORE_OCCURRENCES')))
          .catch((error) => console.error(error));

        expose($scope, {
          isTaskRule,
          start: rule.dateTimeStart ? format(moment(rule.dateTimeStart)) : '',
          ruleText: RecurrenceService.stringifyRecurreceRule(rule),
          dateElementName: dateElement.name,
          nextOccurrence$,
          isDeleting$,
          async deleteRule() {
            // Ignores further clicks while a request is running.
            if (!rule.id || isDeleting$.getValue()) return;
            const question = { title: instant('RECURRENCE.DELETE.TITLE'), text: instant('RECURRENCE.DELETE.TEXT') };
            // A rejected confirmation counts as a no.
            if (!(await TavrinConfirmService.confirmDelete(question).catch(() => false))) return;
            const tellFailure = startAttempt($injector, { textId: 'RECURRENCE.ERRORS.DELETING_RULE_FAILED' });
            // Set after the confirmation, so that answering no leaves nothing to reset. The
            // finally block clears it on success and on failure, which allows another try.
            isDeleting$.setValue(true);
            try {
              await RecurrenceService.deleteRecurrenceRule({ listId: list.id, ruleId: rule.id, deprecateEntries: false });
              $dialog.submit();
            } catch {
              tellFailure();
            } finally {
              isDeleting$.setValue(false);
            }
          },
        });
      },
    ),
  });
}

// The injector is passed on whole, because makeRuleDialog and findNextOccurrence fetch their
// services from it when they run.
lazyModule('tavrin.dialogs').factory(
  'RecurrenceRuleDialog',
  inject(['$injector'], ($injector) => (shown) => makeRuleDialog($injector, shown)),
);
