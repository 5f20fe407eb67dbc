import { moment } from '../../src/shared/dateTime';
import {
  type CalendarSource,
  CODES,
  type FilterTree,
  type List,
  type ListElement,
  type ListEntry,
  type Stamp,
} from '../../src/shared/records';
import { getNumberOfSpanningDays } from '../../src/shared/utils/dates/dates';
import { grantOf } from '../access/rights';
import { lists } from '../db/tables';
import { caller } from '../http/caller';
import { failure, found } from '../http/errors';
import { elements, elementsOf, isOfCategory, isVisible } from '../lists/elements';
import { keysOf } from './fields';
import { modelOf, nameOccurrence, recurrenceRules, reopened, type StoredRule, takenSequences } from './recurrence';
import { hasTimeFor, MAXIMAL_SEQUENCE, movedDate, numberedDates } from './recurrenceDates';
import { matchingEntries, toEntries, visibleOf } from './responses';
import { entriesOf, type StoredEntry, workOut } from './store';
import { isSameValue } from './values';

const { types } = CODES.recurrence;

/** Limits how many occurrences one request may step through, and how many of them it may return. */
const MAXIMAL_STEPS = 300_000;
const MAXIMAL_VIRTUAL = 20_000;

interface Span {
  dateFrom: Stamp;
  dateTo: Stamp;
}

const automaticRulesOf = ({ id: elementId, listId }: ListElement) =>
  recurrenceRules.where({ listId, elementId, deprecated_at: null }).filter(({ type }) => type === types.auto);

/** Returns a function that gives the moved values of occurrences that are not stored yet, or null once there are too many of them. */
function makeForecast(element: ListElement, { dateFrom, dateTo }: Span, spent = { steps: 0, results: 0 }) {
  return (rule: StoredRule, model: StoredEntry) => {
    const { timezone } = rule;
    // whole days are the same ones in every time zone, so they are compared with the caller's days
    const hasTime = hasTimeFor(element, model, moment.tz(rule.dateTimeStart!, timezone));
    const toBound = (date: Stamp) =>
      hasTime ? moment(date) : moment.tz(date, (caller().user ?? caller()).timezone || timezone).tz(timezone, true);
    // an occurrence that has begun before may last until then
    const days = Math.max(1, getNumberOfSpanningDays({ listEntry: model, listElement: element, timezone })) - 1;
    const taken = takenSequences(rule);
    const limit = Math.min(rule.count ? rule.count - 1 : MAXIMAL_SEQUENCE, MAXIMAL_SEQUENCE);
    const series = numberedDates(rule, toBound(dateTo), limit);
    const wanted = series
      .sequencesFrom(toBound(dateFrom).subtract(days, 'days'))
      .filter((sequence) => sequence >= rule.nextSequence && !taken.has(sequence));
    spent.steps += series.count;
    spent.results += wanted.length;
    if (spent.steps > MAXIMAL_STEPS || spent.results > MAXIMAL_VIRTUAL) return null;
    return wanted.map((sequence) => ({
      ...movedDate(element, model, series.dateOf(sequence)!, rule.timezone),
      occurrence: { ruleId: rule.id, sequence },
    }));
  };
}

/** Returns the entry with which the coming occurrences are shown, apart from their dates. */
function comingEntryOf(list: List, rule: StoredRule): StoredEntry | undefined {
  const model = modelOf(rule);
  if (!model) return undefined;
  const [present, coming] = [found(entriesOf(list.id).get(model.id)), reopened(list, model)];
  // formulas take time, and most series go on with the numbers of the present entry
  const read = elementsOf(list.id).filter(isOfCategory('Number', 'References')).flatMap(keysOf);
  const isSame = read.every((key) => isSameValue(present[key], coming[key]));
  return isSame ? coming : Object.assign(coming, workOut(coming, list.id));
}

/** Returns occurrences in a span of days that are not stored as entries yet: copies of the entry with moved dates. */
export function virtualOccurrences(sources: readonly CalendarSource[], span: Span): ListEntry[] {
  const spent = { steps: 0, results: 0 };
  return sources.flatMap(({ listId, dateElementId, filter }) => {
    const [list, element, grant] = [lists.get(listId), elements.get(dateElementId), grantOf(caller().holder, 'list', listId)];
    if (!list || element?.listId !== listId || !grant || !isVisible(element, grant)) return [];
    const forecast = makeForecast(element, span, spent);
    const seen = elementsOf(listId).filter((other) => isVisible(other, grant));
    return automaticRulesOf(element).flatMap((rule) => {
      const model = comingEntryOf(list, rule);
      if (!model || !matchingEntries(list, visibleOf(listId, [model]), filter, seen).length) return [];
      const [response] = toEntries(listId, [model]);
      const occurrences = forecast(rule, model);
      if (!occurrences) throw failure('BAD_REQUEST', 'There are too many occurrences. Ask for a shorter span or fewer lists.');
      return occurrences.map((values) => ({ ...response, ...values }));
    });
  });
}

/** The same for the calendar feed of a list, with the rights of its link. Leaves out what would be too many. */
export function forecastEntries(list: List, filter: FilterTree | null, element: ListElement, span: Span): StoredEntry[] {
  const forecast = makeForecast(element, span);
  return automaticRulesOf(element).flatMap((rule) => {
    const model = comingEntryOf(list, rule);
    if (!model || !matchingEntries(list, [model], filter).length) return [];
    return (forecast(rule, model) ?? []).map((values) => ({
      ...model,
      ...values,
      uuid: nameOccurrence(rule, values.occurrence.sequence),
    }));
  });
}
