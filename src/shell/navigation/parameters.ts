import { ObservableValue } from '../../binding/observableValue';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { ChangeCallbackMixin } from '../../shared/utils/changeCallback';
import type { ViewModel } from '../../workspaces/contracts';
import type { NavigationBarParameterService, NavigationParams, UiVisibilityService } from '../contracts';

interface State {
  name?: string;
  abstract?: boolean;
}

const isIn = (name: string, states: readonly string[]) => states.some((state) => name === state || name.startsWith(`${state}.`));

const statesWithoutBar = ['globalAddEntry', 'mobileAppLandingPage', 'msteams', 'msteams-unsupported', 'oauthAuthorization'];

export const isBarShown = ({ name = '', abstract = false }: State) => !abstract && !isIn(name, statesWithoutBar);

type Visibility = ReturnType<UiVisibilityService['getUiVisibilityMap']>;

/** Whether the sub-header is shown. It is not if a public list hides all of its content. */
export function isSubHeaderShown({ name = '', abstract = false }: State, visibility: Visibility, isOnMobile: boolean) {
  if (abstract || !isIn(name, ['list', 'workspace', 'userView'])) return false;
  const content = isOnMobile ? (['views'] as const) : (['filters', 'views', 'listName', 'workspaceLists'] as const);
  return !name.startsWith('list') || content.some((element) => visibility[element]);
}

const defaults: NavigationParams = { title: 'Tavrin' };

module('kelbro').factory(
  'NavigationBarParameterService',
  inject(
    ['$rootScope', '$state', 'tavrinIsOnMobile', 'TavrinTitleService', 'UiVisibilityService', 'WorkspacesAndListsLiveCache'],
    (
      $rootScope,
      $state,
      isOnMobile,
      TavrinTitleService,
      UiVisibilityService,
      WorkspacesAndListsLiveCache,
    ): NavigationBarParameterService => {
      const { onChange, triggerChange } = ChangeCallbackMixin();
      let navigationParams = defaults;

      const workspace$ = ObservableValue<NonNullable<NavigationParams['workspace']> | null>(null);
      const list$ = ObservableValue<NonNullable<NavigationParams['selectedList']> | null>(null);
      const view$ = ObservableValue<ViewModel | null>(null);
      const showNavigationBarContainer$ = ObservableValue<boolean>(false);
      const showNavigationBarSubHeader$ = ObservableValue<boolean>(false);
      const pretendPrimaryScrollerIsActive$ = ObservableValue<boolean>(false);

      function write(base: NavigationParams, changes: NavigationParams) {
        navigationParams = { ...base, ...changes };
        workspace$.setValue(navigationParams.workspace ?? null);
        list$.setValue(navigationParams.selectedList ?? null);
        view$.setValue(navigationParams.view ?? null);
        triggerChange();
        return navigationParams;
      }
      const updateParams = (changes: NavigationParams) => write(navigationParams, changes);

      /** Reloads the current list and workspace, which may have been renamed, moved or deleted. */
      async function refresh() {
        const { selectedList, workspace } = navigationParams;
        const cached = { loadIfNotInCache: false };
        const list = selectedList ? await WorkspacesAndListsLiveCache.getList({ id: selectedList.id }, cached) : undefined;
        const workspaceId = workspace && (list?.workspaceId ?? workspace.id);
        const current = workspaceId ? await WorkspacesAndListsLiveCache.getWorkspace({ id: workspaceId }, cached) : undefined;
        // another screen has set its own parameters in the meantime
        if (navigationParams.selectedList !== selectedList || navigationParams.workspace !== workspace) return;
        updateParams({ workspace: current, selectedList: list });
        const [former, renamed] = selectedList ? [selectedList, list] : [workspace, current];
        if (former && renamed && former.name !== renamed.name) TavrinTitleService.renameScreen(former.name, renamed.name);
      }
      WorkspacesAndListsLiveCache.onChange(() => {
        // if the workspace no longer exists, keep showing it until the user leaves the screen
        refresh().catch(() => {});
      });

      const followState = (state: State) => {
        showNavigationBarContainer$.setValue(isBarShown(state));
        followVisibility(state);
      };
      const followVisibility = (state: State) =>
        showNavigationBarSubHeader$.setValue(isSubHeaderShown(state, UiVisibilityService.getUiVisibilityMap(), isOnMobile));
      followState($state.current);
      $rootScope.$on('$stateChangeSuccess', (_event, state: State) => followState(state));
      UiVisibilityService.onChange(() => followVisibility($state.current));

      return {
        setParams: (params) => write(defaults, params),
        updateParams,
        getParams: () => navigationParams,
        onChange,
        workspace$: workspace$.readOnly(),
        list$: list$.readOnly(),
        view$: view$.readOnly(),
        showNavigationBarContainer$: showNavigationBarContainer$.readOnly(),
        showNavigationBarSubHeader$: showNavigationBarSubHeader$.readOnly(),
        isNavigationDialogVisible$: ObservableValue<boolean>(false),
        primaryScrollTop$: ObservableValue<number>(0),
        pretendPrimaryScrollerIsActive$,
        pretendPrimaryScrollerIsActive() {
          const before = pretendPrimaryScrollerIsActive$.getValue();
          pretendPrimaryScrollerIsActive$.setValue(true);
          return () => pretendPrimaryScrollerIsActive$.setValue(before);
        },
      };
    },
  ),
);
