/*
 * Moves one entry together with its whole subtree to another list, giving each moved entry a new
 * uuid and deprecating the sources. It first loads the entries below and a mapping between the
 * elements of both lists. If the mapping leaves elements in question, a dialog takes over;
 * otherwise the side effects are confirmed, if there are any, and the store gets a single command.
 */
import { v4 as createUuid } from 'uuid';
import { ignoreCancel } from '../../binding/ignoreCancel';
import type { Injector } from '../../framework/injectables';
import type { List, ListEntry } from '../../shared/records';
import { loadEntriesBelow } from '../entriesBelow';
import { countLostDependencies, findElementsInQuestion, loadElementMapping, willStandSideBySide } from './elementMapping';

/**
 * Moves the subentries too, since they would be archived otherwise. The user is asked before that, and before dependencies are lost.
 * Returns false if the user cancels.
 */
export async function moveToList($injector: Injector, entry: ListEntry, list: List, targetList: List): Promise<boolean> {
  const TavrinStore = $injector.get('TavrinStore');
  const below = await loadEntriesBelow($injector, list, [entry]);
  const mapping = await loadElementMapping($injector, list, targetList);
  // This branch ends here: neither the confirmation nor the dispatch below runs after the dialog,
  // and its result is reduced to a boolean.
  if (findElementsInQuestion($injector, mapping, [entry, ...below]).length > 0) {
    const dialog = await $injector.get('tavrinLazyLoad').makeDialog('tavrin.dialogs', 'MoveEntriesDialog')({
      list,
      listEntryUuids: [entry.uuid],
      targetList,
    });
    return Boolean(await ignoreCancel(dialog.open()));
  }
  const { instant } = $injector.get('$translate');
  const lostDependencyCount = countLostDependencies($injector, mapping, [entry, ...below]);
  // An effect that does not apply leaves false, which the filter drops. With two subentries and
  // nothing else, one sentence remains and the user is asked; without any effect the entry moves
  // without a question.
  const effects = [
    below.length > 0 && instant('MOVE_ENTRIES.SUBENTRIES_GO_ALONG', { count: below.length }),
    willStandSideBySide($injector, mapping, [entry, ...below]) && instant('MOVE_ENTRIES.SIDE_BY_SIDE'),
    lostDependencyCount > 0 && instant('MOVE_ENTRIES.LOST_DEPENDENCIES', { count: lostDependencyCount }),
  ].filter(Boolean);
  if (effects.length > 0) {
    const isConfirmed = await $injector.get('TavrinConfirmService').confirmAsBoolean({
      title: instant('MOVE_ENTRIES.CONFIRM_TITLE', { list: targetList.name }),
      text: effects.join(' '),
      okButtonText: instant('LIST_ENTRIES.MOVE_ENTRY'),
    });
    if (!isConfirmed) return false;
  }
  // The list of uuids and the map of new uuids come from the same array, so no moved entry lacks
  // its new uuid.
  const listEntryUuids = [entry, ...below].map(({ uuid }) => uuid);
  await TavrinStore.dispatch(
    TavrinStore.entries({ listId: entry.listId }).moveListEntriesToList({
      targetListId: targetList.id,
      listEntryUuids,
      listEntryUuidMap: Object.fromEntries(listEntryUuids.map((uuid) => [uuid, createUuid()])),
      suggestionsMap: mapping.suggestionsMap,
      deprecateSourceEntries: true,
    }),
  );
  return true;
}
