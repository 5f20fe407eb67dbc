import type { ObservableValue, ReadOnlyObservableValue, Unsubscribe } from '../../binding/contracts';
import type { FilterTree, List, ListElement, View, WorkspaceWithLists } from '../../shared/records';
import type { ViewModel } from '../../workspaces/contracts';

/** The lists from which a view over many lists draws. */
export interface SourceFilter {
  /** "denyList": every list except those named. */
  mode: 'denyList' | 'allowList';
  listIds: number[];
  workspaceIds: number[];
  organizationIds: number[];
}

export interface UserViewSourceSelectionService {
  readonly modes: readonly { readonly id: SourceFilter['mode']; readonly translateId: string }[];
  getDefaultSourceFilter(): SourceFilter;
  extractListsThatMatchSourceFilter(parameters: { workspaces: readonly WorkspaceWithLists[]; sourceFilter?: SourceFilter | null }): List[];
  extractListsThatMatchSourceFilterInView(parameters: { workspaces: readonly WorkspaceWithLists[]; view: View | ViewModel }): List[];
  isSourceFilterEmpty(sourceFilter: SourceFilter | null | undefined): boolean;
}

/** An option of a virtual Categories field. */
export interface VirtualCategory {
  key: string;
  name: string;
  colorHex?: string;
  /** The lists that have an option for it. */
  listIds?: number[];
}

/** Stands for a field of each list of a view over many lists. */
export interface VirtualElement {
  key: string;
  name: string;
  elementcategory: number;
  isPrimary?: boolean;
  /** Stands for the field that tells the state of a task; a list without tasks has none. */
  isTaskState?: boolean;
  elementData?: { predefinedCategories?: VirtualCategory[]; [more: string]: unknown };
}

type OfList = { list: List; listElements: readonly ListElement[] };
type OfElement = { list: List; listElement: ListElement; virtualElement: VirtualElement };

export interface VirtualElementsService {
  readonly VIRTUAL_ELEMENT_KEYS: {
    readonly PRIMARY_ELEMENT: 'primary-element';
    readonly FIRST_DATE_ELEMENT: 'first-date-element';
    readonly FIRST_CATEGORIES_ELEMENT: 'first-categories-element';
    readonly FIRST_PERSONS_ELEMENT: 'first-persons-element';
    readonly FIRST_NUMBER_ELEMENT: 'first-number-element';
  };
  setupVirtualElementsForUserView(parameters: {
    virtualElements$: ObservableValue<VirtualElement[] | undefined>;
    userView$: ReadOnlyObservableValue<ViewModel | null | undefined>;
    fallback?: () => VirtualElement[];
  }): Unsubscribe | null | undefined;
  concretizeVirtualElement(parameters: OfList & { virtualElement: VirtualElement }): ListElement | null | undefined;
  concretizeVirtualCategoryKeys(parameters: OfElement & { virtualCategoryKeys: readonly string[] }): (number | null)[] | null;
  virtualizeConcreteCategoryIds(parameters: OfElement & { categoryIds: readonly number[] }): (string | null)[] | null;
  /** Fails when the list cannot be filtered so. */
  concretizeVirtualFilterTree(
    parameters: OfList & { virtualFilterTree: FilterTree; virtualElements: readonly VirtualElement[] },
  ): FilterTree;
  isVirtualElement(element: unknown): element is VirtualElement;
  isConcreteElement(element: unknown): element is ListElement;
  offerToOrderByVirtualElement(virtualElement: VirtualElement): boolean;
}

/** What the default hooks of `VirtualElementsService` answer for the state of tasks. */
export interface VirtualTaskStates {
  /** A Categories field without options becomes the state of tasks, and brings a Date field with it. */
  setUp(parameters: {
    virtualElements$: ObservableValue<VirtualElement[] | undefined>;
    fallback(): VirtualElement[];
  }): Unsubscribe | undefined;
  findElement(parameters: OfList): ListElement | undefined;
  toIds(parameters: { listElement: ListElement; virtualCategoryKeys: readonly string[] }): (number | null)[];
  toKeys(parameters: { listElement: ListElement; categoryIds: readonly number[] }): (string | null)[];
}

/** The filter of a view over many lists, as `UserViewFilterLogic` makes it. Changes are kept in the view. */
export interface UserViewFilter {
  readonly virtualFilterTree$: ObservableValue<FilterTree>;
  /** Its observers are called once a burst of changes is over. */
  readonly debouncedVirtualFilterTree$: ReadOnlyObservableValue<FilterTree>;
  readonly filterIsEmpty$: ReadOnlyObservableValue<boolean>;
  clearFilter(): void;
  destroy(): void;
}

declare module '../../framework/injectables' {
  interface Injectables {
    UserViewSourceSelectionService: UserViewSourceSelectionService;
    VirtualElementsService: VirtualElementsService;
    VirtualTaskStates: VirtualTaskStates;
    /** The same for the tags of the project edition. Of the lazy module "tavrin.corvano.virtualTags". */
    VirtualTags: VirtualTaskStates;
    UserViewFilterLogic: (parameters: { userView: ViewModel; initialFilterTree?: FilterTree | null }) => UserViewFilter;
  }
}
