/*
 * Fetches the error details of one action from the store and uses them twice: for the translated
 * message and for whether a retry is offered. Both happen in the call that the template makes for
 * the message, so the state of the retry button is a side effect of that call.
 */
import '/templates/shared/chat/attachments.css';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';

type Bindings = { actionUuid$: ReadOnlyObservableValue<string> };

/** Shown below a comment that the server has refused, with the reason and buttons to retry or discard it. */
lazyModule('tavrin.dialogs').component('tavrinChatFailedComment', {
  template: `<p class="tavrin-chat-row__error" role="alert">
    <span><i class="fa fa-exclamation-circle" aria-hidden="true"></i> <span tav-bind-async="getActionErrorMessage(actionUuid$)"></span></span>
    <button type="button" class="tavrin-ui-text-button tavrin-ui-text-button--primary" tav-if="canRetry$" ng-click="retryAction()"
      translate="BUTTONS.RETRY"></button>
    <button type="button" class="tavrin-ui-text-button" ng-click="dropAction()" translate="BUTTONS.DISCARD"></button>
  </p>`,
  controller: inject(
    ['$attrs', '$scope', 'discardAction', 'getTranslatedErrorMessage', 'isRefusal', 'tavgularComponentBindings', 'TavrinStore'],
    ($attrs, $scope, discardAction, getTranslatedErrorMessage, isRefusal, tavgularComponentBindings, TavrinStore) => {
      const { actionUuid$ } = tavgularComponentBindings<Bindings>($scope, $attrs, { actionUuid$: '$' });
      // False at first, so that no retry is offered before the reason is known.
      const canRetry$ = ObservableValue<boolean>(false);
      expose($scope, {
        actionUuid$,
        canRetry$,
        async getActionErrorMessage(uuid?: string) {
          // Without a uuid there is nothing to look up, and `canRetry$` keeps its value.
          if (!uuid) return null;
          const details = await TavrinStore.getActionErrorDetails({ uuid });
          // An error that counts as a refusal can only be discarded.
          canRetry$.setValue(!isRefusal(details));
          return getTranslatedErrorMessage(details);
        },
        // The uuid is read at the click, so both buttons act on the action that is bound at that
        // moment.
        retryAction: () => TavrinStore.retryAction({ uuid: actionUuid$.getValue() }),
        dropAction: () => discardAction(actionUuid$.getValue()),
      });
    },
  ),
});
