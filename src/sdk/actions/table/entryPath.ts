import { isEqual, maxBy, without } from 'lodash-es';
import type { ListElement, ListEntry, Uuid } from '../../../shared/records';
import { subentryPathToDepth } from '../../../shared/utils/entries/subentryPaths';
import { shorten } from '../../../shared/utils/text';
import { hasAllId } from '../../hasAllId';
import type { ActionDefinitions, EntryIdentifiers, StateTree } from '../../types';
import { action, type FamilyTools, isHeldByOpenTransaction, payloadValues } from '../actionHandler';
import { type Entry, withValues } from '../entryRoutines/derivedKeys';
import { makeEntryRoutines } from '../entryRoutines/makeEntryRoutines';
import { withoutReference } from '../entryRoutines/mirrorReferences';
import { treeKeysOf } from '../entryRoutines/subentryPaths';
import { warnOfDroppedMove } from '../warnings';

type AllId = string | number;

interface Move {
  /** The entry directly above the new position, at any depth. */
  beforeAnchorAllId: AllId | null;
  elementAllId: AllId;
  /** 0 is the top level. */
  targetDepth: number;
  connected: boolean;
}

const isEarlier = (path: string | null | undefined, other: string | null | undefined) => Boolean(path && other && path < other);

/** The distance in the sort order between the first or last top-level entry and one that is moved before or after it. */
const GAP = 1e-7;

/** Moves an entry and its descendants in the tree of a Subentries field. */
export default (tools: FamilyTools) => {
  const { tavrinFetch, tavrinFetchPreventSockets, isListAvailableOffline } = tools;
  const { CURRENT_USER } = tools.resourceHandlers;
  const routines = makeEntryRoutines(tools);
  const { entriesOf, findEntry, listElementsOf, _markListEntryAsUpdated } = routines;

  const findEntryByAllId = (entries: Record<Uuid, Entry>, allId: AllId): Entry | undefined =>
    entries[allId] ?? Object.values(entries).find((entry) => hasAllId(entry, allId));
  const findElement = (data: StateTree, listId: number, allId: AllId) =>
    listElementsOf(data, listId).find((element) => hasAllId(element, allId));

  /** Returns the new position of the entry among the live entries of the list. Throws before anything is changed if an entry is missing. */
  function findPlace(data: StateTree, { listId, uuid }: EntryIdentifiers, listElement: ListElement, move: Move) {
    const { beforeAnchorAllId, targetDepth, connected } = move;
    const keys = treeKeysOf(listElement);
    const all = entriesOf(data, listId);
    const live = (entryUuid: Uuid | undefined): Entry | undefined => {
      const entry = entryUuid === undefined ? undefined : all[entryUuid];
      return entry?.deprecated_at ? undefined : entry;
    };
    const found = (entry: Entry | undefined, name: string): Entry => {
      if (!entry) throw new Error(`${name} could not be found.`);
      return entry;
    };

    const entry = found(live(uuid), `ListEntry ${uuid}`);
    const anchor =
      beforeAnchorAllId === null
        ? undefined
        : found(live(findEntryByAllId(all, beforeAnchorAllId)?.uuid), `BeforeAnchor ${beforeAnchorAllId}`);
    const ancestorsOfAnchor: Uuid[] = anchor?.[keys.parents] ?? [];
    const anchorPath = anchor?.[keys.path] ?? undefined;
    const anchorDepth = subentryPathToDepth(anchorPath);
    const pathTo = (depth: number) =>
      anchorPath
        ?.split('.')
        .slice(0, depth + 1)
        .join('.');
    /** Returns the anchor, or its ancestor at the given depth. */
    const onTheWay = (depth: number, name: string) =>
      found(depth >= ancestorsOfAnchor.length ? anchor : live(ancestorsOfAnchor[depth]), `${name} ${pathTo(depth)}`);

    const oldParentUuid: Uuid | undefined = entry[keys.parents]?.at(-1);
    const oldParent = oldParentUuid === undefined ? undefined : found(live(oldParentUuid), `Old parent ${oldParentUuid}`);
    const base = { entry, oldParent };

    const topLevel = Object.values(all).filter((candidate) => !candidate.deprecated_at && !candidate[keys.parents]?.length);
    const orders = topLevel.filter((candidate) => candidate !== entry).map((candidate) => candidate[keys.sortOrder] ?? Infinity);

    if (targetDepth <= 0) {
      const [topUuid] = ancestorsOfAnchor;
      const above = topUuid === undefined ? anchor : found(live(topUuid), `Top level parent ${topUuid}`);
      const before: number = above ? (above[keys.sortOrder] ?? 0) : -Infinity;
      const after = orders.reduce((next, order) => (order > before && order < next ? order : next), Infinity);
      const isLast = after === Infinity;
      const sortOrder = above ? (isLast ? before + GAP : (before + after) / 2) : isLast ? 1 : after - GAP;
      return { ...base, sortOrder, connected: above ? above[keys.connected] : connected };
    }

    // below the top level, an entry inherits these values from its parent
    const below = { ...base, sortOrder: null, connected };
    if (!anchor) return below;
    const isFirstChild = targetDepth > anchorDepth || anchorDepth === 0;
    const parent = isFirstChild ? anchor : onTheWay(targetDepth - 1, 'Parent with path');
    if (parent === entry || parent[keys.parents]?.includes(uuid)) throw new Error(`ListEntry ${uuid} cannot go below itself.`);

    const children: Uuid[] = parent[keys.children] ?? [];
    const sibling = isFirstChild ? undefined : onTheWay(targetDepth, 'Ancestor with path');
    // the entry is removed from the children first, and keeps its position if the anchor is one of its own descendants
    const position = sibling === entry ? children.indexOf(uuid) : sibling ? without(children, uuid).indexOf(sibling.uuid) + 1 : 0;
    const highest = orders.reduce((last, order) => (order < Infinity ? Math.max(last, order) : last), 0);
    const orderOfParent = parent[keys.parents]?.length ? null : parent[keys.sortOrder] || highest + 1;
    return { ...below, parent, position, orderOfParent };
  }

  /** At the top level, an entry inherits the connected state of the previous one. */
  function findPreviousAtTop(data: StateTree, listId: number, entry: Entry, keys: ReturnType<typeof treeKeysOf>): Entry | undefined {
    const path = entry[keys.path];
    const isBefore = (other: Entry) =>
      !other.deprecated_at &&
      !other[keys.parents]?.length &&
      Boolean(other[keys.connected]) === Boolean(entry[keys.connected]) &&
      isEarlier(other[keys.path], path);
    return maxBy(Object.values(entriesOf(data, listId)).filter(isBefore), keys.path);
  }

  return {
    UPDATE_PATH_OF_LIST_ENTRY: action({
      resource: 'LIST_ENTRY',
      publishType: 'CHANGED',
      payloadValidation: {
        beforeAnchorAllId: { type: ['string', 'number', 'null'] },
        elementAllId: { type: ['string', 'number'] },
        targetDepth: { type: 'number' },
        connected: { type: 'boolean' },
      },
      /** A move contains the complete position, so the next move of the same entry in the same tree replaces this one. */
      isActionObsolete({ actionObject, queue }) {
        const position = queue.findIndex(({ uuid }) => uuid === actionObject.uuid);
        if (position < 0) {
          console.error('doesTheNextActionOfTheSameTypeHaveTheSameIdentifiers: Action not found');
          return false;
        }
        const next = queue.slice(position + 1).find((later) => later.action === actionObject.action);
        return (
          next !== undefined &&
          isEqual(next.identifiers, actionObject.identifiers) &&
          payloadValues(next).elementAllId === payloadValues(actionObject).elementAllId &&
          !isHeldByOpenTransaction(next)
        );
      },
      optimistic(data, identifiers, payload, markResourceAsUpdated) {
        const { listId, uuid } = identifiers;
        // the positions at the top level are needed below
        routines.completeSubentryPaths(data, listId);
        const listElement = findElement(data, listId, payload.elementAllId);
        if (!listElement) throw new Error(`ListElement ${payload.elementAllId} could not be found.`);
        const keys = treeKeysOf(listElement);
        const { entry, oldParent, sortOrder, connected, ...target } = findPlace(data, identifiers, listElement, payload);
        const mark = (changed: Entry) => _markListEntryAsUpdated(data, changed, 'CHANGED', markResourceAsUpdated);

        const moved = withValues(entry, { [keys.sortOrder]: sortOrder, [keys.connected]: connected });
        mark(moved);
        if (oldParent) mark(withoutReference(oldParent, listElement.uuid, uuid));
        if ('parent' in target) {
          const parent = findEntry(data, listId, target.parent.uuid) as Entry;
          const insert = (items: unknown[] | null | undefined, item: unknown) => (items ?? []).toSpliced(target.position, 0, item);
          mark(
            withValues(parent, {
              [keys.children]: insert(parent[keys.children], uuid),
              [keys.childrenSort]: insert(parent[keys.childrenSort], moved),
              [keys.sortOrder]: target.orderOfParent,
            }),
          );
        }
        return routines.evaluateSubentryPathsForElement({
          data,
          listElement,
          markResourceAsUpdated,
          topLevelOrderWasAffected: payload.targetDepth <= 0 || !oldParent,
          atOnce: true,
        });
      },
      optimisticServerResponse(data, { listId, uuid }, { elementAllId }) {
        const entry = findEntry(data, listId, uuid);
        const listElement = findElement(data, listId, elementAllId);
        const parentUuid: Uuid | undefined = listElement && entry?.[treeKeysOf(listElement).parents]?.at(-1);
        return { entries: [entry, parentUuid && findEntry(data, listId, parentUuid)].filter(Boolean) };
      },
      /**
       * Sends the parent that the user sees, because the anchor may have been moved to another depth before the server receives this
       * change.
       */
      getFormerValues(data, { listId }, { beforeAnchorAllId, elementAllId, targetDepth }) {
        const listElement = findElement(data, listId, elementAllId);
        const anchor = beforeAnchorAllId === null ? undefined : findEntryByAllId(entriesOf(data, listId), beforeAnchorAllId);
        if (!listElement || !anchor || targetDepth <= 0) return {};
        return { parentUuid: anchor[treeKeysOf(listElement).parents]?.[targetDepth - 1] ?? anchor.uuid };
      },
      async save(data, { listId, uuid }, payload, _updatePayload, { formerValues }) {
        // if the list is not available offline, the other changed entries arrive by push
        const client = isListAvailableOffline(data, { id: listId }) ? tavrinFetchPreventSockets : tavrinFetch;
        const url = client.buildUrl('lists/:listAllId/entries/:entryAllId/path', { listAllId: listId, entryAllId: uuid });
        return (await client.put<{ entries?: ListEntry[] }>(url, payload, { formerValues }))?.entries ?? [];
      },
      updateInMemoryDb: ({ inMemoryDb, identifiers: { listId }, resource }) =>
        routines.updateInMemoryDbWithMultipleEntriesAndEvaluateSubentryPaths({
          listId,
          listEntries: resource,
          inMemoryDb,
          topLevelOrderWasAffected: true,
        }),
      publishesAsShown: true,
      publishServerResponseAndReturnResource({ data, identifiers: { listId, uuid }, serverResponse }) {
        routines.publishEntriesAsShown(data, listId, serverResponse);
        return serverResponse.find((entry) => entry.listId === listId && entry.uuid === uuid) ?? null;
      },
      getUndoAction(data, identifiers, { elementAllId }) {
        const { listId, uuid } = identifiers;
        routines.completeSubentryPaths(data, listId);
        const listElement = findElement(data, listId, elementAllId);
        const entry = findEntry(data, listId, uuid);
        if (!listElement || !entry) throw new Error(`The place of ${uuid} is not known.`);
        const keys = treeKeysOf(listElement);
        const parentUuid: Uuid | undefined = entry[keys.parents]?.at(-1);
        const siblings = parentUuid ? findEntry(data, listId, parentUuid)?.[keys.children] : undefined;
        if (parentUuid && !siblings) throw new Error(`The parent of ${uuid} is not known.`);
        return {
          action: 'UPDATE_PATH_OF_LIST_ENTRY',
          identifiers,
          payload: {
            beforeAnchorAllId: siblings
              ? (siblings[siblings.indexOf(uuid) - 1] ?? parentUuid)
              : (findPreviousAtTop(data, listId, entry, keys)?.uuid ?? null),
            elementAllId,
            targetDepth: subentryPathToDepth(entry[keys.path]),
            connected: entry[keys.connected] ?? false,
          },
          ...(parentUuid ? { formerValues: { parentUuid } } : {}),
        };
      },
      /**
       * Somebody else has archived the anchor, so the server has moved the entry as close to it as possible. Users archive it themselves after
       * the move if they paste lines into an empty block, which these replace.
       */
      getWarning(data, { listId, uuid }, { beforeAnchorAllId }) {
        const entry = findEntry(data, listId, uuid);
        const anchor = beforeAnchorAllId === null ? null : findEntryByAllId(entriesOf(data, listId), beforeAnchorAllId);
        const isAnchorGone = anchor?.deprecated_at && anchor.deprecated_by !== CURRENT_USER.get(data, {})?.id;
        if (!entry || !(entry.deprecated_at || isAnchorGone)) return null;
        return { type: 'PLACE_WAS_ARCHIVED', displayString: shorten(entry.displayString, 100) };
      },
      getWarningOfRefusal: (data, { listId, uuid }, _payload, error) => warnOfDroppedMove(findEntry(data, listId, uuid), error),
      getErrorMessage(data, { listId, uuid }) {
        const entry = findEntry(data, listId, uuid);
        if (!entry) return null;
        const displayString = shorten(entry.displayString, 100);
        return { translateId: 'STORE.ERROR_MESSAGES.UPDATE_ENTRY_FAILED', translateValues: { displayString } };
      },
    }),
  } satisfies ActionDefinitions;
};
