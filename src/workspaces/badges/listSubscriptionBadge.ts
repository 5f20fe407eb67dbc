import { ObservableValue } from '../../binding/observableValue';
import { expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { List } from '../../shared/records';

/** Shows that the user follows the list, and lets them unfollow it. */
module('kelbro.list').component('tavrinListSubscriptionBadge', {
  template: `<button
    type="button"
    class="tavrin-ui-icon-button"
    tav-if="userIsSubscribedToList$"
    translate-attr="::{ title: 'LIST_UNSUBSCRIBE_DROPDOWN.IS_SUBSCRIBED' }"
    tavrin-ui-dialog-toggle="getDropdown()"
    mode="dropdown"
  ><i class="tvi tvi-subscribe"></i></button>`,
  controller: inject(
    ['$attrs', '$scope', '$translate', 'SubscriptionService', 'TavrinUiDialogService'],
    ($attrs, $scope, $translate, SubscriptionService, TavrinUiDialogService) => {
      const { id }: List = $scope.$parent.$eval($attrs.list);
      const userIsSubscribedToList$ = ObservableValue(false);
      const update = () =>
        SubscriptionService.isUserSubscribedToList(id)
          .then((isSubscribed) => userIsSubscribedToList$.setValue(isSubscribed))
          .catch(() => {});
      void update();
      onScopeEnd($scope, SubscriptionService.onChange(update));

      expose($scope, {
        userIsSubscribedToList$,
        getDropdown: () =>
          TavrinUiDialogService.createDialog({
            listId: id,
            title: $translate.instant('LIST_UNSUBSCRIBE_DROPDOWN.HEADING'),
            templateUrl: '/templates/lists/tavrin-list-unsubscribe-dropdown',
            controller: inject(['$scope'], (scope) => {
              expose(scope, { unsubscribe: () => SubscriptionService.unsubscribeMeFromList(id).catch(() => {}) });
            }),
          }),
      });
    },
  ),
});
