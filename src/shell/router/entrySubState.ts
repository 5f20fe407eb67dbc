import { inject } from '../../framework/injectables';
import { secondPart } from '../../framework/secondPart';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import type { ListEntry } from '../../shared/records';
import { makeDialogSlot } from './dialogSlot';
import { lazyLoad } from './screens';

const leaving = 'globalView:onExit';

const invalidLink = {
  code: TavrinErrorCodes.BAD_REQUEST.code,
  name: 'Invalid link',
  description: 'We have no content to display at this link.',
  descriptionId: 'ERRORS.NOTHING_FOR_LINK',
  statusCode: 400,
};

const activitiesRoom = (list: { id: number }) => `tavrin_room_list_${list.id}_activities`;

/** The state for an entry that is open on top of a page over many lists. Each page has its own state, with a single dialog. */
export function makeEntrySubState() {
  const slot = makeDialogSlot();
  /** The entry whose details the URL shows. */
  let shown: ListEntry | undefined;

  return {
    url: '/i/:listShortId/:entryAllId',
    views: {},
    resolve: {
      lazyLoad: lazyLoad('tavrin.collection.entry'),
      initialList: inject(['$q', '$transition$', 'WorkspacesAndListsLiveCache'], ($q, $transition$, WorkspacesAndListsLiveCache) => {
        const { listShortId } = $transition$.params();
        return listShortId ? WorkspacesAndListsLiveCache.getList({ shortId: listShortId }) : $q.reject(invalidLink);
      }),
      initialListElements: inject(['TavrinStore', 'initialList'], (TavrinStore, initialList) =>
        TavrinStore.elements({ listId: initialList.id }).load(),
      ),
      initialListEntry: inject(['$q', '$transition$', 'TavrinStore', 'initialList'], ($q, $transition$, TavrinStore, initialList) => {
        const { entryAllId } = $transition$.params();
        if (!entryAllId) return $q.reject(invalidLink);
        return TavrinStore.entries({ listId: initialList.id }).loadEntryUsingAllId({ listEntryAllId: entryAllId });
      }),
      setRecentListEntries: inject(['$injector', 'initialListEntry'], ($injector, listEntry) => {
        // runs in the background, because the service may still be loading after a page reload
        Promise.resolve(secondPart($injector))
          .then(() => $injector.get('TavrinRecentListEntriesService').setMostRecentListEntry({ listEntry }))
          .catch(() => {});
      }),
    },

    onEnter: inject(
      [
        '$state',
        '$state$',
        'appConfig',
        'CollectionServiceSelectedEntries',
        'TavrinStore',
        'TavrinUiDialogService',
        'initialList',
        'initialListEntry',
      ],
      ($state, $state$, appConfig, CollectionServiceSelectedEntries, TavrinStore, TavrinUiDialogService, initialList, initialListEntry) => {
        slot.close(leaving);
        shown = initialListEntry;
        slot
          .open(appConfig.getInContext('EntryDetailsDialog', { list: initialList })?.({ list: initialList, listEntry: initialListEntry }), {
            dockableAs: 'entryDetails',
            preferredDockMode: TavrinUiDialogService.dockModes.outerRight,
            onToggle({ isOpen }) {
              // If the user has closed the details, change the URL before the animation, or a tap on the same entry would not open it again.
              // The same click may be opening a dialog.
              if (!isOpen && shown === initialListEntry && !$state.transition)
                $state.go('^', {}, { relative: $state$, custom: { keepsDialogsOpen: true } });
            },
          })
          // a cancelled dialog is not an error, and the others have already been reported
          .catch(() => {});

        CollectionServiceSelectedEntries.replaceSelectionGlobally([
          { listId: initialList.id, selectedUuids: [initialListEntry.uuid], deprecatedEntries: Boolean(initialListEntry.deprecated_at) },
        ]);
        if (appConfig.get('offlineFirst') === false) void TavrinStore.requestSocketRoom(activitiesRoom(initialList));
      },
    ),

    onExit: inject(
      ['$state$', '$transition$', 'appConfig', 'CollectionServiceSelectedEntries', 'TavrinStore', 'initialList'],
      ($state$, $transition$, appConfig, CollectionServiceSelectedEntries, TavrinStore, initialList) => {
        shown = undefined;
        if ($transition$.to().name !== $state$.name) {
          CollectionServiceSelectedEntries.replaceSelectionGlobally();
          slot.close(leaving);
        }
        if (appConfig.get('offlineFirst') === false) void TavrinStore.releaseSocketRoom(activitiesRoom(initialList));
      },
    ),
  };
}
