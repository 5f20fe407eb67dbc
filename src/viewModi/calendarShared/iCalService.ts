/*
 * Loads the feeds of external calendars and turns them into the events that touch a date range.
 * Each feed passes through a cache keyed by calendar; its entries are then converted, and
 * recurring ones are expanded into occurrences. A request that rejects yields no events and puts
 * its calendar on an observable list, while the other calendars still load.
 */
import { ObservableValue } from '../../binding/observableValue';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { ICalEvent, Uuid } from '../../shared/records';
import type { ExternalCalendar } from './contracts';
import { expandRule, overlapsInDays, readExternalEvent } from './externalEvents';

lazyModule('tavrin.viewModi.calendarShared').factory(
  'ICalService',
  inject(['TavrinRest'], (TavrinRest) => {
    /** Pending requests and successful responses. Kept until the page is closed. */
    const cache = new Map<Uuid, { url: string; events: PromiseLike<ICalEvent[]> }>();

    const failedCalendars$ = ObservableValue<readonly Uuid[]>([]);
    // The uuid is taken out before it is added, so repeated failures do not list a calendar twice.
    const setFailed = (uuid: Uuid, hasFailed: boolean) => {
      const others = failedCalendars$.getValue().filter((other) => other !== uuid);
      failedCalendars$.setValue(hasFailed ? [...others, uuid] : others);
    };

    async function loadFeed(calendar: ExternalCalendar): Promise<ICalEvent[]> {
      const { uuid, url, name, visible } = calendar;
      // Only an explicit false hides a calendar; a missing value counts as visible.
      if (visible === false) {
        cache.delete(uuid);
        return [];
      }
      const cached = cache.get(uuid);
      const feed = cached?.url === url ? cached : { url, events: TavrinRest.get<ICalEvent[]>('ical/events', { url }) };
      // The pending promise is stored before it is awaited, so overlapping loads of the same URL
      // share one request.
      cache.set(uuid, feed);
      try {
        const events = await feed.events;
        setFailed(uuid, false);
        return events;
      } catch (error) {
        // While this request was pending, a load with another URL may have replaced the entry, and
        // that newer one must stay.
        if (cache.get(uuid) === feed) cache.delete(uuid);
        setFailed(uuid, true);
        // without the URL, since the URL of a private feed is its password
        console.error('iCal data could not be loaded', { uuid, name }, (error as { code?: string } | undefined)?.code);
        return [];
      }
    }

    return {
      failedCalendars$: failedCalendars$.readOnly(),
      async loadEventsForRange({ calendars, range }) {
        if (!range || !calendars?.length) return [];
        // Promise.all keeps the order of the calendars, so the index below pairs each feed with
        // its uuid.
        const [{ RRule }, feeds] = await Promise.all([import('rrule'), Promise.all(calendars.map(loadFeed))]);
        return calendars.flatMap(({ uuid }, index) =>
          feeds[index].flatMap((feedEvent) => {
            const event = readExternalEvent(feedEvent, uuid);
            if (event.rrule) {
              try {
                return expandRule(event, event.rrule, range, RRule);
              } catch (error) {
                console.warn('A recurrence rule could not be read; only its first event is shown.', error);
              }
            }
            // Reached by events without a rule and by those whose rule threw above.
            return overlapsInDays(event, range) ? [event] : [];
          }),
        );
      },
    };
  }),
);
