import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';

declare module '../../framework/injectables' {
  interface Injectables {
    /** Returns the current user (a guest for visitors) and a click handler that opens the profile. */
    currentUserEntry: (scope: angular.IScope) => {
      profileUser$: import('../../binding/contracts').ReadOnlyObservableValue<Record<string, unknown>>;
      openProfileDialog(): void;
    };
  }
}

module('kelbro.authentication')
  .factory(
    'currentUserEntry',
    inject(
      ['$translate', 'AuthenticationService', 'TavrinLanguageService'],
      ($translate, AuthenticationService, TavrinLanguageService) => (scope) => ({
        profileUser$: computed(scope, [AuthenticationService.currentUser$, TavrinLanguageService.isReady$], (user) =>
          user
            ? { ...user, fullname: AuthenticationService.getFullname(user), initials: AuthenticationService.getInitials(user) }
            : { fullname: $translate.instant('ORGANIZATION_GUEST'), initials: 'GU' },
        ),
        openProfileDialog() {
          if (AuthenticationService.isAuthenticated()) AuthenticationService.openProfileDialog();
        },
      }),
    ),
  )

  .component('tavrinNavigationSidebarCurrentUser', {
    template: `<button type="button" class="tavrin-navigation-sidebar__button" tavrin-ui-mobile-tapped-class
        tav-attr="{ title: profileUser$.fullname }" ng-click="openProfileDialog()">
      <tavrin-user-profile user="profileUser$" image-width="profileWidth$" hide-title></tavrin-user-profile>
    </button>`,
    controller: inject(
      ['$scope', '$attrs', 'currentUserEntry', 'tavgularComponentBindings', 'tavrinIsOnMobile'],
      ($scope, $attrs, currentUserEntry, tavgularComponentBindings, tavrinIsOnMobile) => {
        const { imageWidth$ } = tavgularComponentBindings<{ imageWidth$?: ReadOnlyObservableValue<number> }>($scope, $attrs, {
          imageWidth$: '?$',
        });
        expose($scope, {
          ...currentUserEntry($scope),
          profileWidth$: imageWidth$ ?? ObservableValue(tavrinIsOnMobile ? 28 : 20),
        });
      },
    ),
  })

  .component('tavrinNavigationBarCurrentUser', {
    template: `<div class="tavrin-navigation-bar-current-user" ng-click="openProfileDialog()">
      <tavrin-user-profile user="profileUser$" image-width="profileWidth" hide-title></tavrin-user-profile>
      <button type="button" class="tavrin-navigation-bar-current-user__names">
        <span class="tavrin-navigation-bar__title tavrin-one-line-ellipsis" tav-bind="title$"></span>
        <span class="tavrin-navigation-bar-current-user__text" tav-if="text$ && text$ !== title$" tav-bind="text$"></span>
      </button>
    </div>`,
    controller: inject(
      [
        '$scope',
        '$translate',
        'appConfig',
        'currentUserEntry',
        'SelectedOrganizationService',
        'SynchronizationService',
        'TavrinLanguageService',
        'TavrinStore',
        'utils',
      ],
      (
        $scope,
        $translate,
        appConfig,
        currentUserEntry,
        SelectedOrganizationService,
        SynchronizationService,
        TavrinLanguageService,
        TavrinStore,
        utils,
      ) => {
        const showsOrganization = appConfig.get('SelectedOrganizationService.isEnabled');
        // this object stays the same, and is updated in place
        const connection$ = ObservableValue(TavrinStore.getConnection());
        const unsubscribe = TavrinStore.onConnectionChanged((connection) => {
          connection$.setValue(connection);
          $scope.$applyAsync();
        });
        onScopeEnd($scope, unsubscribe);

        const entry = currentUserEntry($scope);
        expose($scope, {
          ...entry,
          profileWidth: 28,
          title$: computed($scope, [entry.profileUser$], ({ fullname }) => fullname),
          text$: computed(
            $scope,
            [
              connection$,
              SynchronizationService.showSyncStatus$,
              TavrinLanguageService.isReady$,
              SelectedOrganizationService.selectedOrganization$,
              SelectedOrganizationService.isLoading$,
              // changes with the language, also when the user's replaces that of the browser
              TavrinLanguageService.dateLocale$,
            ],
            (connection, showSyncStatus, isReady, organization, isLoading) => {
              if (!connection.onLine && isReady) return utils.stringifyConnection(connection);
              if (showSyncStatus && isReady) return $translate.instant('SYNCHRONIZING');
              if (showsOrganization && !isLoading) return organization?.name ?? $translate.instant('ALL_ORGANIZATIONS');
              return '';
            },
          ),
        });
      },
    ),
  });
