import type { Unsubscribe } from '../../binding/contracts';
import type { Injector } from '../../framework/injectables';
import type { ListEntry } from '../../shared/records';
import type { DialogConfig } from '../contracts';

/** Actions by which users remove a record themselves. What they have typed about it is not offered then. */
const ownRemoval = /^(DEPRECATE|DELETE)_/;

/**
 * Calls back when the record that a dialog is about was removed, or when the user may no longer see it. Notes in the dialog whether the user
 * is removing it.
 */
export function followSubject(
  $injector: Injector,
  dialog: Pick<DialogConfig, 'about' | 'isRemovedByUser'>,
  onRemoved: () => void,
): Unsubscribe {
  const { listId, workspaceId, entryUuid, fieldUuid, viewUuid } = dialog.about ?? {};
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
  const has = (records: readonly { uuid: string }[], uuid: string) => records.some((record) => record.uuid === uuid);
  const uuid = entryUuid ?? fieldUuid ?? viewUuid;
  ends.push(
    TavrinStore.onQueueChange((queue) => {
      dialog.isRemovedByUser ||= queue.some(({ action, identifiers }) => ownRemoval.test(action) && identifiers.uuid === uuid);
    }),
  );
  if (fieldUuid && listId) {
    ends.push(TavrinStore.elements({ listId }).subscribe(({ elements }) => check(has(elements, fieldUuid)), { catchUp: true }));
  } else if (viewUuid && (listId || workspaceId)) {
    const views = listId ? TavrinStore.listViews({ listId }) : TavrinStore.workspaceViews({ workspaceId: workspaceId! });
    let wasThere = false;
    ends.push(
      views.stream((all: readonly { uuid: string }[]) => {
        // the stream may begin before the views have loaded
        if (wasThere) check(has(all, viewUuid));
        wasThere ||= has(all, viewUuid);
      }),
    );
  } else if (entryUuid) {
    ends.push(
      $injector
        .get('$rootScope')
        .$on('tavrin-collection-listentries-deleted', (_event, entries: readonly ListEntry[] | null) =>
          check(!has(entries ?? [], entryUuid)),
        ),
    );
  } else if (workspaceId) {
    const { allWorkspacesById$ } = $injector.get('WorkspacesAndListsLiveCache');
    ends.push(allWorkspacesById$.onChange((byId, former) => check(!former?.[workspaceId] || Boolean(byId[workspaceId]))));
  }
  return stop;
}
