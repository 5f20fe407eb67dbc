/*
 * Backs the calendar sync dialogs: it authorizes a calendar account, creates a list from a
 * calendar, connects or disconnects an existing list, and turns a list's stored sync settings into
 * records for display. Authorization comes first: oAuthCalendars gets a refresh token from a popup
 * and hands it to getCalendarInformations, and the caller passes the token on to
 * createListFromCalendar or connectCalendarWithList. Both of these validate their parameters,
 * check the provider and then post. Their request failures are shown in one shared toast and
 * rejected again, so a dialog needs no message of its own.
 */
import { isPlainObject } from 'lodash-es';
import { makeFailureToast } from '../../binding/failureToast';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { listAddons } from '../../shared/constants/addons';
import { moment } from '../../shared/dateTime';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import type { CalendarAuthorization, ElementCategory, List, ListElement } from '../../shared/records';
import { path } from '../../shared/urls';
import { describedError } from '../../shared/utils/errorOf';
import { validateParameters } from '../../shared/utils/validateParameters';
import type { CalendarSyncMode, CalendarSyncProvider, TavrinCalendarSyncAddonService } from '../contracts';

/**
 * Disabled entries stay in the array so that the provider dialog can list them as unselectable and
 * the settings can still find a name for a stored id. checkProvider refuses them.
 */
const providers: CalendarSyncProvider[] = [
  { id: 'google', name: 'Google Calendar', icon: 'fa fa-google', disabled: false },
  { id: 'outlook', name: 'Outlook Calendar', icon: 'fa fa-calendar-o', disabled: true },
  { id: 'apple', name: 'Apple Calendar', icon: 'fa fa-apple', disabled: true },
];

/**
 * The order counts, because makeCalendarSyncStart takes the first entry as the initial mode.
 * getFormattedFromDate compares these ids literally, so an id changed here has to change there
 * too.
 */
const synchronizationModes: CalendarSyncMode[] = [
  { id: 'from-today', translateId: 'LIST_ADD_ONS.CALENDAR_SYNC.MODI.FROM_TODAY' },
  { id: 'from-year', translateId: 'LIST_ADD_ONS.CALENDAR_SYNC.MODI.FROM_YEAR' },
  { id: 'all', translateId: 'LIST_ADD_ONS.CALENDAR_SYNC.MODI.ALL' },
  { id: 'custom', translateId: 'LIST_ADD_ONS.CALENDAR_SYNC.MODI.FROM_DATE' },
];

const allId = { type: ['number', 'string'] } as const;
/**
 * Parameters common to creating and connecting. Calendar id and name are both optional because the
 * calendar dialog sends just one of them: the id of an existing calendar or the name for a new
 * one. A null fromDate means that no start date was chosen, as in the mode "all".
 */
const connection = {
  provider: { type: 'string' },
  refreshToken: { type: 'string' },
  calendarId: { type: ['string', 'undefined'] },
  calendarName: { type: ['string', 'undefined'] },
  fromDate: { type: ['string', 'null'], default: null },
} as const;

/**
 * Throws at once instead of returning a rejection, so a caller outside an async function or a then
 * callback gets a plain exception. With the providers above, "google" passes, while "outlook" and
 * an unknown id both throw.
 */
function checkProvider(id: string) {
  if (!providers.some((provider) => provider.id === id && !provider.disabled))
    throw new Error(`The calendar provider "${id}" is not supported.`);
}

const elementsOfCategory =
  (name: string) =>
  ({ elementcategories, listElements }: { elementcategories: readonly ElementCategory[]; listElements: readonly ListElement[] }) => {
    // If no category has this name, the id compared below is undefined. That matches no element
    // that has a category, so the result is empty and not an error.
    const category = elementcategories.find((candidate) => candidate.name === name);
    return listElements.filter(({ elementcategory }) => elementcategory === category?.id);
  };
const getPossibleDateElements = elementsOfCategory('Date');
const getPossibleTexfieldElements = elementsOfCategory('Textfield');

const isCalendarSyncList = (list: List) => isPlainObject(list.settings?.calendarSync);

type ServerError = { code: string; description?: string };
const { UNKNOWN_ERROR } = TavrinErrorCodes;
/**
 * Unwraps the error from the body of a failed response. Whatever has no data.error, undefined
 * included, becomes UNKNOWN_ERROR, so callers can read a code without a check.
 */
const serverErrorOf = (failure: unknown): ServerError =>
  (failure as { data?: { error?: ServerError } } | undefined)?.data?.error ?? UNKNOWN_ERROR;

lazyModule('tavrin.dialogs').factory(
  'TavrinCalendarSyncAddonService',
  inject(
    ['$injector', '$q', '$translate', 'globals', 'TavrinRest', 'TavrinStore', 'TavrinUrlService', 'utils'],
    ($injector, $q, $translate, globals, TavrinRest, TavrinStore, TavrinUrlService, utils): TavrinCalendarSyncAddonService => {
      const failureToast = makeFailureToast($injector, undefined, 'calendar sync');
      // Rejects with the original error after showing the toast. Without the rejection, the catch
      // handlers that return this result would turn a failure into a success, and the dialogs
      // would resolve.
      function report(error: ServerError, message: string) {
        failureToast.show(describedError(message));
        return $q.reject(error);
      }
      // Prefers the server's own description. The translated fallback is used if the code is that
      // of UNKNOWN_ERROR or if the description is missing or empty.
      const describe = ({ code, description }: ServerError, fallbackId: string) =>
        (code !== UNKNOWN_ERROR.code && description) || $translate.instant(fallbackId);

      // Accepts two shapes: { code: 'X' } is used as it is, and { data: { error: { code: 'X' } } }
      // is unwrapped by serverErrorOf. While offline, the offline text replaces any description.
      function reportCreationFailure(failure: unknown) {
        // the data store rejects with the error itself, and not with a response
        const error = (failure as ServerError | undefined)?.code ? (failure as ServerError) : serverErrorOf(failure);
        return report(
          error,
          TavrinStore.isOnline()
            ? describe(error, 'LISTS.ERRORS.CREATION_FAILED')
            : $translate.instant('LISTS.ERRORS.CREATION_FAILED_OFFLINE'),
        );
      }

      // Takes a function and not a promise, so that the toast of an earlier attempt is cleared
      // before the new creation starts. It is also part of the service, so other ways of creating
      // a list can share the same error reporting.
      function followCreation(create: () => angular.IPromise<List>) {
        failureToast.clear();
        return create().catch(reportCreationFailure);
      }

      // Both checks run before the request. When called from oAuthCalendars they run inside a then
      // callback, so an empty token from the popup ends as a rejection there and not as an
      // exception.
      function getCalendarInformations({ provider, refreshToken }: { provider: string; refreshToken: string }) {
        checkProvider(provider);
        if (typeof refreshToken !== 'string' || !refreshToken) throw new Error('Could not authorize calendars, response was empty.');
        return TavrinRest.get<CalendarAuthorization>(path`connections/${provider}/calendars`, { refreshToken });
      }

      return {
        providers,
        synchronizationModes,
        isCalendarSyncList,
        getPossibleDateElements,
        getPossibleTexfieldElements,
        getCalendarInformations,
        followCreation,

        // The provider is checked before the popup opens. The popup's result is used directly as
        // the refresh token, and the promise settles only after the calendars have been requested
        // with it.
        oAuthCalendars({ provider, accessScope }) {
          checkProvider(provider);
          return utils
            .openPostMessagePopup({
              url: TavrinUrlService.getAbsolutePath(`/api/v1/users/me/oauth/calendars/${provider}?scope=${accessScope.join(',')}`),
              popupName: `Tavrin - ${$translate.instant(listAddons.CALENDAR_SYNC.name)}`,
              width: 500,
              height: 600,
              origin: globals.serverUrl,
            })
            .then((refreshToken) => getCalendarInformations({ provider, refreshToken }));
        },

        // For "from-year" on 17 May 2024 the result is midnight on 1 January 2024, written with
        // the local UTC offset. For "custom" with 9 March 2024, 15:30, it is midnight on 9 March.
        // "custom" without a date falls back to today.
        getFormattedFromDate(modeId, customDate) {
          // Undefined stands for no lower limit. An unknown mode gets the same result as "all".
          if (modeId === 'all' || !synchronizationModes.some(({ id }) => id === modeId)) return undefined;
          const date = modeId === 'custom' && customDate ? moment(customDate) : moment();
          return date.startOf(modeId === 'from-year' ? 'year' : 'day').format('YYYY-MM-DDTHH:mm:ssZ');
        },

        // The workspace id goes into the URL and is taken out of the body; the other validated
        // parameters are posted.
        createListFromCalendar(parameters) {
          const { workspaceAllId, ...body } = validateParameters(parameters, {
            ...connection,
            workspaceAllId: allId,
            listPrototype: { type: ['object', 'undefined'] },
          });
          checkProvider(body.provider);
          return followCreation(() => TavrinRest.post<List>(path`workspaces/${workspaceAllId}/connections/calendar`, body));
        },

        // Title and date elements are required numbers, while the description may be null. This
        // uses serverErrorOf directly, since a failed request carries its error in the response
        // body.
        connectCalendarWithList(parameters) {
          const { listAllId, ...body } = validateParameters(parameters, {
            ...connection,
            listAllId: allId,
            titleElementId: { type: 'number' },
            dateElementId: { type: 'number' },
            descriptionElementId: { type: ['number', 'null'], default: null },
          });
          checkProvider(body.provider);
          failureToast.clear();
          return TavrinRest.post(path`lists/${listAllId}/connections/calendar`, body).catch((failure) => {
            const error = serverErrorOf(failure);
            return report(error, describe(error, 'ADD_ONS.ERRORS.SAVING_SETTINGS_FAILED'));
          });
        },

        disconnectCalendarFromList(parameters) {
          const { listAllId } = validateParameters(parameters, { listAllId: allId });
          return TavrinRest.delete(path`lists/${listAllId}/connections/calendar`);
        },

        // Returns null unless the list is connected and has at least one date and one text
        // element. The check also protects the reads of dates[0] and texts[0] below.
        getCalendarSyncData({ list, ...elements }) {
          const settings = list.settings?.calendarSync;
          const [dates, texts] = [getPossibleDateElements(elements), getPossibleTexfieldElements(elements)];
          if (!settings || !isCalendarSyncList(list) || !dates.length || !texts.length) return null;
          // Yields undefined for an id that is no longer among the candidates. With date elements
          // 4 and 9, a stored id of null falls back to 4, but a stored 12 gives undefined and not
          // 4. The description has no fallback, because it is optional.
          const find = (candidates: ListElement[], id: number | null | undefined) => candidates.find((element) => element.id === id);
          return {
            provider: providers.find(({ id }) => id === settings.provider),
            profile: { id: settings.profileId, name: settings.profileName },
            calendar: { id: settings.calendarId, name: settings.calendarName, link: settings.calendarLink },
            dateElement: find(dates, settings.dateElementId ?? dates[0].id),
            titleElement: find(texts, settings.titleElementId ?? texts[0].id),
            descriptionElement: find(texts, settings.descriptionElementId),
          };
        },
      };
    },
  ),
);
