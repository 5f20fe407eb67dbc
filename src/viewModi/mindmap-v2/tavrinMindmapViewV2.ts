/*
 * Builds the mind map view by connecting its parts and exposing their values and actions to the
 * template. The map state comes first, the viewport, drags, scene and shortcuts are then built on
 * it in that order, since each takes the results of earlier ones. The functions in between need
 * several parts at once: scrolling to a node, starting to edit a new one and choosing a colour.
 * Further subscriptions keep the zoom percentage, the collapsed nodes, the entry counts and the
 * collection's visible entries up to date until the scope ends.
 */
import { debounce, once } from 'lodash-es';
import { inDigest } from '../../binding/digest';
import { retryFailedLoad } from '../../binding/failedLoad';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { type Injector, inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { ListEntry, Uuid } from '../../shared/records';
import type { TextId } from '../../shared/textIds';
import { followEntryCounts } from '../entryData/entryCounts';
import { followUnconnectedCountOfTree } from '../entryData/unconnectedCount';
import { makeTreeFieldChoice } from '../treeFieldChoice';
import { MindmapViewExportDialog } from './exportDialog';
import { absoluteOffsetOf, NODE_WIDTH, ROOT, toCanvas } from './geometry';
import { type Bindings, followMap, MIN_ZOOM } from './mapState';
import { branchOf, type MapNode } from './mapTree';
import { followNavigator } from './navigator';
import { followNodeDrags } from './nodeDrag';
import { followScene } from './scene';
import { makeShortcuts } from './shortcuts';
import type { NodeContext } from './tavrinMindmapNode';
import { makeTreeActions } from './treeActions';
import { MindmapViewV2UnconnectedEntriesDialog } from './unconnectedEntriesDialog';
import { followViewport } from './viewport';

/**
 * Used for both collapsing by filter and counting entries, so that typing in a filter does not
 * start either on every change.
 */
const FILTER_DELAY_MS = 500;
/** The number of frames in which the card of a new node must appear. */
const MAX_FRAMES_UNTIL_CARD = 60;

/**
 * The texts are built once, when the view is created.
 */
function makeTooltips($injector: Injector) {
  const [ShortcutService, $translate] = [$injector.get('ShortcutService'), $injector.get('$translate')];
  const { shortcuts } = ShortcutService.shortcutsByView.mindmapViewShortcutScopeV2;
  function withKeys(textId: TextId, shortcutId: string) {
    // Only the first variant of a shortcut is shown. Shortcuts are found by the text id of their
    // description, so changing that id in the shortcut list also requires a change here.
    const variant = shortcuts.find(({ descriptionTranslationId }) => descriptionTranslationId === shortcutId)?.variants[0];
    // The keys follow the text in parentheses, so Ctrl and K would appear as "(Ctrl+K)".
    return `${$translate.instant(textId)} (${ShortcutService.getReadableKeysFromVariant(variant ?? {}).join('+')})`;
  }
  return {
    addChild: withKeys('MINDMAP_VIEW.NODE_BUTTONS.ADD_CHILD', 'SHORTCUTS.MINDMAP_VIEW.ADD_CHILD'),
    expand: withKeys('MINDMAP_VIEW.NODE_BUTTONS.EXPAND', 'SHORTCUTS.MINDMAP_VIEW.FOLD_UNFOLD'),
    collapse: withKeys('MINDMAP_VIEW.NODE_BUTTONS.COLLAPSE', 'SHORTCUTS.MINDMAP_VIEW.FOLD_UNFOLD'),
  };
}

/** Shows the entries of a list as a tree around a root, built from a Subentries field. */
lazyModule('tavrin.viewModi.mindmap-v2').component('tavrinMindmapViewV2', {
  templateUrl: '/lazy-modules/tavrin.viewModi.mindmap-v2/mindmap-view',
  controller: inject(
    ['$attrs', '$element', '$injector', '$scope', 'CollectionService', 'TavrinStore', 'tavgularComponentBindings'],
    ($attrs, $element, $injector, $scope, CollectionService, TavrinStore, tavgularComponentBindings) => {
      const given = tavgularComponentBindings<Bindings>($scope, $attrs, { list: '*', filter: '*', listElements: '*', view: '*' });
      const map = followMap($injector, $scope, given);
      // Without a map nothing below can be built, so the controller stops before it exposes
      // anything to the template.
      if (!map) {
        console.error('No subentries element found.');
        return;
      }
      const { tree$, zoom$, layout, minHeight } = map;
      const find = (name: string) => $element.find(`.tavrin-mindmap-view-v2__${name}`);
      // AngularJS has put the template into the element before it creates the controller, so fixed
      // elements can be found here. Elements that directives add later, such as the nodes, cannot.
      const [canvas, [scroller]] = [find('canvas'), find('scroller')];
      const viewport = followViewport({ scope: $scope, scroller, canvas: canvas[0], mapSize$: map.mapSize$, zoom$, rootHeight: minHeight });
      // `editNewNode` is declared further down and uses `scene` and `selectionFocus`, which do not
      // exist yet. It may be passed on here, but must not be called before both are set.
      const { addChild, attach, removeFromMap } = makeTreeActions($injector, map, editNewNode);
      const drag$ = followNodeDrags({ $injector, scope: $scope, canvas, map, viewport, attach });
      const scene = followScene($scope, map, viewport, drag$);
      const { onShortcut, selectionFocus } = makeShortcuts({ $injector, scope: $scope, map, addChild, scrollIntoView });
      // On mobile the navigator is only hidden, and nothing is set up to keep it current.
      if ($injector.get('tavrinIsOnMobile')) find('navigator').addClass('ng-hide');
      else followNavigator($scope, find('navigator')[0], map, viewport);

      // Does nothing for a node outside the tree.
      function scrollIntoView(uuid: Uuid) {
        const node = tree$.getValue().get(uuid);
        if (!node) return;
        const zoom = zoom$.getValue();
        const { x, y } = toCanvas(absoluteOffsetOf(layout.nodePositions$.getValue(), node), viewport.center$.getValue(), zoom);
        // Pins before scrolling, so that the element already exists while the map is on its way to
        // it.
        scene.pin(uuid);
        // `toCanvas` gives the upper left corner, so half the box is added to reach the middle.
        // The sizes scale with the zoom: at 0.5, a quarter of `NODE_WIDTH` is added. The minimum
        // height is used instead of the measured one, so a tall card is centred on its upper part.
        viewport.centerOn({ x: x + (NODE_WIDTH / 2) * zoom, y: y + (minHeight / 2) * zoom }, 200);
      }

      /** Starts to edit while the map is still scrolling. */
      async function editNewNode(uuid: Uuid) {
        // Looks for the card before each wait, so it is tried up to 61 times with 60 frames in
        // between. The result tells the caller whether editing has started.
        for (let framesLeft = MAX_FRAMES_UNTIL_CARD; framesLeft >= 0; framesLeft -= 1) {
          // Repeated in every round because the node may not be in the visible tree at first, and
          // another call may have pinned a different node meanwhile. The digest lets the template
          // create the element.
          inDigest($scope, () => scene.pin(uuid));
          // The node's own element carries the same attribute, so the class is needed to find the
          // card inside it.
          const card = canvas.find(`.tavrin-badge[list-entry-uuid="${uuid}"]`);
          if (card.length > 0) {
            inDigest($scope, () => {
              // Selecting also scrolls to the node. It comes before the edit event, so the new
              // node is already the selected one when its title is edited.
              selectionFocus.select(uuid);
              card.trigger($injector.get('TavrinBadgeEvents').goIntoTitleEditMode);
            });
            return true;
          }
          // The promise passes its resolve function as the frame callback, so the loop continues
          // with the next frame.
          await new Promise(requestAnimationFrame);
        }
        return false;
      }

      async function chooseColor(node: MapNode, { clientX, clientY }: MouseEvent) {
        // A line may reach far beyond the screen, so open the picker where the user has clicked.
        const { left, top } = canvas[0].getBoundingClientRect();
        // The mouse event is relative to the window, but the anchor is placed within the canvas.
        // With the canvas at left -300, a click at 200 puts the anchor at 500.
        const toggleElement = find('anchor').css({ left: `${clientX - left}px`, top: `${clientY - top}px` });
        const color = await ignoreCancel($injector.get('TavrinUiColorSelectDialog')().open({ mode: 'dropdown', toggleElement }));
        // The colour is stored for the whole branch, whichever of its nodes was clicked. Without a
        // chosen colour the layout stays unchanged.
        if (color) layout.change({ branchColors: { [branchOf(node)]: color } }, 'now');
      }

      retryFailedLoad($scope, $injector, () => map.entries.state$.getValue() === 'failed', map.entries.reload);

      // Shared with the dialog for unconnected entries. Its content joins the entries of the map
      // in the collection's visible entries, which are put together only when first asked for.
      const unconnectedListEntries$ = ObservableValue<ListEntry[]>([]);
      // Mirrors `zoom$` in whole percent and passes changes back. A zoom of 0.666 shows as 67, and
      // entering 67 sets the zoom to 0.67.
      const zoomPercent$ = ObservableValue(0);
      // Waits for the matches of the current filter, since collapsing earlier would go by the
      // former ones. The wait ends outside AngularJS, so the change needs its own digest.
      const collapseByFilter = () => map.awaitMatches().then(() => inDigest($scope, map.collapseByFilter));
      // Runs once the filter has been unchanged for 500 ms. The pending call is cancelled with the
      // scope, so it cannot touch a view that is gone.
      const collapseByFilterSoon = debounce(() => void map.attempt(collapseByFilter), FILTER_DELAY_MS);
      onScopeEnd(
        $scope,
        ObservableValue.stream([unconnectedListEntries$, tree$], (unconnected) =>
          CollectionService.setVisibleEntries(once(() => [...unconnected, ...map.entries.list()])),
        ),
        zoom$.stream((zoom) => zoomPercent$.setValue(Math.round(zoom * 100))),
        zoomPercent$.onChange((percent) => zoom$.setValue(percent / 100)),
        map.filterTree$.onChange(collapseByFilterSoon),
        collapseByFilterSoon.cancel,
        followEntryCounts({
          baseFilterTree$: map.filterTree$,
          // Counts in the store within the whole list, so entries that are not loaded or not in
          // the map can count too.
          count: (filter) => TavrinStore.entries({ listId: given.list.id }).count({ filter }),
          page: CollectionService,
          delay: FILTER_DELAY_MS,
        }),
      );

      // One object serves all nodes. `getNode` reads the tree on each call, so nodes do not hold
      // on to an outdated one.
      const nodeContext: NodeContext = { scene, selectionFocus, getNode: (uuid) => tree$.getValue().get(uuid), getEntry: map.entries.find };
      expose($scope, {
        view: given.view,
        list$: map.list$,
        state$: map.entries.state$,
        isEmpty$: computed($scope, [map.entries.state$, tree$], (state, { size }) => state === 'loaded' && size === 0),
        reload: map.entries.reload,
        mayCreate$: map.mayCreate$,
        mayUpdate$: map.mayUpdate$,
        mayArrange$: map.mayArrange$,
        renderedUuids$: scene.renderedUuids$,
        nodeContext,
        tooltips: makeTooltips($injector),
        onShortcut,
        selectionFocus,
        zoom$,
        zoomPercent$,
        minZoomPercent: MIN_ZOOM * 100,
        zoomBy: map.zoomBy,
        minHeight,
        isRootDropTarget$: computed($scope, [drag$], (drag) => drag?.target === ROOT),
        rootStyles$: computed($scope, [viewport.center$, zoom$], ({ x, y }, zoom) => ({
          left: `${x}px`,
          top: `${y}px`,
          width: `${NODE_WIDTH * zoom}px`,
          height: `${minHeight * zoom}px`,
          fontSize: `${Math.round(14 * zoom)}px`,
        })),
        badgeConfig$: computed(
          $scope,
          [map.settings$, zoom$],
          ({ maxNumberOfElementsInBadge, badgeImagePosition }, zoom) =>
            zoom === 1
              ? { maxListElements: maxNumberOfElementsInBadge || 'MAX', imagePosition: badgeImagePosition || 'right' }
              : { maxListElements: 1, imagePosition: 'none', checkboxPosition: 'none' },
          { distinctUntilChanged: true },
        ),
        numberOfValidBadgeElements$: computed(
          $scope,
          [map.listElements$],
          (listElements) => listElements.filter(({ elementcategory }) => !TavrinStore.getEcMap()[elementcategory]?.isStatic).length,
        ),

        addChild,
        removeFromMap,
        chooseColor,
        autoPositionChildren: map.autoPositionChildren,
        // Takes a node but uses only its UUID, and reads the collapsed state at the time of the
        // click.
        toggleEntryCollapsed: ({ uuid }: MapNode) => map.setCollapsed(uuid, !map.collapsed$.getValue().has(uuid)),
        // Leaves are left out, since they have nothing to hide.
        collapseAllEntries: () => map.collapseOnly(map.findNodes(({ children }) => children.length > 0)),
        // With an empty list no node remains collapsed.
        openAllEntries: () => map.collapseOnly([]),
        scrollToCenter: () => viewport.scrollToCenter(300),
        // The dialog is created on demand, and closing it without a result is not treated as an
        // error.
        openExportDialog: () => ignoreCancel(MindmapViewExportDialog($injector, map).open({ mode: 'modal' })),
        treeFieldChoice: makeTreeFieldChoice({ $injector, scope: $scope, view: given.view, ...map }),
        unconnectedCount$: followUnconnectedCountOfTree({
          scope: $scope,
          TavrinStore,
          listId: given.list.id,
          listElements$: map.listElements$,
          subentriesElement$: map.subentriesElement$,
        }),
        // Passes on `attach`, the same function that drags in the map use, so entries from the
        // dialog join the tree in the same way.
        getUnconnectedEntriesDialog: () =>
          MindmapViewV2UnconnectedEntriesDialog({ $injector, map, canvas, attach, listEntries$: unconnectedListEntries$ }),
      });
    },
  ),
});
