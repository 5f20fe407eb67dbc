import type { ObservableValue } from '../../binding/contracts';
import type { MomentInput } from '../../shared/dateTime';
import type { CalendarAuthorization, ElementCategory, List, ListElement, Uuid, Workspace } from '../../shared/records';
import type { DialogHandle } from '../../ui/contracts';
import type { Addon } from './addons';

export interface CalendarSyncProvider {
  id: string;
  name: string;
  icon: string;
  disabled: boolean;
}

export interface CalendarSyncMode {
  id: 'from-today' | 'from-year' | 'all' | 'custom';
  translateId: string;
}

/** A calendar of the account, or without an id one that is still to be created. */
export interface CalendarChoice {
  id?: string;
  name?: string;
  connectedListUUID?: Uuid | null;
}

/** What the settings show of a connected list. A field that the list has lost is absent. */
interface CalendarSyncData {
  provider?: CalendarSyncProvider;
  profile: { id: string; name: string };
  calendar: { id: string; name: string; link: string };
  dateElement?: ListElement;
  titleElement?: ListElement;
  descriptionElement?: ListElement;
}

/** Of `calendarId` and `calendarName` one is given: a name has the server create the calendar. */
type Connection = { provider: string; refreshToken: string; calendarId?: string; calendarName?: string; fromDate?: string | null };
type ElementsOfList = { elementcategories: readonly ElementCategory[]; listElements: readonly ListElement[] };

export interface TavrinCalendarSyncAddonService {
  readonly providers: readonly CalendarSyncProvider[];
  readonly synchronizationModes: readonly CalendarSyncMode[];
  oAuthCalendars(parameters: { provider: string; accessScope: string[] }): angular.IPromise<CalendarAuthorization>;
  getCalendarInformations(parameters: { provider: string; refreshToken: string }): angular.IPromise<CalendarAuthorization>;
  getFormattedFromDate(modeId: string, customDate?: MomentInput): string | undefined;
  /** Reports a failure, and rejects. */
  createListFromCalendar(parameters: Connection & { workspaceAllId: number | string; listPrototype?: object }): angular.IPromise<List>;
  /** Shows why a list could not be created, and rejects with the error. */
  reportCreationFailure(failure: unknown): angular.IPromise<never>;
  /** Reports a failure, and rejects. */
  connectCalendarWithList(
    parameters: Connection & {
      listAllId: number | string;
      titleElementId: number;
      dateElementId: number;
      descriptionElementId?: number | null;
    },
  ): angular.IPromise<unknown>;
  disconnectCalendarFromList(parameters: { listAllId: number | string }): angular.IPromise<unknown>;
  isCalendarSyncList(list: List): boolean;
  getPossibleDateElements(parameters: ElementsOfList): ListElement[];
  getPossibleTexfieldElements(parameters: ElementsOfList): ListElement[];
  /** Null for a list that is not connected, or has no text field or no date field. */
  getCalendarSyncData(parameters: ElementsOfList & { list: List }): CalendarSyncData | null;
}

/** From when on events are synchronized; `<tavrin-calendar-sync-start>` lets the user choose. */
export interface CalendarSyncStart {
  selectedSyncMode$: ObservableValue<CalendarSyncMode>;
  selectedCustomDate$: ObservableValue<Date>;
  getFromDate(): string | null;
}

declare module '../../framework/injectables' {
  interface Injectables {
    TavrinCalendarSyncAddonService: TavrinCalendarSyncAddonService;

    // of the lazy module "tavrin.dialogs"
    makeCalendarSyncStart: () => CalendarSyncStart;
    /** Connects the list; without one it creates a list in the workspace. */
    CalendarSyncSelectProviderDialog: (parameters: { list?: List | null; workspace?: Workspace | null }) => DialogHandle;
    CalendarSyncAddonSettingsDialog: (parameters: { list: List; addon: Addon }) => DialogHandle;
  }
}
