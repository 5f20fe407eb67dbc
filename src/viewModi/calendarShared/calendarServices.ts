/*
 * Registers the injectables through which calendar screens load entries and totals and create
 * their engine. Requests across several lists are first reduced to plain data and then handed to
 * the store's global entries. The request for a single list runs through the same path and merges
 * in the totals that a REST call returns. The last factory only binds the injected services, so
 * each call passes its parameters to `makeCalendarEngine` anew.
 */
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { internalDateFormat } from '../../shared/constants/formats';
import type { FilterTree, Totals } from '../../shared/records';
import { validateParameters } from '../../shared/utils/validateParameters';
import { makeCalendarEngine } from './calendarEngine';
import type { CalendarDataRequest, CalendarSource, CalendarViewModelService } from './contracts';
import { transformMultiDayEvents, transformSingleDayEvents } from './eventLayout';

/**
 * The truthiness check comes first because `in` throws on null and undefined, which pass through
 * unchanged, as does a filter that is already a tree.
 */
export const toFilterTree = (filter: CalendarSource['filter']): FilterTree | null | undefined =>
  filter && 'buildFilterCriteria' in filter ? filter.buildFilterCriteria() : filter;

/** Only keeps plain data, because the request is sent to the data SDK's worker as a message. */
const toPostable = ({ sources = [], range, ...rest }: CalendarDataRequest) => ({
  ...rest,
  range: { start: range.start.toDate(), end: range.end.toDate() },
  sources: sources.map(({ filter, ...source }) => ({ ...source, filter: toFilterTree(filter) })),
});

lazyModule('tavrin.viewModi.calendarShared')
  .constant('CalendarViewConstants', { internalDateFormat })
  .constant('CalendarEventsService', { transformSingleDayEvents, transformMultiDayEvents })
  .factory(
    'CalendarViewModelService',
    inject(['CalendarViewUtils', 'TavrinRest', 'TavrinStore'], ({ isValidDateRange }, TavrinRest, TavrinStore) => {
      const service: CalendarViewModelService = {
        getUserCalendarDataInRange: (request) => TavrinStore.globalEntries().loadForCalendarView(toPostable(request)),
        getUserCalendarAggregationsInRange: (request) => TavrinStore.globalEntries().loadAggregationsForCalendarView(toPostable(request)),

        async getCalendarDataInRange({ listId, dateElementId, range, limitPerDay = 1000, filter }) {
          // A throw here rejects the returned promise before either request starts. `listId`
          // becomes part of the URL, and `toPostable` calls `toDate` on both ends of the range.
          validateParameters(
            { listId, dateElementId, range },
            { listId: { type: 'number' }, dateElementId: { type: 'number' }, range: { customCheck: isValidDateRange } },
          );
          // The requests run in parallel, and if one fails the whole call rejects, so totals are
          // not returned without entries.
          const [totals, data] = await Promise.all([
            TavrinRest.post<Totals>(`lists/${listId}/entries/filter/total`, { filter: toFilterTree(filter) }),
            service.getUserCalendarDataInRange({ sources: [{ listId, dateElementId, filter }], range, limitPerDay }),
          ]);
          // The entries' result is spread last and wins wherever both carry the same property.
          return { ...totals, ...data };
        },
      };
      return service;
    }),
  )
  .factory(
    'CalendarDataLogic',
    inject(
      ['$rootScope', 'AuthenticationService', 'CalendarViewModelService', 'ICalService', 'TavrinStore'],
      ($rootScope, AuthenticationService, CalendarViewModelService, ICalService, TavrinStore) => (parameters) =>
        makeCalendarEngine({ $rootScope, AuthenticationService, CalendarViewModelService, ICalService, TavrinStore }, parameters),
    ),
  );
