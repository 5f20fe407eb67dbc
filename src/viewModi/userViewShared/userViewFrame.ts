/** Shared by all views over many lists. Everything created here ends with the scope. */
import { keyBy, noop, throttle } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { findListWithRight } from '../../binding/followRight';
import { ObservableValue } from '../../binding/observableValue';
import { computed, followChanges, loadResource, onScopeEnd } from '../../binding/screen';
import type { VirtualElement } from '../../collection/contracts';
import type { Injector } from '../../framework/injectables';
import type { ElementCategoryName, FilterTree, List, ListElement, Stamp, UserSettings } from '../../shared/records';
import { now } from '../../shared/utils/now';
import type { ViewModel, ViewSettings } from '../../workspaces/contracts';

/** The part of a screen that these functions work in. */
export interface Screen {
  $injector: Injector;
  $scope: angular.IScope;
}

export interface ListWithElements {
  list: List;
  listElements: readonly ListElement[];
}

/** Option for `computed` that does not pass on equal values. */
export const distinct = { distinctUntilChanged: true } as const;

const standardElements = {
  title: ['primary-element', 'Textfield', 'NEW_LIST_TEMPLATE.ELEMENTS.TITLE'],
  date: ['first-date-element', 'Date', 'ELEMENTCATEGORIES.DATE'],
  categories: ['first-categories-element', 'Categories', 'ELEMENTCATEGORIES.CATEGORIES'],
  persons: ['first-persons-element', 'Persons', 'ELEMENTCATEGORIES.PERSONS'],
  workload: ['first-number-element', 'Number', 'WORKLOAD'],
} as const;

/** Provides the view's record as an observable, and its settings. A view type that has settings of its own names their type. */
export function followView<Settings extends ViewSettings = ViewSettings>($scope: angular.IScope, view: ViewModel) {
  const view$ = followChanges($scope, view, () => view);
  return {
    view,
    view$,
    /** Returns the value of a setting, or `fallback` if it is undefined or null. */
    followSetting: <Key extends keyof Settings, Fallback extends Settings[Key] | null>(key: Key, fallback: Fallback) =>
      computed($scope, [view$], () => view.getSettings<Settings>()[key] ?? fallback, distinct),
    getSettings: () => view.getSettings<Settings>(),
    /** `formerSettings` contains the displayed values of settings that the view did not have yet. */
    saveSettings(settings: Partial<Settings>, formerSettings?: Partial<Settings>) {
      view.extendSettings<Settings>(settings);
      // the action queue reports a failed save
      view.save({ formerSettings }).catch(noop);
    },
  };
}

interface FrameOptions extends Screen {
  view: ViewModel;
  /** The view's virtual fields, unless the edition provides others. By default, this is only the title. */
  fields?: (keyof typeof standardElements)[];
  /** Shown instead of the stored filter, if it contains a term. */
  initialFilterTree?: FilterTree | null;
  /** Restricts the lists that the source filter includes. */
  isListShown?: (list: List) => boolean;
}

export function setUpUserView<Settings extends ViewSettings = ViewSettings>({
  $injector,
  $scope,
  view,
  fields,
  initialFilterTree,
  isListShown = () => true,
}: FrameOptions) {
  const TavrinStore = $injector.get('TavrinStore');
  const VirtualElementsService = $injector.get('VirtualElementsService');
  const { workspaces$ } = $injector.get('WorkspacesAndListsLiveCache');
  const record = followView<Settings>($scope, view);
  leaveWithView({ $injector, $scope }, view);
  followOutdatedLists({ $injector, $scope });
  const elementcategories = Object.values(TavrinStore.getEcMap());
  const getCategoryName = ({ elementcategory }: { elementcategory?: number }): ElementCategoryName | undefined =>
    TavrinStore.getEcMap()[elementcategory as number]?.name;

  const filterLogic = $injector.get('UserViewFilterLogic')({ userView: view, initialFilterTree });
  onScopeEnd($scope, filterLogic.destroy);

  const { extractListsThatMatchSourceFilterInView } = $injector.get('UserViewSourceSelectionService');
  const lists$ = computed(
    $scope,
    [workspaces$, record.view$],
    (workspaces) => extractListsThatMatchSourceFilterInView({ workspaces, view }).filter(isListShown),
    distinct,
  );

  const makeElement = (field: keyof typeof standardElements): VirtualElement => {
    const [key, categoryName, nameId] = standardElements[field];
    const elementcategory = elementcategories.find(({ name }) => name === categoryName)!.id;
    return { key, name: $injector.get('$translate').instant(nameId), elementcategory, ...(field === 'title' && { isPrimary: true }) };
  };
  const virtualElements$ = ObservableValue<VirtualElement[]>();
  const stopElements = VirtualElementsService.setupVirtualElementsForUserView({
    virtualElements$,
    userView$: record.view$,
    fallback: fields && (() => fields.map(makeElement)),
  });
  onScopeEnd($scope, stopElements ?? noop);

  return {
    ...record,
    elementcategories,
    filterLogic,
    workspaces$,
    lists$,
    listsById$: computed($scope, [lists$], (lists): Record<number, List> => keyBy(lists, 'id')),
    /** Undefined while loading. */
    virtualElements$: virtualElements$.readOnly(),
    virtualElementsLoaded$: computed($scope, [virtualElements$], Array.isArray, distinct),
    getCategoryName,
    /** Returns the virtual fields of these types, in their order. */
    followElementsOfKind: (...kinds: ElementCategoryName[]) =>
      computed($scope, [virtualElements$], (elements) => (elements ?? []).filter((element) => kinds.includes(getCategoryName(element)!))),
    getIconClassNamesForVirtualElement(element?: { elementcategory?: number } | null): string {
      const category = TavrinStore.getEcMap()[element?.elementcategory as number];
      return category ? $injector.get('CollectionService').getIconClassNamesForElementcategory(category) : '';
    },
    /** Returns the list's own field for a virtual one. */
    findListElement: (virtualElement: VirtualElement | null | undefined, { list, listElements }: ListWithElements) =>
      (virtualElement && VirtualElementsService.concretizeVirtualElement({ list, listElements, virtualElement })) ?? undefined,
    /** Converts the user's filter, or the given one, for a list. Throws if the list lacks a field or an option. Leave out that list. */
    concretizeFilter: ({ list, listElements }: ListWithElements, virtualFilterTree = filterLogic.virtualFilterTree$.getValue()) =>
      VirtualElementsService.concretizeVirtualFilterTree({
        virtualFilterTree,
        virtualElements: virtualElements$.getValue() ?? [],
        list,
        listElements,
      }),
  };
}

export type UserViewFrame = ReturnType<typeof setUpUserView<ViewSettings>>;

/**
 * Provides the fields of every list by list id, and keeps them up to date. Null until all are loaded. While further lists are loading,
 * keeps the old value. Shows failures as a toast.
 */
export function followListElements({ $injector, $scope }: Screen, lists$: ReadOnlyObservableValue<readonly Pick<List, 'id'>[]>) {
  const TavrinStore = $injector.get('TavrinStore');
  const { allLists$ } = $injector.get('WorkspacesAndListsLiveCache');
  const elementsByListId$ = ObservableValue.withOptions<Record<number, ListElement[]> | null>(null, distinct);
  const listIds$ = computed($scope, [lists$], (lists) => [...new Set(lists.map(({ id }) => id))], distinct);
  let latestRequest = 0;
  let subscriptions: (() => void)[] = [];

  async function load(listId: number) {
    try {
      return await TavrinStore.elements({ listId }).load();
    } catch (error) {
      // Lists to which the user may only add entries are not available offline. No view shows anything of them.
      const failed = allLists$.getValue().filter(({ id }) => id === listId);
      if (await findListWithRight(TavrinStore, failed, 'getListEntries')) throw error;
      return [];
    }
  }

  async function reload() {
    const request = ++latestRequest;
    try {
      const pairs = await Promise.all(listIds$.getValue().map(async (listId) => [listId, await load(listId)] as const));
      if (request === latestRequest) elementsByListId$.setValue(Object.fromEntries(pairs));
    } catch (error) {
      if (request === latestRequest) reportLoadingFailure({ $injector, $scope }, error);
    }
  }
  function unsubscribe() {
    latestRequest++;
    for (const stop of subscriptions) stop();
  }
  const stopFollowing = listIds$.stream((listIds) => {
    unsubscribe();
    subscriptions = listIds.map((listId) => TavrinStore.elements({ listId }).subscribe(() => void reload()));
    void reload();
  });
  onScopeEnd($scope, stopFollowing, unsubscribe);
  return elementsByListId$.readOnly();
}

export function reportLoadingFailure({ $injector, $scope }: Screen, error: unknown) {
  console.error('The view could not be loaded.', error);
  const toast = $injector.get('ToastService').create({
    type: 'error',
    message: $injector.get('$translate').instant('USER_VIEWS.LOADING_FAILED'),
    showReloadButton: true,
    uniqueKey: 'tavrin-user-view--loading-failed',
  });
  // the next view may load successfully
  onScopeEnd($scope, () => toast.dismiss());
}

/**
 * For lists without an offline copy, the SDK only reports that there are changes. This loads them, and the SDK then publishes them like
 * those of all other lists.
 */
function followOutdatedLists({ $injector, $scope }: Screen) {
  const $rootScope = $injector.get('$rootScope');
  const TavrinStore = $injector.get('TavrinStore');
  const openedAt = now();
  const readUntil = new Map<number, Stamp>();
  const outdated = new Set<number>();
  const readChanges = throttle(async () => {
    const listIds = [...outdated];
    outdated.clear();
    // one after the other, because a new connection reports all of these lists
    for (const listId of listIds) {
      const next = now();
      try {
        await TavrinStore.updateRecentlyChangedResourcesOfList({ listId, fromDate: readUntil.get(listId) ?? openedAt });
        readUntil.set(listId, next);
      } catch {
        // the next report reads the same period again
      }
    }
  }, 1000);
  const onReport = (_event: unknown, { listId }: { listId: number }) => {
    outdated.add(listId);
    void readChanges();
  };
  onScopeEnd(
    $scope,
    $rootScope.$on('tavrin-entries-might-be-outdated', onReport),
    $rootScope.$on('tavrin-elements-might-be-outdated', onReport),
    readChanges.cancel,
  );
}

/** Makes the server push changes of entries in all the user's lists while the screen is shown. */
export function holdUserEntriesRoom({ $injector, $scope }: Screen) {
  const TavrinStore = $injector.get('TavrinStore');
  const room = `tavrin_room_userlistentries_${$injector.get('AuthenticationService').currentUser$.getValue()?.id}`;
  void TavrinStore.requestSocketRoom(room);
  void TavrinStore.showList({}).catch(console.warn);
  onScopeEnd($scope, () => {
    void TavrinStore.releaseSocketRoom(room);
    void TavrinStore.showList({ isOver: true }).catch(console.warn);
  });
}

/** Goes to the home screen when the user add-on with this settings key is disabled, also in another tab. */
export function leaveWithAddon({ $injector, $scope }: Screen, settingsKey: keyof UserSettings) {
  const { currentUser$, userSettings$ } = $injector.get('AuthenticationService');
  const isOn$ = computed($scope, [userSettings$], (settings) => Boolean(settings[settingsKey]), distinct);
  onScopeEnd(
    $scope,
    isOn$.onChange((isOn) => {
      if (!isOn && currentUser$.getValue()) void $injector.get('$state').go('index');
    }),
  );
}

/** Goes to the home screen when the user deletes the view, also in another tab. Workspaces show their next view by themselves. */
export function leaveWithView({ $injector, $scope }: Screen, view: ViewModel) {
  onScopeEnd(
    $scope,
    view.onChange(() => {
      if (view.deprecated_at && !view.workspaceId) void $injector.get('$state').go('index');
    }),
  );
}

/** Loads optional data, such as suggested users. The value is undefined while loading and after a failure. */
export const loadOnce = <Value>($scope: angular.IScope, load: () => PromiseLike<Value>) =>
  loadResource($scope, { subscribe: () => noop }, load).value$;
