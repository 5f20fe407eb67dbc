/*
 * Lists the editions that the user has, and opens another one on request. The list is computed
 * from `currentUser$`, so it follows changes to the user, and it is empty while there is no user.
 */
import { sortBy } from 'lodash-es';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { apps } from '../../shared/editions';
import type { AppInstance } from '../../shared/records';

/** Shows the user's editions, starting with the current one. */
lazyModule('tavrin.dialogs').factory(
  'UserInstalledAppsDialog',
  inject(
    ['$translate', 'TavrinUiDialogService'],
    ($translate, TavrinUiDialogService) => () =>
      TavrinUiDialogService.createDialog({
        title: $translate.instant('INSTALLED_APPS'),
        isForm: false,
        templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-user-installed-apps-dialog',
        controller: inject(
          ['$scope', 'AuthenticationService', 'SharedAppLogic', 'TavrinUrlService', 'globals'],
          ($scope, { currentUser$ }, { getAppIconClassNames, getAppShortName }, TavrinUrlService, globals) => {
            const isRunning = ({ appType }: AppInstance) => appType === globals.appType;
            // `sortBy` puts false before true, so the negated check moves the running edition to
            // the top. The rest is sorted by `created_at`, oldest first: with "fendra" running, an
            // instance from January 1st comes second and one from January 3rd third.
            expose($scope, {
              instances$: computed($scope, [currentUser$], (user) =>
                sortBy(user?.appInstances ?? [], (instance) => !isRunning(instance), 'created_at'),
              ),
              isRunning,
              getIcon: ({ appType }: AppInstance) => getAppIconClassNames(appType),
              getName: ({ appType }: AppInstance) => getAppShortName(appType),
              open: ({ appType }: AppInstance) => TavrinUrlService.openApp(apps[appType]),
            });
          },
        ),
      }),
  ),
);
