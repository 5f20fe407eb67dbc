/*
 * Gives the dialogs one place to load, create and delete recurrence rules and their occurrences.
 * The operations run inside attempt: they validate their parameters, then call the store for rules
 * or the REST client for occurrences. Validation errors and failed requests thus reach the caller
 * the same way, as rejected $q promises. The helpers from rules are exposed on the service as
 * well.
 */
import { isEmpty } from 'lodash-es';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { moment } from '../../shared/dateTime';
import type { ListEntry } from '../../shared/records';
import { createRRule } from '../../shared/utils/dates/recurrence';
import { flag, validateParameters } from '../../shared/utils/validateParameters';
import type { RecurrenceService } from '../contracts';
import * as rules from './rules';

const id = { type: 'number' } as const;
const ofRule = { listId: id, ruleId: id };
/**
 * The check covers start, frequency and interval, so a rule that lacks one of them is rejected
 * before a request is sent.
 */
const newRule = { listId: id, elementId: id, entryId: id, rule: { type: 'object', customCheck: rules.isValidRule } } as const;
/**
 * Sequences start at 0, so 0 has to pass.
 */
const ofSequence = { ...ofRule, sequence: { type: 'number', customCheck: (sequence: number) => sequence >= 0 } } as const;
/**
 * List 4 and rule 9 give lists/4/recurrence/rules/9/occurrences.
 */
const occurrencesOf = ({ listId, ruleId }: { listId: number; ruleId: number }) => `lists/${listId}/recurrence/rules/${ruleId}/occurrences`;

lazyModule('tavrin.dialogs').factory(
  'RecurrenceService',
  inject(
    ['$injector', '$q', '$translate', 'TavrinRest', 'TavrinStore'],
    ($injector, $q, $translate, TavrinRest, TavrinStore): RecurrenceService => {
      /** Turns exceptions, such as those for invalid parameters, into rejected promises. */
      const attempt = <Result>(run: () => PromiseLike<Result>) => $q.resolve().then(() => $q.when(run())) as angular.IPromise<Result>;

      return {
        ...rules,
        // Has to follow the spread of rules and supplies the translate function that stringifyRule
        // expects from its caller.
        stringifyRecurreceRule: (rule) => rules.stringifyRule(rule, $translate.instant),
        // Looks up the loader on each call, so it is not needed to create the service.
        getRecurrenceDialog: (parameters) =>
          $injector.get('tavrinLazyLoad').makeDialog('tavrin.dialogs', 'RecurrenceRuleDialog')(parameters),

        getRecurrenceRule: (parameters) =>
          attempt(() => {
            const { listId, ruleId } = validateParameters(parameters, ofRule);
            return TavrinStore.recurrenceRule({ listId, id: ruleId }).load();
          }),
        createRecurrenceRule: (parameters) =>
          attempt(() => {
            const { listId, elementId, entryId, rule } = validateParameters(parameters, newRule);
            return TavrinStore.dispatch(TavrinStore.recurrenceRules({ listId }).create({ elementId, entryId, rule }));
          }),
        deleteRecurrenceRule: (parameters) =>
          attempt(() => {
            const { listId, ruleId, deprecateEntries } = validateParameters(parameters, { ...ofRule, deprecateEntries: flag(false) });
            return TavrinStore.dispatch(TavrinStore.recurrenceRule({ listId, id: ruleId }).deprecate({ deprecateEntries }));
          }),
        createOccurrenceForSequence: (parameters) =>
          attempt(() => {
            // Taking sequence out leaves the ids for the path, while sequence itself goes into the
            // request body.
            const { sequence, ...rule } = validateParameters(parameters, ofSequence);
            return TavrinRest.post(occurrencesOf(rule), { sequence }) as PromiseLike<ListEntry>;
          }),
        deleteOccurrence: (parameters) =>
          attempt(() => {
            const { occurrenceId, ...rule } = validateParameters(parameters, { ...ofRule, occurrenceId: id });
            return TavrinRest.delete(`${occurrencesOf(rule)}/${occurrenceId}`);
          }),

        // Finds the first occurrence after a moment, and included is handed on to decide whether
        // that moment itself counts. An empty rule and a rule with no further occurrence both give
        // an invalid moment instead of null, so callers test isValid().
        getNextOccurrenceMoment: (rule, from, included) =>
          attempt(async () => {
            if (isEmpty(rule)) return moment.invalid();
            // Imported on demand, so the library is loaded when an occurrence is first computed.
            const { RRule } = await import('rrule');
            return createRRule({ rule, recurrenceRuleType: RRule }).after(from, included) ?? moment.invalid();
          }),
      };
    },
  ),
);
