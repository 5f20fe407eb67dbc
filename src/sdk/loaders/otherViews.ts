/*
 * Answers requests for views in two ways. Workspace views follow an offline-first rule that either
 * reads the stored copy or asks the server and keeps the answer. User views are looked up among
 * those already held, and the server is asked for a single one only if none fits. The more
 * specific workspace lookups go through `loaders`, so they follow the same rule as the plain load.
 */
import { sortBy } from 'lodash-es';
import type { AllId, View } from '../../shared/records';
import { hasAllId } from '../hasAllId';
import type { Loaders, LoaderTools } from '../types';
import { makeLoaderRules } from './loaderRules';

const findByAllId = (views: View[], allId: AllId) => views.find((view) => hasAllId(view, allId));

/** Loads the views of workspaces, and the user's views over many lists. */
export default (tools: LoaderTools): Loaders => {
  const { loaders, inMemoryDb, tavrinFetch } = tools;
  const rules = makeLoaderRules(tools);

  const getUserViews = () => Object.values<View>(rules.peek('USER_VIEWS') ?? {});
  /**
   * The server creates a view when it is first opened. It is stored, so that it can be opened again if the connection is lost before
   * the next synchronization.
   */
  const askForUserView = (path: string, options?: { query: Record<string, unknown> }) =>
    rules.askAndKeep<View>(
      () => tavrinFetch.get(path, options),
      (view) => inMemoryDb.update('USER_VIEW', { uuid: view.uuid }, view),
    );

  return {
    WORKSPACE_VIEWS: {
      load: ({ workspaceId }) =>
        rules.offlineFirst<View[]>(
          { workspaceId },
          {
            // The stored copy can contain deprecated views and has no guaranteed order, so both
            // are settled here; the server's answer is passed on as it comes.
            async offline() {
              const views = Object.values<View>(await rules.readFromWorkspace('WORKSPACE_VIEWS', { workspaceId }));
              return sortBy(
                views.filter(({ deprecated_at }) => !deprecated_at),
                'sortOrder',
              );
            },
            server: () =>
              rules.askAndKeep<View[]>(
                () => tavrinFetch.get(tavrinFetch.buildUrl('/workspaces/:workspaceAllId/views', { workspaceAllId: workspaceId })),
                (views) => inMemoryDb.update('WORKSPACE_VIEWS', { workspaceId }, views),
              ),
          },
        ),

      async loadPreferred({ workspaceId }) {
        // `peek` is synchronous and sees only what is loaded, so without this step the last used
        // view could be missed and the first one chosen.
        await inMemoryDb.ensureWorkspaceStateIsLoaded({ workspaceId });
        const lastUsed = rules.peek('LAST_USED_VIEW_UUID_PER_WORKSPACE', { workspaceId });
        const views: View[] = await loaders.WORKSPACE_VIEWS.load({ workspaceId });
        // With views A and B and B last used, the result is B; if the remembered view is gone it
        // is A, and without views it is null.
        return views.find(({ uuid }) => uuid === lastUsed) ?? views[0] ?? null;
      },

      async loadUsingAllId({ workspaceId }, { viewAllId }) {
        const view = findByAllId(await loaders.WORKSPACE_VIEWS.load({ workspaceId }), viewAllId);
        if (!view) throw new Error('View not found');
        return view;
      },
    },

    USER_VIEWS: {
      load: () => rules.cacheOnly(getUserViews),
      loadUsingAllId: async (_identifiers, { viewAllId }) =>
        (await rules.cacheOnly(() => findByAllId(getUserViews(), viewAllId))) ??
        askForUserView(tavrinFetch.buildUrl('users/me/views/:viewAllId', { viewAllId })),
      // A deprecated view of the right type is passed over, so the server gets asked, whereas the
      // lookup by `viewAllId` accepts it.
      loadPreferred: async (_identifiers, { viewType }) =>
        (await rules.cacheOnly(() => getUserViews().find(({ type, deprecated_at }) => type === viewType && !deprecated_at))) ??
        askForUserView('users/me/views/preferred', { query: { viewType } }),
    },
  };
};
