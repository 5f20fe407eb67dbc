import { groupBy, uniqBy } from 'lodash-es';
import type { CalendarSource, EntrySource } from '../../src/shared/records';
import { getAllFilterTerms } from '../../src/shared/utils/filters/filterTrees';
import { users } from '../db/tables';
import { chartData } from '../entries/charts';
import { calendarData, entriesAssignedTo, entriesOfSources, entriesWithTags, searchEverywhere } from '../entries/manyLists';
import { linkTo } from '../entries/movedEntries';
import { filterTree, order } from '../entries/queryParameters';
import { virtualOccurrences } from '../entries/recurrenceForecast';
import { visibleOf } from '../entries/responses';
import { findMoved } from '../entries/store';
import { tagAssignments } from '../entries/tags';
import { failure, found } from '../http/errors';
import {
  amount,
  boolean,
  type Check,
  fields,
  integer,
  listOf,
  oneOf,
  optional,
  orNull,
  stamp,
  text,
  uuid,
  valueKey,
} from '../http/parameters';
import { route } from '../http/route';

const paging = { skip: optional(amount), limit: optional(amount) };
const MAXIMAL_VALUE_KEYS = 100;
/** A chart adds up all entries for each of them. */
const MAXIMAL_SERIES = 100;
const filter = optional(orNull(filterTree));
const source = fields({
  listId: integer,
  filter,
  orderBy: optional(orNull(order)),
  valueKeys: optional(orNull(listOf(valueKey, MAXIMAL_VALUE_KEYS))),
}) as Check<EntrySource>;
const calendarSource = fields({ listId: integer, dateElementId: integer, filter }) as Check<CalendarSource>;
const MAXIMAL_SOURCES = 1000;
/** The entries of a list are read once for each filter. */
const MAXIMAL_FILTERS_PER_FIELD = 20;

/** Merges equal sources. The terms of all filters for one list are limited as if they were one filter. */
const calendarSources: Check<CalendarSource[]> = (value, name) => {
  const given = listOf(calendarSource, MAXIMAL_SOURCES)(value, name).map((source) => {
    const isFiltered = source.filter && getAllFilterTerms(source.filter).length > 0;
    return { ...source, filter: isFiltered ? source.filter : null };
  });
  const sources = uniqBy(given, (source) => JSON.stringify([source.listId, source.dateElementId, source.filter]));
  for (const ofField of Object.values(groupBy(sources, 'dateElementId'))) {
    if (ofField.length > MAXIMAL_FILTERS_PER_FIELD)
      throw failure('API_VALIDATION_FAILED', `"${name}" may have ${MAXIMAL_FILTERS_PER_FIELD} filters at most for each field.`);
  }
  for (const ofList of Object.values(groupBy(sources, 'listId'))) {
    filterTree({ AND: { TERMS: ofList.flatMap(({ filter }) => (filter ? getAllFilterTerms(filter) : [])) } }, `${name}.filter`);
  }
  return sources;
};
const span = { sources: calendarSources, dateFrom: stamp, dateTo: stamp };

/** Limits the span, since calendars are computed day by day. */
function demandShortSpan({ dateFrom, dateTo }: { dateFrom: string; dateTo: string }): void {
  const days = (Date.parse(dateTo) - Date.parse(dateFrom)) / (24 * 60 * 60 * 1000);
  if (days > 3660) throw failure('API_VALIDATION_FAILED', 'A calendar spans ten years at most.');
}

export default [
  route('GET /api/v1/entries/:entryAllId/moved', 'public', {
    handle({ params }) {
      const entry = found(findMoved(params.entryAllId));
      if (!visibleOf(entry.listId, [entry]).length) throw failure('NOT_FOUND');
      return linkTo(entry);
    },
  }),
  // public, because the link of a list with a password opens the search too
  route('GET /api/v1/entries/search', 'public', {
    query: {
      query: optional(text),
      listIds: optional(listOf(integer)),
      preferredListIds: optional(listOf(integer)),
      searchInArchive: optional(boolean),
      searchInAllApps: optional(boolean),
      excludeListEntryUUIDs: optional(listOf(uuid)),
      includeRelatedLists: optional(boolean),
      includeRelatedWorkspaces: optional(boolean),
      includeRelatedListElements: optional(boolean),
      ...paging,
    },
    handle: ({ query: { query = '', ...options } }) => searchEverywhere({ query, ...options }),
  }),

  // public, since the page of a published list sends this for visitors too
  route('POST /api/v1/users/me/entries', 'public', {
    body: { sources: listOf(source, MAXIMAL_SOURCES), ...paging },
    handle: ({ body: { sources, ...page } }) => entriesOfSources(sources, page),
  }),
  route('POST /api/v1/users/me/entries/assigned-to/:assignedToUserAllId', 'user', {
    body: paging,
    handle: ({ params, body }) => entriesAssignedTo(found(users.find(params.assignedToUserAllId)).id, body),
  }),
  route('POST /api/v1/users/me/entries/tags', 'user', {
    body: { tagIds: optional(orNull(listOf(integer))), ...paging },
    handle: ({ user, body: { tagIds, ...page } }) => entriesWithTags(tagAssignments.where({ userId: user.id }), tagIds ?? undefined, page),
  }),
  // public, because a published list shows its calendar to visitors; the caller's right is checked for every source
  route('POST /api/v1/users/me/entries/calendar', 'public', {
    body: { ...span, limitPerDay: optional(amount), skipPerDay: optional(amount) },
    handle({ body: { sources, dateFrom, dateTo, limitPerDay, skipPerDay } }) {
      demandShortSpan({ dateFrom, dateTo });
      const data = calendarData(sources, { dateFrom, dateTo }, { limit: limitPerDay, skip: skipPerDay });
      return { ...data, virtualOccurrences: virtualOccurrences(sources, { dateFrom, dateTo }) };
    },
  }),
  route('POST /api/v1/users/me/entries/calendar-aggregations', 'user', {
    body: span,
    handle({ body: { sources, ...days } }) {
      demandShortSpan(days);
      const { listEntries: _, ...totals } = calendarData(sources, days, { limit: 0 });
      return totals;
    },
  }),

  route('POST /api/v1/lists/:listAllId/entries/filter/graph', 'list: getListEntries', {
    body: {
      filter,
      graphParameters: fields({
        xAxisElementParams: listOf(
          fields({ elementId: integer, aggregateInterval: optional(orNull(oneOf('day', 'week', 'month', 'year'))) }),
        ),
        yAxisElementParams: listOf(
          fields({
            elementId: (value: unknown, name: string) => (value === 'COUNT' ? value : integer(value, name)),
            aggregateModus: optional(orNull(text)),
            identifier: text,
          }),
          MAXIMAL_SERIES,
        ),
      }),
    },
    handle: ({ list, body: { filter, graphParameters: axes } }) =>
      chartData(list, filter, found(axes.xAxisElementParams[0]), axes.yAxisElementParams),
  }),
];
