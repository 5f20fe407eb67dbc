/*
 * Types the settings of a user calendar and the dialogs that edit them. A ChosenSource or
 * ChosenFeed is what a dialog hands back, before it is turned into a stored source or external
 * calendar. Extending Injectables ties each dialog's name to its parameters and result.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import type { List, ListElement, User } from '../../shared/records';
import type { DialogHandle } from '../../ui/contracts';
import type { ViewModel, ViewSettings } from '../../workspaces/contracts';
import type { CalendarSource, CalendarViewMode, ExternalCalendar } from '../calendarShared/contracts';

/**
 * A view may lack any of these settings, so code that reads them has to supply a default.
 */
export interface UserCalendarViewSettings extends ViewSettings {
  sources?: CalendarSource[];
  externalCalendars?: ExternalCalendar[];
  /** Only shows entries that are assigned to this user. */
  filterByUserId?: number | null;
  viewMode?: CalendarViewMode['id'];
}

/**
 * Carries whole objects for the caller's use; the stored source keeps only the ids of the list and
 * the field.
 */
export interface ChosenSource {
  list: List & { workspaceName: string };
  dateElement: ListElement;
}
/**
 * Has no uuid or visibility yet, because both are added when the feed is stored.
 */
export type ChosenFeed = Pick<ExternalCalendar, 'name' | 'url' | 'color'>;
/** The number of calendars that use each colour. */
export type ColorCounts = Record<string, number>;

declare module '../../framework/injectables' {
  interface Injectables {
    // in the lazy module "tavrin.viewModi.userCalendar"
    UserCalendarSourcesDialog: (view: ViewModel) => DialogHandle;
    AddCalendarSourceDialog: (parameters: { sources: readonly CalendarSource[] }) => DialogHandle<ChosenSource>;
    SelectSourceElementDialog: (parameters: {
      list: List;
      dateElements: readonly ListElement[];
      sources: readonly CalendarSource[];
    }) => DialogHandle<ListElement>;
    AddICalDialog: (parameters?: { colorsCount?: ColorCounts }) => DialogHandle<ChosenFeed>;
    UserCalendarFilterByUserDialog: (parameters: { view: ViewModel; users$: ReadOnlyObservableValue<User[] | undefined> }) => DialogHandle;
  }
}
