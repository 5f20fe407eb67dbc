import { debounce } from 'lodash-es';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import type { ListFilter } from '../../collection/contracts';
import { type Injector, inject, local } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { List, ListElement, ListEntry } from '../../shared/records';
import type { TextId } from '../../shared/textIds';
import { validateParameters } from '../../shared/utils/validateParameters';
import { isInArchive } from '../../shared/utils/views/listData';
import { findArchivePosition, makeArchive } from './archive';

const filterDebounceMilliseconds = 500;

/** Makes a filter for this dialog, which never changes the filter of the list page. */
function makeLocalFilter(scope: angular.IScope, $injector: Injector, list: List, listElements: ListElement[]) {
  const CollectionService = $injector.get('CollectionService');
  const makeDefault = () => $injector.get('DefaultListFilter')($injector.get('AuthenticationService').currentUser, list, listElements);
  const localFilter$ = ObservableValue<{ filter: ListFilter }>({ filter: makeDefault() });
  // Wrap the filter, because the filter dialog passes the same object again after changing it.
  const setFilterSoon = debounce((filter: ListFilter) => scope.$apply(() => localFilter$.setValue({ filter })), filterDebounceMilliseconds);
  onScopeEnd(scope, setFilterSoon.cancel);

  // The list page only has the saved filters of its own list.
  const savedFilters$ = ObservableValue<ListFilter[]>([]);
  if (CollectionService.getList()?.id === list.id) {
    const takeSavedFilters = () => savedFilters$.setValue(CollectionService.getSavedFilters());
    takeSavedFilters();
    onScopeEnd(scope, CollectionService.onSavedFiltersChanged(takeSavedFilters));
    $injector
      .get('FilterDialogService')
      .loadSavedFilters()
      .catch((error) => console.warn('The saved filters could not be loaded.', error));
  }

  return {
    localFilter$,
    clearFilter() {
      setFilterSoon.cancel();
      localFilter$.setValue({ filter: makeDefault() });
    },
    getFilterDialog: () =>
      $injector.get('tavrinLazyLoad').makeDialog('tavrin.dialogs', 'SelectedFilterDialog')({
        list,
        listElements,
        filter: localFilter$.getValue().filter,
        savedFilters$,
        onFilterChanged: (filter) => filter && setFilterSoon(filter),
      }),
  };
}

lazyModule('tavrin.dialogs').factory(
  'ListArchiveDialog',
  inject(
    [
      '$injector',
      '$translate',
      'BulkOperationService',
      'CollectionService',
      'CollectionServiceSelectedEntries',
      'SharedAppLogic',
      'tavrinIsOnMobile',
      'TavrinStore',
      'TavrinUiDialogService',
      'utils',
    ],
    (
      $injector,
      $translate,
      BulkOperationService,
      CollectionService,
      selection,
      SharedAppLogic,
      tavrinIsOnMobile,
      TavrinStore,
      TavrinUiDialogService,
      utils,
    ) =>
      (parameters) => {
        validateParameters(parameters, { list: { type: 'object' } });
        const { list } = parameters;
        const listId = list.id;
        const entryWords = SharedAppLogic.getEntryInterpolateParamsForList(list);
        const text = (id: TextId, values?: object) => $translate.instant(id, { ...entryWords, ...values });
        const resolve = {
          listElements: async () =>
            CollectionService.getList()?.id === listId ? CollectionService.getElements() : TavrinStore.elements({ listId }).load(),
          cards: () => $injector.get('tavrinLazyLoad').load('tavrin.collection.entry'),
        };

        return TavrinUiDialogService.createDialog({
          title: text('LIST_ARCHIVE_DIALOG.TITLE'),
          isForm: false,
          templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-list-archive-dialog',
          resolve,
          controller: inject(['$element', '$scope', local(resolve, 'listElements')], ($element, $scope, listElements) => {
            const entries = TavrinStore.entries({ listId });
            const { localFilter$, clearFilter, getFilterDialog } = makeLocalFilter($scope, $injector, list, listElements);
            const listEntries: ListEntry[] = [];
            const archive = makeArchive($scope, {
              listId,
              entries,
              selection,
              getFilterTree: () => localFilter$.getValue().filter.buildFilterCriteria(),
              onCounted() {
                listEntries.length = 0;
                $element.find('.tavrin-list-archive__cards').trigger($injector.get('TavrinScrollableBadgesInterface').events.rerender);
              },
            });
            const { total$, filteredTotal$, deletionCount$, restoralCount$ } = archive;
            onScopeEnd($scope, localFilter$.stream(archive.reload), entries.onReloadNeeded(archive.reload));

            const actionText = (id: TextId, count$: typeof deletionCount$) =>
              computed($scope, [count$], (count) =>
                text(id, { count, entryName: utils.getListEntryNameForList({ list, plural: count !== 1 }) }),
              );
            const explanation = text('LIST_ARCHIVE_DIALOG.ARCHIVE_EXPLANATION', { key: '$1', hasKeyboard: !tavrinIsOnMobile });
            const [textBeforeKey, textAfterKey] = explanation.split('$1');

            expose($scope, {
              ...archive,
              list,
              entryWords,
              textBeforeKey,
              textAfterKey,
              filterText$: computed($scope, [total$, filteredTotal$], (count, filteredCount) =>
                text(count === filteredCount ? 'ENTRIES_COUNT' : 'FILTERED_ENTRIES_COUNT', { count, filteredCount }),
              ),
              restoreText$: actionText('LIST_ENTRIES.RESTORE_ENTRIES', restoralCount$),
              deleteText$: actionText('LIST_ENTRIES.DELETE_ENTRIES', deletionCount$),
              getFilterDialog,
              clearFilter,
              restoreSelectedEntries: () =>
                ignoreCancel(
                  archive.restore((listEntryUuids) => {
                    const moved = listEntries.find((entry) => entry?.isMoved && listEntryUuids.includes(entry.uuid));
                    return moved
                      ? $injector.get('EntryService').restoreEntry(moved)
                      : BulkOperationService.restoreListEntries({ list, listEntryUuids });
                  }),
                ),
              deleteSelectedEntries: () =>
                ignoreCancel(archive.remove((listEntryUuids) => BulkOperationService.deleteListEntries({ list, listEntryUuids }))),

              listEntries,
              cardsConfig: {
                tavrinBadge$: ObservableValue({
                  list,
                  maxListElements: 4,
                  imagePosition: 'right',
                  openAsModal: true,
                  checkboxPosition: 'none',
                }),
              },
              getFilter: () => localFilter$.getValue().filter,
              loadListEntries: archive.loadEntries,
              isListEntryValid: (entry: ListEntry) => entry.listId === listId && isInArchive(entry),
              findIndexOfListEntry: (entry: ListEntry) => findArchivePosition(listEntries, entry),
              onListEntriesTotalChanged: archive.changeTotal,
              reloadScrollableBadges: archive.reload,
            });
          }),
        });
      },
  ),
);
