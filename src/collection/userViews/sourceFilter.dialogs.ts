/*
 * Lets the user choose which lists a user view draws from, with a settings row, a dialog and the
 * rows of exceptions. The settings row hands its current filter to the dialog, which edits a copy
 * in its own `sourceFilter$`. The exception rows write selected ids into the observable they are
 * bound to, so summaries computed from it follow at once. The view itself changes only when
 * `saveSourceFilter` receives a filter that differs from the current one. Totals are counted over
 * workspaces from the live cache, narrowed by `limitWorkspaces`.
 */
import { isEqual, keyBy, noop } from 'lodash-es';
import type { ObservableValue as Observable, ReadOnlyObservableValue } from '../../binding/contracts';
import { followRight } from '../../binding/followRight';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { WorkspaceWithLists } from '../../shared/records';
import type { ViewModel } from '../../workspaces/contracts';
import type { SourceFilter } from '../contracts';

/** Limits the selection to one workspace or one organization. Without either, all lists can be selected. */
interface Limits {
  organizationId?: number | null;
  workspaceId?: number | null;
}

function limitWorkspaces(workspaces: readonly WorkspaceWithLists[], { organizationId, workspaceId }: Limits) {
  // A workspace limit wins over an organization limit: with `{ organizationId: 5, workspaceId: 2
  // }` only workspace 2 is kept, and the organization is not looked at. The id 0 is finite and so
  // counts as a limit, while null and undefined do not.
  if (Number.isFinite(workspaceId)) return workspaces.filter(({ id }) => id === workspaceId);
  return workspaces.filter((workspace) => !Number.isFinite(organizationId) || workspace.organizationId === organizationId);
}

const countLists = (workspaces: readonly WorkspaceWithLists[]) => workspaces.flatMap(({ lists }) => lists).length;
const joinNames = (resources: readonly { name: string }[]) => resources.map(({ name }) => name).join(', ');

interface Option {
  id: number;
  name: string;
  /**
   * Tells options with equal names apart: a list shows its workspace, a workspace its lists, and
   * an organization its workspaces.
   */
  subTitle: string;
}
interface Row {
  /**
   * Names the array of the source filter that the row shows. The same key is used to read the ids
   * and to write the selection back, so it has to match a property of `SourceFilter`.
   */
  key: 'listIds' | 'workspaceIds' | 'organizationIds';
  iconClassNames: string;
  title: string;
  options: Option[];
}

lazyModule('tavrin.dialogs')
  /** A row of the view settings that shows the number of lists in the view, and lets the user select them. */
  .component('tavrinUserViewSourceFilterToggle', {
    templateUrl: '/templates/viewModi/tavrin-user-view-source-filter-toggle',
    controller: inject(
      [
        '$attrs',
        '$scope',
        'SourceFilterEditDialog',
        'TavrinStore',
        'UserViewSourceSelectionService',
        'WorkspacesAndListsLiveCache',
        'tavgularComponentBindings',
      ],
      ($attrs, $scope, SourceFilterEditDialog, TavrinStore, sources, { workspaces$ }, tavgularComponentBindings) => {
        const { view$ } = tavgularComponentBindings<{ view$: ReadOnlyObservableValue<ViewModel> }>($scope, $attrs, { view$: '<' });
        // Reads the view at each call, so the result follows later changes of the settings. A view
        // without a stored filter gets the default one.
        const getFilter = (): SourceFilter => view$.getValue().getSettings().sourceFilter ?? sources.getDefaultSourceFilter();
        // Undefined if the view has no workspace or the cache does not hold it. `limitWorkspaces`
        // then applies no limit, and all workspaces count.
        const getOrganizationId = () => workspaces$.getValue().find(({ id }) => id === view$.getValue().workspaceId)?.organizationId;

        // the dashboard of a workspace may be read-only for this user
        const { workspaceId } = view$.getValue();
        // The workspace is read once, when the row is set up. Without one, null is passed and the
        // row is never read-only, whatever this right says.
        const mayUpdateWorkspaceViews$ = followRight($scope, TavrinStore, workspaceId ? { workspaceId } : null, 'updateWorkspaceViews');
        expose($scope, {
          isReadOnly$: computed($scope, [mayUpdateWorkspaceViews$], (mayUpdate) => Boolean(workspaceId) && !mayUpdate),
          counts$: computed($scope, [view$, workspaces$], (_, all) => {
            // The organization is looked up through both observables, which is why both are
            // dependencies although the view argument is ignored.
            const workspaces = limitWorkspaces(all, { organizationId: getOrganizationId() });
            // If 5 of the 12 lists in the organization match, the row shows "5/12".
            return `${sources.extractListsThatMatchSourceFilter({ workspaces, sourceFilter: getFilter() }).length}/${countLists(workspaces)}`;
          }),
          // Only the organization is passed, so the dialog offers all its workspaces even if the
          // view belongs to a single one.
          getDialog: () => SourceFilterEditDialog({ sourceFilter: getFilter(), organizationId: getOrganizationId() }),
          saveSourceFilter(sourceFilter: SourceFilter) {
            // Compares by content, since the dialog builds a new object even if the user changed
            // nothing. Without this check, each confirmation would save the view.
            if (isEqual(sourceFilter, getFilter())) return;
            // Has to come before `save()`, which takes no argument and so cannot receive the
            // filter itself.
            view$.getValue().extendSettings({ sourceFilter });
            // the action queue reports failures
            view$.getValue().save().catch(noop);
          },
        });
      },
    ),
  })

  .factory(
    'SourceFilterEditDialog',
    inject(
      ['$translate', 'TavrinUiDialogService', 'UserViewSourceSelectionService', 'WorkspacesAndListsLiveCache', 'tavrinLazyLoad'],
      ($translate, TavrinUiDialogService, sources, { workspaces$ }, tavrinLazyLoad) =>
        ({ sourceFilter, organizationId, workspaceId }) =>
          TavrinUiDialogService.createDialog<SourceFilter>({
            title: $translate.instant('INCLUDED_LISTS'),
            templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-user-view-source-selection-dialog',
            dialogClassNames: ['tavrin-ui-dialog--small'],
            isForm: true,
            controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
              // The defaults come first, so a stored filter with only `mode` and `listIds` still
              // gets empty arrays for workspaces and organizations. The exception count reads the
              // length of all three. As this is a new object, edits do not touch the caller's
              // filter.
              const sourceFilter$ = ObservableValue<SourceFilter>({ ...sources.getDefaultSourceFilter(), ...sourceFilter });
              // Falls back to the first mode if the stored one is unknown, so the mode dialog has
              // an initial option in any case.
              const mode$ = computed(
                $scope,
                [sourceFilter$],
                ({ mode }) => sources.modes.find(({ id }) => id === mode) ?? sources.modes[0],
              );

              expose($scope, {
                sourceFilter$,
                mode$,
                organizationId,
                workspaceId,
                summary$: computed($scope, [sourceFilter$, workspaces$], (filter, all) => {
                  // Uses the limits given to this dialog, which are also passed on to the
                  // exceptions, so the total covers the range that the user can choose from.
                  const workspaces = limitWorkspaces(all, { organizationId, workspaceId });
                  return $translate.instant('INCLUDED_LISTS_WITH_COUNTS', {
                    filteredTotal: sources.extractListsThatMatchSourceFilter({ workspaces, sourceFilter: filter }).length,
                    total: countLists(workspaces),
                  });
                }),
                exceptionCount$: computed(
                  $scope,
                  [sourceFilter$],
                  (filter) => filter.listIds.length + filter.workspaceIds.length + filter.organizationIds.length,
                ),
                getModeDialog: () =>
                  tavrinLazyLoad.makeDialog(
                    'tavrin.dialogs',
                    'TavrinUiSelectDialog',
                  )({
                    titleTranslateId: 'INCLUDED_LISTS',
                    key: 'id',
                    displayKey: 'translateId',
                    translateOptions: true,
                    options: sources.modes,
                    initialOption: mode$.getValue(),
                  }),
                // Starts over without exceptions, because ids mean the opposite in the other mode:
                // list 4 as an exception to "all" would become the only selected list. Choosing
                // the current mode again clears them too.
                switchMode: ({ id }: { id: SourceFilter['mode'] }) =>
                  sourceFilter$.setValue({ ...sources.getDefaultSourceFilter(), mode: id }),
                // Has no result of its own. It shares `sourceFilter$` with the outer dialog, so
                // selections made there count immediately and are dropped if the outer dialog is
                // cancelled.
                getExceptionsDialog: () =>
                  TavrinUiDialogService.createDialog({
                    title: $translate.instant('EXCEPTIONS'),
                    templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-user-view-source-exceptions-dialog',
                    dialogClassNames: ['tavrin-ui-dialog--small'],
                    isForm: false,
                    controller: inject(['$scope'], (page) => {
                      expose(page, { sourceFilter$, organizationId, workspaceId });
                    }),
                  }),
              });

              // A click outside confirms the edits like a regular close. Any other way to cancel
              // rejects, and the copy in `sourceFilter$` is discarded.
              $dialog.setCloseHandler(({ isCancel, reasonToClose, resolve, reject }) =>
                isCancel && reasonToClose !== $dialog.reasonsToClose.clickOutside ? reject() : resolve(sourceFilter$.getValue()),
              );
            }),
          }),
    ),
  )

  /** Up to three rows with the names of the lists, workspaces and organizations in a source filter. */
  .component('tavrinUserViewSourceFilterResourceSelectionRows', {
    templateUrl: '/templates/viewModi/tavrin-user-view-source-filter-resource-selection-rows',
    controller: inject(
      [
        '$attrs',
        '$scope',
        '$translate',
        'appConfig',
        'TavrinOrganizationService',
        'WorkspacesAndListsLiveCache',
        'tavgularComponentBindings',
        'tavrinLazyLoad',
      ],
      ($attrs, $scope, $translate, appConfig, { organizationsById$ }, { workspaces$ }, tavgularComponentBindings, tavrinLazyLoad) => {
        const { sourceFilter$, containerKey, ...limits } = tavgularComponentBindings<
          Limits & { sourceFilter$: Observable<SourceFilter>; containerKey?: string }
        >($scope, $attrs, { sourceFilter$: '=', containerKey: '*', organizationId: '*', workspaceId: '*' });
        const isInWorkspace = Number.isFinite(limits.workspaceId);
        // The rows are ordered from lists to organizations, and a limit cuts them from the end.
        // Within one workspace only lists can be chosen, within an organization also workspaces,
        // and without limits all three.
        const rowCount = isInWorkspace ? 1 : Number.isFinite(limits.organizationId) ? 2 : 3;

        const offered$ = computed($scope, [workspaces$, organizationsById$], (all, organizationsById) => {
          // Outside a single workspace, only those that `isWorkspaceFolder` accepts are offered.
          // With a workspace limit the check is skipped, so the lists of that workspace are
          // offered in any case.
          const workspaces = limitWorkspaces(all, limits).filter(
            (workspace) => isInWorkspace || appConfig.get('isWorkspaceFolder')(workspace),
          );
          const rows: Row[] = [
            {
              key: 'listIds',
              iconClassNames: 'tvi tvi-collection-two',
              title: $translate.instant('QUOTAS.LISTS'),
              options: workspaces.flatMap((workspace) => workspace.lists.map(({ id, name }) => ({ id, name, subTitle: workspace.name }))),
            },
            {
              key: 'workspaceIds',
              iconClassNames: 'tvi tvi-folder-open',
              title: $translate.instant('WORKSPACES.WORKSPACES', { workspaceType: 'workspace' }),
              options: workspaces.map(({ id, name, lists }) => ({ id, name, subTitle: joinNames(lists) })),
            },
            {
              key: 'organizationIds',
              iconClassNames: 'tvi tvi-organization-o',
              title: $translate.instant('ORGANIZATIONS.ORGANIZATIONS'),
              options: Object.values(organizationsById).map(({ id, name }) => ({
                id,
                name,
                subTitle: joinNames(limitWorkspaces(workspaces, { organizationId: id })),
              })),
            },
          ];
          // Relies on the order of the array above: a new kind of row has to be placed to fit
          // `rowCount`.
          return rows.slice(0, rowCount);
        });

        expose($scope, {
          containerKey,
          rows$: computed($scope, [offered$, sourceFilter$], (rows, filter) =>
            rows.map((row) => {
              const optionsById = keyBy(row.options, 'id');
              const ids = filter[row.key];
              // An id that is not offered, for example of a list missing from the cache, is shown
              // with a "not found" name instead of being skipped. With the ids 3 and 9, of which
              // only 3 is among five options, two names appear and the count is "2/5".
              const names = joinNames(ids.map((id) => optionsById[id] ?? { name: $translate.instant('ERRORS.NOT_FOUND.NAME') }));
              return { ...row, names, counts: `${ids.length}/${row.options.length}` };
            }),
          ),
          // Takes a row as built by `rows$`, so the options are those offered when the row was
          // computed, while the preselection is read from the filter at the time of the call.
          getSelectionDialog: ({ key, title, options, iconClassNames }: Row) =>
            tavrinLazyLoad.makeDialog(
              'tavrin.dialogs',
              'TavrinUiMultiSelectDialog',
            )({
              title,
              key: 'id',
              displayKey: 'name',
              allowEmptySelection: true,
              options,
              initialOptions: options.filter(({ id }) => sourceFilter$.getValue()[key].includes(id)),
              getIconClassNamesForOption: () => iconClassNames,
              getSubTitleForOption: ({ subTitle }) => subTitle,
            }),
          // Replaces the array of this row and carries over the mode and the other two arrays. An
          // empty selection is valid and clears the exceptions of this kind.
          handleSelectionResult: ({ key }: Row, chosen: Option[]) =>
            sourceFilter$.setValue({ ...sourceFilter$.getValue(), [key]: chosen.map(({ id }) => id) }),
        });
      },
    ),
  });
