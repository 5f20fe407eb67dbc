import { expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';

const key = 'tavrin-mobile-accessory-bar';

module('kelbro.utils')
  /** The toolbar above the phone's keyboard. Tapping it removes the focus from the field, which closes the keyboard. */
  .component('tavrinMobileAccessoryBar', {
    templateUrl: '/templates/binding/tavrin-mobile-accessory-bar',
    controller: inject(['$scope', 'TavrinMobileService'], ($scope, { accessoryBarIsVisible$ }) => {
      expose($scope, { accessoryBarIsVisible$ });
      // reserves space for the toolbar, which would otherwise cover fields at the bottom
      const makeRoom = (isVisible: boolean) => document.body.classList.toggle('tavrin-has-accessory-bar', isVisible);
      // A tap moves the focus before its click. If anything moved in between, such as a toast, the click would miss the field.
      const follow = () => void setTimeout(() => makeRoom(!$scope.$$destroyed && accessoryBarIsVisible$.getValue()));
      onScopeEnd($scope, accessoryBarIsVisible$.stream(follow), () => makeRoom(false));
    }),
  })

  /** Content that a field adds to the accessory bar while the field exists. */
  .component('tavrinMobileAccessoryBarContent', {
    transclude: true,
    template: `<tav-portal ng-if="::isOnMobile" key="${key}" use-global-namespace
      ><div class="tavrin-mobile-accessory-bar__row" ng-transclude></div></tav-portal>`,
  });
