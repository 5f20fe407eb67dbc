/*
 * Builds list entries and calendar events from a single date element through the regular
 * conversion functions, and switches moment's default time zone for the duration of a test file.
 */
import { afterAll } from 'vitest';
import { moment } from '../../../shared/dateTime';
import type { ListEntry } from '../../../shared/records';
import { toEntryValues } from '../../../shared/utils/entries/entryValue';
import { toCalendarEvent } from '../calendarEvents';
import type { CalendarEvent } from '../contracts';

export const dateElement = { id: 7, uuid: 'when' };
export type DateParts = Parameters<typeof toEntryValues>[1];

/**
 * `columns` is spread last, so it can override `id` as well as the converted date values.
 */
export const makeEntry = (value: DateParts, columns: Partial<ListEntry> = {}) =>
  ({ id: 1, uuid: 'entry', listId: 1, ...toEntryValues(dateElement, value), ...columns }) as ListEntry;

export const makeEvent = (value: DateParts) => toCalendarEvent(makeEntry(value), dateElement) as CalendarEvent;

/** Sets the local time zone for the rest of the test file. */
export function inTimeZone(zone: string) {
  moment.tz.setDefault(zone);
  afterAll(() => void moment.tz.setDefault());
}
