import type { ElementCategoryName, ElementData } from './elements';
import type { FileRecord } from './files';
import type { Uuid } from './scalars';
import type { List } from './workspacesAndLists';

export interface CalendarAuthorization {
  provider: string;
  refreshToken: string;
  profile: { id: string; name: string };
  /** connectedListUUID: the calendar feeds that list already. */
  calendars: { id: string; name: string; connectedListUUID?: Uuid | null }[];
}

/** Whole days end on the day after the last one. */
export interface ICalEvent {
  title: string;
  startDate: string;
  endDate?: string;
  /** ISO 8601: "PT1H". */
  duration?: string;
  hasTime: boolean;
  rrule?: string;
  mimetype?: string;
}

export interface CsvPreview {
  name: string;
  /** The one used: , ; : blank or tab. */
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

/** Folder name -> folder name -> file name -> file; distinct, readable, without slashes. */
export type ExportedFiles = Record<string, Record<string, Record<string, FileRecord>>>;
