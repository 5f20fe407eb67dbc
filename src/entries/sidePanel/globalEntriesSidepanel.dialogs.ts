/*
 * Builds the function that opens a side panel with the entries of many lists. The caller's
 * observables flow through one chain: workspaces and organization narrow to offeredWorkspaces$,
 * these to offeredLists$ by way of passes, and these to listToFill$, the preselected list for new
 * entries. The filter is written against virtual elements, so getFilter translates it for one
 * concrete list at a time. The results are put on the dialog's scope, to which the computed values
 * are bound as well.
 */
import '/templates/entries/side-panel.css';
import type { ObservableValue as Observable } from '../../binding/contracts';
import { followListWithRight } from '../../binding/followRight';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import type { VirtualElement } from '../../collection/contracts';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { FilterTree, List, ListElement } from '../../shared/records';
import { isFilterEmpty } from '../../shared/utils/filters/filterTrees';
import { shorten } from '../../shared/utils/text';
import { withoutMissingFields } from './missingFields';

/**
 * Above this number, a restriction is described by a count instead of names: five lists are named,
 * six are counted.
 */
const MAX_NAMED_LISTS = 5;
/** Delay in milliseconds before a changed filter reloads the entries. */
const FILTER_DELAY = 500;

/** Shows the entries of many lists that match a virtual filter. The caller owns the filter and the selection of lists. */
lazyModule('tavrin.dialogs').factory(
  'GlobalEntriesSidepanel',
  inject(
    ['$injector', '$translate', 'SharedAppLogic', 'TavrinUiDialogService', 'VirtualElementsService', 'WorkspacesAndListsLiveCache'],
    ($injector, $translate, SharedAppLogic, TavrinUiDialogService, VirtualElementsService, { workspaces$, listsById$ }) =>
      ({ restrictToListIds$, virtualFilter$, virtualElements$, organizationId$, workspace$, restrictSourcesToWorkspace }) =>
        TavrinUiDialogService.createDialog({
          title: $translate.instant('ENTRIES', SharedAppLogic.getEntryInterpolateParamsForList()),
          templateUrl: '/templates/entries/tavrin-global-entries-sidepanel',
          isForm: false,
          dialogClassNames: ['tavrin-side-panel'],
          // the details of an entry open beside the panel
          shouldCloseOnStateChange: ({ toState, fromState }) => toState.name.split('.')[0] !== fromState.name.split('.')[0],
          controller: inject(['$scope'], ($scope) => {
            const offeredWorkspaces$ = computed(
              $scope,
              [workspaces$, organizationId$, workspace$],
              (workspaces, organizationId, workspace) => {
                // Without a current workspace nothing is offered here, rather than falling back to
                // the workspaces of the organization.
                if (restrictSourcesToWorkspace) return workspace ? [workspace] : [];
                return workspaces.filter((candidate) => !organizationId || candidate.organizationId === organizationId);
              },
            );

            // Reads the current values instead of taking them as arguments, so whatever uses it
            // must be recomputed when they change.
            function passes({ id }: List) {
              const listIds = restrictToListIds$.getValue();
              // If the caller passes workspace$ but it holds no workspace, no list passes; leaving
              // workspace$ out skips this check.
              if (workspace$ && !workspace$.getValue()?.lists.some((list) => list.id === id)) return false;
              // Both null and [] mean no restriction, while [3, 8] admits just lists 3 and 8.
              return !listIds?.length || listIds.includes(id);
            }

            function getFilter(list: List, listElements: readonly ListElement[]) {
              const virtualElements = virtualElements$.getValue() ?? [];
              // A key without a virtual element does not count as missing, so its terms stay in
              // the filter. A field is missing when its virtual element is known but has no
              // counterpart in the list.
              const isMissing = (elementKey: unknown) => {
                const virtualElement = virtualElements.find(({ key }) => key === elementKey);
                return !!virtualElement && !VirtualElementsService.concretizeVirtualElement({ list, listElements, virtualElement });
              };
              const virtualFilterTree = withoutMissingFields(virtualFilter$.getValue() ?? {}, isMissing);
              return VirtualElementsService.concretizeVirtualFilterTree({ virtualFilterTree, virtualElements, list, listElements });
            }

            // restrictToListIds$ is a dependency because passes reads it; without it, a new
            // selection of lists would not reach this value. A change of workspace$ arrives
            // through offeredWorkspaces$.
            const offeredLists$ = computed($scope, [offeredWorkspaces$, restrictToListIds$], (workspaces) =>
              workspaces.flatMap(({ lists }) => lists.filter(passes)),
            );
            const listToFill$ = followListWithRight($scope, $injector.get('TavrinStore'), offeredLists$, 'createListEntries');

            function getAddEntryDialog() {
              // Copies each workspace before narrowing its lists, since the objects still belong
              // to the observable. Workspaces without a passing list are left out.
              const workspaces = offeredWorkspaces$
                .getValue()
                .map((workspace) => ({ ...workspace, lists: workspace.lists.filter(passes) }))
                .filter(({ lists }) => lists.length > 0);
              const loadFilter = async (listId: number) =>
                getFilter(listsById$.getValue()[listId], await $injector.get('TavrinStore').elements({ listId }).load());
              return $injector.get('appConfig').getInContext('GlobalAddEntryDialog')?.({
                getWorkspacesWithLists: () => workspaces,
                selectedList: listToFill$.getValue(),
                // Gives null at once if there is no filter, otherwise a promise, so the receiver
                // has to handle both.
                getFilterForList: ({ listId }: { listId: number }) =>
                  isFilterEmpty(virtualFilter$.getValue()) ? null : loadFilter(listId),
              });
            }

            function describeRestriction(listIds: number[] | null, listsById: Readonly<Record<number, List | undefined>>) {
              if (listIds && listIds.length > MAX_NAMED_LISTS) return $translate.instant('LISTS_COUNT', { count: listIds.length });
              // toSorted leaves the caller's array as it is, and ids that are not in listsById are
              // skipped. For [9, 3] with list 9 unknown, the text is just the name of list 3.
              const lists = (listIds ?? []).toSorted((one, other) => one - other).flatMap((id) => listsById[id] ?? []);
              return lists.map(({ name }) => shorten(name, 50)).join(', ');
            }

            // lists$ is not narrowed by passes, unlike offeredLists$. In filterDependencies$ the
            // filter alone is debounced, so a new selection of lists takes effect without that
            // delay.
            expose($scope, {
              restrictToListIds$,
              virtualFilter$,
              virtualElements$,
              loading$: ObservableValue(false),
              lists$: computed($scope, [offeredWorkspaces$], (workspaces) => workspaces.flatMap(({ lists }) => lists)),
              restriction$: computed($scope, [restrictToListIds$, listsById$], describeRestriction),
              hasFilter$: computed($scope, [virtualFilter$], (filter) => !isFilterEmpty(filter)),
              filterDependencies$: computed(
                $scope,
                [virtualElements$, restrictToListIds$, ObservableValue.debounce(virtualFilter$, FILTER_DELAY)],
                (...values) => values,
              ),
              orderBy: ['sourceIndex', 'taskIsDone', 'sortOrder', 'uuid'].map((column) => ({ column, direction: 'asc' })),
              badgeConfig: { oneLine: false, openAsModal: $injector.get('tavrinIsOnMobilePhone') },
              getListUrl: (listId: number) => $injector.get('$state').href('list', { listShortId: listsById$.getValue()[listId]?.shortId }),
              passes,
              getFilter,
              listToFill$,
              getAddEntryDialog,
              describeFilter: (filterTree: FilterTree | null, elements: readonly (ListElement | VirtualElement)[] = []) =>
                $injector.get('stringifyFilterTree')({ filterTree, elements }),
              VirtualFilterDialog: () =>
                $injector.get('tavrinLazyLoad').makeDialog('tavrin.dialogs', 'VirtualFilterDialog')({
                  virtualElements: virtualElements$.getValue() ?? [],
                  virtualFilterTree$: virtualFilter$ as Observable<FilterTree>,
                }),
            });
          }),
        }),
  ),
);
