import { isEqual, noop, union } from 'lodash-es';
import { announceWhenSaved } from '../../binding/announceWhenSaved';
import { ignoreCancel } from '../../binding/ignoreCancel';
import type { Injector } from '../../framework/injectables';
import type { List, ListEntry } from '../../shared/records';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';
import { getEntryValue, toEntryValues } from '../../shared/utils/entries/entryValue';

interface Options {
  $injector: Injector;
  list: List;
  listEntry: ListEntry;
  endTitleEdit(): void;
}

/** Actions of the card's menu. The store reports those that fail. */
export function makeCardActions({ $injector, list, listEntry, endTitleEdit }: Options) {
  const TavrinStore = $injector.get('TavrinStore');
  const CollectionService = $injector.get('CollectionService');
  const selection = $injector.get('CollectionServiceSelectedEntries');
  const ToastService = $injector.get('ToastService');
  const { makeDialog } = $injector.get('tavrinLazyLoad');
  const { instant } = $injector.get('$translate');
  const { id: listId } = list;
  const model = TavrinStore.entry({ listId, uuid: listEntry.uuid });
  const entryInterpolateParams = { ...$injector.get('SharedAppLogic').getEntryInterpolateParamsForList(list) };

  const subentriesElement =
    CollectionService.getList()?.id === listId
      ? CollectionService.getElements().find((element) => getElementCategoryName(element, TavrinStore.getEcMap()) === 'Subentries')
      : undefined;
  const getChildren = (entry: ListEntry) => (subentriesElement && getEntryValue(entry, subentriesElement, 'references')) ?? [];

  /** Excludes the entry itself and its ancestors, which would create a cycle. */
  function getChildrenToAdd(entry = listEntry) {
    if (!subentriesElement || selection.getSelectAllFlag({ listId })) return [];
    const excluded = [entry.uuid, ...(getEntryValue(entry, subentriesElement, 'parents') ?? [])];
    return selection.getSelectedListEntryUuids({ listId }).filter((uuid) => !excluded.includes(uuid));
  }

  function changeDefaultTag(change: 'assign' | 'remove') {
    const tag = $injector.get('TavrinUserTagsService').getSingleModeTag();
    if (!listEntry.id || !tag) return undefined;
    endTitleEdit();
    return TavrinStore.dispatch(TavrinStore.userTagAssignments()[change]({ listId, listEntryId: listEntry.id, tagId: tag.id }));
  }

  const getMoveEntryDialog = ({ copyEntries = false } = {}) =>
    makeDialog('tavrin.dialogs', 'MoveEntriesDialog')({ list, listEntryUuids: [listEntry.uuid], copyEntries });

  return {
    entryInterpolateParams,
    deprecateListEntry: () => TavrinStore.dispatch(model.deprecate()),
    restoreListEntry: () => $injector.get('EntryService').restoreEntry(listEntry),

    async deleteListEntry() {
      const isConfirmed = await $injector.get('TavrinConfirmService').confirmAsBoolean({
        title: instant('ENTRY_DELETE_CONFIRMATION.TITLE'),
        text: instant('ENTRY_DELETE_CONFIRMATION.TEXT'),
        okButtonText: instant('BUTTONS.DELETE'),
        okButtonClass: 'tavrin-button-danger',
      });
      if (!isConfirmed) return;
      endTitleEdit();
      await TavrinStore.dispatch(model.delete());
    },

    async duplicateListEntry() {
      const action = TavrinStore.entries({ listId }).copy({ listEntryUuids: [listEntry.uuid], shouldCopyAll: false });
      const title = instant('LIST_ENTRIES.COPYING_ENTRY', entryInterpolateParams);
      await ToastService.createSpinner(TavrinStore.dispatch<ListEntry[]>(action), { title }).then(
        (copies) => void $injector.get('$rootScope').$emit('tavrin-collection-listentries-added', copies),
        noop,
      );
    },

    getMoveEntryDialog,
    openMoveEntryDialog: (options: { copyEntries: boolean }) => ignoreCancel(getMoveEntryDialog(options).then((dialog) => dialog.open())),
    subscribeToEntry: () => $injector.get('SubscriptionService').subscribeMeToEntry(listId, listEntry.id),
    unsubscribeFromEntry: () => $injector.get('SubscriptionService').unsubscribeMeFromEntry(listId, listEntry.id),

    shouldAddSubentriesFilterTermActionBeShown: () => getChildren(listEntry).length > 0,
    addSubentriesFilterTerm() {
      const filter = CollectionService.getFilter();
      if (!subentriesElement || !filter) return;
      const modus = $injector.get('ListFilterTermModus').MODI.EQUALS;
      const term = { modus, ancestorUuid: listEntry.uuid, includeAncestor: true, active: true };
      Object.assign(filter.addTerm(subentriesElement), term);
      filter.filterCriteriaChanged();
    },

    shouldAddSelectedEntriesAsChildrenActionBeShown: () => getChildrenToAdd().length > 0,
    async addSelectedEntriesAsChildren() {
      // The card may not know all children, and the missing ones would lose their parent. So load the stored entry first.
      const stored = TavrinStore.entries({ listId }).loadViaUUID({ uuids: [listEntry.uuid] });
      const [current = listEntry] = await Promise.resolve(stored).catch((): ListEntry[] => []);
      const added = getChildrenToAdd(current);
      if (!subentriesElement || added.length === 0) return;
      const selected = selection.getSelectedListEntryUuids({ listId });
      const update = model.update(toEntryValues(subentriesElement, { references: union(getChildren(current), added) }));
      await announceWhenSaved(
        $injector,
        () => TavrinStore.dispatch(update),
        () => {
          const entry = CollectionService.getDisplayString({ listEntry, list, maxLength: 100, escapeHtmlAndAngular: false });
          const message = instant('ADDDED_SELECTION_AS_SUBENTRIES_SUCCESS', { count: added.length, entry });
          ToastService.create({ type: 'success', message, showOkayButton: true, timeout: 3000 });
          // the user may have selected others in the meantime
          if (isEqual(selection.getSelectedListEntryUuids({ listId }), selected)) selection.resetSelection({ listId });
        },
      );
    },

    async openUserTagsDialog() {
      const dialog = await makeDialog('tavrin.dialogs', 'UserTagsDialog')({ listEntry, showAddonOptionsButton: false });
      await ignoreCancel(dialog.open({ dialogClassNames: ['tavrin-ui-dialog--small'] }));
    },
    assignDefaultUserTag: () => changeDefaultTag('assign'),
    removeDefaultUserTag: () => changeDefaultTag('remove'),
  };
}
