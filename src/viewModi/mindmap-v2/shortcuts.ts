/*
 * Turns shortcut actions into changes of the selection, the layout, the folding and the zoom of
 * one mind map. `onShortcut` first decides whether an action applies to the focused element, then
 * passes it to a handler together with the selected node, if exactly one is selected. The
 * selection itself lives in the selection service under the list's id and is read anew for each
 * action. `selectionFocus` offers the same selection to the code that manages the focus, so both
 * ways of selecting agree.
 */
import { throttle } from 'lodash-es';
import { onScopeEnd } from '../../binding/screen';
import { isControl, isTextField } from '../../binding/utils/focus';
import type { Injector } from '../../framework/injectables';
import type { Uuid } from '../../shared/records';
import type { SelectionFocus, ShortcutAction } from '../../ui/contracts';
import type { MapState } from './mapState';
import { type MapNode, parentOf } from './mapTree';
import { type Direction, findFamily, findNeighbour } from './neighbours';
import type { TreeActions } from './treeActions';

interface Options {
  $injector: Injector;
  scope: angular.IScope;
  map: MapState;
  addChild: TreeActions['addChild'];
  scrollIntoView(uuid: Uuid): void;
}

/** Handles the keyboard in a mind map: select, add, move, fold and zoom. */
export function makeShortcuts({ $injector, scope, map, addChild, scrollIntoView }: Options) {
  const selection = $injector.get('CollectionServiceSelectedEntries');
  const listId = map.list$.getValue().id;
  const getSelectedUuids = () => selection.getSelectedListEntryUuids({ listId });
  // A held key repeats quickly, so the map follows a moved node at most twice a second.
  const followNudged = throttle(scrollIntoView, 500);
  // Cancel a pending scroll, which would move the node away from a pointer that has grabbed it meanwhile.
  const stopFollowing = () => followNudged.cancel();
  // Listens in the capture phase, so it also runs when a handler further down stops the event.
  // Removing the listener needs the same flag.
  window.addEventListener('pointerdown', stopFollowing, true);
  onScopeEnd(scope, stopFollowing, () => window.removeEventListener('pointerdown', stopFollowing, true));

  function select(uuid: Uuid) {
    selection.replaceSelection({ listId, selectedUuids: [uuid] });
    scrollIntoView(uuid);
  }

  function moveSelection({ direction, extend }: ShortcutAction) {
    const tree = map.tree$.getValue();
    // The node selected last is the starting point, also when several are selected. Without a
    // selection, `findNeighbour` gets no pivot and chooses where to begin.
    const pivotUuid = getSelectedUuids().at(-1);
    const pivot = pivotUuid ? tree.get(pivotUuid) : undefined;
    // The selected entry may be outside the tree. Then there is no position to move from, and the
    // selection stays as it is.
    if (pivotUuid && !pivot) return;
    const next = findNeighbour(tree, map.layout.nodePositions$.getValue(), pivot, direction as Direction);
    if (!next) return;
    // Expand the ancestors, so that the selected node is visible.
    for (const uuid of next.ancestors) map.setCollapsed(uuid, false);
    // Extending keeps the nodes selected so far and leaves an open entry alone.
    if (extend) {
      selection.setSelectionOfListEntryByUuid({ listId, listEntryUuid: next.uuid, isSelected: true });
      scrollIntoView(next.uuid);
      return;
    }
    select(next.uuid);
    const urls = $injector.get('TavrinUrlService');
    // If an entry is open, it follows the selection. Otherwise moving through the map opens
    // nothing.
    if (!urls.isEntryOpen()) return;
    const listShortId = map.list$.getValue().shortId;
    const entry = map.entries.list().find(({ uuid }) => uuid === next.uuid);
    // The UUID stands in when the entry is not loaded or has no short id.
    void urls.goToEntryState({ listShortId, entryAllId: entry?.shortId || next.uuid, relativeToCurrentState: true });
  }

  // Offsets are relative to the parent, so everything below the node moves along. An amount of 10
  // with `directionX` -1 turns { x: 400, y: -100 } into { x: 390, y: -100 }.
  function nudge({ uuid }: MapNode, { amount, directionX = 0, directionY = 0 }: ShortcutAction) {
    const offset = map.layout.nodePositions$.getValue()[uuid];
    if (!offset || !map.mayArrange$.getValue()) return;
    const moved = { x: offset.x + Number(amount) * directionX, y: offset.y + Number(amount) * directionY };
    map.layout.change({ nodePositions: { [uuid]: moved } }, 'whenIdle');
    followNudged(uuid);
  }

  // The keys are the action types this map reacts to. `onShortcut` leaves any other type alone,
  // including its default behaviour.
  const handlers: Record<string, (action: ShortcutAction, selected?: MapNode) => unknown> = {
    SELECT: moveSelection,
    // Takes only nodes that match the filter.
    SELECT_ALL: () => selection.replaceSelection({ listId, selectedUuids: map.findNodes(map.matchesFilter).map(({ uuid }) => uuid) }),
    ADD_NODE: ({ asSibling }, selected) => selected && addChild(asSibling ? parentOf(map.tree$.getValue(), selected) : selected),
    MOVE_NODE: (action, selected) => selected && nudge(selected, action),
    // Only -1 collapses. Any other direction expands.
    FOLD: ({ direction }, selected) => selected && map.setCollapsed(selected.uuid, direction === -1),
    ZOOM: ({ zoom }) => map.zoomBy(zoom === 'in' ? 1 : -1),
  };

  function onShortcut(action: ShortcutAction, event: KeyboardEvent) {
    const target = event.target as Element;
    // Text fields keep all their keys, and a slider keeps the arrow keys that change its value.
    if (!handlers[action.type] || isTextField(target) || (action.type === 'SELECT' && target.matches('[role="slider"]'))) return;
    const uuids = getSelectedUuids();
    // With several nodes selected, it would be unclear which one to add to, move or fold, so those
    // handlers get none and do nothing.
    const selected = uuids.length === 1 ? map.tree$.getValue().get(uuids[0]) : undefined;
    if (action.type === 'ADD_NODE') {
      // Tab and Space keep their usual function if they would add nothing. Otherwise keyboard users could not reach the rest of the page.
      const isOnOtherControl = isControl(target) && !target.matches('.tavrin-mindmap-view-v2__node > .tavrin-badge');
      if (!selected || !map.mayCreate$.getValue() || isOnOtherControl) return;
    }
    // Must come after the checks above, since it takes the key away from the browser.
    event.preventDefault();
    handlers[action.type](action, selected);
  }

  const selectionFocus: SelectionFocus = {
    getCursor: () => getSelectedUuids().at(-1),
    isSelected: (listEntryUuid) => selection.isListEntrySelected({ listId, listEntryUuid }),
    locate(uuid) {
      const tree = map.tree$.getValue();
      const node = tree.get(uuid);
      const family = node && findFamily(tree, map.layout.nodePositions$.getValue(), node);
      // Reports the node at index 0 and looks up its relatives by their position in the family. A
      // position without a relative gives undefined.
      return family && { index: 0, keyAt: (position) => family[position]?.uuid };
    },
    select,
    onItemsChange: map.tree$.onChange,
    onChange: (callback) => selection.onChange(callback),
    ownsSpaceKey: true,
  };
  return { onShortcut, selectionFocus };
}
