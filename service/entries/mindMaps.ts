/*
 * Turns the mind map document kept in a hierarchy field into entries linked by a new subentries
 * field, and adds a view for them. The document is read into plain nodes, each node is given the
 * UUID of an entry, missing entries are made, and then links, positions and colors are collected
 * or written. The order matters, since links can only be set on entries that exist. Without a
 * document, the field and the view are still made, but no entries are added.
 */
import { CODES, type Json, type List, type ListElement, type Uuid, type View } from '../../src/shared/records';
import { entryValueKey, toEntryValues } from '../../src/shared/utils/entries/entryValue';
import type { Grant } from '../access/rights';
import { views } from '../db/tables';
import { failure, found } from '../http/errors';
import { makeElement } from '../lists/elementChanges';
import { elementsOf, findElement, isOfCategory } from '../lists/elements';
import { makeView } from '../lists/views';
import { changeEntry, makeEntries } from './changes';
import { entriesByUuid, getEntryByUuid } from './store';
import { arrangeTree } from './trees';

/** A node of the old document, reduced to the properties that the migration needs. */
interface MapNode {
  id: string;
  caption: string;
  offset: { x: number; y: number };
  color: string | null;
  children: MapNode[];
}

const MAXIMAL_DEPTH = 200;
const isRecord = (value: unknown): value is Record<string, unknown> => typeof value === 'object' && value !== null && !Array.isArray(value);
const numberOf = (value: unknown) => (typeof value === 'number' && Number.isFinite(value) ? value : 0);

/**
 * A missing text, offset or color falls back to a default, but a node that isn't an object fails
 * the whole migration. The root has depth 0, so depth 200 is still read and 201 is refused, which
 * bounds the recursion.
 */
function readNode(value: unknown, depth = 0): MapNode {
  if (!isRecord(value) || depth > MAXIMAL_DEPTH) throw failure('NOT_ELIGIBLE', 'The mind map cannot be read.');
  const text = isRecord(value.text) ? value.text : {};
  const offset = isRecord(value.offset) ? value.offset : {};
  return {
    id: String(value.id ?? ''),
    caption: typeof text.caption === 'string' ? text.caption : '',
    offset: { x: numberOf(offset.x), y: numberOf(offset.y) },
    color: typeof value.branchColor === 'string' ? value.branchColor : null,
    children: (Array.isArray(value.children) ? value.children : []).map((child) => readNode(child, depth + 1)),
  };
}

/**
 * Parents come before their descendants and the root is first. The migration relies on this when
 * it skips the root with slice(1) and reverses the rest.
 */
const withDescendants = (node: MapNode): MapNode[] => [node, ...node.children.flatMap(withDescendants)];

function readMap(element: ListElement) {
  const data = element.elementData.mindmapData as Json | undefined;
  const document = isRecord(data) && isRecord(data.mindmapDocument) ? data.mindmapDocument : null;
  if (!isRecord(data) || !document || !isRecord(document.mindmap)) return null;
  const entryUuids = isRecord(data.nodeIdToEntryUuidMap) ? data.nodeIdToEntryUuidMap : {};
  return { root: readNode(document.mindmap.root), entryUuids: new Map(Object.entries(entryUuids).map(([id, uuid]) => [id, String(uuid)])) };
}

/** Converts an old mind map to a new one. Its nodes become a tree of entries, and nodes without an entry get one. */
export function migrateMindMap(list: List, grant: Grant, view: View): { mindmapView: View; subentriesElement: ListElement } {
  if (view.type !== CODES.viewTypes.MINDMAP) throw failure('NOT_ELIGIBLE', 'Only old mind maps can be migrated.');
  const hierarchies = elementsOf(list.id).filter(isOfCategory('Hierarchy'));
  const source = hierarchies.find(({ id }) => id === view.settings.selectedHierarchyListElementId) ?? hierarchies[0];
  // Read before the first change, so a document that can't be read fails while nothing has been
  // created.
  const map = source ? readMap(source) : null;

  const subentries = elementsOf(list.id).filter(isOfCategory('Subentries'));
  const name = source && !subentries.some((element) => element.name === source.name) ? source.name : view.name;
  const element = makeElement(list, { name, elementcategory: 18 });
  arrangeTree(element);

  const nodePositions: Record<Uuid, { x: number; y: number }> = {};
  const branchColors: Record<Uuid, string> = {};
  const nodes = map ? withDescendants(map.root) : [];
  // Only entries found in this list can be reused. A node whose entry is elsewhere or gone gets a
  // new UUID.
  const held = new Set(
    entriesByUuid([...(map?.entryUuids.values() ?? [])])
      .filter(({ listId }) => listId === list.id)
      .map(({ uuid }) => uuid),
  );
  const uuidOf = new Map<MapNode, Uuid>();
  for (const node of nodes) {
    // If two nodes name the same entry, the first in the order of nodes takes it out of held, and
    // the second gets a new UUID.
    const uuid = map!.entryUuids.get(node.id);
    // an entry can have only one place in a tree
    uuidOf.set(node, uuid && held.delete(uuid) ? uuid : crypto.randomUUID());
  }
  const title = found(elementsOf(list.id).find(({ isPrimary }) => isPrimary));
  const missing = nodes.filter((node) => !getEntryByUuid(uuidOf.get(node)!));
  makeEntries(
    list,
    grant,
    missing.map((node) => ({ uuid: uuidOf.get(node)!, [entryValueKey(title, 'text')]: node.caption })),
  );
  const change = (node: MapNode, values: Record<string, unknown>) =>
    changeEntry(list, grant, found(getEntryByUuid(uuidOf.get(node)!)), values, { isOneOfMany: true });
  // from the bottom up, so that every child already has its own children when it is added
  for (const node of nodes.slice(1).toReversed()) {
    // Keyed by the entry's UUID, not by the old node id. For a root with child A and grandchild B,
    // this runs for B, then A.
    nodePositions[uuidOf.get(node)!] = node.offset;
    if (node.children.length) change(node, toEntryValues(element, { references: node.children.map((child) => uuidOf.get(child)!) }));
  }
  // The root of the new map is the list itself, so the old root's children become the top level.
  for (const [index, branch] of (map?.root.children ?? []).entries()) {
    // Only the top branches pass on their color; colors deeper down aren't carried over.
    if (branch.color) branchColors[uuidOf.get(branch)!] = branch.color;
    change(branch, toEntryValues(element, { connected: true, sortOrder: index + 1 }));
  }
  const settings = { nodePositions, branchColors, subentriesElementShortId: element.shortId };
  // beside the old map, which stays
  const names = new Set(views.where({ listId: list.id, deprecated_at: null }).map((other) => other.name));
  // A view named Plan gives Plan (2), or Plan (3) if Plan (2) is taken. Names of deprecated views
  // don't count.
  let number = 2;
  while (names.has(`${view.name} (${number})`)) number++;
  const mindmapView = makeView(
    { listId: list.id },
    { type: CODES.viewTypes.MINDMAP_V2, name: `${view.name} (${number})`, settings, isPublic: view.isPublic },
  );
  return { mindmapView, subentriesElement: findElement(list.id, element.id) };
}
