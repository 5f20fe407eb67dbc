import type { ElementCategoryName, ElementData } from './elements';
import type { FileRecord } from './files';
import type { Uuid } from './scalars';
import type { List } from './workspacesAndLists';

export interface CalendarAuthorization {
  provider: string;
  refreshToken: string;
  profile: { id: string; name: string };
  /** connectedListUUID is set if the calendar is already synchronized with a list. */
  calendars: { id: string; name: string; connectedListUUID?: Uuid | null }[];
}

/** All-day events end on the day after the last day. */
export interface ICalEvent {
  title: string;
  startDate: string;
  endDate?: string;
  /** ISO 8601: "PT1H". */
  duration?: string;
  hasTime: boolean;
  rrule?: string;
  /** The time zone in which the rule repeats the event. Without it, that of the reader. */
  timezone?: string;
  /** The local days or times at which the rule does not repeat the event: "2026-03-09T09:00:00". */
  exceptions?: string[];
  mimetype?: string;
}

export interface CsvPreview {
  name: string;
  /** The detected delimiter: comma, semicolon, colon, space or tab. */
  delimiter: string;
  header: {
    name: string;
    isPrimary: boolean;
    elementcategory: number;
    elementcategoryName: ElementCategoryName;
    elementData: Pick<ElementData, 'currencyFormat'>;
  }[];
  /** Keyed by column name. */
  exampleData: Record<string, unknown>[];
}

export interface TrelloImportData {
  boards: { id: string; name: string; idOrganization: string | null; organization: { id: string; name: string } | null }[];
  existingListsByBoardId: Record<string, Pick<List, 'id' | 'shortId' | 'name' | 'created_at'>[]>;
}

export interface TodoImportGroup {
  id: string;
  name: string;
  folders: { id: string; name: string }[];
}

/** Maps folder names to folder names to file names to files. All names are unique, readable and without slashes. */
export type ExportedFiles = Record<string, Record<string, Record<string, FileRecord>>>;
