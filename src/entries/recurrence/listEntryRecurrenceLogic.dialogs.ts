/*
 * Tracks the recurrence rule of the current entry and offers the actions on it. Each value of
 * entry$ goes to showRule, which loads the rule when its id differs from the last one and
 * publishes the rule, a loading flag and an error text. The text form follows rule$. The actions
 * read list$, entry$ and rule$ when they are called, so they act on what is shown at that moment.
 * The owner has to call destroy to end both subscriptions.
 */
import { ObservableValue } from '../../binding/observableValue';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { CODES, type ListEntry, type RecurrenceRule } from '../../shared/records';
import type { ListEntryRecurrence } from '../contracts';

/** The recurrence of the entry whose details are open. */
lazyModule('tavrin.dialogs').factory(
  'ListEntryRecurrenceLogic',
  inject(
    ['$q', '$translate', 'RecurrenceService', 'TavrinStore', 'tavrinLazyLoad'],
    ($q, $translate, service, TavrinStore, tavrinLazyLoad) =>
      ({ list$, elements$, entry$ }): ListEntryRecurrence => {
        const rule$ = ObservableValue<RecurrenceRule | null>(null);
        const ruleIsLoading$ = ObservableValue(false);
        const ruleAsText$ = ObservableValue<string | null>('');
        const errorMessage$ = ObservableValue<string | null>(null);
        // Id of the rule requested last. It is set before loading starts, so an answer can be
        // checked against it.
        let shownId: number | undefined;

        async function showRule(ruleId: number | undefined) {
          // Other changes to the entry keep the loaded rule. This also means that a failed load is
          // not repeated until a different id has come in between.
          if (ruleId === shownId) return;
          shownId = ruleId;
          // Clears the old rule before the request, so that the actions below find no rule while
          // the new one loads.
          rule$.setValue(null);
          errorMessage$.setValue(null);
          // Also switches the flag off when the entry has no rule, which matters if an earlier
          // load is still running: its answer is dropped below and would not reset the flag.
          ruleIsLoading$.setValue(Number.isInteger(ruleId));
          if (ruleId === undefined || !Number.isInteger(ruleId)) return;
          // A failure becomes null, which is turned into an error text after the check for
          // outdated answers. If the entry moves from rule 7 to rule 8 while 7 loads, the answer
          // for 7 ends there and the flag stays on for 8.
          const rule = await service.getRecurrenceRule({ listId: list$.getValue().id, ruleId }).catch(() => null);
          // make sure that the delete button never gets an older rule
          if (ruleId !== shownId) return;
          const failure = TavrinStore.isOnline()
            ? 'RECURRENCE.REPEATER_COULD_NOT_BE_LOADED'
            : 'RECURRENCE.REPEATERS_ARE_NOT_AVAILABLE_OFFLINE';
          rule$.setValue(rule);
          errorMessage$.setValue(rule ? null : $translate.instant(failure));
          ruleIsLoading$.setValue(false);
        }

        // Holds the functions that end the two subscriptions, for destroy.
        const ends = [
          rule$.onChange((rule) => ruleAsText$.setValue(rule ? service.stringifyRecurreceRule(rule) : '')),
          entry$.stream((entry) => void showRule(entry?.occurrence?.ruleId)),
        ];
        const getEntry = () => entry$.getValue() as ListEntry;
        const noRule = () => $q.reject(new Error('The entry has no recurrence rule.'));

        return {
          rule$: rule$.readOnly(),
          ruleIsLoading$: ruleIsLoading$.readOnly(),
          ruleAsText$: ruleAsText$.readOnly(),
          errorMessage$: errorMessage$.readOnly(),
          isOccurrenceDone: (occurrence) => occurrence?.state === CODES.recurrence.states.taskDone,

          getCreateRuleDialog({ dateElement } = {}) {
            const options = { list: list$.getValue(), elements: elements$.getValue(), entry: getEntry(), dateElement };
            return tavrinLazyLoad.makeDialog('tavrin.dialogs', 'CreateRecurrenceRuleDialog')(options);
          },
          // Returns undefined without a rule, or if the event was already handled, whether it is a
          // native or a jQuery event. Further properties passed in replace the list, entry or rule
          // given here.
          getRecurrenceDialog({ event, ...replaced } = {}) {
            const rule = rule$.getValue();
            if (!rule || event?.defaultPrevented || event?.isDefaultPrevented?.()) return undefined;
            return service.getRecurrenceDialog({ list: list$.getValue(), entry: getEntry(), rule, ...replaced });
          },
          // Leaves rule$ untouched: it changes once the entry arrives with another rule id or
          // none.
          deleteRecurrenceRule({ event, deprecateEntries } = {}) {
            event?.preventDefault();
            const rule = rule$.getValue();
            return rule ? service.deleteRecurrenceRule({ listId: list$.getValue().id, ruleId: rule.id, deprecateEntries }) : noRule();
          },
          deleteOccurrence({ event, occurrence } = {}) {
            event?.preventDefault();
            const rule = rule$.getValue();
            if (!rule) return noRule();
            // An occurrence of another rule must not be deleted through this one, so a mismatch is
            // logged and returns undefined, as does a call without an occurrence. A missing rule,
            // in contrast, gives a rejected promise.
            if (occurrence?.ruleId === rule.id) {
              return service.deleteOccurrence({ listId: rule.listId, ruleId: rule.id, occurrenceId: occurrence.id as number });
            }
            if (occurrence) console.warn('The passed occurrence does not match the rule!');
            return undefined;
          },
          destroy() {
            // splice empties the array, so a second call does nothing.
            for (const end of ends.splice(0)) end();
          },
        };
      },
  ),
);
