/*
 * Keeps the signed-in user's workspaces and their lists in memory and offers them as observables,
 * lookups and permission checks. The cached records hang on one session object, which is replaced
 * when the sign-in state changes or a failed load is repeated; late results are checked against it
 * or stay in the old one. Root scope events patch the session's workspaces and trigger a change,
 * which queues a refresh that writes the observables. Some observables hold the workspaces after
 * the configured transformation, those with "all" in their names hold them untransformed. Records
 * that are not cached can be loaded singly on request.
 */
import { keyBy, unionBy } from 'lodash-es';
import { ObservableValue } from '../binding/observableValue';
import { computed } from '../binding/screen';
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import type { RootScopeEventName, RootScopeEvents } from '../framework/rootScope';
import { TavrinErrorCodes } from '../shared/errorCodes';
import { CODES, type List, type OwnAccess, type User, type WorkspaceWithLists } from '../shared/records';
import { type Role, roles } from '../shared/roles';
import { ChangeCallbackMixin } from '../shared/utils/changeCallback';
import type { ById, FindParameters } from './contracts';
import { findRecord, gatherSharedLists, putList, putWorkspace, removeList, removeWorkspace } from './liveCacheState';

/** The cached data until the sign-in state changes. Responses that arrive after that are ignored. */
interface Session {
  workspaces: WorkspaceWithLists[];
  /** Workspaces outside the user's own, which were opened by link. */
  publicWorkspaces: WorkspaceWithLists[];
  /**
   * Public lists that loadList() fetched one by one, apart from those inside publicWorkspaces.
   */
  publicLists: List[];
  /**
   * Unset until loaded() first runs. It also resolves when the request for the workspaces fails,
   * so events that wait for it are still applied.
   */
  firstLoad?: Promise<void>;
}
const newSession = (): Session => ({ workspaces: [], publicWorkspaces: [], publicLists: [] });

/** Unknown roles have no permissions. */
function holds(roleId: string | undefined, permissions: Role['permissions']): boolean {
  // An unknown role fails even if no permissions are asked for, although every() alone would
  // return true for an empty array.
  const role = (roles as Record<string, Role | undefined>)[roleId ?? ''];
  return role !== undefined && permissions.every((permission) => role.permissions.includes(permission));
}

/**
 * The first identifier present wins, so { uuid: 'a', shortId: 'b' } gives 'a'. Because of ??, an
 * id of 0 still counts. Without any identifier the result is undefined, which callers must check
 * before they load.
 */
const keyOf = ({ id, uuid, shortId }: FindParameters) => id ?? uuid ?? shortId;

module('kelbro.models').factory(
  'WorkspacesAndListsLiveCache',
  inject(
    ['$rootScope', '$translate', 'TavrinStore', 'AuthenticationService', 'appConfig', 'ListModelService', 'WorkspaceModelService'],
    ($rootScope, $translate, TavrinStore, AuthenticationService, appConfig, ListModelService, WorkspaceModelService) => {
      const { isAuthenticated$, currentUser$ } = AuthenticationService;
      const { onChange, triggerChange } = ChangeCallbackMixin();
      // Async code copies this reference before it waits and compares it afterwards. To invalidate
      // pending work, replace the object; emptying it in place would let old responses through.
      let session = newSession();

      const isLoading$ = ObservableValue(false);
      const hasFailed$ = ObservableValue(false);
      const workspaces$ = ObservableValue.withOptions<WorkspaceWithLists[]>([], { distinctUntilChanged: true });
      const allWorkspaces$ = ObservableValue.withOptions<WorkspaceWithLists[]>([], { distinctUntilChanged: true });
      /** Null until the accesses have been loaded. */
      const rolesByWorkspaceId$ = ObservableValue<ById<string> | null>(null);
      // A plain variable, so a change to it notifies nobody. It is assigned just before
      // rolesByWorkspaceId$, so that whoever reacts to that observable finds matching list roles.
      let rolesByListId: ById<string> = {};

      const lists$ = computed($rootScope, [workspaces$], (workspaces) => workspaces.flatMap(({ lists }) => lists));
      const allLists$ = computed($rootScope, [allWorkspaces$], (workspaces) => workspaces.flatMap(({ lists }) => lists));
      const allWorkspacesById$ = computed($rootScope, [allWorkspaces$], (workspaces): ById<WorkspaceWithLists> => keyBy(workspaces, 'id'));
      const allListsById$ = computed($rootScope, [allLists$], (lists): ById<List> => keyBy(lists, 'id'));
      const workspacesById$ = computed($rootScope, [workspaces$], (workspaces): ById<WorkspaceWithLists> => keyBy(workspaces, 'id'));
      const listsById$ = computed($rootScope, [lists$], (lists): ById<List> => keyBy(lists, 'id'));

      const ownersByWorkspaceId$ = $rootScope.AsyncComputedObservableValue(
        [workspaces$],
        async (workspaces): Promise<ById<User>> => {
          if (!workspaces.length) return {};
          const users = keyBy(await TavrinStore.users().load(), 'id');
          // A workspace whose creator is not among the loaded users gets no entry, so readers must
          // cope with a missing owner.
          return Object.fromEntries(workspaces.flatMap(({ id, created_by }) => (users[created_by] ? [[id, users[created_by]]] : [])));
        },
        {} as ById<User>,
      );
      // The workspaces may be here before the user's language.
      const getNameOfSharedLists = () => $translate.instant('SHARED_LISTS');
      const nameOfSharedLists$ = ObservableValue(getNameOfSharedLists());
      $rootScope.$on('$translateChangeSuccess', () => nameOfSharedLists$.setValue(getNameOfSharedLists()));
      const workspacesWithSharedLists$ = computed(
        $rootScope,
        [workspaces$, rolesByWorkspaceId$, ownersByWorkspaceId$, currentUser$, nameOfSharedLists$],
        (workspaces, rolesByWorkspaceId, owners, currentUser, name) =>
          gatherSharedLists({
            workspaces,
            roles: rolesByWorkspaceId,
            owners,
            sortedWorkspaceIds: currentUser?.settings?.sortedWorkspaceIds,
            name,
          }),
      );

      // Writes to the session it was given, even if that has been replaced meanwhile. A failed
      // request does not reject: it shows in hasFailed$, and the session keeps the workspaces it
      // had.
      async function loadInto(own: Session) {
        // the server would refuse the request of a visitor
        const isVisitor = !isAuthenticated$.getValue() && !(await AuthenticationService.checkAuthenticated());
        if (isVisitor) return;
        try {
          own.workspaces = (await TavrinStore.getWorkspacesWithListsForMe()) ?? [];
        } catch {
          // events can still add workspaces until the load is repeated
          if (own === session) hasFailed$.setValue(true);
        }
      }

      /** Resolves with the session once its workspaces are loaded. If the user changes meanwhile, resolves with the new session. */
      async function loaded(): Promise<Session> {
        const own = session;
        // The promise is stored before anything is awaited, so concurrent callers share one
        // request.
        own.firstLoad ??= loadInto(own);
        await own.firstLoad;
        return own === session ? own : loaded();
      }

      /**
       * Applies an event after the first load and in the order of arrival. Ignores events before the first request, because the load
       * includes them.
       */
      function onEvent<Name extends RootScopeEventName>(
        names: readonly Name[],
        apply: (workspaces: WorkspaceWithLists[], ...payload: RootScopeEvents[Name]) => void,
      ) {
        for (const name of names) {
          $rootScope.$on(name, (_event, ...payload) => {
            // Taken on arrival, so that an event from the previous user's time is dropped below
            // instead of changing the next user's workspaces.
            const own = session;
            // Callbacks on one promise run in the order in which they were added. The workspaces
            // are read only inside the callback, so if two events wait for the load, the second
            // starts from the array that the first has stored.
            void own.firstLoad?.then(() => {
              if (own === session) apply(own.workspaces, ...payload);
            });
          });
        }
      }

      onEvent(['tavrin-workspace-added', 'tavrin-workspace-changed'], (workspaces, workspace) => {
        if (!workspace) return;
        session.workspaces = putWorkspace(workspaces, workspace);
        triggerChange();
      });
      onEvent(['tavrin-workspace-removed'], (workspaces, workspace) => {
        if (!workspace) return;
        session.workspaces = removeWorkspace(workspaces, workspace);
        triggerChange();
      });
      onEvent(['tavrin-list-added', 'tavrin-list-changed'], (workspaces, payload) => {
        if (!payload?.list) return;
        const changed = putList(workspaces, payload.list);
        // Relies on putList() returning the same object for a workspace it did not touch. If that
        // holds at every position, nothing is stored and no refresh is queued.
        if (changed.every((workspace, index) => workspace === workspaces[index])) return;
        session.workspaces = changed;
        triggerChange();
      });
      onEvent(['tavrin-list-removed'], (workspaces, payload) => {
        if (!payload?.list) return;
        session.workspaces = removeList(workspaces, payload.list);
        void TavrinStore.releaseSocketRoom(`tavrin_room_list_${payload.list.id}`);
        triggerChange();
      });

      /** Updates the observables. They keep their last value if a load fails. */
      async function refresh() {
        const own = session;
        // Treats each source by itself: a rejected load neither stops the others nor rejects the
        // Promise.all below, and a result for a replaced session is dropped.
        const update = async <Value>(value: PromiseLike<Value>, set: (value: Value) => void) => {
          try {
            const loadedValue = await value;
            if (own === session) set(loadedValue);
          } catch {
            // the observable keeps its last value
          }
        };
        await Promise.all([
          update(getWorkspacesWithLists(), workspaces$.setValue),
          update(loaded(), ({ workspaces }) => allWorkspaces$.setValue(workspaces)),
          update(TavrinStore.accesses().load(), (accesses) => {
            // Turns the accesses of one type into a lookup: resourceId 7 with roleId 'r' becomes {
            // 7: 'r' }. If a resource occurs twice, the later access wins.
            const rolesOf = (type: OwnAccess['resourceType']): ById<string> =>
              Object.fromEntries(
                accesses.filter(({ resourceType }) => resourceType === type).map(({ resourceId, roleId }) => [resourceId, roleId]),
              );
            rolesByListId = rolesOf(CODES.accessTypes.LIST);
            // A new device has none until the first synchronization. Without roles, all lists would be shown as shared until then.
            rolesByWorkspaceId$.setValue(accesses.length ? rolesOf(CODES.accessTypes.WORKSPACE) : null);
          }),
        ]);
      }

      /** Many events can arrive at once, for example after a synchronization. They share one refresh. */
      let isRefreshRequested = false;
      function requestRefresh() {
        if (isRefreshRequested) return;
        isRefreshRequested = true;
        queueMicrotask(() => {
          // Cleared before the refresh starts, so that a change during a running refresh queues
          // another one instead of being lost.
          isRefreshRequested = false;
          void refresh();
        });
      }

      async function startSession() {
        // Replaced before the values below are reset, because from here on a pending load of the
        // old session can no longer set hasFailed$ or the roles.
        session = newSession();
        hasFailed$.setValue(false);
        rolesByWorkspaceId$.setValue(null);
        const own = session;
        isLoading$.setValue(true);
        await refresh();
        // An outdated call leaves the flag to the newer session. A failed load ends the loading
        // state too, since refresh() swallows the error.
        if (own === session) isLoading$.setValue(false);
      }

      /** Repeats a failed load. */
      async function retry() {
        // startSession() clears hasFailed$ at once, so a second call during the repeated load
        // returns here.
        if (!hasFailed$.getValue()) return;
        const { workspaces } = session;
        // Must not be awaited yet. The call has already installed the new session when it returns,
        // so the next line can put the old workspaces into it before the response replaces them.
        // If the load fails again, they are still there.
        const isRepeated = startSession();
        session.workspaces = workspaces;
        await isRepeated;
      }
      TavrinStore.onConnectionChanged(({ onLine }) => void (onLine && retry()));

      // Signing out starts a session as well; loadInto() then stops early for the visitor and
      // leaves the workspaces empty.
      isAuthenticated$.onChange(startSession);
      if (isAuthenticated$.getValue()) void startSession();
      ObservableValue.when(isAuthenticated$, () => {
        // Links the applied events to the observables: triggerChange() leads to requestRefresh().
        onChange(requestRefresh);
        TavrinStore.accesses().subscribe(requestRefresh);
        computed($rootScope, [currentUser$], (user) => user?.settings?.sortedWorkspaceIds, { distinctUntilChanged: true }).onChange(
          requestRefresh,
        );
      });

      async function getWorkspacesWithLists() {
        const { workspaces } = await loaded();
        return (await appConfig.getInContext('transformWorkspacesWithLists', { workspaces })) ?? workspaces;
      }

      // A list found in both places appears once, as the record from the workspace, because
      // unionBy keeps the first.
      const publicListsOf = ({ publicWorkspaces, publicLists }: Session) =>
        unionBy(
          publicWorkspaces.flatMap(({ lists }) => lists),
          publicLists,
          'uuid',
        );

      async function loadList(key: number | string) {
        // Taken before the request, so a list that arrives after a change of user lands in the
        // abandoned session.
        const own = session;
        const list = await ListModelService.getList(key);
        if (list.isPublic) {
          own.publicLists = unionBy(own.publicLists, [list], 'uuid');
          void TavrinStore.openLink(list.shortId);
        }
        return list;
      }

      async function loadWorkspace(key: number | string): Promise<WorkspaceWithLists> {
        const own = session;
        // If either request fails, the call rejects and no workspace is cached without its lists.
        const [workspace, lists] = await Promise.all([
          WorkspaceModelService.getWorkspace(key),
          WorkspaceModelService.getListsForWorkspace(key),
        ]);
        const withLists = { ...workspace, lists };
        // A workspace without any public list is returned but not kept, so the next getWorkspace()
        // for it loads it again.
        if (lists.some(({ isPublic }) => isPublic)) own.publicWorkspaces = unionBy(own.publicWorkspaces, [withLists], 'uuid');
        return withLists;
      }

      // Searches the user's own lists, then the public ones, then asks the server. With loading
      // turned off or no usable key, a miss is returned instead of thrown. forceReload skips the
      // cache, but only if there is a key.
      async function getList(find: FindParameters, { loadIfNotInCache = true, forceReload = false } = {}) {
        const key = keyOf(find);
        if (forceReload && key != null) return loadList(key);

        const own = await loaded();
        const cached = findRecord(
          own.workspaces.flatMap(({ lists }) => lists),
          find,
        );
        if (cached || !loadIfNotInCache || key == null) return cached;

        const cachedPublic = findRecord(publicListsOf(own), find);
        if (cachedPublic) return cachedPublic;
        console.info('Collection is not cached. Loading it...', key);
        return loadList(key);
      }

      // Returns all workspaces of workspaces$ while the roles are unknown, whereas canPlaceList()
      // refuses in that state. Once they are known, a workspace without a role is left out even if
      // permissions is empty.
      function getWorkspacesWithPermissions({ permissions = [] }: { permissions?: Role['permissions'] } = {}) {
        const rolesByWorkspaceId = rolesByWorkspaceId$.getValue();
        const workspaces = workspaces$.getValue();
        if (!rolesByWorkspaceId) return workspaces;
        return workspaces.filter(({ id }) => holds(rolesByWorkspaceId[id], permissions));
      }

      function canPlaceList({ listId, workspaceId }: { listId: number | undefined; workspaceId: number }) {
        const list = allListsById$.getValue()[listId ?? -1];
        const rolesByWorkspaceId = rolesByWorkspaceId$.getValue();
        if (!list || !rolesByWorkspaceId) return false;
        if (list.workspaceId === workspaceId) return holds(rolesByWorkspaceId[workspaceId], ['reorderListsInWorkspace']);
        // To move list 7 from workspace 1 to workspace 2, the role on list 7 itself decides about
        // leaving; without one, the role in workspace 1 does. The role in workspace 2 must allow
        // creating lists.
        const ownRole = rolesByListId[list.id] ?? rolesByWorkspaceId[list.workspaceId];
        return holds(ownRole, ['moveListToAnotherWorkspace']) && holds(rolesByWorkspaceId[workspaceId], ['createListsInWorkspace']);
      }

      return {
        onChange,
        getWorkspacesWithLists,

        async getWorkspace(find, { loadIfNotInCache = true } = {}) {
          const own = await loaded();
          const cached = findRecord(own.workspaces, find) ?? findRecord(own.publicWorkspaces, find);
          if (cached) return cached;

          const key = keyOf(find);
          if (!loadIfNotInCache || key == null) throw TavrinErrorCodes.NOT_FOUND;
          console.info('Team is not cached, loading it...', key);
          return loadWorkspace(key);
        },

        async getLists({ includePublicLists = false } = {}) {
          const lists = (await getWorkspacesWithLists()).flatMap((workspace) => workspace.lists);
          return includePublicLists ? unionBy(lists, publicListsOf(session), 'uuid') : lists;
        },

        getList,

        // Answers from the transformed workspaces without loading anything, so the result is
        // undefined for a list that is not among them.
        getOrganizationIdForList({ listId }) {
          const list = listsById$.getValue()[listId];
          return list && workspacesById$.getValue()[list.workspaceId]?.organizationId;
        },

        async deprecateList(find) {
          // The dispatch needs the id, but find may hold just a uuid or shortId, so the list is
          // looked up and, if necessary, loaded first.
          const list = await getList(find);
          if (!list) throw TavrinErrorCodes.NOT_FOUND;
          return TavrinStore.dispatch(TavrinStore.list({ id: list.id }).deprecate());
        },

        workspaces$: workspaces$.readOnly(),
        isLoading$: isLoading$.readOnly(),
        hasFailed$: hasFailed$.readOnly(),
        retry,
        allWorkspaces$: allWorkspaces$.readOnly(),
        lists$,
        allLists$,
        allWorkspacesById$,
        allListsById$,
        workspacesById$,
        listsById$,
        workspacesWithSharedLists$,
        getWorkspacesWithPermissions,
        canPlaceList,
        getWorkspacesInWhichWeCanCreateLists: () =>
          getWorkspacesWithPermissions({ permissions: ['createListsInWorkspace'] }).filter(appConfig.get('isWorkspaceFolder')),
      };
    },
  ),
);
