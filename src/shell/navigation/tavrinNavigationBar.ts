/*
 * Registers the bar's controller, the bar component and a button that opens a list's automations.
 * The controller copies the parameters of NavigationBarParameterService into observables, which
 * the templates read from the controller object and the scope. followParams does this once at the
 * start and again on each parameter change: it ends the previous subscriptions, writes the new
 * values, then subscribes to the new view, workspace and list. The notification count, the
 * visibility map and the home screen flag follow their own sources. When the scope ends, these
 * subscriptions end with it.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { CurrentUser, List, View, Workspace } from '../../shared/records';
import type { ViewModel } from '../../workspaces/contracts';
import type { DialogName } from '../contracts';

/**
 * The inputs of the automations button. Both are observables, so a change of list or workspace
 * arrives through them and not through a new binding.
 */
interface PlaceBindings {
  list$: ReadOnlyObservableValue<List>;
  workspace$: ReadOnlyObservableValue<Workspace | null | undefined>;
}

interface Look {
  width: number;
  hasView: boolean;
  isScrolled: boolean;
}

const container = 'tavrin-navigation-bar-container';

/**
 * The width classes add up: 399 gives both, 400 to 799 gives only the first, and 800 gives
 * neither. The controller's starting width of 0 therefore counts as narrow and gives both.
 */
export const getBarClassNames = ({ width, hasView, isScrolled }: Look): string[] => [
  ...(width < 800 ? [`${container}--width-is-less-than-800`] : []),
  ...(width < 400 ? [`${container}--width-is-less-than-400`] : []),
  ...(hasView ? [`${container}--view-state`] : []),
  ...(isScrolled ? [`${container}--primary-scroller-is-active`] : []),
];

/** The bar at the top of the page, with the current location and the available actions. */
module('kelbro')
  .controller(
    'NavigationBarController',
    inject(
      [
        '$scope',
        '$state',
        '$rootScope',
        'AuthenticationService',
        'GlobalSearchService',
        'NavigationBarParameterService',
        'NavigationDialog',
        'NotificationService',
        'TavrinControlsShared',
        'TavrinOrganizationService',
        'TavrinStore',
        'TavrinUrlService',
        'UiVisibilityService',
        'WorkspaceService',
        'WorkspacesAndListsLiveCache',
        'appConfig',
        'globals',
        'tavrinIsOnMobile',
        'tavrinIsOnMobilePhone',
        'tavrinLazyLoad',
      ],
      function (
        this: object,
        $scope,
        $state,
        $rootScope,
        AuthenticationService,
        GlobalSearchService,
        NavigationBarParameterService,
        NavigationDialog,
        NotificationService,
        TavrinControlsShared,
        { organizationsById$ },
        TavrinStore,
        TavrinUrlService,
        UiVisibilityService,
        WorkspaceService,
        WorkspacesAndListsLiveCache,
        appConfig,
        { isMobileApp },
        isOnMobile,
        isOnMobilePhone,
        tavrinLazyLoad,
      ) {
        const { primaryScrollTop$, pretendPrimaryScrollerIsActive$ } = NavigationBarParameterService;
        // The result is a function that takes the dialog's own parameters, as
        // UserViewDetailsDialog below shows. The type parameter limits names to those in
        // DialogName.
        const makeDialog = <Name extends DialogName>(name: Name) => tavrinLazyLoad.makeDialog('tavrin.dialogs', name);

        const title$ = ObservableValue<string>('');
        const list$ = ObservableValue<List | null>(null);
        const view$ = ObservableValue<ViewModel | null>(null);
        const isUserView$ = ObservableValue<boolean>(false);
        const workspace$ = ObservableValue<Workspace | null>(null);

        /** Functions that end the current subscriptions to the view, the workspace and the list. */
        const ends = { view: () => {}, workspace: () => {}, list: () => {} };

        // Fills in the list from the cache without causing a request. When nothing is cached,
        // list$ keeps the value it has.
        async function showCachedList(id: number) {
          const cached = await WorkspacesAndListsLiveCache.getList({ id }, { loadIfNotInCache: false });
          // The parameters can change during the await. If list 5 was asked for and the bar has
          // moved on to list 7, the late answer for 5 is dropped here.
          if (cached && NavigationBarParameterService.getParams().selectedList?.id === id) list$.setValue(cached);
        }

        function followParams() {
          const { title = '', selectedList, isUserView, view, workspace } = NavigationBarParameterService.getParams();
          // The old subscriptions must end before the new values are written, or a late change of
          // the previous workspace or list could overwrite the current one.
          for (const end of Object.values(ends)) end();
          // The object is changed in place, since the scope's end handler reads the same one.
          // Resetting to empty functions keeps an ended subscription from being ended again when
          // the next place has, for example, no view.
          Object.assign(ends, { view: () => {}, workspace: () => {}, list: () => {} });

          title$.setValue(title);
          // Missing parameters become null, which clears what the previous place left behind.
          list$.setValue(selectedList ?? null);
          isUserView$.setValue(isUserView ?? false);
          view$.setValue(view ?? null);
          workspace$.setValue(workspace ?? null);
          // notify again with the same view, so that computed values are updated
          if (view) ends.view = view.onChange(() => view$.setValue(view));
          // setValue is handed over without its object, so it has to work without a receiver. The
          // same goes for the list below.
          if (workspace) ends.workspace = TavrinStore.workspace({ id: workspace.id }).subscribe(workspace$.setValue);
          if (selectedList) {
            ends.list = TavrinStore.list({ id: selectedList.id }).subscribe(list$.setValue);
            // Not awaited, so the bar does not wait for the cache. A failed lookup is ignored, and
            // list$ stays as the parameters or the store set it.
            showCachedList(selectedList.id).catch(() => {});
          }
        }
        followParams();

        const newNotificationsCount$ = ObservableValue<number>(0);
        const countNotifications = () => newNotificationsCount$.setValue(NotificationService.getNewNotificationsCount({ isMuted: false }));
        countNotifications();

        const uiVisibilityMap$ = ObservableValue(UiVisibilityService.getUiVisibilityMap());
        // The event below reports only later transitions, so the state that is current now has to
        // be read directly.
        const isOnHomeScreen$ = ObservableValue<boolean>($state.current.name === 'index');
        // Each entry is a function that ends its subscription. This matters for the listener on
        // $rootScope, which would otherwise outlive this scope.
        const subscriptions = [
          NavigationBarParameterService.onChange(followParams),
          NotificationService.onChange(countNotifications),
          UiVisibilityService.onChange(() => uiVisibilityMap$.setValue(UiVisibilityService.getUiVisibilityMap())),
          $rootScope.$on('$stateChangeSuccess', (_event, { name }: { name?: string }) => isOnHomeScreen$.setValue(name === 'index')),
        ];
        // The values of ends are read when the scope ends and not here, so the subscriptions from
        // the latest run of followParams are the ones that get ended.
        onScopeEnd($scope, () => {
          for (const end of [...subscriptions, ...Object.values(ends)]) end();
        });

        const width$ = ObservableValue<number>(0);
        // on iOS, scroll panes keep an offset of one pixel, so that touches do not scroll the page
        const restingScrollTop = isOnMobile && document.body.classList.contains('tavrin-ios') ? 1 : 0;

        expose($scope, {
          GlobalSearchDialog: makeDialog('GlobalSearchDialog'),
          isGlobalSearchDialogOpen$: GlobalSearchService.isDialogOpen$,
          NotificationDialog: makeDialog('NotificationDialog'),
          NavigationDialog,
          ViewSettingsDialog: makeDialog('ViewSettingsDialog'),
          /** Guests with a password link have no organization, and cannot create workspaces. */
          hasOrganization$: computed($scope, [organizationsById$], (organizations) => Object.keys(organizations).length > 0),
          createWorkspace: () => ignoreCancel(WorkspaceService.openCreateWorkspaceModal()),
          WorkspaceListsDialog: makeDialog('WorkspaceListsDialog'),
          ListDialog: makeDialog('ListDialog'),
          // pass a copy that is a plain object
          UserViewDetailsDialog: (view: View) => makeDialog('UserViewDetailsDialog')({ view: { ...view } }),
        });

        // The template reaches these as navigationBarController. The controller has to be a
        // regular function for this, because an arrow function has no receiver of its own. In
        // classNames$, a scroll position of 1 counts as unscrolled where restingScrollTop is 1,
        // and as scrolled elsewhere.
        Object.assign(this, {
          width$,
          isOnMobile,
          isOnMobilePhone,
          // on other devices, the search is in the sidebar
          offersSearch: isOnMobilePhone || !appConfig.getComponent('tavrin-navigation-sidebar'),
          isOnTablet: isOnMobile && !isOnMobilePhone,
          showNavigationBarContainer$: NavigationBarParameterService.showNavigationBarContainer$,
          showNavigationBarSubHeader$: NavigationBarParameterService.showNavigationBarSubHeader$,
          primaryScrollTop$,
          pretendPrimaryScrollerIsActive$,
          viewTypes: TavrinControlsShared.viewTypes,
          title$,
          list$,
          view$,
          isUserView$,
          workspace$,
          currentUser$: AuthenticationService.currentUser$,
          isAuthenticated$: AuthenticationService.isAuthenticated$,
          newNotificationsCount$,
          classNames$: computed(
            $scope,
            [width$, view$, primaryScrollTop$, pretendPrimaryScrollerIsActive$],
            (width, view, scrollTop, isPretended) =>
              getBarClassNames({ width, hasView: Boolean(view), isScrolled: scrollTop > restingScrollTop || isPretended }),
          ),
          isOnHomeScreen$,
          uiVisibilityMap$,
          goToHome: () => $state.go('index'),
          // In the mobile app the result is empty, so the logo gets no link target. Elsewhere it
          // leads to the index state with a user and to the login state without one.
          getAttributesForLogoLink(user?: CurrentUser | null): { href?: string; target?: string } {
            if (isMobileApp) return {};
            // With inherit off, parameters of the current address are not carried into the link.
            // href returns null for an unknown state, so both state names must stay registered.
            const href = $state.href(user ? 'index' : 'login', {}, { absolute: true, inherit: false })!;
            // On a public subdomain the link points to the non-public address and opens in a new
            // tab, which leaves the public page open.
            return TavrinUrlService.isPublicSubdomain()
              ? { href: TavrinUrlService.convertToNonPublicHref(href), target: '_blank' }
              : { href };
          },
          // Converts the address without asking for the subdomain first, unlike the logo link.
          openLoginInANewTab: () =>
            TavrinUrlService.openInNewTab(TavrinUrlService.convertToNonPublicHref(TavrinUrlService.getAbsolutePath('login'))),
        });
      },
    ),
  )

  .component('tavrinNavigationBar', {
    templateUrl: '/templates/layout/tavrin-navigation-bar',
    controller: 'NavigationBarController',
    controllerAs: 'navigationBarController',
  })

  .component('tavrinNavigationListAutomationsButton', {
    templateUrl: '/templates/layout/tavrin-navigation-list-automations-button',
    controller: inject(
      ['$scope', '$attrs', 'ListDialogTabs', 'tavgularComponentBindings', 'tavrinLazyLoad'],
      ($scope, $attrs, ListDialogTabs, tavgularComponentBindings, tavrinLazyLoad) => {
        const { list$, workspace$ } = tavgularComponentBindings<PlaceBindings>($scope, $attrs, { list$: '<', workspace$: '<' });
        // This is the same ListDialog that the bar offers, but opened on the automations tab.
        const initialTab = ListDialogTabs.automations.id;
        expose($scope, {
          workspace$,
          // The dialog receives the observables and not their current values, so it can follow
          // changes while it is open.
          ListAutomationsDialog: () => tavrinLazyLoad.makeDialog('tavrin.dialogs', 'ListDialog')({ initialTab, list$, workspace$ }),
        });
      },
    ),
  });
