import type { ObservableValue, ReadOnlyObservableValue, Unsubscribe } from '../../binding/contracts';
import type { ElementData, FilterTree, List, ListElement, View, WorkspaceWithLists } from '../../shared/records';
import type { TextId } from '../../shared/textIds';
import type { ViewModel } from '../../workspaces/contracts';

/** Selects the lists whose entries are shown by a view over many lists. */
export interface SourceFilter {
  /** With "denyList", all lists except the given ones are used. */
  mode: 'denyList' | 'allowList';
  listIds: number[];
  workspaceIds: number[];
  organizationIds: number[];
}

export interface UserViewSourceSelectionService {
  readonly modes: readonly { readonly id: SourceFilter['mode']; readonly translateId: TextId }[];
  getDefaultSourceFilter(): SourceFilter;
  extractListsThatMatchSourceFilter(parameters: { workspaces: readonly WorkspaceWithLists[]; sourceFilter?: SourceFilter | null }): List[];
  extractListsThatMatchSourceFilterInView(parameters: { workspaces: readonly WorkspaceWithLists[]; view: View | ViewModel }): List[];
  isSourceFilterEmpty(sourceFilter: SourceFilter | null | undefined): boolean;
}

/** A category of a virtual Categories field. */
export interface VirtualCategory {
  key: string;
  name: string;
  colorHex?: string;
  /** The lists that contain this category. */
  listIds?: number[];
}

/** Represents one field of each list in a view over many lists. */
export interface VirtualElement {
  key: string;
  name: string;
  elementcategory: number;
  isPrimary?: boolean;
  /** Whether this represents the task state field. Lists without tasks have none. */
  isTaskState?: boolean;
  elementData?: Omit<ElementData, 'predefinedCategories'> & { predefinedCategories?: VirtualCategory[] };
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
  /** Rejects if the list does not support the filter. */
  concretizeVirtualFilterTree(
    parameters: OfList & { virtualFilterTree: FilterTree; virtualElements: readonly VirtualElement[] },
  ): FilterTree;
  isVirtualElement(element: unknown): element is VirtualElement;
  isConcreteElement(element: unknown): element is ListElement;
  offerToOrderByVirtualElement(virtualElement: VirtualElement): boolean;
}

/** Default implementation of the hooks of `VirtualElementsService`, for task states. */
export interface VirtualTaskStates {
  /** Turns a Categories field without categories into the task state, and adds a Date field. */
  setUp(parameters: {
    virtualElements$: ObservableValue<VirtualElement[] | undefined>;
    fallback(): VirtualElement[];
  }): Unsubscribe | undefined;
  findElement(parameters: OfList): ListElement | undefined;
  toIds(parameters: { listElement: ListElement; virtualCategoryKeys: readonly string[] }): (number | null)[];
  toKeys(parameters: { listElement: ListElement; categoryIds: readonly number[] }): (string | null)[];
}

/** The filter of a view over many lists. Created by `UserViewFilterLogic`. Changes are saved in the view. */
export interface UserViewFilter {
  readonly virtualFilterTree$: ObservableValue<FilterTree>;
  /** Notifies once after a burst of changes. */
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
    /** The same for the tags of the project edition. In the lazy module "tavrin.corvano.virtualTags". */
    VirtualTags: VirtualTaskStates;
    UserViewFilterLogic: (parameters: { userView: ViewModel; initialFilterTree?: FilterTree | null }) => UserViewFilter;
  }
}
