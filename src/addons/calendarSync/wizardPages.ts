/*
 * Describes what each wizard page hands to the next and registers the two follow-up dialogs for
 * injection.
 */
import type { CalendarAuthorization, List, Workspace } from '../../shared/records';
import type { DialogHandle } from '../../ui/contracts';
import type { CalendarChoice, CalendarSyncProvider } from '../contracts';

export interface CalendarPageParameters extends Pick<CalendarAuthorization, 'profile' | 'calendars' | 'refreshToken'> {
  provider: CalendarSyncProvider;
  isListImport?: boolean;
  /**
   * Set for an import, where list is empty; null when an existing list is being connected.
   */
  listPrototype: { name: string } | null;
  workspace?: Workspace | null;
  list?: List | null;
}

export interface ElementsPageParameters {
  list: List;
  provider: CalendarSyncProvider;
  refreshToken: string;
  /**
   * Carries an id for an existing calendar or only a name for a new one.
   */
  calendar: CalendarChoice;
  fromDate?: string | null;
}

declare module '../../framework/injectables' {
  interface Injectables {
    CalendarSyncSelectCalendarDialog: (parameters: CalendarPageParameters) => DialogHandle;
    CalendarSyncSelectElementsDialog: (parameters: ElementsPageParameters) => DialogHandle;
  }
}
