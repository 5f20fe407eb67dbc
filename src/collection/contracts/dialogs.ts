import type { ObservableValue, ReadOnlyObservableValue } from '../../binding/contracts';
import type { ElementCategory, FilterTree, List, ListElement, User, Uuid, View } from '../../shared/records';
import type { TextId } from '../../shared/textIds';
import type { DialogHandle } from '../../ui/contracts';
import type { ViewModel } from '../../workspaces/contracts';
import type { ListFilter } from './filters';
import type { SourceFilter, VirtualElement } from './userViews';

type Observable<Value> = ReadOnlyObservableValue<Value>;

type SelectableElement = Pick<ListElement, 'uuid' | 'shortId' | 'name' | 'elementcategory'>;

interface SelectOrCreateElementParameters {
  list: List;
  /** Can also contain other records with the properties of fields. */
  elements: readonly SelectableElement[];
  /** The first one is preselected for new fields. */
  validElementcategories: readonly ElementCategory[];
  selectedElementUUID?: Uuid | null;
  dialogTitleTranslateId?: TextId;
  dialogTitle?: string;
  /** Adds an option for "no field", which resolves to null. */
  nullable?: boolean;
  nullableTranslateId?: TextId;
  showCreateElementOption?: boolean;
  createElementTranslateId?: TextId;
  createElement?: () => PromiseLike<ListElement>;
}

declare module '../../framework/injectables' {
  interface Injectables {
    /** Shown for a list while an import or a copy is still adding entries to it. */
    ListImportInProgressDialog: (parameters: { list: List }) => DialogHandle;

    // In the lazy module "tavrin.dialogs".
    SwitchViewDialog: (parameters: {
      list$: Observable<List>;
      views$?: Observable<View[]>;
      defaultBeforeAnchorUuid$?: Observable<Uuid | null>;
    }) => DialogHandle;
    CreateListViewDialog: (parameters: { list: List }) => DialogHandle<View>;
    ViewSettingsDialog: (parameters: {
      view: ViewModel | View;
      list?: List | null;
      showName?: boolean;
      offerDelete?: boolean;
    }) => DialogHandle<ViewModel | null>;
    SelectOrCreateElementDialog: (parameters: SelectOrCreateElementParameters) => DialogHandle<ListElement | null>;
    SelectedFilterDialog: (parameters: {
      list: List;
      listElements: readonly ListElement[];
      filter: ListFilter;
      savedFilters$?: Observable<ListFilter[]>;
      currentFilter$?: Observable<ListFilter | null>;
      currentElements$?: Observable<ListElement[]>;
      onFilterChanged?: (filter: ListFilter | null) => void;
      offerToSaveFilter?: boolean;
    }) => DialogHandle;
    FilterDetailsDialog: (parameters: { list: List; elements: readonly ListElement[]; filter: ListFilter }) => DialogHandle;
    SaveFilterDialog: (parameters: { list: List; elements: readonly ListElement[]; filter?: ListFilter }) => DialogHandle<ListFilter>;
    SelectPersonDialog: (parameters: {
      personsElement?: ListElement;
      excludedUserIds?: readonly number[];
      showAddMember?: boolean;
      /** What the search line contains at first. */
      search?: string;
      /** Also offers people who are named in the field, but have left the list. They can be searched for, not assigned. */
      withFormerMembers?: boolean;
      /** Called with the person that Enter takes in the search, which then stays open for the next one, unless `takesOne` is set. */
      addPerson?: (user: User) => PromiseLike<unknown>;
      takesOne?: boolean;
    }) => DialogHandle<User>;
    SourceFilterEditDialog: (parameters: {
      sourceFilter?: SourceFilter | null;
      organizationId?: number | null;
      workspaceId?: number | null;
    }) => DialogHandle<SourceFilter>;
    VirtualFilterDialog: (parameters: {
      virtualElements: readonly VirtualElement[];
      virtualFilterTree$: ObservableValue<FilterTree>;
      offerToClearFilter?: boolean;
    }) => DialogHandle;
    UserViewDetailsDialog: (parameters: { view: View }) => DialogHandle;
  }
}
