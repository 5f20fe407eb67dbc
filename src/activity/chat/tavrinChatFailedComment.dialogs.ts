import '/templates/shared/chat/attachments.css';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';

type Bindings = { actionUuid$: ReadOnlyObservableValue<string> };

/** Below a comment that the server refused: the reason, and the choice to send it again or to drop it. */
lazyModule('tavrin.dialogs').component('tavrinChatFailedComment', {
  template: `<p class="tavrin-chat-row__error" role="alert">
    <span><i class="fa fa-exclamation-circle" aria-hidden="true"></i> <span tav-bind-async="getActionErrorMessage(actionUuid$)"></span></span>
    <button type="button" class="tavrin-ui-text-button tavrin-ui-text-button--primary" ng-click="retryAction()" translate="BUTTONS.RETRY"></button>
    <button type="button" class="tavrin-ui-text-button" ng-click="dropAction()" translate="BUTTONS.DISCARD"></button>
  </p>`,
  controller: inject(
    ['$attrs', '$scope', 'discardAction', 'getTranslatedErrorMessage', 'tavgularComponentBindings', 'TavrinStore'],
    ($attrs, $scope, discardAction, getTranslatedErrorMessage, tavgularComponentBindings, TavrinStore) => {
      const { actionUuid$ } = tavgularComponentBindings<Bindings>($scope, $attrs, { actionUuid$: '$' });
      expose($scope, {
        actionUuid$,
        getActionErrorMessage: (uuid?: string) =>
          uuid ? TavrinStore.getActionErrorDetails({ uuid }).then(getTranslatedErrorMessage) : null,
        retryAction: () => TavrinStore.retryAction({ uuid: actionUuid$.getValue() }),
        dropAction: () => discardAction(actionUuid$.getValue()),
      });
    },
  ),
});
