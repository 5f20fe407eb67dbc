/*
 * Turns key presses on the document into operations on the selected entries of a list, such as
 * opening, renaming, archiving or printing them. A matcher translates the event into a type, which
 * is looked up in a table of actions; a false result leaves the key alone, while a true one or a
 * promise claims it. The selection is kept in a service and not here, so the actions read it again
 * on each key press. The list also comes from a getter, because its record can be replaced while
 * the shortcuts stay registered. Handler and exclusive key access last until the scope ends.
 */
import { dropKeysBeforeQuestion } from '../../binding/keys/dialogKeys';
import { holdKeysDuring } from '../../binding/keys/typeAhead';
import { onScopeEnd } from '../../binding/screen';
import { isControl } from '../../binding/utils/focus';
import type { Injector } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import { listViewModi } from '../../shared/constants/views';
import type { List, ListEntry } from '../../shared/records';
import type { Permission } from '../../shared/roles';
import { restOnEntry } from './restingEntry';

/** Handles the keyboard shortcuts of all list views. Views with their own shortcuts take precedence. */
export function followListShortcuts(scope: angular.IScope, $injector: Injector, getList: () => List) {
  const CollectionService = $injector.get('CollectionService');
  const SelectedEntries = $injector.get('CollectionServiceSelectedEntries');
  const TavrinStore = $injector.get('TavrinStore');
  const TavrinUrlService = $injector.get('TavrinUrlService');
  const utils = $injector.get('utils');

  const ofList = () => ({ listId: getList().id });
  // The result is a promise that the actions chain on. A rejection skips what follows and ends up
  // in the matcher's callback, which swallows it.
  const demand = (permission: Permission) =>
    TavrinStore.currentUser().checkPermissions({ ...ofList(), workspaceId: getList().workspaceId, permissions: [permission] });
  const mayUpdate = () => demand('updateListEntries');
  const mayArchive = () => demand('deprecateListEntries');
  /** Returns the UUID of the selected entry, if exactly one is selected and "select all" is off. */
  const findOnlyUuid = () => {
    const uuids = SelectedEntries.getSelectedListEntryUuids(ofList());
    // No selection, several entries and "select all" all give undefined here. Actions that must
    // tell these cases apart look at the selection again.
    return uuids.length === 1 && !SelectedEntries.getSelectAllFlag(ofList()) ? uuids[0] : undefined;
  };
  const findVisible = (uuid: string) => CollectionService.getVisibleEntries().find((entry) => entry.uuid === uuid);

  // The order matters: permission first, then the question to the user, then the change. A
  // rejection at one step skips the later ones, so the selection moves only after the dispatch has
  // succeeded.
  async function archiveEntry(listEntry: ListEntry, replacementUuid: string | undefined) {
    const { uuid } = listEntry;
    await mayArchive();
    await $injector.get('TavrinConfirmService').confirmDeprecateListEntries({
      entryNamePlural: utils.getListEntryNameForList({ list: getList(), plural: true }),
      displayString: CollectionService.getDisplayString({ listEntry, list: getList(), escapeHtmlAndAngular: false }),
    });
    await TavrinStore.dispatch(TavrinStore.entry({ ...ofList(), uuid }).deprecate({ deprecated_at: new Date().toISOString() }));
    // Without a replacement the list of selected UUIDs is empty, which is the case when the
    // archived entry was the only visible one.
    SelectedEntries.replaceSelection({ ...ofList(), selectedUuids: replacementUuid ? [replacementUuid] : [], isAfterRemoval: true });
  }

  /** Actions return false to leave the key to the browser. */
  const actions: Record<string, () => boolean | angular.IPromise<unknown>> = {
    SELECT_ALL() {
      SelectedEntries.setSelectAllFlag({ ...ofList(), selectAll: true, resetSelection: true });
      return true;
    },
    CLEAR() {
      // Read before the resets below, because afterwards the last selected entry could no longer
      // be found. Under "select all" no single entry counts as the latest.
      const latest = SelectedEntries.getSelectAllFlag(ofList()) ? undefined : SelectedEntries.getSelectedListEntryUuids(ofList()).at(-1);
      if (latest) restOnEntry(latest, getList(), SelectedEntries);
      SelectedEntries.resetSelection(ofList());
      SelectedEntries.setEntrySelectionModeActive({ ...ofList(), active: false });
      SelectedEntries.resetElementSelection(ofList());
      const viewType = CollectionService.getView()?.type;
      const isEntryOpen = Boolean($injector.get('$state').params.entryAllId);
      // wikis and outlines always show an entry
      if (isEntryOpen && viewType !== listViewModi.WIKI && viewType !== listViewModi.OUTLINE) TavrinUrlService.goToViewState({});
      return true;
    },
    INLINE_EDIT_OR_BULK_ACTION() {
      const uuid = findOnlyUuid();
      const mayBeBulk = $injector.get('appConfig').get('supportsListEntryBulkActions');
      // With three entries selected and bulk actions supported, the action goes on without a UUID
      // and opens the bulk dialog. With nothing selected, or without that support, the key is left
      // alone.
      if (!uuid && (!mayBeBulk || SelectedEntries.countSelectedListEntries(ofList()) <= 1)) return false;
      const permitted = mayUpdate();
      const outcome = permitted.then(() => {
        if (!uuid) return $injector.get('BulkOperationService').openBulkActionModalForSelectedEntries();
        // The permission check is asynchronous, so the entry may have left the visible entries in
        // the meantime.
        if (!findVisible(uuid)) return undefined;
        const card = document.querySelector(`.tavrin-badge[list-entry-uuid="${CSS.escape(uuid)}"]`);
        if (card) jQuery(card).trigger('tavrin-badge-go-into-title-edit-mode');
      });
      // keep key presses in the meantime for the title or the dialog; once open, the dialog holds them itself
      holdKeysDuring(() => permitted.catch(() => false));
      return outcome;
    },
    OPEN_DETAILS_VIEW() {
      const uuid = findOnlyUuid();
      if (!uuid) return false;
      // An entry outside the visible ones has no record here to take a short ID from, so its UUID
      // goes into the URL instead.
      TavrinUrlService.goToEntryState({ entryAllId: findVisible(uuid)?.shortId ?? uuid });
      return true;
    },
    DELETE() {
      const uuid = findOnlyUuid();
      const visible = CollectionService.getVisibleEntries();
      const position = visible.findIndex((entry) => entry.uuid === uuid);
      const isNothingSelected =
        !SelectedEntries.getSelectAllFlag(ofList()) && SelectedEntries.getSelectedListEntryUuids(ofList()).length === 0;
      // A single selected entry must be visible, as its record and neighbours are taken from the
      // visible entries. Otherwise some selection is enough, and the bulk service handles it.
      if (uuid ? position === -1 : isNothingSelected) return false;
      // The neighbour is chosen before the entry disappears. With A, B and C visible, archiving B
      // selects C, and archiving C selects B, since nothing follows it.
      const archived = uuid
        ? archiveEntry(visible[position], (visible[position + 1] ?? visible[position - 1])?.uuid)
        : mayArchive().then(() => $injector.get('BulkOperationService').deprecateSelectedListEntries());
      dropKeysBeforeQuestion(archived);
      return archived;
    },
    PRINT_LIST() {
      const list = getList();
      const { makeDialog } = $injector.get('tavrinLazyLoad');
      const { entryAllId } = $injector.get('$state').params;
      if (entryAllId && CollectionService.getView()?.type === listViewModi.WIKI) {
        // the user sees one entry as a page, and means that page
        return TavrinStore.entries(ofList())
          .loadEntryUsingAllId({ listEntryAllId: entryAllId })
          .then((entry) => makeDialog('tavrin.dialogs', 'PrintEntriesDialog')({ list, listEntries: [entry] }))
          .then((dialog) => dialog.open());
      }
      const filter = CollectionService.getFilterFor({ listId: list.id });
      return makeDialog('tavrin.dialogs', 'ListExportDialog')({ list, mode: 'PDF', filter }).then((dialog) => dialog.open());
    },
  };

  const matcher = $injector.get('TavrinShortcutLogic')(
    'global-list-shortcuts',
    () => 'globalListScope',
    () => true,
    ({ type }, event) => {
      // Enter activates the button or link that has the focus
      if (event.key === 'Enter' && isControl(event.target)) return;
      // A type without an action gives undefined, which is treated like false.
      const outcome = actions[type]?.();
      if (!outcome) return;
      // This has to happen while the event is being handled, so it cannot wait for the promise.
      // The key is therefore claimed even if permission is refused later.
      event.preventDefault();
      // the user has no permission or has cancelled: nothing changes
      if (outcome !== true) outcome.catch(() => {});
      // The handler runs outside Angular's digest, so changes made by the action would otherwise
      // not show until some other digest.
      scope.$applyAsync();
    },
  );
  matcher.requestExclusiveKeyAccess();
  const $document = $injector.get('$document');
  // The namespace lets the cleanup below remove this handler without touching other keydown
  // handlers on the document.
  $document.on('keydown.globalListScope', matcher.handleKey);
  onScopeEnd(scope, () => {
    $document.off('keydown.globalListScope');
    matcher.releaseExclusiveKeyAccess();
  });
}
