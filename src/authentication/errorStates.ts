/*
 * Provides the controllers of two error screens. Both put the name and description from the state
 * parameters on the scope; the second one can also send the verification email again, provided
 * that somebody is signed in.
 */
import type { StateParams } from '@uirouter/angularjs';
import { expose } from '../binding/screen';
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';

/** Both values come from the URL, so they are only shown as text. */
const describeError = ($scope: angular.IScope, { name, description }: StateParams) =>
  expose($scope, { errorName: name, errorDescription: description });

module('kelbro.authentication')
  .controller(
    'failStateController',
    inject(['$scope', '$stateParams'], ($scope, $stateParams) => {
      describeError($scope, $stateParams);
    }),
  )

  .controller(
    'AuthenticationControllerResendVerificationEmail',
    inject(
      ['$scope', '$state', '$stateParams', 'UserModelService', 'authenticatedUser'],
      ($scope, $state, $stateParams, UserModelService, user) => {
        describeError($scope, $stateParams);
        if (!user) return;
        expose($scope, {
          resendVerificationEmail() {
            // The URL holds the short ID, but the request needs the full one. If no email of this
            // user matches, nothing is sent.
            const email = user.emails.find(({ shortId }) => shortId === $stateParams.emailShortId);
            if (!email) return undefined;
            return UserModelService.resendVerificationEmail(email.id).then(() => $state.go('myProfileRedirect'));
          },
        });
      },
    ),
  );
