import { type Moment, moment } from '../../src/shared/dateTime';
import type { List, ListElement } from '../../src/shared/records';
import { getEndDate } from '../../src/shared/utils/dates/dates';
import { getUniversalMoment } from '../../src/shared/utils/dates/universalMoment';
import { getEntryValue } from '../../src/shared/utils/entries/entryValue';
import { toPlainLines } from '../../src/shared/utils/texts/htmlToLines';
import { now } from '../db/database';
import { forecastEntries } from '../entries/recurrenceForecast';
import { matchingEntries } from '../entries/responses';
import { entriesOf, type StoredEntry } from '../entries/store';
import { caller } from '../http/caller';
import { found } from '../http/errors';
import { elementsOf } from '../lists/elements';
import { filters } from '../lists/filters';

const MAX_LINE_BYTES = 75;
/** Recurring entries are created when they are due. The feed shows those of this time in advance, like the calendar. */
const MAX_YEARS_AHEAD = 1;

/** Calendars read no longer years than those with four digits. The end of a whole day is the day after it. */
const LAST_DAY = '9999-12-30';

const escapeText = (text: string) => text.replace(/[\\;,]/g, '\\$&').replace(/\r\n?|\n/g, '\\n');
const toDay = (date: Moment) => date.format('YYYYMMDD');
const toTime = (date: Moment | string) => moment.utc(date).format('YYYYMMDD[T]HHmmss[Z]');

/** Folds long lines: they continue on the next line after a space, and are never split inside a character. */
function fold(line: string): string {
  let folded = '';
  let bytes = 0;
  for (const character of line) {
    const size = Buffer.byteLength(character);
    if (bytes + size > MAX_LINE_BYTES) {
      folded += '\r\n ';
      bytes = 1;
    }
    folded += character;
    bytes += size;
  }
  return folded;
}

function spanOf(entry: StoredEntry, listElement: ListElement): string[] {
  const start = getEntryValue(entry, listElement, 'date') ?? '';
  const timezone = caller().user?.timezone;
  const stored = getEndDate({ listEntry: entry, listElement, timezone });
  const end = stored.isBefore(LAST_DAY) ? stored : moment.utc(LAST_DAY);
  if (!getEntryValue(entry, listElement, 'hasTime')) {
    // some whole days are stored as timestamps; the end is exclusive
    return [`DTSTART;VALUE=DATE:${toDay(getUniversalMoment(timezone)(start))}`, `DTEND;VALUE=DATE:${toDay(end.add(1, 'day'))}`];
  }
  return [`DTSTART:${toTime(start)}`, ...(end.isAfter(start) ? [`DTEND:${toTime(end)}`] : [])];
}

/** Writes the list in the iCalendar format as its reader, the caller, sees it, with an event for each entry that has a date. */
export function writeFeed(list: List, filterUuid?: string): string {
  const settings = found(list.settings?.iCalLink);
  const elements = elementsOf(list.id);
  const [chosenSummary, date, description] = [settings.summaryElementId, settings.dateElementId, settings.descriptionElementId].map((id) =>
    elements.find((element) => element.id === id),
  );
  // some links were made while their list had no field that was tagged as the title
  const summary = settings.summaryElementId ? chosenSummary : elements.find(({ isPrimary }) => isPrimary);
  const filter = filterUuid ? found(filters.first({ uuid: filterUuid, listId: list.id })).filterTree : null;
  const textOf = (entry: StoredEntry, element?: ListElement): string =>
    escapeText(toPlainLines(getEntryValue(entry, element, 'text') ?? '', getEntryValue(entry, element, 'textType')));

  const dated = [...entriesOf(list.id).values()].filter((entry) => !entry.deprecated_at && getEntryValue(entry, date, 'date'));
  const matching = matchingEntries(list, dated, filter);
  const span = { dateFrom: now(), dateTo: moment(now()).add(MAX_YEARS_AHEAD, 'year').toISOString() };
  const repeated = date ? forecastEntries(list, filter, date, span) : [];
  const events = [...matching, ...repeated].flatMap((entry) => [
    'BEGIN:VEVENT',
    `UID:${entry.uuid}`,
    `DTSTAMP:${toTime(entry.updated_at)}`,
    ...spanOf(entry, date!),
    `SUMMARY:${textOf(entry, summary)}`,
    ...(textOf(entry, description) ? [`DESCRIPTION:${textOf(entry, description)}`] : []),
    'END:VEVENT',
  ]);
  const lines = [
    'BEGIN:VCALENDAR',
    'VERSION:2.0',
    'PRODID:-//Tavrin//List feed//EN',
    `X-WR-CALNAME:${escapeText(list.name)}`,
    ...events,
    'END:VCALENDAR',
  ];
  return lines.map((line) => `${fold(line)}\r\n`).join('');
}
