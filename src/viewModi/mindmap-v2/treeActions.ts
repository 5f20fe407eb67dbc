import { v4 as createUuid } from 'uuid';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { holdKeysDuring } from '../../binding/keys/typeAhead';
import type { Injector } from '../../framework/injectables';
import type { List, ListEntry, Uuid } from '../../shared/records';
import { toEntryValues } from '../../shared/utils/entries/entryValue';
import { isFilterEmpty } from '../../shared/utils/filters/filterTrees';
import { moveBranch } from './geometry';
import type { MapState } from './mapState';
import { descendantsOf, type MapNode, toNode } from './mapTree';
import { findPositionForEntry } from './placement';

export type TreeActions = ReturnType<typeof makeTreeActions>;

/**
 * The changes that a mind map makes to its entries. None of them rejects: the store reports a failed action and reverts it. `editNewNode`
 * resolves when the title of the new node can be typed, or with false if it is not shown.
 */
export function makeTreeActions($injector: Injector, map: MapState, editNewNode: (uuid: Uuid) => Promise<boolean>) {
  const TavrinStore = $injector.get('TavrinStore');
  const listId = map.list$.getValue().id;
  const getField = map.subentriesElement$.getValue;
  const modelOf = (uuid: Uuid) => TavrinStore.entry({ listId, uuid });
  const warnOnFailure =
    <Values extends unknown[]>(action: (...values: Values) => Promise<void>) =>
    (...values: Values) =>
      action(...values).catch((error) => console.warn('The mind map could not be changed.', error));

  async function makeNewEntry(): Promise<Partial<ListEntry> & { uuid: Uuid }> {
    const listEntry = { listId, uuid: createUuid() };
    const filter = map.filterTree$.getValue();
    if (isFilterEmpty(filter)) return listEntry;
    const userId = $injector.get('AuthenticationService').currentUser?.id;
    return TavrinStore.entries({ listId }).tryToMatchFilter({ listEntry, filter, userId });
  }

  /** Adds a child in a list that takes its entries through a form. */
  async function addChildThroughForm(list: List, parent?: MapNode) {
    const created = await ignoreCancel(
      $injector.get('EntryService').openCreateEntryDialogForList({
        list,
        filterTree: map.filterTree$.getValue(),
        entryPrototype: parent ? {} : toEntryValues(getField(), { connected: true }),
      }),
    );
    if (created && parent) await attach(toNode(created, getField()), map.tree$.getValue().get(parent.uuid) ?? parent);
  }

  /** Adds a top-level node if there is no parent. The map positions the node as soon as the store reports it. */
  async function addChild(parent?: MapNode) {
    const list = map.list$.getValue();
    if ($injector.get('EntryService').useDialogForCreationOfEntriesInList({ list })) return addChildThroughForm(list, parent);
    holdKeysDuring(() => createChild(parent));
  }

  async function createChild(parent?: MapNode) {
    const entry = await makeNewEntry();
    if (parent) {
      await TavrinStore.dispatch(modelOf(parent.uuid).createSubentry({ subentry: entry, listElementUuid: getField().uuid }));
      map.setCollapsed(parent.uuid, false);
    } else {
      await TavrinStore.dispatch(modelOf(entry.uuid).create({ ...entry, ...toEntryValues(getField(), { connected: true }) }));
    }
    return editNewNode(entry.uuid);
  }

  /** Removes the entry from its parent, which makes it unconnected, and then sets the flag. */
  async function moveToTopLevel({ uuid, ancestors }: MapNode, connected: boolean, transactionId?: string) {
    const field = getField();
    const parentUuid = ancestors.at(-1);
    // The map does not contain the parent of an unconnected entry.
    const parent = parentUuid && (map.tree$.getValue().get(parentUuid) ?? toNode(await modelOf(parentUuid).load(), field));
    await TavrinStore.useOrCreateTransaction(transactionId, async ({ transactionId }) => {
      if (parent) {
        const references = parent.children.filter((child) => child !== uuid);
        await TavrinStore.dispatch(modelOf(parent.uuid).update(toEntryValues(field, { references })), { transactionId });
      }
      await TavrinStore.dispatch(modelOf(uuid).update(toEntryValues(field, { connected })), { transactionId });
    });
  }

  /** Makes a node the last child of the parent, or a top-level node. It need not be on the map. A single undo also reverts its position. */
  async function attach(node: MapNode, parent?: MapNode) {
    await map.layout.savePending();
    await TavrinStore.runInTransaction(async ({ transactionId }) => {
      if (parent) {
        const references = [...new Set([...parent.children, node.uuid])];
        await TavrinStore.dispatch(modelOf(parent.uuid).update(toEntryValues(getField(), { references })), { transactionId });
      } else {
        await moveToTopLevel(node, true, transactionId);
      }
      const context = map.getPlacementContext();
      const descendants = descendantsOf(context.tree, node);
      const offset = findPositionForEntry(node.uuid, parent, context, descendants);
      await map.layout.changeInTransaction(
        { nodePositions: moveBranch(context.positions, node.uuid, descendants, offset) },
        { transactionId },
      );
    });
  }

  async function removeFromMap({ uuid, children }: MapNode) {
    const $translate = $injector.get('$translate');
    const isConfirmed =
      children.length === 0 ||
      (await $injector.get('TavrinConfirmService').confirmAsBoolean({
        title: $translate.instant('MINDMAP_VIEW.VIEW_CONTENT.REMOVE_BRANCH_CONFIRM_TITLE'),
        text: $translate.instant('MINDMAP_VIEW.VIEW_CONTENT.DISCONNECT_BRANCH_TEXT'),
        okButtonClass: 'tavrin-button-primary',
        okButtonText: $translate.instant('MINDMAP_VIEW.VIEW_CONTENT.REMOVE_BRANCH'),
      }));
    // Another user may have moved the node while the question was open.
    const node = map.tree$.getValue().get(uuid);
    if (isConfirmed && node) await moveToTopLevel(node, false);
  }

  return { addChild: warnOnFailure(addChild), attach: warnOnFailure(attach), removeFromMap: warnOnFailure(removeFromMap) };
}
