import { CODES } from './codes';
import type { ResourceTag, Timestamps } from './common';
import type { FilterKey } from './filters';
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
  /** Exactly one key has this flag, except in static categories. */
  primary?: true;
  /** The client may send this key with a new entry. The server computes the others. */
  createColumnInDatabase: boolean;
}

/** The type of an element. */
export interface ElementCategory {
  id: number;
  name: ElementCategoryName;
  /** "ELEMENTCATEGORIES." followed by the name in upper case. */
  translateId: string;
  explanationTranslateId: string;
  /** Represents a column of the entry. Users cannot create, change or remove its fields. */
  isStatic: boolean;
  /** Only one field of this category is allowed per list. */
  singleton: boolean;
  /** The column (static) or the suffix of the value by which entries are sorted. */
  sortKey: string;
  /** The keys of a filter term. The main one comes first. */
  filterKeys: FilterKey[];
  /** Maps each suffix to its definition. The key of a value consists of the field's uuid, "_" and the suffix. */
  businessDataDefinition: Record<string, ValueKeyDefinition>;
  businessDataDefaults: Record<string, unknown>;
  elementDataDefaults: Record<string, unknown>;
  /** Whether bulk actions can change the value. */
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
  // wide enough for two dates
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
  filterKeys: FilterKey[],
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
const system = (id: number, name: ElementCategoryName, column: string, filterKeys: FilterKey[]): ElementCategory => ({
  ...category(id, name, column, filterKeys, '', {}),
  isStatic: true,
  singleton: true,
});
const DATE_FILTER: FilterKey[] = ['dateType', 'dateFrom', 'dateTo'];

/**
 * All categories with their value keys, ordered by id. GET /api/v1/elementcategories returns them. Entries also contain copies that
 * only the server writes: `searchText`, `filesData`, `parents`, `path` and keys that end in `_sort`.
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

/** An option of a category field. It is never removed from the list, but deprecated_at is set. */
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
}

export interface Currency {
  symbol: string;
  name?: string;
  decimal_digits?: number;
}

/** The settings of a field. The allowed keys depend on its category. A type, so that it is assignable to a record, unlike an interface. */
export type ElementData = {
  /** For Categories, Persons and References: allows several values. Defaults to true for Categories. */
  multiple?: boolean;
  /** For Categories. */
  predefinedCategories?: PredefinedCategory[];
  allowInlineCreation?: boolean;
  /** For References. Sent by the client. The server derives the next three values from it. */
  childListUUID?: Uuid | null;
  childList?: Pick<List, 'id' | 'uuid' | 'shortId' | 'name'>;
  childListElements?: ListElement[];
  /** The field of the referenced list that contains the references in the other direction. */
  mirrorElementUUID?: Uuid;
  allowSearch?: boolean;
  allowCreation?: boolean;
  /** For Subentries. */
  showPath?: boolean;
  hasMirror?: boolean;
  /** For Number and Formula. */
  format?: NumberFormat;
  currencyFormat?: Currency | null;
  /** For Formula: first as the user has entered it, then with field uuids instead of names. */
  formula?: string | null;
  formulaWithIds?: string;
  /** For Date. */
  highlightOverdue?: boolean;
  isTimeShown?: boolean;
  /** For Hierarchy: the document of the legacy mind map, stored unchanged. */
  mindmapData?: Json;
};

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
  /** Its value becomes the displayString of the entries. There is one such text field per list. */
  isPrimary: boolean;
  /** 0, 1, 2 ... */
  sortOrder: number;
  /** The default values for new entries, by suffix. */
  businessData: Record<string, unknown>;
  elementData: ElementData;
  resourceTags: ResourceTag[];
}

/** The order of the columns or sections in a board. Each item is an array of category or user ids, and [] stands for "no value". */
export interface CategorySortOrder {
  listId: number;
  elementId: number;
  sortedCategoryIds: number[][];
}

export interface FormulaBuildingBlock {
  /** Functions with one character after the bracket: "sum()". */
  name: string;
  type: 'Function' | 'Aggregation' | 'Reference' | 'Number' | 'Formula';
  /** -1 means any number. */
  parametersCount?: number;
  elementcategory?: number;
  formulaElements?: { name: string; type: 'Number' | 'Formula' }[];
}

export interface ElementMapping {
  /** Maps the uuids of source fields to those of target fields. Null means that the field is left out. */
  suggestionsMap: Record<Uuid, Uuid | null>;
  /** Missing if the user has not confirmed a mapping yet. */
  suggestionsMap_updated_at?: Stamp;
  /** The source fields whose target the user has confirmed. All others are only paired by name and type. */
  confirmedElements: Uuid[];
  sourceListElements: ListElement[];
  targetListElements: ListElement[];
}
