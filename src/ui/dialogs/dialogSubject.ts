import type { Unsubscribe } from '../../binding/contracts';
import type { Injector } from '../../framework/injectables';
import type { ListEntry } from '../../shared/records';
import type { DialogConfig } from '../contracts';

/** Actions by which users remove a record themselves. What they have typed about it is not offered then. */
const ownRemoval = /^(DEPRECATE|DELETE)_/;

/**
 * Calls back when the record that a dialog is about was removed, or when the user may no longer see it or lacks the permission that the dialog
 * needs. Notes in the dialog whether the user is removing it.
 */
export function followSubject(
  $injector: Injector,
  dialog: Pick<DialogConfig, 'about' | 'isRemovedByUser'>,
  onRemoved: () => void,
): Unsubscribe {
  const { listId, workspaceId, entryUuid, fieldUuid, viewUuid, permission } = dialog.about ?? {};
  const TavrinStore = $injector.get('TavrinStore');
  const ends: Unsubscribe[] = [];
  const stop = () => {
    for (const end of ends.splice(0)) end();
  };
  const check = (isThere: boolean) => {
    if (isThere || ends.length === 0) return;
    stop();
    onRemoved();
  };
  /** Ignores that something is missing before it has loaded. */
  const makeCheck = () => {
    let wasThere = false;
    return (isThere: boolean) => {
      if (wasThere) check(isThere);
      wasThere ||= isThere;
    };
  };
  const has = (records: readonly { uuid: string }[], uuid: string) => records.some((record) => record.uuid === uuid);
  const uuid = entryUuid ?? fieldUuid ?? viewUuid;
  ends.push(
    TavrinStore.onQueueChange((queue) => {
      dialog.isRemovedByUser ||= queue.some(({ action, identifiers }) => ownRemoval.test(action) && identifiers.uuid === uuid);
    }),
  );
  const { allListsById$, allWorkspacesById$ } = $injector.get('WorkspacesAndListsLiveCache');
  if (permission) {
    const place = { listId, workspaceId: workspaceId ?? allListsById$.getValue()[listId!]?.workspaceId };
    ends.push(
      TavrinStore.currentUser()
        .hasPermissionsStream({ ...place, permissions: [permission] })
        .subscribe(makeCheck()),
    );
  }
  if (fieldUuid && listId) {
    ends.push(TavrinStore.elements({ listId }).subscribe(({ elements }) => check(has(elements, fieldUuid)), { catchUp: true }));
  } else if (viewUuid && (listId || workspaceId)) {
    const views = listId ? TavrinStore.listViews({ listId }) : TavrinStore.workspaceViews({ workspaceId: workspaceId! });
    const checkView = makeCheck();
    ends.push(views.stream((all: readonly { uuid: string }[]) => checkView(has(all, viewUuid))));
  } else if (entryUuid) {
    ends.push(
      $injector
        .get('$rootScope')
        .$on('tavrin-collection-listentries-deleted', (_event, entries: readonly ListEntry[] | null) =>
          check(!has(entries ?? [], entryUuid)),
        ),
    );
  } else if (workspaceId) {
    ends.push(allWorkspacesById$.onChange((byId, former) => check(!former?.[workspaceId] || Boolean(byId[workspaceId]))));
  }
  return stop;
}
