import { moment } from '../../src/shared/dateTime';
import type { CalendarAuthorization, CalendarSyncSettings, List } from '../../src/shared/records';
import { entryValueKey, getEntryValue, toEntryValues } from '../../src/shared/utils/entries/entryValue';
import { demand, type Grant } from '../access/rights';
import { type SampleCalendar, sampleCalendars } from '../calendars/sampleAccount';
import { lists } from '../db/tables';
import { makeEntries } from '../entries/changes';
import { entriesOf } from '../entries/store';
import { caller } from '../http/caller';
import { describedFailure, failure, found } from '../http/errors';
import { fields, filledText, integer, oneOf, optional, orNull, stamp, text, uuid, type Values } from '../http/parameters';
import { pushList, syncEntries } from '../http/pushes';
import { route } from '../http/route';
import { pushToSender } from '../imports/backgroundImports';
import { categoryIdOf, elementsOf, isOfCategory, isVisible } from '../lists/elements';
import { listValues, makeList } from '../lists/lists';
import { workspacesWithLists } from '../lists/workspaces';
import { consentPage, demandToken } from '../standIns/consent';

const provider = oneOf('google');

const connection = {
  provider,
  refreshToken: text,
  calendarId: optional(text),
  calendarName: optional(filledText),
  fromDate: optional(orNull(stamp)),
};
const mapping = { titleElementId: integer, dateElementId: integer, descriptionElementId: optional(orNull(integer)) };

function getProfile() {
  const { user } = caller();
  if (!user) throw failure('UNAUTHENTICATED');
  return { id: `sample-${user.id}`, name: 'Sample account' };
}

function getCalendars(): SampleCalendar[] {
  const profileId = getProfile().id;
  const connected = workspacesWithLists(caller().holder)
    .flatMap((workspace) => workspace.lists)
    .filter(({ settings }) => settings?.calendarSync?.profileId === profileId);
  return sampleCalendars().map((calendar) => ({
    connectedListUUID: connected.find(({ settings }) => settings?.calendarSync?.calendarId === calendar.id)?.uuid,
    ...calendar,
  }));
}

function chooseCalendar({ provider, refreshToken, calendarId, calendarName }: Values<typeof connection>): SampleCalendar {
  demandToken(provider, refreshToken);
  if (Boolean(calendarId) === Boolean(calendarName)) throw failure('API_VALIDATION_FAILED', 'Give either "calendarId" or "calendarName".');
  if (calendarName) return { id: crypto.randomUUID(), name: calendarName, events: [] };
  const calendar = found(getCalendars().find(({ id }) => id === calendarId));
  if (calendar.connectedListUUID) throw describedFailure('BAD_REQUEST', 'ERRORS.CALENDAR_IS_CONNECTED');
  return calendar;
}

function storeSettings(list: List, calendarSync: CalendarSyncSettings | null): List {
  const changed = lists.update(list.id, { settings: { ...list.settings, calendarSync } });
  pushList('update', changed, { toSender: true });
  return changed;
}

function findField(list: List, grant: Grant, id: number, category: 'Textfield' | 'Date') {
  return found(elementsOf(list.id).find((element) => element.id === id && isOfCategory(category)(element) && isVisible(element, grant)));
}

function connect(list: List, calendar: SampleCalendar, body: Values<typeof connection> & Values<typeof mapping>): List {
  const { titleElementId, dateElementId, descriptionElementId = null, fromDate } = body;
  const grant = demand('createListEntries', 'list', list.id);
  const title = findField(list, grant, titleElementId, 'Textfield');
  const date = findField(list, grant, dateElementId, 'Date');
  const description = descriptionElementId === null ? null : findField(list, grant, descriptionElementId, 'Textfield');
  if (description === title) throw describedFailure('API_VALIDATION_FAILED', 'ERRORS.CALENDAR_FIELDS');

  // do not import the events again when a calendar is reconnected
  const entries = [...entriesOf(list.id).values()].filter(({ deprecated_at }) => !deprecated_at);
  const events = calendar.events
    .filter(({ start, end = start }) => !fromDate || !moment.utc(end).isBefore(fromDate))
    .filter(
      (event) =>
        !entries.some((entry) => getEntryValue(entry, title, 'text') === event.title && getEntryValue(entry, date, 'date') === event.start),
    );
  makeEntries(
    list,
    grant,
    events.map((event) => ({
      [entryValueKey(title, 'text')]: event.title,
      ...toEntryValues(date, { date: event.start, endDate: event.end, hasTime: event.start.includes('T') }),
      ...(description && { [entryValueKey(description, 'text')]: event.description }),
    })),
  );
  syncEntries(list.id, { toSender: true });

  const profile = getProfile();
  return storeSettings(list, {
    provider: body.provider,
    profileId: profile.id,
    profileName: profile.name,
    calendarId: calendar.id,
    calendarName: calendar.name,
    calendarLink: `https://calendars.example.com/${calendar.id}`,
    titleElementId,
    dateElementId,
    descriptionElementId,
  });
}

const eventFields = [
  { name: 'Title', elementcategory: categoryIdOf('Textfield') },
  { name: 'Date', elementcategory: categoryIdOf('Date') },
  { name: 'Description', elementcategory: categoryIdOf('Textfield') },
];

export default [
  route('GET /api/v1/users/me/oauth/calendars/:provider', 'user', {
    cookie: true,
    handle: ({ params }) => consentPage(provider(params.provider, 'provider')),
  }),
  route('GET /api/v1/connections/:provider/calendars', 'user', {
    query: { refreshToken: text },
    handle({ params, query: { refreshToken } }): CalendarAuthorization {
      demandToken(provider(params.provider, 'provider'), refreshToken);
      const calendars = getCalendars().map(({ events: _, ...calendar }) => calendar);
      return { provider: params.provider, refreshToken, profile: getProfile(), calendars };
    },
  }),

  route('POST /api/v1/lists/:listAllId/connections/calendar', 'list: updateList', {
    body: { ...connection, ...mapping },
    handle: ({ list, body }) => connect(list, chooseCalendar(body), body),
  }),
  route('DELETE /api/v1/lists/:listAllId/connections/calendar', 'list: updateList', { handle: ({ list }) => storeSettings(list, null) }),

  route('POST /api/v1/workspaces/:workspaceAllId/connections/calendar', 'workspace: createListsInWorkspace', {
    body: {
      ...connection,
      listPrototype: optional(fields({ name: filledText, uuid: optional(uuid), defaultViewModus: listValues.defaultViewModus })),
    },
    handle({ workspace, body }) {
      const calendar = chooseCalendar(body);
      const list = pushToSender(makeList(workspace, body.listPrototype ?? { name: calendar.name }, eventFields));
      const [titleElementId, dateElementId, descriptionElementId] = eventFields.map(
        ({ name }) => found(elementsOf(list.id).find((element) => element.name === name)).id,
      );
      return connect(list, calendar, { ...body, titleElementId, dateElementId, descriptionElementId });
    },
  }),
];
