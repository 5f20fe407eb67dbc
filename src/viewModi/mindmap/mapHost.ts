/*
 * Links the map library with the stored field, the entries, the cards and the selection. `load`
 * passes the stored data through `prepare`, which fetches the entries, and then `show`, which
 * starts the library, gives a running one another document, or stops it for an empty map. In the
 * other direction, the library calls the hooks from `makeHostOptions`, and its `save` hook passes
 * changes to `sync`. `pluginApi` is the shared sign of a running map: it is undefined before
 * `start` and after `stop`, and much of the code checks it.
 */
import { debounce } from 'lodash-es';
import type { ObservableValue as Observable, ReadOnlyObservableValue } from '../../binding/contracts';
import { makeLoadFailure } from '../../binding/failedLoad';
import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/screen';
import type { ListFilter } from '../../collection/contracts';
import type { Injector } from '../../framework/injectables';
import { categoryColors } from '../../shared/constants/lists';
import type { List, ListElement, ListEntry } from '../../shared/records';
import { getLighterColor } from '../../shared/utils/colors';
import { getListEntryNameForList } from '../../shared/utils/text';
import type { HostInterface } from './bravinet/applicationController';
import { init } from './bravinet/bravinet';
import type { Config } from './bravinet/config';
import type { Node } from './bravinet/model';
import { getScrollContainer, getViewElement } from './bravinet/page';
import { makeConnections } from './connections';
import { followFilter } from './filterMarks';
import { makeMapSync } from './mapSync';
import { assertReadable, chooseBranchColor, getEntryUuids, getMindmapData, type MindmapData } from './mindmapData';
import { makeNodeCards } from './nodeCards';
import { makeSelection } from './selection';
import { NODE_WIDTH, scaleCards } from './zoom';

const REDRAW_DELAY_MS = 50;
const PAN_AFTER_EDIT_MS = 300;
/** The cards and the page around the map need some time until they have their final sizes. */
const SETTLING = { intervalMs: 50, durationMs: 750 };
const palette = categoryColors.map(({ colorHex }) => colorHex);

interface Options {
  $injector: Injector;
  scope: angular.IScope;
  list$: ReadOnlyObservableValue<List>;
  /** The Hierarchy field that stores the map. Each field has a host of its own. */
  field: ListElement;
  filter: ListFilter | null | undefined;
  zoomFactor$: Observable<number>;
  mayEdit(): boolean;
}

/** Runs the map library for one field: starts and stops it, provides the cards, and stores the changes. */
export function makeMapHost({ $injector, scope, list$, field, filter, zoomFactor$, mayEdit }: Options) {
  const [$translate, TavrinStore] = [$injector.get('$translate'), $injector.get('TavrinStore')];
  const listId = list$.getValue().id;
  // Stays at 'loading' until `load` succeeds or fails. Later, `show` and `createRootNode` can
  // switch between 'empty' and 'map'.
  const state$ = ObservableValue<'loading' | 'failed' | 'empty' | 'map'>('loading');
  const history$ = ObservableValue({ canUndo: false, canRedo: false });
  let pluginApi: HostInterface | undefined;
  let isEditing = false;
  let isEnded = false;
  let wasExportScaledDown = false;
  let settling: AbortController | undefined;

  const getMap = () => pluginApi;
  const redrawConnectorsSoon = debounce(() => pluginApi?.nodeSizeChanged(), REDRAW_DELAY_MS);
  const enablePanningSoon = debounce(() => pluginApi?.setDragScrollableEnabled(true), PAN_AFTER_EDIT_MS);
  // Does nothing without a running map. Otherwise the connections would be compared with no nodes
  // at all.
  const reduceConnections = () => pluginApi && connections.reduceListEntryConnectionsToNodes(pluginApi.getNodeMap());
  // Wait, because moving a branch to another parent deletes it and creates it again.
  const reduceConnectionsSoon = debounce(() => scope.$applyAsync(reduceConnections), 0);

  // Register this clean-up first, so that a pending save is sent while the map is still complete.
  onScopeEnd(scope, () => {
    // Set this before the steps below, because `onChange` and unfinished loads check it. `sync`
    // ends before the library stops, since collecting the connections for a save needs the node
    // map of `pluginApi`.
    isEnded = true;
    sync.end();
    stop();
    for (const debounced of [redrawConnectorsSoon, enablePanningSoon, reduceConnectionsSoon]) debounced.cancel();
  });

  const connections = makeConnections({
    $injector,
    scope,
    listId,
    initial: getMindmapData(field),
    onChange() {
      // While the view is closing, its entries must no longer replace the visible entries of the
      // page.
      if (isEnded) return;
      $injector.get('CollectionService').setVisibleEntries(connections.getListEntries());
      renewFilterMarks();
      redrawConnectorsSoon();
    },
  });
  const getEntryName = () => getListEntryNameForList({ list: list$.getValue() });
  const cards = makeNodeCards({ $injector, scope, connections, getEntryName });
  const selection = makeSelection({ $injector, scope, listId, connections, getMap });
  const { getListEntries } = connections;
  const renewFilterMarks = followFilter({ $injector, scope, listId, filter, getListEntries, markFilteredOut: cards.markFilteredOut });

  const sync = makeMapSync({
    initial: getMindmapData(field),
    // Not added to the global undo stack, since the map has its own undo history.
    write: (mindmapData) =>
      TavrinStore.dispatch(TavrinStore.element({ listId, uuid: field.uuid }).updateMindmap({ mindmapData }), { addToUndoStack: false }),
    getNodeIdToEntryUuidMap() {
      // The delayed clean-up may not have run yet. Do it now, so that the map of ids names no
      // removed nodes.
      reduceConnections();
      return connections.getNodeIdToEntryUuidMap();
    },
    isCreatingEntry: connections.isCreatingEntry,
    isEditing: () => isEditing,
    prepare,
  });

  /* -------------------------------------------------------------- running the library */

  function confirm(title: string, text: string, okButtonText: string) {
    const texts = { title: $translate.instant(title), text: $translate.instant(text), okButtonText: $translate.instant(okButtonText) };
    return $injector.get('TavrinConfirmService').confirmAsBoolean({ ...texts, okButtonClass: 'tavrin-button-primary' });
  }
  // Asks once for the whole selection, and only if at least one node has children. Leaves alone,
  // or an empty selection, give true without a dialog.
  const confirmRemoval = async (nodes: Node[]) =>
    nodes.every((node) => node.isLeaf()) ||
    confirm(
      'MINDMAP_VIEW.VIEW_CONTENT.REMOVE_BRANCH_CONFIRM_TITLE',
      'MINDMAP_VIEW.VIEW_CONTENT.REMOVE_BRANCH_CONFIRM_TEXT',
      'MINDMAP_VIEW.VIEW_CONTENT.REMOVE_BRANCH',
    );

  function makeHostOptions(): Partial<Config> {
    const label = (name: string) => $translate.instant(`MINDMAP_VIEW.LEGACY.NODE.${name}`);
    // Starts at 0 each time the library starts, and rises by one with each colour requested.
    let colorRequests = 0;
    return {
      ...cards.hooks,
      supportInlineEditing: false,
      supportShortcuts: false,
      scrollToZoom: false,
      estimatedRenderingPerformancePerNode: 100,
      estimatedNodeWidth: NODE_WIDTH,
      labels: { fold: label('FOLD'), unfold: label('UNFOLD'), remove: label('REMOVE'), openDetails: label('OPEN'), addChild: label('ADD') },
      // The field holds the document as an object, but the library reads text. Without a stored
      // document the empty value is passed on, which the library's storage treats as no document.
      load() {
        const stored = sync.getData()?.mindmapDocument;
        return stored && JSON.stringify(stored);
      },
      save(text) {
        reduceConnectionsSoon();
        // Users without the right to edit can fold branches, but this is not saved.
        if (mayEdit()) sync.save(text);
      },
      isNodeAllowedToBeMoved: mayEdit,
      askForRemovalConfirmation: (node) => confirmRemoval([node]),
      getNextBranchColor: () => chooseBranchColor(palette, sync.getData(), colorRequests++),
      // The second argument grows by 0.1 per level and stops at 0.7: depth 2 gives 0.2, depth 9
      // gives 0.7.
      transformBranchColor: (color, depth) => getLighterColor(color, Math.min(depth * 0.1, 0.7)),
      renderNavigator(element) {
        element.classList.add('tavrin-mindmap-view-navigator', 'tavrin-hide-on-small-screen');
        getViewElement().append(element);
      },
      onNodeCreated: connections.createListEntryForNode,
      onNodesSelected: selection.selectNodes,
      onOpenDetailsButtonClicked: selection.openDetails,
      // The library calls this outside AngularJS, so a digest has to be requested for the cleared
      // selection to show.
      onClickBackground() {
        selection.clear();
        void $injector.get('TavrinUrlService').goToViewState({});
        scope.$applyAsync();
      },
      onZoomFactorChanged(factor) {
        // A map that stops returns to zoom 1, which is not the user's choice.
        if (!pluginApi) return;
        scaleCards(getViewElement(), factor);
        zoomFactor$.setValue(factor);
      },
      onHistoryChanged: (history) => history$.setValue(history),
      onExportScaledDown: () => (wasExportScaledDown = true),
    };
  }

  // Repeats the scrolling every 50 ms for up to 750 ms, since one call would use sizes that are
  // not final. A single selected node is brought into view; otherwise the map is centred.
  function keepInViewWhileSettling(map: HostInterface) {
    const bringIntoView = () => {
      const node = selection.getSingleNode();
      if (node) map.scrollToNode(node, 0);
      else map.center(0);
    };
    // Kept in `settling` as well, so that `stop` can end the repetition early.
    const controller = (settling = new AbortController());
    // Ends on whichever comes first: the time limit, `stop`, or the user's first pointer or wheel
    // action. The signal then also removes the listeners added below.
    const signal = AbortSignal.any([controller.signal, AbortSignal.timeout(SETTLING.durationMs)]);
    const timer = setInterval(bringIntoView, SETTLING.intervalMs);
    signal.addEventListener('abort', () => clearInterval(timer));
    // Stop centring the map once the user has started to use it.
    for (const name of ['pointerdown', 'wheel']) getViewElement().addEventListener(name, () => controller.abort(), { signal });
    // The interval first fires after 50 ms, so position the map once right away.
    bringIntoView();
  }

  function start() {
    state$.setValue('map');
    pluginApi = init(makeHostOptions());
    scope.$emit('tavrin-mindmap-view-initialized');
    // Must follow the assignment of `pluginApi`. Until then `onZoomFactorChanged` ignores calls,
    // and the cards would not be scaled to the chosen factor.
    pluginApi.setZoomFactor(zoomFactor$.getValue());
    keepInViewWhileSettling(pluginApi);
  }

  function stop() {
    const map = pluginApi;
    // Clear the variable before `destroy`, so that the hooks called while the library shuts down
    // find no running map. A second call of `stop` finds nothing to destroy.
    pluginApi = undefined;
    settling?.abort();
    map?.destroy();
  }

  /** Shows a stored map without writing anything. */
  function show(data: MindmapData | null) {
    // Comes before the library opens the document. `createListEntryForNode` makes a blank entry
    // for a node without a connection, so the stored connections must already be in place.
    connections.replace(data);
    if (getEntryUuids(data).length === 0) {
      stop();
      state$.setValue('empty');
    } else if (pluginApi) {
      // The library opens a document at zoom 1.
      const { scrollLeft, scrollTop } = getScrollContainer();
      // The position was read at the current zoom, so it is restored only after that zoom has been
      // set again.
      pluginApi.setDocument(JSON.stringify(data!.mindmapDocument));
      pluginApi.setZoomFactor(zoomFactor$.getValue());
      getScrollContainer().scrollTo(scrollLeft, scrollTop);
    } else start();
    scope.$applyAsync();
  }

  // Separates the slow part from the display. The returned function runs without waiting, so a
  // caller can check just before it whether the data is still wanted. Unreadable data or a failed
  // request rejects the promise.
  async function prepare(data: MindmapData | null) {
    assertReadable(data);
    await connections.loadEntries(data);
    return () => show(data);
  }

  const failure = makeLoadFailure(scope, $injector, load);
  async function load() {
    const data = sync.getData();
    try {
      const showStored = await prepare(data);
      // Another map may have been received meanwhile.
      if (!isEnded && sync.getData() === data) showStored();
    } catch (error) {
      console.error('The mind map could not be loaded.', error);
      // A failure that concerns a replaced map or a closed view is not shown to the user.
      if (isEnded || sync.getData() !== data) return;
      state$.setValue('failed');
      const entryNamePlural = getListEntryNameForList({ list: list$.getValue(), plural: true });
      const message = $translate.instant('LIST_ENTRIES.ERRORS.LOADING_FAILED', { entryNamePlural });
      failure.show({ message });
    }
  }

  /** Creates a blank entry for the root if none is given. */
  function createRootNode(listEntry?: ListEntry) {
    // `start` changes the state to 'map', so a second call, for example from a double click, does
    // not create another root.
    if (state$.getValue() !== 'empty') return;
    // Has to precede `start`, so that the entry is waiting when the root needs one.
    connections.useForNextNode(listEntry);
    start();
    pluginApi?.save();
  }

  const badgeEvents = $injector.get('TavrinBadgeEvents');
  scope.$on(badgeEvents.rendered, redrawConnectorsSoon);
  scope.$on(badgeEvents.editStatusChanged, (_event, isEdited: boolean) => {
    // Update this before calling `showReceived` below, because `sync` asks `isEditing` for the
    // current state.
    isEditing = isEdited;
    if (isEdited) {
      // If the user goes from one card to the next within 300 ms, the timer of the first edit
      // would otherwise turn panning back on during the second.
      enablePanningSoon.cancel();
      pluginApi?.setDragScrollableEnabled(false);
    } else {
      enablePanningSoon();
      void sync.showReceived();
    }
  });
  // A hidden page may be closed without a further event, so a pending save is sent now.
  const flushWhenHidden = () => document.hidden && void sync.flush();
  document.addEventListener('visibilitychange', flushWhenHidden);
  onScopeEnd(
    scope,
    zoomFactor$.onChange((factor) => pluginApi?.setZoomFactor(factor)),
    () => document.removeEventListener('visibilitychange', flushWhenHidden),
  );

  return {
    state$: state$.readOnly(),
    history$: history$.readOnly(),
    selection,
    getMap,
    load,
    confirmRemoval,
    createRootNode,
    redrawConnectorsSoon,
    flush: sync.flush,
    getConnectedListEntryUuids: connections.getConnectedListEntryUuids,
    onFieldChanged: (changed: ListElement) => void sync.receive(getMindmapData(changed)),

    addEntryBelow(card: Element, listEntry: ListEntry) {
      const parent = pluginApi?.getNodeModelForElement(card.closest('.node-container'));
      // Return before the entry is reserved. Otherwise it would stay in `connections` and end up
      // on whichever node is created next.
      if (!parent) return;
      // Creating the node triggers `onNodeCreated`, which uses the reserved entry. In the reverse
      // order the node would get a blank one.
      connections.useForNextNode(listEntry);
      pluginApi?.createNode(parent);
    },

    async clearMindmap() {
      const isConfirmed = await confirm(
        'MINDMAP_VIEW.VIEW_CONTENT.CLEAR_MINDMAP_CONFIRM_TITLE',
        'MINDMAP_VIEW.VIEW_CONTENT.CLEAR_MINDMAP_CONFIRM_TEXT',
        'MINDMAP_VIEW.VIEW_CONTENT.CLEAR_MINDMAP',
      );
      // The view may have been closed while the question was open.
      if (!isConfirmed || isEnded) return;
      void sync.clear();
      // Shows the empty state without waiting for `clear`. This also disconnects the entries and
      // stops the library, but deletes no entry.
      show(null);
    },

    exportImage() {
      // `onExportScaledDown` can set this during `exportAsData`, so reset it first; the result of
      // an earlier export would otherwise remain.
      wasExportScaledDown = false;
      const imageData = pluginApi?.exportAsData();
      // Gives undefined if no map is running or the library returns no image.
      return imageData ? { imageData, isScaledDown: wasExportScaledDown } : undefined;
    },
  };
}
