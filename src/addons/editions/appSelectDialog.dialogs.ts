import { sortBy } from 'lodash-es';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { apps, type Edition } from '../../shared/editions';

lazyModule('tavrin.dialogs').factory(
  'TavrinAppSelectDialog',
  inject(
    [
      '$translate',
      'AuthenticationService',
      'globals',
      'NavigationBarParameterService',
      'SharedAppLogic',
      'TavrinGlobalEventService',
      'tavrinIsInsideElectron',
      'TavrinOrganizationService',
      'TavrinUiDialogService',
      'TavrinUrlService',
    ],
    (
      $translate,
      { currentUser$ },
      { appType, serverUrl },
      { list$ },
      SharedAppLogic,
      globalEvents,
      isInsideElectron,
      organizations,
      TavrinUiDialogService,
      urls,
    ) =>
      () =>
        TavrinUiDialogService.createDialog({
          title: $translate.instant('USER_NAVIGATION_DROPDOWN.HELP.APPS'),
          templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-app-select-dialog',
          isForm: false,
          controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
            /** Returns the URL of the open list if the edition can show it. */
            function getStartUrl({ type }: Edition) {
              const list = list$.getValue();
              if (!list?.resourceTags?.some((tag) => tag.appType === type)) return serverUrl;
              return urls.getListHref({ listShortId: list.shortId, listName: list.name, includeView: false, absolute: true });
            }
            const toRow = (app: Edition) => ({
              app,
              name: SharedAppLogic.getAppShortName(app.type),
              description: SharedAppLogic.getAppDescription(app.type),
              iconSrc: urls.getAppIconWithBackgroundPath(app.type),
              href: urls.convertToAppUrl(getStartUrl(app), app),
            });
            const toRows = (isListed: (app: Edition) => boolean) =>
              sortBy(
                Object.values(apps)
                  .filter((app) => app.type !== appType && isListed(app))
                  .map(toRow),
                'name',
              );
            const isInstalled = ({ type }: Edition) =>
              Boolean(currentUser$.getValue()?.appInstances?.some((instance) => instance.appType === type));

            expose($scope, {
              currentApp: toRow(apps[appType]),
              otherInstalledApps$: computed($scope, [currentUser$, list$], () => toRows(isInstalled)),
              installableApps$: computed($scope, [organizations.organizationOfCurrentUser$, currentUser$, list$], (organization) =>
                organization
                  ? toRows(
                      (app) =>
                        !app.hiddenInAppSelection &&
                        !isInstalled(app) &&
                        organizations.isAppInstallableForOrganization({ organization, appType: app.type }),
                    )
                  : [],
              ),
              bookDemoHref: `${urls.getAbsoluteMarketingPath(urls.marketingPageIds.bookDemo)}&appType=${appType}`,
              onAppClicked(event: JQuery.ClickEvent, app: Edition) {
                if (globalEvents.didUserIntentToOpenContentInANewTab(event)) return;
                $dialog.cancel();
                if (!isInsideElectron) return;
                event.preventDefault();
                urls.openInApp(getStartUrl(app), app);
              },
            });
          }),
        }),
  ),
);
