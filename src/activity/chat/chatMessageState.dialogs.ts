import { groupBy } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { Activity } from '../../shared/records';

type Comment = Partial<Pick<Activity, 'id' | 'receivers'>>;

/** Returns the state of the user's own message. With several devices, a message counts as read once it was read on one of them. */
export function getMessageState({ id, receivers = [] }: Comment): 'waiting' | 'created' | 'delivered' | 'read' {
  if (!id) return 'waiting';
  if (receivers.length === 0) return 'created';
  const isRead = Object.values(groupBy(receivers, 'userId')).every((devices) => devices.some(({ read_at }) => read_at));
  return isRead ? 'read' : 'delivered';
}

const icons = {
  waiting: 'tvi tvi-time tavrin-color-muted',
  created: 'tvi tvi-check_murmo tavrin-color-muted',
  delivered: 'tvi tvi-doublecheck_murmo tavrin-color-muted',
  read: 'tvi tvi-doublecheck_murmo tavrin-color-primary',
};

lazyModule('tavrin.dialogs').component('tavrinChatMessageState', {
  template: '<i tav-class="classNames$"></i>',
  controller: inject(['$attrs', '$scope', 'tavgularComponentBindings'], ($attrs, $scope, tavgularComponentBindings) => {
    const { activity$ } = tavgularComponentBindings<{ activity$: ReadOnlyObservableValue<Comment | undefined> }>($scope, $attrs, {
      activity$: '$',
    });
    expose($scope, {
      classNames$: computed($scope, [activity$], (comment) => {
        const state = getMessageState(comment ?? {});
        return `${icons[state]} tavrin-chat-message-state--${state}`;
      }),
    });
  }),
});
