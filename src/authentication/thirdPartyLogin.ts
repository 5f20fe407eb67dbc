/*
 * Defines a directive that exposes the available providers, ordered by their `sortOrder`, and a
 * function that starts the authentication with one of them.
 */
import { sortBy } from 'lodash-es';
import { expose } from '../binding/screen';
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import type { ThirdPartyProvider } from '../shell/contracts';

/** Shows a button for each service with whose account the user can sign in. */
module('kelbro.authentication').directive(
  'tavrinThirdPartyLogin',
  inject(['ThirdPartyAuthenticationService'], (ThirdPartyAuthenticationService) => ({
    restrict: 'EA',
    scope: { nextState: '<', isLogin: '<' },
    templateUrl: '/templates/authentication/tavrinThirdPartyLogin',
    link(scope: angular.IScope & { nextState?: string | null; isLogin?: boolean }) {
      expose(scope, {
        providers: sortBy(Object.values(ThirdPartyAuthenticationService.providers), 'sortOrder'),
        // Reads the bindings on each call, so later changes of them count. A missing `nextState`
        // is passed as null and a missing `isLogin` as false.
        authenticate: (provider: ThirdPartyProvider) =>
          ThirdPartyAuthenticationService.authenticate({
            provider,
            isLogin: Boolean(scope.isLogin),
            nextState: scope.nextState ?? null,
          }),
      });
    },
  })),
);
