import { onScopeEnd } from '../../binding/screen';
import type { Injector } from '../../framework/injectables';
import type { HostInterface } from './bravinet/applicationController';
import type { Node } from './bravinet/model';
import type { Connections } from './connections';
import { columnOf, type Direction, findNeighbour } from './neighbours';

export const SCROLL_MS = 300;

interface Options {
  $injector: Injector;
  scope: angular.IScope;
  listId: number;
  connections: Connections;
  getMap(): HostInterface | undefined;
}

export type NodeSelection = ReturnType<typeof makeSelection>;

/** Selects a node when its entry is selected. The map has no selection of its own. */
export function makeSelection({ $injector, scope, listId, connections, getMap }: Options) {
  const entries = $injector.get('CollectionServiceSelectedEntries');
  const TavrinUrlService = $injector.get('TavrinUrlService');
  const lastVisited = new Map<number, string>();
  /** The ids of the nodes that the user has selected by keyboard, in order. Ids, since a map that is shown again has new nodes. */
  let history: string[] = [];

  const count = () => entries.countSelectedListEntries({ listId });
  onScopeEnd(
    scope,
    entries.onChange(() => {
      if (count() === 0) history = [];
    }),
  );

  const findNode = (id: string | undefined) =>
    getMap()
      ?.getNodeMap()
      .get(id ?? '');

  function getNodes() {
    const [nodeIds, nodes] = [connections.getNodeIdsByUuid(), getMap()?.getNodeMap()];
    return entries.getSelectedListEntryUuids({ listId }).flatMap((uuid) => nodes?.get(nodeIds.get(uuid) ?? '') ?? []);
  }

  function openDetails(node: Node) {
    const entry = connections.getListEntryForNode(node);
    if (entry) void TavrinUrlService.goToEntryState({ entryAllId: entry.shortId ?? entry.uuid });
  }

  function select(node: Node, { extend = false, isSelected = true } = {}) {
    const entry = connections.getListEntryForNode(node);
    if (isSelected) lastVisited.set(columnOf(node), node.id);
    if (!entry) return;
    if (extend) entries.setSelectionOfListEntryByUuid({ listId, listEntryUuid: entry.uuid, isSelected });
    else {
      entries.replaceSelection({ listId, selectedUuids: [entry.uuid] });
      if (TavrinUrlService.isEntryOpen()) openDetails(node);
    }
    scope.$applyAsync();
  }

  function move(direction: Direction, extend: boolean) {
    const [selected, top, root] = [getNodes(), findNode(history.at(-1)), getMap()?.getDocument()?.mindmap.root];
    const pivot = top && selected.indexOf(top) > 0 ? top : selected.at(-1);
    const next = pivot ? findNeighbour(pivot, direction, lastVisited) : root;
    if (!next) return;
    if (!pivot) select(next);
    else if (top && extend && next.id === history.at(-2) && count() > 1) {
      history.pop();
      select(top, { extend, isSelected: false });
    } else {
      // Add the node from which the keyboard started. Otherwise the user could not return to it.
      if (top !== pivot) history.push(pivot.id);
      history.push(next.id);
      select(next, { extend });
    }
    getMap()?.scrollToNode(next, SCROLL_MS);
  }

  return {
    getNodes,
    getSingleNode: () => (count() === 1 ? getNodes().at(0) : undefined),
    select,
    move,
    openDetails,
    clear: () => entries.resetSelection({ listId }),
    selectAll: () => entries.replaceSelection({ listId, selectedUuids: connections.getListEntries().map(({ uuid }) => uuid) }),
    selectNodes(nodes: readonly Node[]) {
      entries.resetSelection({ listId });
      for (const [index, node] of nodes.entries()) select(node, { extend: index > 0 });
      scope.$applyAsync();
    },
    /** Clears the selection for `remove`, and then selects the last remaining node of the keyboard's path. */
    selectPreviousAfter(remove: () => void) {
      // Keep the path, because clearing the selection empties the history.
      const path = history;
      entries.resetSelection({ listId });
      remove();
      history = path.filter(findNode);
      const previous = findNode(history.at(-1));
      if (!previous) return;
      select(previous);
      getMap()?.scrollToNode(previous, SCROLL_MS);
    },
  };
}
