import type { DateFilterModus, FilterTermModus } from './codes';
import type { Timestamps } from './common';
import type { ShortId, Stamp, Uuid } from './scalars';

/** One condition. The compared value stands under the category's filter keys. */
export interface FilterTerm {
  /** Absent in userTags terms; CODES.allElementsFilterId searches all elements with `text`. */
  elementId?: number;
  /** null or absent counts as EQUALS. */
  modus?: FilterTermModus | null;
  negated?: boolean;
  type?: 'userTags';
  tagIds?: number[];
  text?: string;
  link?: string;
  checked?: 'selected' | 'notSelected';
  numberFrom?: number | string | null;
  numberTo?: number | string | null;
  filterCategories?: number[];
  filterPersons?: number[];
  filterReferences?: Uuid[];
  dateType?: DateFilterModus;
  dateFrom?: Stamp | null;
  dateTo?: Stamp | null;
  /** Hierarchy. */
  level?: number | string;
  /** Subentries. */
  lower?: number | null;
  upper?: number | null;
  connected?: boolean | null;
  ancestorUuid?: Uuid | null;
  includeAncestor?: boolean | null;
  path?: string;
  /** Display-only keys of the client are kept. */
  [key: string]: unknown;
}

/** Its terms and nested nodes are all joined by the key under which it stands. */
export interface FilterNode {
  TERMS?: FilterTerm[];
  AND?: FilterNode;
  OR?: FilterNode;
}

/** One key at the top: AND or OR. Without any term it restricts nothing. */
export interface FilterTree {
  AND?: FilterNode;
  OR?: FilterNode;
}

export interface OrderTerm {
  elementId?: number;
  elementShortId?: ShortId;
  /** Column of the entry; also taskIsDone and sourceIndex. */
  column?: string;
  /** Upper or lower case; ascending when absent. */
  direction?: 'asc' | 'desc' | 'ASC' | 'DESC';
}

export interface ListFilter extends Timestamps {
  id: number;
  uuid: Uuid;
  shortId: ShortId;
  listId: number;
  userId: number;
  name: string;
  description: string | null;
  /** Private ones are for their owner alone. */
  isPublic: boolean;
  /** Stored unchanged, unfinished terms included. */
  filterTree: FilterTree;
}
