/*
 * Shows what a user has archived, in three components for entries, lists and workspaces, with a
 * fourth for the loading state. Each archive takes its search text from a `query$` binding and
 * follows it through `afterPause`. Entries are searched on the server for each new text, whereas
 * lists and workspaces are loaded once by `loadOnce` and filtered on the device. Restored or
 * deleted lists and restored workspaces are taken out of the loaded items, and the displayed rows
 * follow from that.
 */
import { debounce } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { type Injector, inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { List, ListEntry, WorkspaceWithLists } from '../../shared/records';
import { isFoundBy } from '../../shared/utils/foldText';
import { unescapeHtml } from '../../shared/utils/html';

interface Bindings {
  query$: ReadOnlyObservableValue<string>;
}

/** Follows the trimmed search text. The first value comes at once, and later ones after a pause. */
function afterPause(scope: angular.IScope, query$: Bindings['query$'], pause: number) {
  const delivered$ = ObservableValue(query$.getValue().trim());
  // Reads the text when the pause is over, not when it was scheduled. With a pause of 500, typing
  // "a", "ab" and "abc" in quick succession delivers just "abc".
  const deliver = debounce(() => delivered$.setValue(query$.getValue().trim()), pause);
  // Without the cancelling, a delivery that is still waiting would arrive after the scope has
  // ended and could start a search.
  onScopeEnd(scope, query$.onChange(deliver), deliver.cancel);
  return delivered$;
}

const matches = ({ name }: { name: string }, query: string) => isFoundBy(query, name);

/** Loads the items once. Reports a failure instead of showing an empty archive. */
function loadOnce<Item>(load: () => PromiseLike<Item[]>) {
  const items$ = ObservableValue<Item[]>([]);
  const state$ = ObservableValue<'loading' | 'loaded' | 'failed'>('loading');
  load().then(
    (items) => {
      // The items are set before the state, so whoever reacts to `loaded` already finds them.
      items$.setValue(items);
      state$.setValue('loaded');
    },
    () => state$.setValue('failed'),
  );
  // The items are handed out writable, because the archives remove from them what has been
  // restored or deleted.
  return { items$, state$ };
}

/**
 * The toast offers a button that calls `open`, so the user can go straight to what has come back.
 */
function showRestored($injector: Injector, title: string, open: () => unknown) {
  $injector.get('ToastService').create({
    type: 'success',
    title,
    showOkayButton: true,
    showCustomButton: true,
    customButtonIcon: 'tvi tvi-link',
    customButtonTitle: $injector.get('$translate').instant('BUTTONS.OPEN'),
    onCustomButtonClicked: open,
  });
}

/**
 * `idle` is for the entry search before its first request. Archives that use `loadOnce` start with
 * `loading`.
 */
type State = 'idle' | 'loading' | 'loaded' | 'failed';

lazyModule('tavrin.user.profile')
  /** Tells the user that an archive is loading, empty or could not be loaded. */
  .component('tavrinArchiveState', {
    templateUrl: '/lazy-modules/tavrin.user.profile/archive-state',
    controller: inject(['$attrs', '$scope', 'tavgularComponentBindings'], ($attrs, $scope, tavgularComponentBindings) => {
      type StateBindings = { state$: ReadOnlyObservableValue<State>; isEmpty$: ReadOnlyObservableValue<boolean> };
      const { state$, isEmpty$ } = tavgularComponentBindings<StateBindings>($scope, $attrs, { state$: '<', isEmpty$: '$' });
      expose($scope, { state$, isEmpty$ });
    }),
  })
  .component('tavrinUserEntryArchive', {
    templateUrl: '/lazy-modules/tavrin.user.profile/user-entry-archive',
    controller: inject(
      ['$attrs', '$scope', 'EntryService', 'tavgularComponentBindings', 'TavrinStore', 'WorkspacesAndListsLiveCache'],
      ($attrs, $scope, EntryService, tavgularComponentBindings, TavrinStore, { listsById$, workspacesById$ }) => {
        // The pause is longer than in the other archives, because here each delivered text costs a
        // request.
        const query$ = afterPause($scope, tavgularComponentBindings<Bindings>($scope, $attrs, { query$: '<' }).query$, 500);
        // The query is kept with its entries, so that `loadMore` continues the search that is on
        // the screen even if the text has changed since.
        const results$ = ObservableValue({ query: '', entries: [] as ListEntry[], hasMore: false });
        const state$ = ObservableValue<State>('idle');
        // Answers can arrive in a different order from their requests. If request 1 for "ab"
        // answers after request 2 for "abc" has been sent, 1 is no longer the newest number and
        // its answer is dropped.
        let newestRequest = 0;

        // Pass an empty array as `shown` to start afresh, or the entries on the screen to get
        // more. Those are excluded by their uuid and then put before the new ones: with 12 shown,
        // the next request asks for 12 others and the result can grow to 24.
        async function search(query: string, shown: ListEntry[]) {
          const request = ++newestRequest;
          state$.setValue('loading');
          try {
            const { listEntries, thereAreMoreResults } = await TavrinStore.globalEntries().search({
              query,
              searchInArchive: true,
              loadFromCache: false,
              limit: 12,
              excludeListEntryUUIDs: shown.map(({ uuid }) => uuid),
              includeRelatedLists: false,
              includeRelatedWorkspaces: false,
              includeRelatedListElements: false,
            });
            if (request !== newestRequest) return;
            // Anything but an explicit true, such as a missing value, counts as no more results.
            results$.setValue({ query, entries: [...shown, ...listEntries], hasMore: thereAreMoreResults === true });
            state$.setValue('loaded');
          } catch {
            // The failure of an outdated request must not hide the state of the newer one. Results
            // that are already shown stay in `results$`.
            if (request === newestRequest) state$.setValue('failed');
          }
        }

        // An empty text starts no search. The promise can be ignored, because `search` turns a
        // failed request into a state.
        onScopeEnd(
          $scope,
          query$.stream((query) => void (query && search(query, []))),
        );
        expose($scope, {
          state$,
          results$,
          rows$: computed($scope, [results$, listsById$, workspacesById$], ({ entries }, lists, workspaces) =>
            entries.map((entry) => {
              // The list may be absent from the live cache. The place is then empty and `open`
              // does nothing. If only the workspace is absent, the place is the name of the list
              // alone, otherwise for example "Sales · Leads".
              const list = lists[entry.listId];
              const place = [workspaces[list?.workspaceId]?.name, list?.name].filter(Boolean).join(' · ');
              return { uuid: entry.uuid, title: unescapeHtml(entry.displayString), place, entry, list };
            }),
          ),
          /** Opens the entry, where the user can restore it or delete it permanently. */
          async open({ entry, list }: { entry: ListEntry; list?: List }) {
            if (!list) return;
            await ignoreCancel(EntryService.openEntryModal({ list, listEntry: entry, reloadListEntry: true }));
            // The entry may have been restored or deleted in the modal, so the search starts again
            // with the first 12 results. It uses the current text, which may differ from the one
            // at the time of opening.
            const query = query$.getValue();
            if (query) await search(query, []);
          },
          // Does nothing during a request, since a second one would exclude the same entries and
          // fetch the same results again.
          loadMore: () => state$.getValue() !== 'loading' && search(results$.getValue().query, results$.getValue().entries),
        });
      },
    ),
  })
  .component('tavrinUserListArchive', {
    templateUrl: '/lazy-modules/tavrin.user.profile/user-list-archive',
    controller: inject(
      [
        '$attrs',
        '$injector',
        '$scope',
        '$translate',
        'ListModelService',
        'SharedAppLogic',
        'tavgularComponentBindings',
        'TavrinConfirmService',
        'TavrinStore',
        'TavrinUrlService',
        'ToastService',
        'WorkspacesAndListsLiveCache',
      ],
      (
        $attrs,
        $injector,
        $scope,
        $translate,
        ListModelService,
        SharedAppLogic,
        tavgularComponentBindings,
        TavrinConfirmService,
        TavrinStore,
        TavrinUrlService,
        ToastService,
        { allWorkspaces$ },
      ) => {
        const query$ = afterPause($scope, tavgularComponentBindings<Bindings>($scope, $attrs, { query$: '<' }).query$, 100);
        const { items$, state$ } = loadOnce(() => ListModelService.getDeprecatedLists());
        const grouped$ = ObservableValue<WorkspaceWithLists[]>([]);
        const runningId$ = ObservableValue<number | null>(null);
        // The transformation is asynchronous, so an older grouping could finish last and bring
        // back a list that has just been removed. Only the grouping with the highest number is
        // stored.
        let newestGrouping = 0;

        // Groups anew when the workspaces change and also when `run` takes a list out of `items$`,
        // which is how that list disappears from the screen.
        const stopGrouping = ObservableValue.stream([allWorkspaces$, items$], async (workspaces, lists) => {
          const grouping = ++newestGrouping;
          // A list whose `workspaceId` belongs to none of these workspaces ends up in no group.
          const withLists = workspaces.map((workspace) => ({
            ...workspace,
            lists: lists.filter(({ workspaceId }) => workspaceId === workspace.id),
          }));
          const grouped = await SharedAppLogic.transformWorkspacesWithLists(withLists);
          if (grouping === newestGrouping) grouped$.setValue(grouped);
        });
        onScopeEnd($scope, stopGrouping);

        // Lets one list be restored or deleted at a time and publishes its id meanwhile. A call
        // during other work returns without doing anything. The list is removed only after `work`
        // has succeeded, and because a failure is handled here, the id is reset in both cases.
        async function run({ id }: List, work: () => Promise<void>) {
          if (runningId$.getValue()) return;
          runningId$.setValue(id);
          // the store reports a failure, and the list stays in the archive
          await work().then(() => items$.setValue(items$.getValue().filter((list) => list.id !== id)), console.warn);
          runningId$.setValue(null);
        }

        expose($scope, {
          state$,
          runningId$,
          groups$: computed($scope, [grouped$, query$], (workspaces, query) =>
            workspaces
              .map((workspace) => ({
                id: workspace.id,
                name: SharedAppLogic.getWorkspaceName(workspace),
                lists: workspace.lists.filter((list) => matches(list, query)),
              }))
              .filter(({ lists }) => lists.length > 0),
          ),
          restore: (list: List) =>
            run(list, async () => {
              // The link in the toast uses the short id from the answer to the restoring, not the
              // one of the archived list.
              const { shortId } = await TavrinStore.dispatch<List>(TavrinStore.list({ id: list.id }).restore());
              showRestored($injector, $translate.instant('LISTS.TOASTS.RESTORE_TOAST_TITLE'), () =>
                TavrinUrlService.goToListState({ listShortId: shortId }),
              );
            }),
          // Checks for running work before asking, so that no confirmation appears in vain. `run`
          // checks again, because other work may have started while the question was open.
          remove: (list: List) =>
            !runningId$.getValue() &&
            ignoreCancel(
              TavrinConfirmService.confirmDeleteList(list).then(() =>
                run(list, async () => {
                  await TavrinStore.dispatch(TavrinStore.list({ id: list.id }).delete());
                  // Reached only after a successful deletion, since a failed dispatch rejects and
                  // ends up in `run`.
                  ToastService.create({
                    type: 'success',
                    title: $translate.instant('LISTS.TOASTS.DELETE_TOAST_TITLE'),
                    showOkayButton: true,
                    timeout: 3000,
                  });
                }),
              ),
            ),
        });
      },
    ),
  })
  .component('tavrinUserWorkspaceArchive', {
    templateUrl: '/lazy-modules/tavrin.user.profile/user-workspace-archive',
    controller: inject(
      [
        '$attrs',
        '$injector',
        '$scope',
        '$translate',
        'appConfig',
        'SharedAppLogic',
        'tavgularComponentBindings',
        'TavrinStore',
        'TavrinUrlService',
      ],
      ($attrs, $injector, $scope, $translate, appConfig, SharedAppLogic, tavgularComponentBindings, TavrinStore, TavrinUrlService) => {
        // `query$` stays observable, but `showDashboards` is read as a plain boolean and decides
        // which of the two kinds this archive shows.
        const { showDashboards, ...bindings } = tavgularComponentBindings<Bindings & { showDashboards: boolean }>($scope, $attrs, {
          query$: '<',
          showDashboards: '!',
        });
        const query$ = afterPause($scope, bindings.query$, 100);
        const { items$, state$ } = loadOnce(async () => {
          const workspaces = await SharedAppLogic.transformWorkspacesWithLists(await TavrinStore.workspaces().loadDeprecated());
          // Without support for dashboards there is nothing to tell apart, so `showDashboards` has
          // no influence on the rows.
          if (!appConfig.get('supportsDashboards')) return workspaces;
          // If the configuration has no `isWorkspaceDashboard`, each workspace counts as false: an
          // archive with `showDashboards` false shows them all, and one with true shows none.
          return workspaces.filter((workspace) => Boolean(appConfig.get('isWorkspaceDashboard')?.(workspace)) === showDashboards);
        });
        const runningId$ = ObservableValue<number | null>(null);

        expose($scope, {
          state$,
          runningId$,
          rows$: computed($scope, [items$, query$], (workspaces, query) =>
            workspaces
              .filter((workspace) => matches(workspace, query))
              .map((workspace) => ({ workspace, lists: workspace.lists.map(({ name }) => name).join(' · ') })),
          ),
          async restore({ id, shortId }: WorkspaceWithLists) {
            runningId$.setValue(id);
            try {
              await TavrinStore.dispatch(TavrinStore.workspace({ id }).restore());
              const title = $translate.instant('WORKSPACE_RESTORE_TOAST_TITLE', {
                workspaceType: showDashboards ? 'dashboard' : 'workspace',
              });
              showRestored($injector, title, () => TavrinUrlService.goToWorkspaceState({ workspaceShortId: shortId }));
              // Comes last in the block, so a failed restoring skips it and the workspace stays in
              // the archive.
              items$.setValue(items$.getValue().filter((workspace) => workspace.id !== id));
            } catch (error) {
              // the store has reported the failure
              console.warn(error);
            }
            // Runs after a failure as well, because the error is caught above.
            runningId$.setValue(null);
          },
        });
      },
    ),
  });
