import type { ObservableValue } from '../../binding/contracts';
import type { MomentInput } from '../../shared/dateTime';
import type { CalendarAuthorization, ElementCategory, List, ListElement, Uuid, Workspace } from '../../shared/records';
import type { TextId } from '../../shared/textIds';
import type { DialogHandle } from '../../ui/contracts';
import type { ListAddon } from './addons';

export interface CalendarSyncProvider {
  id: string;
  name: string;
  icon: string;
  disabled: boolean;
}

export interface CalendarSyncMode {
  id: 'from-today' | 'from-year' | 'all' | 'custom';
  translateId: TextId;
}

/** A calendar of the account. Without an id, it is yet to be created. */
export interface CalendarChoice {
  id?: string;
  name?: string;
  connectedListUUID?: Uuid | null;
}

/** The data of a connected list for its settings. Fields that the list has lost are missing. */
interface CalendarSyncData {
  provider?: CalendarSyncProvider;
  profile: { id: string; name: string };
  calendar: { id: string; name: string; link: string };
  dateElement?: ListElement;
  titleElement?: ListElement;
  descriptionElement?: ListElement;
}

/** Contains either `calendarId` or `calendarName`. With a name, the server creates the calendar. */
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
  /** Creates a list. If that fails, it shows the reason in place of the former one, and rejects with the error. */
  followCreation(create: () => angular.IPromise<List>): angular.IPromise<List>;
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
  /** Returns null for a list that is not connected, or that has no text field or no date field. */
  getCalendarSyncData(parameters: ElementsOfList & { list: List }): CalendarSyncData | null;
}

/** The date from which events are synchronized. `<tavrin-calendar-sync-start>` lets the user select it. */
export interface CalendarSyncStart {
  selectedSyncMode$: ObservableValue<CalendarSyncMode>;
  selectedCustomDate$: ObservableValue<Date>;
  getFromDate(): string | null;
}

declare module '../../framework/injectables' {
  interface Injectables {
    TavrinCalendarSyncAddonService: TavrinCalendarSyncAddonService;

    // in the lazy module "tavrin.dialogs"
    makeCalendarSyncStart: () => CalendarSyncStart;
    /** Connects the list, or creates a list in the workspace if none is given. */
    CalendarSyncSelectProviderDialog: (parameters: { list?: List | null; workspace?: Workspace | null }) => DialogHandle;
    CalendarSyncAddonSettingsDialog: (parameters: { list: List; addon: ListAddon }) => DialogHandle;
  }
}
