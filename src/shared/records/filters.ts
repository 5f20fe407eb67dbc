import type { DateFilterModus, FilterTermModus } from './codes';
import type { Timestamps } from './common';
import type { ShortId, Stamp, Uuid } from './scalars';

/** A condition. The value to compare with is stored under the category's filter keys. */
export interface FilterTerm {
  /** Missing in userTags terms. CODES.allElementsFilterId searches all fields for `text`. */
  elementId?: number;
  /** Replaces elementId in filters over virtual fields. */
  elementKey?: string | number;
  /** Defaults to EQUALS. */
  modus?: FilterTermModus | null;
  negated?: boolean;
  type?: 'userTags';
  tagIds?: number[];
  text?: string;
  link?: string;
  checked?: 'selected' | 'notSelected';
  numberFrom?: number | string | null;
  numberTo?: number | string | null;
  /** The ids of options. In filters over virtual fields, these are their keys. */
  filterCategories?: (number | string)[];
  filterPersons?: number[];
  filterReferences?: Uuid[];
  dateType?: DateFilterModus;
  dateFrom?: Stamp | null;
  dateTo?: Stamp | null;
  /** For Hierarchy. */
  level?: number | string;
  /** For Subentries. */
  lower?: number | null;
  upper?: number | null;
  connected?: boolean | null;
  ancestorUuid?: Uuid | null;
  includeAncestor?: boolean | null;
  path?: string;
}

/** The keys for the value to compare with. */
export type FilterKey = Exclude<keyof FilterTerm, 'elementId' | 'elementKey' | 'modus' | 'negated' | 'type' | 'tagIds'>;

/** All its terms and nested nodes are joined by the operator that it is stored under. */
export interface FilterNode {
  TERMS?: FilterTerm[];
  AND?: FilterNode;
  OR?: FilterNode;
}

/** Contains either AND or OR. Without terms, it matches everything. */
export interface FilterTree {
  AND?: FilterNode;
  OR?: FilterNode;
}

export interface OrderTerm {
  elementId?: number;
  /** Replaces elementId in filters over virtual fields. */
  elementKey?: string | number;
  elementShortId?: ShortId;
  /** A column of the entry, "taskIsDone" or "sourceIndex". */
  column?: string;
  /** Case-insensitive. Defaults to ascending. */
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
  /** Private filters are only visible to their owner. */
  isPublic: boolean;
  /** Stored unchanged, including incomplete terms. */
  filterTree: FilterTree;
}
