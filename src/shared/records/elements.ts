import { CODES } from './codes';
import type { ResourceTag, Timestamps } from './common';
import type { Json, ShortId, Stamp, Uuid } from './scalars';
import type { List } from './workspacesAndLists';

export type ElementCategoryName =
  | 'Textfield'
  | 'Number'
  | 'Link'
  | 'Date'
  | 'Checkbox'
  | 'Categories'
  | 'Persons'
  | 'Files'
  | 'References'
  | 'Formula'
  | 'Subentries'
  | 'Dependencies'
  | 'Hierarchy'
  | 'Created_at'
  | 'Updated_at'
  | 'Deprecated_at'
  | 'Created_by'
  | 'Updated_by'
  | 'Deprecated_by';

interface ValueKeyDefinition {
  type: 'text' | 'float' | 'datetime' | 'boolean' | 'array' | 'object';
  /** Exactly one key of a category that is not static. */
  primary?: true;
  /** The client may send the key with a new entry; others are computed by the server. */
  createColumnInDatabase: boolean;
}

/** The type of an element. */
export interface ElementCategory {
  id: number;
  name: ElementCategoryName;
  /** "ELEMENTCATEGORIES." and the name in capitals. */
  translateId: string;
  explanationTranslateId: string;
  /** Stands for a column of the entry; its elements are never made, changed or removed by users. */
  isStatic: boolean;
  /** At most one element per list. */
  singleton: boolean;
  /** Column (static) or suffix by which entries are sorted. */
  sortKey: string;
  /** Keys of a filter term, the main one first. */
  filterKeys: string[];
  /** Suffix -> definition. The key of a value is the element's uuid, "_" and the suffix. */
  businessDataDefinition: Record<string, ValueKeyDefinition>;
  businessDataDefaults: Record<string, unknown>;
  elementDataDefaults: Record<string, unknown>;
  /** Bulk actions on the value. */
  canSet: boolean;
  canAdd: boolean;
  canRemove: boolean;
  canReplace: boolean;
  /** The default width of a grid column in pixels, and the minimum when it is resized. */
  width: number;
  minWidth: number;
}

const columnWidths: Partial<Record<ElementCategoryName, number>> = {
  Textfield: 240,
  Number: 120,
  Formula: 120,
  Checkbox: 100,
  // two dates
  Date: 180,
  Hierarchy: 110,
  Link: 200,
  References: 200,
  Subentries: 200,
  Dependencies: 200,
};

const translated = (name: ElementCategoryName) => ({
  translateId: `ELEMENTCATEGORIES.${name.toUpperCase()}`,
  explanationTranslateId: `ELEMENTCATEGORIES_EXPLANATIONS.${name.toUpperCase()}`,
});
const stored = <T extends ValueKeyDefinition['type']>(type: T) => ({ type, createColumnInDatabase: true });
const computed = <T extends ValueKeyDefinition['type']>(type: T) => ({ type, createColumnInDatabase: false });
const primary = <T extends { type: ValueKeyDefinition['type']; createColumnInDatabase: boolean }>(key: T) => ({
  ...key,
  primary: true as const,
});
const category = (
  id: number,
  name: ElementCategoryName,
  sortKey: string,
  filterKeys: string[],
  bulk: string,
  businessDataDefinition: Record<string, ValueKeyDefinition>,
  businessDataDefaults: Record<string, unknown> = {},
  elementDataDefaults: Record<string, unknown> = {},
): ElementCategory => ({
  id,
  name,
  ...translated(name),
  isStatic: false,
  singleton: name === 'Hierarchy',
  sortKey,
  filterKeys,
  businessDataDefinition,
  businessDataDefaults,
  elementDataDefaults,
  canSet: bulk.includes('s'),
  canAdd: bulk.includes('a'),
  canRemove: bulk.includes('d'),
  canReplace: bulk.includes('r'),
  width: columnWidths[name] ?? 160,
  minWidth: 60,
});
const system = (id: number, name: ElementCategoryName, column: string, filterKeys: string[]): ElementCategory => ({
  ...category(id, name, column, filterKeys, '', {}),
  isStatic: true,
  singleton: true,
});
const DATE_FILTER = ['dateType', 'dateFrom', 'dateTo'];

/**
 * All categories with their value keys: the seed of GET /api/v1/elementcategories, ordered by id.
 * Besides these keys an entry carries copies that only the server writes: `searchText`, `filesData`, `parents`, `path` and
 * those that end in `_sort`.
 */
export const ELEMENT_CATEGORIES: readonly ElementCategory[] = [
  category(
    1,
    'Textfield',
    'text',
    ['text'],
    'sr',
    { text: primary(stored('text')), textType: stored('text') },
    { textType: CODES.textTypes.PLAIN },
  ),
  category(2, 'Number', 'number', ['numberFrom', 'numberTo'], 'sr', { number: primary(stored('float')) }),
  category(3, 'Link', 'link', ['link'], 'sr', { link: primary(stored('text')) }),
  category(
    4,
    'Date',
    'date',
    DATE_FILTER,
    'sr',
    { date: primary(stored('datetime')), endDate: stored('datetime'), hasTime: stored('boolean'), duration: stored('text') },
    { date: null, hasTime: false },
    { highlightOverdue: true },
  ),
  category(5, 'Checkbox', 'checked', ['checked'], 's', { checked: primary(stored('boolean')) }),
  category(
    6,
    'Categories',
    'categories',
    ['filterCategories'],
    'sadr',
    { categories: primary(stored('array')) },
    {},
    { predefinedCategories: [], multiple: true, allowInlineCreation: true },
  ),
  category(7, 'Hierarchy', 'hierarchy', ['level'], '', { hierarchy: primary(computed('text')) }),
  system(8, 'Created_at', 'created_at', DATE_FILTER),
  system(9, 'Updated_at', 'updated_at', DATE_FILTER),
  system(10, 'Deprecated_at', 'deprecated_at', DATE_FILTER),
  system(11, 'Created_by', 'created_by', ['filterPersons']),
  system(12, 'Updated_by', 'updated_by', ['filterPersons']),
  system(13, 'Deprecated_by', 'deprecated_by', ['filterPersons']),
  category(14, 'Persons', 'persons', ['filterPersons'], 'sadr', { persons: primary(stored('array')) }, {}, { multiple: true }),
  category(15, 'Files', 'files', ['text'], '', { files: primary(stored('array')) }),
  category(
    16,
    'References',
    'references',
    ['filterReferences'],
    'sadr',
    { references: primary(stored('array')) },
    {},
    { multiple: true, allowSearch: true, allowCreation: true },
  ),
  category(17, 'Formula', 'value', ['numberFrom', 'numberTo'], '', {
    value: primary(computed('float')),
    valueErrorMessage: computed('text'),
  }),
  category(
    18,
    'Subentries',
    'path',
    ['ancestorUuid', 'lower', 'upper', 'connected', 'includeAncestor', 'path'],
    's',
    { references: primary(stored('array')), connected: stored('boolean'), sortOrder: stored('float') },
    {},
    { showPath: true },
  ),
  category(19, 'Dependencies', 'references', ['filterReferences'], '', {
    references: primary(stored('array')),
    milestone: stored('boolean'),
    tags: stored('object'),
  }),
];

/** An option of a Categories element. Never taken out of the list: removal sets deprecated_at. */
export interface PredefinedCategory extends Timestamps {
  id: number;
  uuid: Uuid;
  shortId: ShortId;
  name: string;
  colorHex: string;
  sortOrder: number;
  elementId: number;
  listId: number;
  resourceTags: ResourceTag[];
}

export interface NumberFormat {
  name: 'decimal' | 'integer' | 'currency' | string;
  [key: string]: unknown;
}

export interface Currency {
  symbol: string;
  decimal_digits?: number;
  [key: string]: unknown;
}

/** Settings of an element; which keys apply depends on the category. */
export interface ElementData {
  /** Categories, Persons, References: several values; absent counts as true for Categories. */
  multiple?: boolean;
  /** Categories. */
  predefinedCategories?: PredefinedCategory[];
  allowInlineCreation?: boolean;
  /** References: sent by the client; the server resolves it to the next three. */
  childListUUID?: Uuid | null;
  childList?: Pick<List, 'id' | 'uuid' | 'shortId' | 'name'>;
  childListElements?: ListElement[];
  /** Element of the child list that holds the references back. */
  mirrorElementUUID?: Uuid;
  allowSearch?: boolean;
  allowCreation?: boolean;
  /** Subentries. */
  showPath?: boolean;
  hasMirror?: boolean;
  /** Number, Formula. */
  format?: NumberFormat;
  currencyFormat?: Currency | null;
  /** Formula: as typed, and with element uuids in place of names. */
  formula?: string | null;
  formulaWithIds?: string;
  /** Date. */
  highlightOverdue?: boolean;
  isTimeShown?: boolean;
  /** Hierarchy: document of the old mind map, kept as it comes. */
  mindmapData?: Json;
  [key: string]: unknown;
}

/** A field of a list. */
export interface ListElement extends Timestamps {
  id: number;
  uuid: Uuid;
  shortId: ShortId;
  listId: number;
  name: string;
  /** At most 65535 characters (C15). */
  description: string | null;
  /** Id of the category. */
  elementcategory: number;
  /** Gives the entries their displayString; one Textfield per list. */
  isPrimary: boolean;
  /** 0, 1, 2 ... */
  sortOrder: number;
  /** Default value per suffix for new entries. */
  businessData: Record<string, unknown>;
  elementData: ElementData;
  resourceTags: ResourceTag[];
}

/** Order of the columns or sections of a board: groups of category or user ids, [] for "no value". */
export interface CategorySortOrder {
  listId: number;
  elementId: number;
  sortedCategoryIds: number[][];
}

export interface FormulaBuildingBlock {
  /** Functions with one character after the bracket: "sum()". */
  name: string;
  type: 'Function' | 'Aggregation' | 'Reference' | 'Number' | 'Formula';
  /** -1: any number. */
  parametersCount?: number;
  elementcategory?: number;
  formulaElements?: { name: string; type: 'Number' | 'Formula' }[];
}

export interface ElementMapping {
  /** Source element uuid -> target element uuid, null for "leave out". */
  suggestionsMap: Record<Uuid, Uuid | null>;
  /** Left out while no mapping was stored. */
  suggestionsMap_updated_at?: Stamp;
  sourceListElements: ListElement[];
  targetListElements: ListElement[];
}
