/*
 * Lets callers create, read and end the rules by which an entry recurs, and create or detach
 * single occurrences. A posted rule passes two stages, newRule for its single members and rule for
 * their combinations, before makeRule receives it. The right named on a route is only the first
 * gate: handlers look up rules and entries with the caller's grant, and some demand further rights
 * before they write. Occurrences are created by sequence number but detached by entry id.
 */
import { CODES } from '../../src/shared/records';
import { demand } from '../access/rights';
import { removeEntries } from '../entries/changes';
import {
  currentEntryOf,
  endRule,
  findOccurrence,
  findRule,
  type GivenRule,
  makeDueOccurrences,
  makeOccurrence,
  makeRule,
  modelOf,
  recurrenceRules,
  toRule,
  visibleRules,
} from '../entries/recurrence';
import '../entries/recurrenceChanges';
import { dateOfSequence } from '../entries/recurrenceDates';
import { findReachable, toEntry, visibleOf } from '../entries/responses';
import { writeEntry } from '../entries/store';
import { failure } from '../http/errors';
import { type Check, day, fields, integer, listOf, oneOf, optional, orNull, stamp, text } from '../http/parameters';
import { syncEntries } from '../http/pushes';
import { route } from '../http/route';
import { findVisibleElement, isOfCategory } from '../lists/elements';

const { types, frequencies } = CODES.recurrence;

/**
 * Builds a check for whole numbers with both bounds included: atLeast(1, 31) accepts 1 and 31 and
 * rejects 0 and 32. Without a second argument the upper bound is 10,000.
 */
const atLeast =
  (least: number, most = 10_000): Check<number> =>
  (value, name) => {
    const given = integer(value, name);
    if (given < least || given > most) throw failure('API_VALIDATION_FAILED', `"${name}" must be between ${least} and ${most}.`);
    return given;
  };
/**
 * Intl.DateTimeFormat throws on a zone it does not know, and that is the test. The catch also
 * covers a value that text() rejects, so both cases give the same message. The zone is returned as
 * the client spelled it, not in its resolved form.
 */
const timezone: Check<string> = (value, name) => {
  try {
    return new Intl.DateTimeFormat('en', { timeZone: text(value, name) }).resolvedOptions().timeZone && (value as string);
  } catch {
    throw failure('API_VALIDATION_FAILED', `"${name}" must be a time zone such as Europe/Berlin.`);
  }
};
/**
 * Seven weekdays with nth left out, 1 or -1 make 21 distinct combinations, which is the length
 * limit of byDay below.
 */
const weekday = fields({ weekday: oneOf('MO', 'TU', 'WE', 'TH', 'FR', 'SA', 'SU'), nth: optional(oneOf(1, -1)) });

const newRule = fields({
  type: optional(oneOf(...Object.values(types))),
  dateTimeStart: optional(orNull(stamp)),
  frequency: oneOf(...Object.values(frequencies)),
  interval: atLeast(1),
  byDay: optional(orNull(listOf(weekday, 21))),
  byMonthDay: optional(orNull(listOf(atLeast(1, 31), 31))),
  until: optional(orNull(day)),
  count: optional(orNull(atLeast(1))),
  timezone: optional(orNull(timezone)),
});

/** Treats missing values and null alike: the rule goes without them. */
const rule: Check<GivenRule> = (value, name) => {
  // Defaults in a destructuring replace only undefined. A timezone of null therefore gets past
  // this line and becomes UTC at the end.
  const { type = types.auto, timezone, dateTimeStart = null, until, count, ...given } = newRule(value, name);
  if (until && count) throw failure('API_VALIDATION_FAILED', 'A rule ends on a day or after a number of times, not both.');
  // A rule that never matches a day would be searched until the year 9999.
  const hasWeekdays = Boolean(given.byDay?.length);
  // A daily interval of whole weeks stays on one weekday: from a Monday, an interval of 14 reaches
  // only Mondays, so a byDay of TU would never match. An interval of 10 shifts by three weekdays
  // each time and reaches them all.
  if (hasWeekdays && (given.byMonthDay?.length || (given.frequency === frequencies.daily && given.interval % 7 === 0))) {
    throw failure('API_VALIDATION_FAILED', '"byDay" does not go with "byMonthDay", nor with a daily interval of whole weeks.');
  }
  // The loose comparison drops both null and undefined but keeps other falsy values and empty
  // lists.
  const present = Object.fromEntries(Object.entries({ until, count, ...given }).filter(([, member]) => member != null));
  return { ...present, type, dateTimeStart, timezone: timezone ?? 'UTC' } as GivenRule;
};

/** Runs every second, also without a request. */
export const due = makeDueOccurrences;

export default [
  route('POST /api/v1/lists/:listId/elements/:elementId/entries/:entryId/recurrence/rules', 'list: updateListEntries', {
    body: rule,
    handle({ list, grant, params, user, body }) {
      // The route is guarded by a right on the list, which does not guarantee a user, and makeRule
      // below has to run for a known one.
      if (!user) throw failure('UNAUTHENTICATED');
      // its entries are created later, without a further check of rights
      demand('createListEntries', 'list', list.id);
      const [element, entry] = [findVisibleElement(list.id, params.elementId, grant), findReachable(list, grant, params.entryId)];
      if (!isOfCategory('Date')(element)) throw failure('API_VALIDATION_FAILED', 'Entries recur by their dates.');
      return toRule(makeRule(list, element, entry, body));
    },
  }),
  route('GET /api/v1/lists/:listId/recurrence/rules', 'list: getListEntries', {
    handle: ({ list, grant }) => visibleRules(list, grant).map(toRule),
  }),
  route('GET /api/v1/lists/:listId/recurrence/rules/:ruleId', 'list: getListEntries', {
    handle: ({ list, grant, params }) => toRule(findRule(list, grant, params.ruleId)),
  }),
  route('DELETE /api/v1/lists/:listId/recurrence/rules/:ruleId', 'list: updateListEntries', {
    body: { deprecateEntries: optional(orNull((value: unknown) => value === true)) },
    handle({ list, grant, params, body }) {
      const rule = findRule(list, grant, params.ruleId);
      // With a current entry the caller must be able to reach that entry. Without one there is
      // nothing to test, so the right to read the list's entries decides.
      const entry = currentEntryOf(rule);
      if (entry) findReachable(list, grant, entry.id);
      else demand('getListEntries', 'list', list.id);
      // The body check maps anything but a literal true to false, so 1 or "true" ends the rule and
      // leaves its entries alone.
      if (!body.deprecateEntries) return toRule(endRule(rule));
      // Demanded before endRule, so that a caller without this right leaves the rule running.
      demand('deprecateListEntries', 'list', list.id);
      // Passes the entries through visibleOf first, so those hidden from the caller are not
      // removed.
      return toRule(endRule(rule, (entries) => removeEntries(list, visibleOf(list.id, entries))));
    },
  }),

  route('POST /api/v1/lists/:listId/recurrence/rules/:ruleId/occurrences', 'list: createListEntries', {
    body: { sequence: atLeast(0) },
    handle({ list, grant, params, body: { sequence } }) {
      const rule = findRule(list, grant, params.ruleId);
      // Asking twice for the same sequence returns the stored entry instead of making a second
      // one. As this comes before the test for deprecated_at, existing occurrences can still be
      // fetched from an ended rule.
      const stored = findOccurrence(rule, sequence);
      if (stored) return toEntry(findReachable(list, grant, stored.id));
      const [model, date] = [modelOf(rule), dateOfSequence(rule, sequence)];
      if (rule.deprecated_at || !model || !date) throw failure('NOT_FOUND', 'The rule has no such occurrence.');
      // Reads the new entry back through the caller's grant, so that it is answered under the same
      // conditions as a stored one.
      return toEntry(findReachable(list, grant, makeOccurrence(rule, model, sequence, date).id));
    },
  }),
  route('DELETE /api/v1/lists/:listId/recurrence/rules/:ruleId/occurrences/:occurrenceId', 'list: updateListEntries', {
    handle({ list, grant, params }) {
      const rule = findRule(list, grant, params.ruleId);
      const entry = findReachable(list, grant, params.occurrenceId);
      // An entry that belongs to no rule has no occurrence, so the comparison is with undefined
      // and fails in the same way as for another rule's entry.
      if (entry.occurrence?.ruleId !== rule.id) throw failure('NOT_FOUND');
      // The entry stays in the list and only loses its tie to the rule. Its sequence joins the
      // rule's released ones: [2] becomes [2, 5] when occurrence 5 is detached.
      writeEntry(entry.id, { occurrence: null });
      recurrenceRules.update(rule.id, { released: [...rule.released, entry.occurrence.sequence] });
      syncEntries(list.id, { toSender: true });
    },
  }),
];
