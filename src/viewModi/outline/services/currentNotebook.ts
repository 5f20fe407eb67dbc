/*
 * Holds the notebook that is open, with its workspace and what the user may do in it. Opening a
 * notebook closes the previous one, creates a scope for the new one, publishes the list, and then
 * calls the registered followers with that scope. Other services hook in through `whileOpen` and
 * tie their subscriptions to the scope, so these end when the notebook closes. Permissions are
 * loaded separately and stay at "none" until they arrive.
 */
import { hasRight } from '../../../binding/followRight';
import { ObservableValue } from '../../../binding/observableValue';
import { computed, onScopeEnd } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';
import type { List } from '../../../shared/records';
import type { NotebookPermissions, QuilloryCurrentNotebookService } from '../contracts';

/**
 * There is no `access` here, which lets readers tell permissions that have not arrived from those
 * of a notebook that is readable but not editable.
 */
const noPermissions: NotebookPermissions = { workspace: {}, notesList: { updateListEntries: false, deprecateListEntries: false } };

lazyModule('tavrin.viewModi.outline').factory(
  'QuilloryCurrentNotebookService',
  inject(
    ['$rootScope', 'TavrinStore', 'WorkspacesAndListsLiveCache'],
    ($rootScope, TavrinStore, { allWorkspacesById$ }): QuilloryCurrentNotebookService => {
      const root = $rootScope.$new();
      const list$ = ObservableValue<List | null>(null);
      const permissions$ = ObservableValue.withOptions(noPermissions, { distinctUntilChanged: true });
      const selectedWorkspace$ = computed(root, [list$, allWorkspacesById$], (list, byId) => (list && byId[list.workspaceId]) ?? null);
      const followers: Parameters<QuilloryCurrentNotebookService['whileOpen']>[0][] = [];
      let current: { scope: angular.IScope; list: List } | undefined;

      function followPermissions(scope: angular.IScope, { id: listId, workspaceId }: List) {
        let latestLoad = 0;
        // The store rejects if the user has no access.
        const findAccess = (where: { listId?: number; workspaceId: number }) =>
          TavrinStore.access(where)
            .load()
            .catch(() => undefined);
        async function load() {
          // Accesses may change while a load is running. Its result is used only if no later load
          // has begun.
          const own = ++latestLoad;
          const [ofWorkspace, access, updateListEntries, deprecateListEntries] = await Promise.all([
            findAccess({ workspaceId }),
            findAccess({ listId, workspaceId }),
            hasRight(TavrinStore, { listId, workspaceId }, 'updateListEntries'),
            hasRight(TavrinStore, { listId, workspaceId }, 'deprecateListEntries'),
          ]);
          if (own !== latestLoad) return;
          permissions$.setValue({ workspace: { access: ofWorkspace }, notesList: { access, updateListEntries, deprecateListEntries } });
        }
        // Raising the number at the end of the scope invalidates a load still under way, which
        // would otherwise set the permissions of a closed notebook.
        onScopeEnd(scope, TavrinStore.accesses().subscribe(load), () => latestLoad++);
        void load();
      }

      function close() {
        // The scope ends first, so its cleanup runs while the list and the permissions are still
        // set.
        current?.scope.$destroy();
        current = undefined;
        list$.setValue(null);
        permissions$.setValue(noPermissions);
      }

      return {
        list$,
        selectedWorkspace$,
        permissions$,
        directionOfWriting$: computed(root, [selectedWorkspace$], (workspace) =>
          workspace?.settings.quilloryDirectionOfWriting === 'rtl' ? 'rtl' : 'ltr',
        ),
        mayEdit: () => permissions$.getValue().notesList.updateListEntries,
        mayDelete: () => permissions$.getValue().notesList.deprecateListEntries,

        open(owner, list) {
          close();
          const scope = root.$new();
          // This is set before the followers are called, and the list is published before them
          // too, so they find the new notebook in place.
          current = { scope, list };
          list$.setValue(list);
          onScopeEnd(scope, TavrinStore.list({ id: list.id }).subscribe(list$.setValue));
          followPermissions(scope, list);
          for (const follow of followers) follow(scope, list);
          // Wait, because the editors of the screen end after it and still save. By then the next screen may have opened a notebook.
          onScopeEnd(owner, () => setTimeout(() => current?.scope === scope && close(), 1000));
        },
        whileOpen(follow) {
          followers.push(follow);
          // A service created after the notebook was opened is called right away instead of
          // waiting for the next one.
          if (current) follow(current.scope, current.list);
        },
      };
    },
  ),
);
