import type { Transition } from '@uirouter/angularjs';
import { inject } from '../../framework/injectables';
import { configBlock } from '../../framework/runBlocks';
import type { TypedStateProvider } from '../../framework/states';
import { TavrinControlsShared } from '../../shared/constants';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import type { TavrinStore } from '../contracts';
import { filterParameter } from './contentStates';
import { declareGalleryStates } from './galleryStates';
import { listResolves } from './listResolves';
import { lazyLoad } from './screens';

const { userViewModi } = TavrinControlsShared;

/** State, URL, template and body class of the pages that the desktop app shows to signed-out users. */
const desktopPages = [
  ['desktopAppLandingPage', '/desktop-app-landing-page', 'tavrin-fendra-desktop-app-landing-page', 'tavrin-is-on-desktop-app-landing-page'],
  ['desktopAppFeatures', '/desktop-app-features', 'tavrin-fendra-desktop-app-features', 'tavrin-is-on-desktop-app-features-page'],
] as const;

/** Short URLs that open the user's preferred view of a kind. */
const userViewShortcuts = [
  ['userCalendar', '/calendar', userViewModi.USER_CALENDAR],
  ['userTags', '/my-favorites', userViewModi.USER_TAGS],
  ['userAssignments', '/my-team', userViewModi.USER_ASSIGNMENTS],
  ['userFiles', '/files', userViewModi.USER_FILES],
  ['userToday', '/today', userViewModi.USER_TODAY],
  ['userAgenda', '/agenda', userViewModi.USER_AGENDA],
  ['userAll', '/all', userViewModi.USER_ALL],
  ['userDone', '/done', userViewModi.USER_DONE],
  ['userWidgets', '/dashboard', userViewModi.USER_WIDGETS],
  ['userKanban', '/board', userViewModi.USER_KANBAN],
  ['userGroupedBarChart', '/bar-chart', userViewModi.USER_GROUPED_BAR_CHART],
  ['userGroupedPieChart', '/pie-chart', userViewModi.USER_GROUPED_PIE_CHART],
  ['userResourcePlanning', '/resource-planning', userViewModi.USER_RESOURCE_PLANNING],
] as const;

function declareDesktopPages($stateProvider: TypedStateProvider, isInsideElectron: boolean) {
  for (const [name, url, template, bodyClass] of desktopPages) {
    $stateProvider.state(name, {
      url,
      views: { '@': { templateUrl: `/apps/fendra/templates/${template}` } },
      redirectTo: async (transition: Transition) =>
        !isInsideElectron || (await transition.injector().getAsync('authenticatedUser')) ? 'index' : undefined,
      onEnter: inject([], () => document.body.classList.add(bodyClass)),
      onExit: inject([], () => document.body.classList.remove(bodyClass)),
    });
  }
}

function declareUserViewShortcuts($stateProvider: TypedStateProvider) {
  for (const [name, url, viewType] of userViewShortcuts) {
    $stateProvider.state(name, {
      url,
      params: { filter: filterParameter },
      async redirectTo(transition: Transition) {
        const store: TavrinStore = transition.injector().get('TavrinStore');
        const { shortId, uuid } = await store
          .userViews()
          .loadPreferred({ viewType })
          .catch((error) => {
            // The server creates a view when it is first opened.
            throw store.isOnline() ? error : TavrinErrorCodes.NOT_AVAILABLE_OFFLINE;
          });
        return { state: 'userView', params: { ...transition.params(), viewAllId: shortId || uuid } };
      },
    });
  }
}

/** Shows how the pages of a notebook link to each other. */
function declareOutlineGraph($stateProvider: TypedStateProvider) {
  $stateProvider.state('outlineGraph', {
    url: '/graph/:listShortId?focusedListEntryUuids',
    params: { focusedListEntryUuids: { array: true } },
    views: { '@': { template: '<tavrin-outline-graph></tavrin-outline-graph>' } },
    resolve: { ...listResolves, lazyLoad: lazyLoad('tavrin.viewModi.outline') },
    onEnter: inject(
      ['NavigationBarParameterService', 'initialList', 'initialWorkspaceWithLists'],
      (NavigationBarParameterService, selectedList, workspace) =>
        void NavigationBarParameterService.setParams({ title: selectedList.name, selectedList, workspace }),
    ),
  });
}

configBlock(
  'tavrin.apps',
  'editionStates',
  inject(['$stateProvider', 'tavrinIsInsideElectron'], ($stateProvider, tavrinIsInsideElectron) => {
    declareGalleryStates($stateProvider);
    declareDesktopPages($stateProvider, tavrinIsInsideElectron);
    declareUserViewShortcuts($stateProvider);
    declareOutlineGraph($stateProvider);
  }),
);
