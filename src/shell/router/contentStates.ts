import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import type { TypedStateProvider } from '../../framework/states';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import { makeEntrySubState } from './entrySubState';
import { formViewState } from './formViewState';
import { listResolves } from './listResolves';
import { getDockSettingsFromUrl, splitNames } from './publicPage';
import { getControllerNameForUserViewType, getTemplateUrlForUserViewType, resolvePartials, whenRightsAreKnown } from './routerService';
import { getScreenTemplate, lazyLoad, screen } from './screens';

/** The screen handles changes of these parameters itself. */
const dynamic = { dynamic: true };
const optionalName = { dynamic: true, value: '' };
/** Passed by the code that navigates. It is not part of the URL. */
export const filterParameter = { dynamic: true, inherit: false, value: {} };

/** The router updates its own state with priority 10000, so this runs before. */
const beforeAllOthers = 10_001;

const initialElementcategories = inject(['TavrinStore'], (TavrinStore) => TavrinStore.elementcategories().load());

/** On a phone, the navigation is the home screen. */
const phoneHome = `<div class="tavrin-mobile-home" tavrin-ui-scrollpane scroll-options="{ suppressScrollX: true }"
    tavrin-ui-primary-scroller remember-scroll-position-as="'mobileHomeScreen'" tavrin-ui-drag-and-drop-scroll="y">
  <tav-portal-host key="tavrin-navigation:pre-rendered"></tav-portal-host>
</div>`;

export function declareContentStates($stateProvider: TypedStateProvider, { isOnMobilePhone }: { isOnMobilePhone: boolean }) {
  $stateProvider
    .state('index', {
      url: '/',
      params: { scrollDownToWorkspaceById: { value: null } },
      views: { '@': isOnMobilePhone ? { template: phoneHome } : screen('/templates/workspaces/workspacesAll', 'WorkspaceControllerAll') },
      onEnter: inject(
        ['$state', 'appConfig', 'NavigationBarParameterService', 'TavrinTitleService', 'tavrinIsOnMobile', 'isAuthenticated'],
        ($state, appConfig, NavigationBarParameterService, TavrinTitleService, tavrinIsOnMobile, isAuthenticated) => {
          if (!isAuthenticated) {
            const landsOnMobilePage = tavrinIsOnMobile && appConfig.get('hasMobileAppLandingPage');
            $state.go(landsOnMobilePage ? 'mobileAppLandingPage' : appConfig.get('defaultState'), {}, { location: 'replace' });
            return;
          }
          NavigationBarParameterService.setParams({ title: 'Home' });
          TavrinTitleService.setTranslatedTitle('NAVIGATION.HOME');
        },
      ),
    })

    .state('list', {
      url: '/c/:listShortId/:listName?v&a&hide&dockLeft&dockRight&iframesource',
      params: {
        listName: optionalName,
        v: dynamic,
        a: dynamic,
        hide: dynamic,
        dockLeft: dynamic,
        dockRight: dynamic,
        filter: filterParameter,
      },
      views: {
        '@': screen('/templates/collections/collection-view', 'CollectionViewController'),
        'mainContent@list': { template: '', controller: 'ListViewStateResolver' },
      },
      resolve: {
        initialElementcategories,
        ...listResolves,
        // Guests of an archived list cannot load its workspace. They have to see the reason, and not that failure.
        initialWorkspaceWithLists: inject(
          ['checkAvailability', 'WorkspacesAndListsLiveCache', 'initialList'],
          (_isAvailable, WorkspacesAndListsLiveCache, { workspaceId }) => WorkspacesAndListsLiveCache.getWorkspace({ id: workspaceId }),
        ),
        checkAvailability: inject(
          ['$translate', 'AuthenticationService', 'TavrinErrorCodes', 'TavrinStore', 'WorkspacesAndListsLiveCache', 'initialList'],
          async ($translate, AuthenticationService, TavrinErrorCodes, TavrinStore, WorkspacesAndListsLiveCache, initialList) => {
            if (initialList.deprecated_at) {
              await whenRightsAreKnown(AuthenticationService);
              const { id: listId, name, workspaceId } = initialList;
              const user = TavrinStore.currentUser();
              // guests of the list cannot open the workspace
              const workspace = await WorkspacesAndListsLiveCache.getWorkspace({ id: workspaceId }).catch(() => null);
              const [own, ofOthers] = workspace?.deprecated_at
                ? (['WITH_WORKSPACE', 'WITH_WORKSPACE_OF_OTHERS'] as const)
                : (['DESCRIPTION', 'FOR_OTHERS'] as const);
              const mayRestore = await user.hasPermissions(
                workspace?.deprecated_at
                  ? { workspaceId, permissions: ['deprecateWorkspace'] }
                  : { listId, workspaceId, permissions: ['deprecateList'] },
              );
              throw {
                ...TavrinErrorCodes.LIST_IS_DEPRECATED,
                name: $translate.instant('LISTS.ERRORS.ARCHIVED.NAME', { name }),
                description: $translate.instant(`LISTS.ERRORS.ARCHIVED.${mayRestore ? own : ofOthers}`),
              };
            }
            if (TavrinStore.isOnline() || (await TavrinStore.isListAvailableOffline({ listId: initialList.id }))) return true;
            void TavrinStore.checkConnection();
            throw {
              ...TavrinErrorCodes.NOT_AVAILABLE_OFFLINE,
              name: $translate.instant('ERRORS.NOT_AVAILABLE_OFFLINE.NAME'),
              description: $translate.instant('LISTS.ERRORS.NOT_AVAILABLE_OFFLINE'),
            };
          },
        ),
      },
      onEnter: inject(
        [
          '$transition$',
          'CollectionService',
          'NavigationBarParameterService',
          'TavrinUiDialogService',
          'TavrinUrlService',
          'UiVisibilityService',
          'initialList',
          'initialWorkspaceWithLists',
        ],
        (
          $transition$,
          CollectionService,
          NavigationBarParameterService,
          TavrinUiDialogService,
          TavrinUrlService,
          UiVisibilityService,
          initialList,
          initialWorkspaceWithLists,
        ) => {
          CollectionService.setCollectionLoadingTo(true);
          NavigationBarParameterService.setParams({
            title: initialList.name,
            selectedList: initialList,
            workspace: initialWorkspaceWithLists,
            view: null,
          });

          if (!TavrinUrlService.isPublicSubdomain()) return;
          const { hide, dockLeft, dockRight } = $transition$.params();
          if (hide) {
            const elements = UiVisibilityService.getUiElements();
            UiVisibilityService.setHiddenUiElements(splitNames(hide).filter((name) => Object.hasOwn(elements, name)));
          }
          const keys = TavrinUrlService.getKeysForDockableDialogsInPublicUrl();
          TavrinUiDialogService.setDockSettings(getDockSettingsFromUrl({ dockLeft, dockRight, keys }));
        },
      ),
      onExit: inject(['$transition$', 'CollectionService'], ($transition$, CollectionService) => {
        const staysInList =
          ['list', 'list.entry'].includes($transition$.to().name ?? '') &&
          $transition$.params('to').listShortId === $transition$.params('from').listShortId;
        if (staysInList) return;
        // Removes the list from the page when another screen has opened. It is kept if that screen cannot be opened.
        const forget = () => {
          CollectionService.setList(null);
          CollectionService.setView(null);
          CollectionService.setElements(null);
          CollectionService.setFilter(null);
          CollectionService.setSavedFilters(null);
        };
        $transition$.onSuccess({}, forget, { priority: beforeAllOthers });
      }),
    })

    // the list page opens and closes the dialog of the entry
    .state('list.entry', {
      url: '^/i/:listShortId/:entryAllId/:entryName?v&a&hide&dockLeft&dockRight&iframesource',
      params: { entryName: optionalName, v: dynamic, a: dynamic, hide: dynamic, dockLeft: dynamic, dockRight: dynamic },
      views: {},
      resolve: {
        lazyLoad: lazyLoad('tavrin.collection.entry'),
        // Visitors of a published form get no links to entries. So a member has followed a link, for example in a mail, and has to sign in.
        mayReadEntry: inject(
          ['TavrinStore', 'TavrinUrlService', 'initialList', 'isAuthenticated'],
          async (TavrinStore, TavrinUrlService, { id: listId, workspaceId }, isAuthenticated) => {
            if (isAuthenticated || TavrinUrlService.isPublicSubdomain()) return;
            const mayRead = await TavrinStore.currentUser().hasPermissions({ listId, workspaceId, permissions: ['getListEntries'] });
            if (!mayRead) throw TavrinErrorCodes.UNAUTHENTICATED;
          },
        ),
      },
    })

    // URLs without the name segment are redirected to those with one
    .state('list-redirect', { url: '/c/:listShortId?v&a&hide&dockLeft&dockRight&iframesource', redirectTo: 'list' })
    .state('list-entry-redirect', {
      url: '/i/:listShortId/:entryAllId?v&a&hide&dockLeft&dockRight&iframesource',
      redirectTo: 'list.entry',
    })
    .state('formView-redirect', { url: '/f/:listShortId?v&iframesource&entryDefaults&entry', redirectTo: 'formView' })

    .state('formView', formViewState)

    .state('workspace', {
      url: '/w/:workspaceShortId?v',
      views: {
        '@': screen(
          '/templates/workspaces/tavrin-workspace-state',
          inject(
            ['$scope', 'appConfig', 'NavigationBarParameterService', 'tavrinLazyLoad', 'WorkspacesAndListsLiveCache', 'initialWorkspace'],
            ($scope, appConfig, NavigationBarParameterService, tavrinLazyLoad, WorkspacesAndListsLiveCache, initialWorkspace) => {
              const workspace$ = computed($scope, [WorkspacesAndListsLiveCache.workspacesById$], (byId) => byId[initialWorkspace.id]);
              /** A workspace that the user has lost keeps its title, but not its controls. */
              function showInBar(workspace: typeof initialWorkspace | undefined) {
                const { workspace: shown } = NavigationBarParameterService.getParams();
                if (workspace && shown) return;
                NavigationBarParameterService.setParams({ title: (workspace ?? shown ?? initialWorkspace).name, workspace });
              }
              onScopeEnd($scope, workspace$.onChange(showInBar));
              expose($scope, {
                workspace$,
                supportsDashboards: appConfig.get('supportsDashboards'),
                WorkspaceDialog: tavrinLazyLoad.makeDialog('tavrin.dialogs', 'WorkspaceDialog'),
              });
            },
          ),
        ),
      },
      resolve: {
        initialWorkspace: inject(['$transition$', 'WorkspacesAndListsLiveCache'], ($transition$, WorkspacesAndListsLiveCache) =>
          WorkspacesAndListsLiveCache.getWorkspace({ shortId: $transition$.params().workspaceShortId }),
        ),
      },
      onEnter: inject(
        ['NavigationBarParameterService', 'SelectedOrganizationService', 'TavrinTitleService', 'initialWorkspace'],
        (NavigationBarParameterService, SelectedOrganizationService, TavrinTitleService, initialWorkspace) => {
          NavigationBarParameterService.setParams({ title: initialWorkspace.name, workspace: initialWorkspace });
          TavrinTitleService.setTitle(initialWorkspace.name);
          SelectedOrganizationService.setSelectedOrganizationIdIfNeeded(initialWorkspace.organizationId);
        },
      ),
    })
    .state('workspace.entry', makeEntrySubState())

    .state('userView', {
      url: '/view/:viewAllId?filterByTagId&assignedToUserId',
      params: { filterByTagId: dynamic, assignedToUserId: dynamic, filter: filterParameter },
      views: {
        '@': {
          templateProvider: inject(['$injector', 'initialView'], ($injector, initialView) => {
            if (!initialView) return '<div>View could not be loaded.</div>';
            const templateUrl = getTemplateUrlForUserViewType(initialView.type);
            if (!templateUrl) throw new Error(`Unknown view type: ${initialView.type}`);
            return getScreenTemplate($injector, templateUrl);
          }),
          controllerProvider: inject(['initialView'], (initialView) => initialView && getControllerNameForUserViewType(initialView.type)),
        },
      },
      resolve: {
        ...resolvePartials.forbidIfGuest,
        initialElementcategories,
        initialWorkspacesWithLists: inject(['WorkspacesAndListsLiveCache'], (WorkspacesAndListsLiveCache) =>
          WorkspacesAndListsLiveCache.getWorkspacesWithLists(),
        ),
        initialView: inject(
          ['$injector', '$transition$', 'TavrinStore', 'authenticatedUser', 'secondPart'],
          async ($injector, $transition$, TavrinStore) => {
            const view = await TavrinStore.userViews().loadUsingAllId({ viewAllId: $transition$.params().viewAllId });
            const ViewModel = $injector.get('ViewModel');
            return view && new ViewModel(view);
          },
        ),
        lazyLoad: inject(['tavrinLazyLoad', 'TavrinLazyModules', 'initialView'], (tavrinLazyLoad, { viewModuleNames }, initialView) => {
          const moduleName = initialView && viewModuleNames[initialView.type];
          if (moduleName) return tavrinLazyLoad.load(moduleName);
          if (!initialView) return undefined;
          throw new Error('View was not defined as a lazy load module.');
        }),
        navigationParams: inject(
          ['$translate', 'NavigationBarParameterService', 'initialView'],
          ($translate, NavigationBarParameterService, initialView) =>
            NavigationBarParameterService.setParams({
              title: $translate.instant('DATE_AND_TIME.WEEK'),
              isUserView: true,
              view: initialView,
            }),
        ),
      },
      onEnter: inject(['$rootScope', 'TavrinTitleService', 'initialView'], ($rootScope, TavrinTitleService, initialView) => {
        if (!initialView) return;
        const showName = () => TavrinTitleService.setTitle(initialView.name);
        showName();
        const stopFollowing = initialView.onChange(showName);
        const stopListening = $rootScope.$on('$stateChangeStart', () => {
          stopFollowing();
          stopListening();
        });
      }),
    })
    .state('userView.entry', makeEntrySubState());
}
