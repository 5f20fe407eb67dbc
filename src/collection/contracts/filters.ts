import type { ObservableValue, Unsubscribe } from '../../binding/contracts';
import type {
  CurrentUser,
  ElementCategory,
  FilterTerm,
  FilterTermModus,
  FilterTree,
  List,
  ListElement,
  ListFilter as ListFilterRecord,
  ShortId,
  Uuid,
} from '../../shared/records';
import type { VirtualElement } from './userViews';

export interface ListFilterOperator {
  readonly serverName: 'AND' | 'OR';
  readonly translateId: string;
}
export type ListFilterOperators = { readonly [Operator in 'AND' | 'OR']: ListFilterOperator };

/** The comparison that a term makes. */
export interface ListFilterTermModus {
  readonly serverName: FilterTermModus;
  readonly translateId: string;
  readonly negatedTranslateId: string;
  readonly icon: string;
  readonly negatedIcon: string;
  /** Whether a term with this comparison is active without a value. */
  readonly alwaysActive: boolean;
  serializeToJSON(): FilterTermModus;
  equals(other: unknown): boolean;
}

export type ListFilterTermModusName =
  | 'STARTS_WITH'
  | 'ENDS_WITH'
  | 'CONTAINS'
  | 'EQUALS'
  | 'EMPTY'
  | 'IN_RANGE'
  /** Greater than or equal to. */
  | 'GREATER_THAN'
  /** Less than or equal to. */
  | 'LESS_THAN'
  | 'CONTAINS_CURRENT_USER';

export interface ListFilterTermModusClass {
  new (
    serverName: FilterTermModus,
    translateId: string,
    negatedTranslateId: string,
    icon?: string,
    negatedIcon?: string,
    alwaysActive?: boolean,
  ): ListFilterTermModus;
  readonly MODI: { readonly [Name in ListFilterTermModusName]: ListFilterTermModus };
  deserializeFromJSON(parameters: { modusAsJSON: string | null | undefined }): ListFilterTermModus | null;
}

/** A placeholder for all fields of a list. */
export type AnyElement = Pick<ListElement, 'id' | 'name' | 'elementcategory'>;

/** One condition. Its value is stored under the filter keys of the field's category. */
export interface ListFilterTerm extends Omit<FilterTerm, 'modus' | 'elementId'> {
  id: string;
  element: ListElement | AnyElement;
  elementcategory: ElementCategory;
  MODI: readonly ListFilterTermModus[];
  modus: ListFilterTermModus | null;
  /** Inactive terms do not restrict the entries. */
  active: boolean;
  negated: boolean;
  serializeToJSON(): FilterTerm;
  clone(): ListFilterTerm;
  equals(other: unknown): boolean;
}

export interface ListFilterTermClass {
  new (element: ListElement | AnyElement, options?: object | null, modus?: ListFilterTermModus | null, negated?: boolean): ListFilterTerm;
  deserializeFromJSON(parameters: { termAsJSON: FilterTerm; listElements: readonly ListElement[] }): ListFilterTerm | null;
}

/** The terms that are joined by one operator, and the next node of the chain. */
export interface ListFilterTermTreeNode {
  OPERATORS: ListFilterOperators;
  operator: ListFilterOperator;
  terms: ListFilterTerm[];
  child: ListFilterTermTreeNode | null;
  /** Terms on fields that are archived, or that the user may not see. */
  hiddenTerms: readonly FilterTerm[];
  serializeToJSON(): FilterTree;
  getActiveTerms(): ListFilterTerm[];
  equals(other: unknown): boolean;
}

export interface ListFilterTermTreeNodeClass {
  new (
    operator?: ListFilterOperator,
    terms?: ListFilterTerm[],
    child?: ListFilterTermTreeNode | null,
    hiddenTerms?: readonly FilterTerm[],
  ): ListFilterTermTreeNode;
  deserializeFromJSON(parameters: { nodeAsJSON: FilterTree; listElements: readonly ListElement[] }): ListFilterTermTreeNode;
}

/** The filter of a list: a saved one, or a static one that exists only on the page. */
export interface ListFilter {
  id?: number;
  shortId?: ShortId;
  uuid?: Uuid;
  listId: number;
  userId?: number;
  name: string;
  description: string | null;
  isStatic: boolean;
  isPublic: boolean;
  termCount: number;
  termTree: ListFilterTermTreeNode;
  onChange(callback: (...values: unknown[]) => void): Unsubscribe;
  triggerChange(): void;
  findTerms(element?: Pick<ListElement, 'id'>): ListFilterTerm[];
  /** Does not notify subscribers. */
  addTerm(element: ListElement | AnyElement): ListFilterTerm;
  addTerms(elements: readonly (ListElement | AnyElement)[]): ListFilterTerm[];
  removeTerm(term: ListFilterTerm): void;
  /** Removes all terms if called without an argument. */
  removeTerms(terms?: readonly ListFilterTerm[]): void;
  serializeToJSON(): Partial<ListFilterRecord>;
  /** Returns whether the filter differs from the record that it was read from. */
  isEdited(): boolean;
  /** Takes over what others have changed in the stored filter. */
  follow(stored: ListFilter): void;
  clone(): ListFilter;
  equals(other: unknown): boolean;
  /** Returns the filter tree to evaluate, which contains only active terms. */
  buildFilterCriteria(): FilterTree;
  /** Notifies subscribers that a term was edited. */
  filterCriteriaChanged(): void;
  getActiveTerms(): ListFilterTerm[];
  /** Returns the number of active terms. With 0, the filter does not restrict the entries. */
  getTotal(): number;
  getActiveTermStrings(element?: Pick<ListElement, 'id'>): string[];
  getTermTree(): ListFilterTermTreeNode;
  setTermTree(node: ListFilterTermTreeNode): void;
}

export interface ListFilterClass {
  new (
    listId: number,
    userId?: number,
    name?: string | null,
    description?: string | null,
    isStatic?: boolean,
    isPublic?: boolean,
  ): ListFilter;
  deserializeFromJSON(parameters: {
    filterAsJSON: Partial<ListFilterRecord> | null | undefined;
    listElements: readonly ListElement[];
  }): ListFilter | null;
}

export interface ListFilterService {
  /** The search texts of the current filter, by field id. */
  highlightedFilterStrings$: ObservableValue<Record<number, string[]>>;
  /** Null until the first list page is opened. */
  filterAllElements: AnyElement | null;
  initFilterAllElements(textfieldCategory: ElementCategory): AnyElement;
  /** Returns the comparisons of a field type. The first one is the default. */
  getModiForElementcategory(elementcategory: Pick<ElementCategory, 'name'>): readonly ListFilterTermModus[];
  getFilterableProperties(object: object, elementcategory: ElementCategory): Record<string, unknown>;
  getTermStringsForTerm(term: ListFilterTerm): string[];
  getActiveTermStringsForTermTreeNode(node: ListFilterTermTreeNode, element?: Pick<ListElement, 'id'>): string[];
}

/** Manages saved filters, and the default filter of the open list. */
export interface FilterDialogService {
  createDefaultFilter(): ListFilter | null;
  getSelectedFilter(): ListFilter | null;
  createFilter(filter: ListFilter): angular.IPromise<ListFilter>;
  /**
   * Saves only the given changes, since others may have changed the rest. The terms are merged with those of others, which needs the tree
   * before the changes. Returns the stored filter.
   */
  updateFilter(
    filter: ListFilter,
    changes: Partial<ListFilterRecord>,
    formerValues?: Pick<ListFilterRecord, 'filterTree'>,
  ): angular.IPromise<ListFilter>;
  /** Asks for confirmation first. */
  deprecateFilter(filter: ListFilter): angular.IPromise<unknown>;
  loadSavedFilters(): angular.IPromise<unknown>;
  hasOwnerRightsForFilter(filter: ListFilter): boolean;
}

declare module '../../framework/injectables' {
  interface Injectables {
    ListFilterOperators: ListFilterOperators;
    ListFilterTermModus: ListFilterTermModusClass;
    ListFilterTerm: ListFilterTermClass;
    ListFilterTermTreeNode: ListFilterTermTreeNodeClass;
    ListFilter: ListFilterClass;
    /** Creates a static filter with an inactive term on the primary field. */
    DefaultListFilter: (
      user: Pick<CurrentUser, 'id'> | null | undefined,
      list: Pick<List, 'id'>,
      listElements: readonly ListElement[],
    ) => ListFilter;
    ListFilterService: ListFilterService;
    FilterDialogService: FilterDialogService;
    /** Describes a filter in words. */
    stringifyFilterTree: (parameters: {
      filterTree: FilterTree | null | undefined;
      elements: readonly (ListElement | VirtualElement)[];
      list?: List | null;
    }) => angular.IPromise<string>;
  }
}
