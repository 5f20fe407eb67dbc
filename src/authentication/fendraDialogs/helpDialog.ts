/*
 * Provides the help dialog and the welcome dialog. The help dialog links to pages, states and
 * shortcuts, and it can start a tour: it looks for a list with a suitable view, loads the tour's
 * lazy module, closes itself and then hands over the place. The welcome dialog greets the user by
 * name.
 */
import { ignoreCancel } from '../../binding/ignoreCancel';
import { expose } from '../../binding/screen';
import { type Injector, inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { listViewModi } from '../../shared/constants/views';
import type { View, ViewType } from '../../shared/records';

const tourViewTypes: readonly ViewType[] = [listViewModi.KANBAN, listViewModi.LIST, listViewModi.TABLE];
const suitsTour = ({ type }: Pick<View, 'type'>) => tourViewTypes.includes(type);

/** Returns the open list and view, or else the first ones that the tour can explain. */
async function findPlaceForTour($injector: Injector) {
  const CollectionService = $injector.get('CollectionService');
  const [openList, openView] = [CollectionService.getList(), CollectionService.getView()];
  // The open place is used only if its view has one of the tour's types; otherwise the search
  // below starts from the first workspace.
  if (openList && openView && suitsTour(openView)) return { list: openList, view: openView };
  const workspaces = await $injector.get('WorkspacesAndListsLiveCache').getWorkspacesWithLists();
  // Loads the views of one list at a time and stops at the first match, so later lists cause no
  // requests.
  for (const list of workspaces.flatMap(({ lists }) => lists)) {
    const view = (await $injector.get('TavrinStore').listViews({ listId: list.id }).load()).find(suitsTour);
    if (view) return { list, view };
  }
  return undefined;
}

const helpController = inject(
  ['$dialog', '$injector', '$scope', '$state', 'TavrinUrlService', 'tavrinIsInsideAnIframe', 'tavrinIsOnMobile'],
  ($dialog, $injector, $scope, $state, urls, isInsideAnIframe, isOnMobile) => {
    // The callers decide about the tab: the API documentation opens in a new one except on mobile
    // devices, the templates only if the app runs inside an iframe.
    const openState = (name: 'apiDocumentation' | 'templates', inNewTab: boolean) =>
      inNewTab ? urls.openInNewTab(urls.getAbsolutePathOfState(name)) : $state.go(name);
    let isStarting = false;

    expose($scope, {
      isOnMobile,
      openPage: (name: string) => urls.openInNewTab(urls.getAbsoluteMarketingPath(urls.marketingPageIds[name])),
      bookDemo: urls.goToBookDemoMarketingPage,
      openApiDocumentation: () => openState('apiDocumentation', !isOnMobile),
      openTemplates: () => openState('templates', isInsideAnIframe),
      openShortcuts: () => ignoreCancel($injector.get('ShortcutService').openDialog()),
      async startOnboarding() {
        // Finding a place and loading the module take time, so further clicks are ignored until
        // the attempt has ended.
        if (isStarting) return;
        isStarting = true;
        try {
          const place = await findPlaceForTour($injector);
          // Without a suitable view there is nothing to explain, so the dialog stays open.
          if (!place) return;
          const { FendraOnboardingFlow } = await $injector.get('tavrinLazyLoad').load('tavrin.fendra.onboarding', ['FendraOnboardingFlow']);
          // Comes after loading, so that a failure leaves the dialog open, and before the tour, so
          // that the dialog doesn't cover it.
          $dialog.submit();
          void FendraOnboardingFlow(place);
        } catch (error) {
          console.warn('The tour could not be started.', error);
        } finally {
          // Also runs after the early return and after a failure, so the user can try again.
          isStarting = false;
        }
      },
    });
  },
);

const welcomeController = inject(
  ['$dialog', '$scope', '$translate', 'AuthenticationService', 'tavrinIsOnMobile'],
  ($dialog, $scope, $translate, { currentUser }, isOnMobile) => {
    // A state change leaves the greeting open; every other reason closes it, and as a success
    // rather than a cancellation.
    $dialog.setCloseHandler(({ reasonToClose, resolve }) => {
      if (reasonToClose !== $dialog.reasonsToClose.stateChange) resolve();
    });
    expose($scope, { title: $translate.instant('WELCOME_DIALOG.TITLE', { user: currentUser?.fullname }), isOnMobile });
  },
);

lazyModule('tavrin.fendra.dialogs')
  .factory(
    'FendraHelpDialog',
    inject(
      ['$translate', 'TavrinUiDialogService'],
      ($translate, { createDialog }) =>
        () =>
          createDialog({
            title: $translate.instant('PROFILE.TABS.HELP'),
            isForm: false,
            templateUrl: '/lazy-modules/tavrin.fendra.dialogs/help-dialog',
            controller: helpController,
          }),
    ),
  )
  .factory(
    'FendraWelcomeDialog',
    inject(
      ['TavrinUiDialogService'],
      ({ createDialog }) =>
        () =>
          createDialog({
            showHeader: false,
            dialogClassNames: ['tavrin-ui-dialog--small', 'tavrin-ui-list-container--gaps-around-rows'],
            templateUrl: '/lazy-modules/tavrin.fendra.dialogs/welcome-dialog',
            controller: welcomeController,
          }),
    ),
  );
