/*
 * Connects the stored list, its view settings and the entries to the observable values from which
 * the mind map is drawn. Loaded entries become a tree; tree, layout and settings give the size of
 * the canvas, and tree and collapsed nodes give the visible part. Changes of positions, colours
 * and zoom go through the layout, which is told how soon to act on them. Followers are registered
 * before loading starts, and the layout is completed only after the first load. All subscriptions
 * end with the scope.
 */
import { clamp, debounce, isEmpty, round, sample } from 'lodash-es';
import { followRight } from '../../binding/followRight';
import { ObservableValue } from '../../binding/observableValue';
import { computed, followChanges, followResource, onScopeEnd } from '../../binding/screen';
import type { ListFilter } from '../../collection/contracts';
import type { Injector } from '../../framework/injectables';
import { categoryColors } from '../../shared/constants/lists';
import type { FilterTree, List, ListElement, Uuid } from '../../shared/records';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';
import { isFilterEmpty } from '../../shared/utils/filters/filterTrees';
import type { ViewModel, ViewSettings } from '../../workspaces/contracts';
import { makeRetries } from '../entryData/retries';
import { fitCanvas, LINE_WIDTH } from './geometry';
import { followLayout } from './layout';
import { followMapEntries } from './mapEntries';
import { branchOf, findVisibleNodes, type MapNode } from './mapTree';
import { arrangeChildren, estimateHeights, type PlacementContext, placeNewNodes, ROW_DISTANCE } from './placement';

export const MIN_ZOOM = 0.3;
const distinct = { distinctUntilChanged: true };

interface MapSettings extends ViewSettings {
  /** The size of the canvas without zoom, in pixels. */
  maxCanvasWidth?: number;
  maxCanvasHeight?: number;
}

/**
 * The filter is only the initial one. Later filters arrive through the CollectionService.
 */
export interface Bindings {
  list: List;
  listElements: ListElement[];
  view: ViewModel;
  filter?: ListFilter | null;
}

/**
 * Taken from the returned object, so a member added there becomes available to the navigator and
 * the drag without further declarations.
 */
export type MapState = NonNullable<ReturnType<typeof followMap>>;

/** Keeps the data of a mind map up to date: its tree, layout, zoom, filter and collapsed nodes. Undefined without a Subentries field. */
export function followMap($injector: Injector, scope: angular.IScope, { list, view, ...given }: Bindings) {
  const TavrinStore = $injector.get('TavrinStore');
  const listId = list.id;
  const ecMap = TavrinStore.getEcMap();
  const elementcategories = Object.values(ecMap);
  const list$ = followResource(scope, TavrinStore.list({ id: listId }), list);
  const listElements$ = followResource(scope, TavrinStore.elements({ listId }), given.listElements, ({ elements }) => elements);
  const settings$ = followChanges(scope, view, () => view.getSettings<MapSettings>());
  const mayUpdate$ = followRight(scope, TavrinStore, list, 'updateListEntries');
  const mayArrange$ = followRight(scope, TavrinStore, list, 'updateListViews');

  // Prefers the field chosen in the settings and falls back to the first one, for example when the
  // chosen field has been deleted.
  function findTreeField(): ListElement | undefined {
    const fields = listElements$.getValue().filter((element) => getElementCategoryName(element, ecMap) === 'Subentries');
    return fields.find(({ shortId }) => shortId === view.getSettings().subentriesElementShortId) ?? fields[0];
  }
  const firstField = findTreeField();
  if (!firstField) return undefined;
  const subentriesElement$ = ObservableValue(firstField);
  // Keeps the previous field if none is left, so that the value is never undefined. Comparing
  // UUIDs avoids a new value when only the element object was replaced.
  function chooseTreeField() {
    const field = findTreeField();
    if (field && field.uuid !== subentriesElement$.getValue().uuid) subentriesElement$.setValue(field);
  }

  const filterTree$ = ObservableValue.withOptions<FilterTree>(given.filter?.buildFilterCriteria() ?? {}, distinct);
  const hasFilter = () => !isFilterEmpty(filterTree$.getValue());
  const entries = followMapEntries({
    $injector,
    scope,
    listId,
    listElements$,
    selectedElement$: subentriesElement$,
    needsAll: hasFilter,
  });
  const { tree$ } = entries;

  /* -------------------------------------------------------------------- layout */

  const layout = followLayout(scope, view, mayArrange$.getValue);
  const minHeight = $injector.get('TavrinBadgeUtils').getMinHeightForBadge();
  /** The heights that the cards have reported last. */
  const heights$ = ObservableValue<ReadonlyMap<Uuid, number>>(new Map());
  // Cards that have not reported a height count as minimal here, whereas a placement works with
  // estimated heights.
  const heightOf = (uuid: Uuid) => heights$.getValue().get(uuid) ?? minHeight;
  // Takes a snapshot. Get a new one for each calculation, because tree, positions and heights
  // change independently.
  function getPlacementContext(): PlacementContext {
    const positions = layout.nodePositions$.getValue();
    return { tree: tree$.getValue(), positions, heightOf: estimateHeights(heights$.getValue(), positions, minHeight) };
  }
  const autoPositionChildren = (anchor?: MapNode) =>
    layout.change({ nodePositions: arrangeChildren(anchor, getPlacementContext()) }, 'now');

  // Adds only what is missing: a random colour for each branch without one, and places for new
  // nodes. Nodes of the same branch repeat its UUID in the list, but as a key it ends up with a
  // single colour. Nothing is proposed if the layout is already complete, which matters because
  // this runs on every change of the tree.
  function completeLayout() {
    const colors = layout.branchColors$.getValue();
    const colorless = [...tree$.getValue().values()].map(branchOf).filter((uuid) => !colors[uuid]);
    const branchColors = Object.fromEntries(colorless.map((uuid) => [uuid, (sample(categoryColors) ?? categoryColors[0]).colorHex]));
    const nodePositions = placeNewNodes(getPlacementContext());
    if (!isEmpty(branchColors) || !isEmpty(nodePositions)) layout.propose({ branchColors, nodePositions });
  }

  /** Arranges a map before any card is measured. If cards turn out to overlap, arranges it once more unless the user has changed it. */
  function arrangeNewMap() {
    layout.change({ nodePositions: arrangeChildren(undefined, getPlacementContext()) }, 'soon');
    // Compared by identity later: another object means that the positions have changed in the
    // meantime and must not be overwritten.
    const arranged = layout.nodePositions$.getValue();
    // Runs once, as soon as no height has changed for 200 ms. The delay also guarantees that
    // stopWaiting, declared below, is initialized by then.
    const makeRoom = debounce(() => {
      stopWaiting();
      const tallest = Math.max(...heights$.getValue().values());
      // A card and its line have to fit into one row. Without any heights the maximum is
      // -Infinity, which ends here too.
      if (tallest + LINE_WIDTH <= ROW_DISTANCE || layout.nodePositions$.getValue() !== arranged) return;
      layout.change({ nodePositions: arrangeChildren(undefined, getPlacementContext()) }, 'soon');
    }, 200);
    const stopWaiting = heights$.onChange(makeRoom);
    onScopeEnd(scope, stopWaiting, makeRoom.cancel);
  }

  // The order matters. Offsets of entries that no longer exist go first, or a map with nothing but
  // such leftovers would not count as new. This needs the complete tree, since an entry still to
  // be loaded would look deleted. Later changes of the tree are followed only from here on, so
  // that no places are given out while loading.
  function onLoaded() {
    const tree = tree$.getValue();
    layout.keepOnly((uuid) => tree.has(uuid));
    if (tree.size > 0 && isEmpty(layout.nodePositions$.getValue())) arrangeNewMap();
    completeLayout();
    onScopeEnd(scope, tree$.onChange(completeLayout));
  }

  // A missing, zero or unreadable factor becomes 1. Otherwise 0.456 is rounded to 0.46, and 0.2 is
  // raised to the minimum.
  const zoom$ = ObservableValue.normalized(view.getSettings().zoomFactor, (zoom: unknown) =>
    clamp(round(Number(zoom) || 1, 2), MIN_ZOOM, 1),
  );
  // Remembers the last usable size for each dimension. After a width of 6000, a setting that is
  // empty, zero or not a number leaves it at 6000.
  let configuredSize = { width: 5000, height: 2500 };
  const mapSize$ = computed(
    scope,
    [settings$, tree$, layout.nodePositions$],
    ({ maxCanvasWidth, maxCanvasHeight }, tree, positions) => {
      configuredSize = { width: Number(maxCanvasWidth) || configuredSize.width, height: Number(maxCanvasHeight) || configuredSize.height };
      return fitCanvas(configuredSize, tree, positions);
    },
    distinct,
  );

  /* ------------------------------------------------------- filter and collapse */

  let matches: ReadonlySet<Uuid> | undefined;
  /** Undefined without a filter. A new filter takes effect once all entries are loaded (`awaitMatches`). */
  const matches$ = computed(scope, [tree$, filterTree$, listElements$], (_tree, filter, listElements) => {
    // Undefined as long as entries are missing. The previous matches then stay in force, whereas
    // removing the filter takes effect at once. The tree is a dependency only to run this again
    // when entries change.
    const listEntries = entries.getAllWhole();
    if (isFilterEmpty(filter)) matches = undefined;
    else if (listEntries) {
      const { currentUser } = $injector.get('AuthenticationService');
      const found = TavrinStore.entries({ listId }).applyFilterSync({ listEntries, filter, listElements, elementcategories, currentUser });
      matches = new Set(found.map(({ uuid }) => uuid));
    }
    return matches;
  });

  // The hierarchy and the timeline of this list use the same key.
  const collapsedEntryUuids$ = scope.PersistedObservableValue<Uuid[]>({ key: `tavrin-collapsed-entry-uuids--list-${listId}`, value: [] });
  const collapsed$ = computed(scope, [collapsedEntryUuids$], (uuids) => new Set(uuids));
  const findNodes = (isWanted: (node: MapNode) => unknown) => [...tree$.getValue().values()].filter(isWanted);
  const collapseOnly = (nodes: MapNode[]) => collapsedEntryUuids$.setValue(nodes.map(({ uuid }) => uuid));
  // Without a filter result, every node counts as a match.
  const matchesFilter = ({ uuid }: MapNode) => matches$.getValue()?.has(uuid) ?? true;

  // Returns at once without a filter. It rejects if loading fails, so each caller has to handle
  // that.
  const awaitMatches = async () => {
    if (hasFilter()) await entries.completeAll();
  };

  onScopeEnd(
    scope,
    // After a failure, the view tries again when it collapses the map around the matches.
    filterTree$.onChange(() => void awaitMatches().catch(console.warn)),
    ObservableValue.onChange([settings$, listElements$], chooseTreeField),
    zoom$.onChange((zoomFactor) => layout.change({ zoomFactor }, 'whenIdle')),
    $injector.get('CollectionService').onSelectedFilterChanged((filter) => filterTree$.setValue(filter?.buildFilterCriteria() ?? {})),
    ObservableValue.when(entries.state$, (state) => state === 'loaded', onLoaded),
  );
  // Comes last, when everything that reacts to loaded entries is in place.
  void entries.reload();

  return {
    list$,
    listElements$,
    settings$,
    subentriesElement$,
    mayCreate$: followRight(scope, TavrinStore, list, 'createListEntries'),
    mayUpdate$,
    mayArrange$,
    // Where a drag will end is unknown at its start: a free place changes the view, a new parent
    // changes entries. Hence it takes both rights.
    mayDrag: () => mayUpdate$.getValue() && mayArrange$.getValue(),
    entries,
    tree$,
    layout,
    minHeight,
    heights$,
    heightOf,
    getPlacementContext,
    autoPositionChildren,
    zoom$,
    // One step is 0.1. The limits are left to the normalization of the zoom.
    zoomBy: (steps: number) => zoom$.setValue(zoom$.getValue() + steps / 10),
    mapSize$,
    filterTree$,
    matches$,
    matchesFilter,
    findNodes,
    collapsed$,
    awaitMatches,
    attempt: makeRetries($injector, scope),
    visibleNodes$: computed(scope, [tree$, collapsed$], findVisibleNodes),
    collapseOnly,
    setCollapsed(uuid: Uuid, isCollapsed: boolean) {
      // Avoids writing the stored value, which other views share, when nothing changes.
      if (collapsed$.getValue().has(uuid) === isCollapsed) return;
      const others = collapsedEntryUuids$.getValue().filter((other) => other !== uuid);
      collapsedEntryUuids$.setValue(isCollapsed ? [...others, uuid] : others);
    },
    /** Expands only the paths to the matches, or everything if there is no filter. */
    collapseByFilter() {
      // Only ancestors of matches stay open. If aca is the only match, a and ac are open, and all
      // others are collapsed, including aca itself, which hides only what is below it. If nothing
      // matches, just the top-level nodes remain visible.
      const open = new Set(findNodes(matchesFilter).flatMap(({ ancestors }) => ancestors));
      collapseOnly(matches$.getValue() ? findNodes(({ uuid }) => !open.has(uuid)) : []);
    },
  };
}
