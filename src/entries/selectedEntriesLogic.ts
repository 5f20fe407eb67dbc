/*
 * Creates the object behind the actions for selected entries. Subscriptions to the collection and
 * the selection keep the observables for list, count, mode and labels current, and a change of the
 * list or the count also renews the labels. The actions do not use these copies of the selection
 * but read flag and UUIDs when they run. A creator has to call `destroy`, or the subscriptions
 * stay active.
 */
import { ignoreCancel } from '../binding/ignoreCancel';
import { ObservableValue } from '../binding/observableValue';
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import type { List } from '../shared/records';
import type { SelectedEntries } from './contracts';
import { loadAllEntries } from './loadAllEntries';

/** Actions on the selected entries of the list page. With "select all" active, the UUIDs are the exceptions. */
module('tavrin.collection.entry').factory(
  'SelectedEntriesLogic',
  inject(
    [
      '$injector',
      '$q',
      '$translate',
      'CollectionService',
      'CollectionServiceSelectedEntries',
      'SharedAppLogic',
      'TavrinStore',
      'tavrinLazyLoad',
      'utils',
    ],
    ($injector, $q, $translate, CollectionService, selection, SharedAppLogic, TavrinStore, { makeDialog }, utils) =>
      (): SelectedEntries => {
        const list$ = ObservableValue(CollectionService.getList());
        const count$ = ObservableValue(0);
        const selectionModeActive$ = ObservableValue(false);
        const [moveEntriesDisplayString$, copyEntriesDisplayString$, listEntryNameForCount$] = ['', '', ''].map((text) =>
          ObservableValue(text),
        );

        // Without a list, the count is 0 and the selection mode is off, and the selection service
        // is not asked.
        function readSelection() {
          const listId = list$.getValue()?.id;
          count$.setValue(listId === undefined ? 0 : selection.countSelectedListEntries({ listId }));
          selectionModeActive$.setValue(listId !== undefined && selection.isEntrySelectionModeActive({ listId }));
        }

        // Holds the functions that end the subscriptions, for `destroy` to call.
        const ends = [
          CollectionService.onSelectedListChanged(() => list$.setValue(CollectionService.getList())),
          // with "select all" active, the count depends on the filter
          CollectionService.onEntryCountsChanged(readSelection),
          selection.onChange(readSelection),
          list$.stream(readSelection),
          ObservableValue.stream([list$, count$], (list, count) => {
            const words = { ...SharedAppLogic.getEntryInterpolateParamsForList(list) };
            // A count of 3 gives the key LIST_ENTRIES.MOVE_ENTRIES_TO_LIST, while 1 and also 0
            // give LIST_ENTRIES.MOVE_ENTRY_TO_LIST.
            const noun = count > 1 ? 'ENTRIES' : 'ENTRY';
            moveEntriesDisplayString$.setValue($translate.instant(`LIST_ENTRIES.MOVE_${noun}_TO_LIST`, words));
            copyEntriesDisplayString$.setValue($translate.instant(`LIST_ENTRIES.COPY_${noun}_TO_LIST`, words));
            listEntryNameForCount$.setValue(utils.getListEntryNameForList({ list, amount: count }));
          }),
        ];

        // The cast hides that there may be no list. The helpers below read its id, so the actions
        // that use them require a selected list.
        const getList = () => list$.getValue() as List;
        const ofList = () => ({ listId: getList().id });
        // `isAll` and `uuids` must be passed on together, because the flag reverses the meaning of
        // the UUIDs. With the UUID of one entry, the selection is that entry if the flag is off,
        // and everything except it if the flag is on.
        const getSelection = () => ({ isAll: selection.getSelectAllFlag(ofList()), uuids: selection.getSelectedListEntryUuids(ofList()) });
        const getFilterTree = () => CollectionService.getFilter()?.buildFilterCriteria();

        function loadSelected() {
          const { isAll, uuids } = getSelection();
          const entries = TavrinStore.entries(ofList());
          // `$q.when` turns either result into a `$q` promise, so that the callbacks of the print
          // actions run in a digest.
          return $q.when(
            isAll ? loadAllEntries(entries, { filter: getFilterTree(), excludeListEntryUUIDs: uuids }) : entries.loadViaUUID({ uuids }),
          );
        }

        function duplicate(list: List, entryNamePlural: string) {
          const { isAll, uuids } = getSelection();
          // Selection and filter are read here, after the user has confirmed, and not when the
          // question was opened.
          const action = TavrinStore.entries({ listId: list.id }).copy({
            listEntryUuids: uuids,
            shouldCopyAll: isAll,
            filter: getFilterTree(),
          });
          const title = $translate.instant('LIST_ENTRIES.COPYING_ENTRIES', { entryNamePlural });
          // The spinner is tied to the dispatched copy action, whose result is passed to it.
          return $injector.get('ToastService').createSpinner(TavrinStore.dispatch(action), { title });
        }

        return {
          list$: list$.readOnly(),
          count$: count$.readOnly(),
          selectionModeActive$: selectionModeActive$.readOnly(),
          moveEntriesDisplayString$,
          copyEntriesDisplayString$,
          listEntryNameForCount$,

          setSelectionModeActive(active) {
            selection.setEntrySelectionModeActive({ ...ofList(), active });
            // Leaving the mode also discards the selection, so the next start does not begin with
            // old entries.
            if (!active) selection.resetSelection(ofList());
          },
          resetSelectedListEntries: () => selection.resetSelection(ofList()),
          reverseSelectedListEntries: () => selection.reverseSelection(ofList()),

          // The same dialog serves for moving and copying, depending on `copyEntries`. The default
          // `{}` allows a call without arguments.
          getMoveEntriesDialog({ copyEntries = false } = {}) {
            const { isAll, uuids } = getSelection();
            const options = {
              list: getList(),
              filter: CollectionService.getFilter(),
              shouldMoveAll: isAll,
              listEntryUuids: uuids,
              copyEntries,
            };
            return makeDialog('tavrin.dialogs', 'MoveEntriesDialog')(options);
          },
          copySelectedListEntries() {
            const list = getList();
            const entryNamePlural = utils.getListEntryNameForList({ list, plural: true });
            const title = $translate.instant('LIST_ENTRIES.DUPLICATE');
            const text = $translate.instant('LIST_ENTRIES.CONFIRM_COPY', { entryNamePlural });
            const question = $injector.get('TavrinConfirmService').confirm({ title, text, okButtonText: title });
            // `duplicate` runs only after confirmation. The list and the name of its entries were
            // fixed before the question was asked.
            return ignoreCancel(question.then(() => duplicate(list, entryNamePlural)));
          },
          // the dialog would interpret a count of 0 as "all entries that match the filter"
          openBulkActionModalForSelectedEntries: (listElement) =>
            count$.getValue() === 0
              ? $q.resolve()
              : ignoreCancel($injector.get('BulkOperationService').openBulkActionModalForSelectedEntries(listElement)),
          // The entries are loaded first, so the dialog opens with complete records instead of
          // UUIDs.
          getPrintEntriesDialog: () =>
            loadSelected().then((listEntries) => makeDialog('tavrin.dialogs', 'PrintEntriesDialog')({ list: getList(), listEntries })),
          // Passes the loaded entries themselves and no filter, since with "select all"
          // `loadSelected` has already applied it.
          getPrintEntriesAsTableDialog: () =>
            loadSelected().then((listEntries) =>
              makeDialog('tavrin.dialogs', 'ListExportDialog')({ mode: 'PDF', list: getList(), filter: null, listEntries }),
            ),
          // With nothing selected, this resolves at once and the bulk service is not called.
          deprecateSelectedListEntries: () =>
            count$.getValue() === 0 ? $q.resolve() : ignoreCancel($injector.get('BulkOperationService').deprecateSelectedListEntries()),

          destroy() {
            // `splice(0)` empties the array while handing out its functions, so a second call of
            // `destroy` does nothing.
            for (const end of ends.splice(0)) end();
          },
        };
      },
  ),
);
