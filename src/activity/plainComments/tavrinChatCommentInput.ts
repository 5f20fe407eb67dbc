import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';

/** The line in which a comment is written. */
module('tavrin.apps').component('tavrinChatCommentInput', {
  templateUrl: '/templates/shared/chat/tavrin-chat-comment-input',
  controller: inject(['$attrs', '$scope', 'tavgularComponentBindings'], ($attrs, $scope, tavgularComponentBindings) => {
    const { chatInputLogic } = tavgularComponentBindings($scope, $attrs, { chatInputLogic: '*' } as const);
    const entry = chatInputLogic.listEntry$.getValue();
    expose($scope, {
      // what is not sent yet is there again when the entry is opened next
      storageKey: `tavrin-chat--list--${entry?.listId}--list-entry--${entry?.uuid}----message`,
      commentText$: chatInputLogic.message$,
      commentInputDisabled$: chatInputLogic.disabled$,
      createComment(event?: JQuery.TriggeredEvent) {
        // the key is no line of the next comment
        event?.preventDefault();
        chatInputLogic.create();
      },
    });
  }),
});
