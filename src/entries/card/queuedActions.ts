import { onScopeEnd } from '../../binding/screen';
import type { TavrinStore } from '../../shell/contracts';
import type { CardScope } from './cardScope';

/** Milliseconds until an entry with a change on its way shows it: most changes arrive sooner. */
const patienceForQueue = 1000;

/** A change on its way is shown when it takes long; that it has arrived is shown at once. */
export function followQueue(scope: CardScope, TavrinStore: TavrinStore) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const read = () => {
    if (TavrinStore.getQueue().length === 0) return [];
    const { uuid } = scope.listEntry$.getValue();
    return TavrinStore.getQueuedActionsFor({ resource: 'LIST_ENTRY', identifiers: { uuid, listId: scope.list$.getValue().id } });
  };
  const update = () => {
    if (read().length === 0) {
      if (scope.queuedActions$.getValue().length > 0) scope.queuedActions$.setValue([]);
      return;
    }
    timer ??= setTimeout(() => {
      timer = undefined;
      scope.queuedActions$.setValue(read());
    }, patienceForQueue);
  };
  update();
  onScopeEnd(scope, TavrinStore.onQueueChange(update));
  onScopeEnd(scope, scope.listEntry$.onChange(update));
  onScopeEnd(scope, () => clearTimeout(timer));
}
