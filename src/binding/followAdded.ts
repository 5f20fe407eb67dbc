import type { Injector } from '../framework/injectables';
import type { Uuid } from '../shared/records';
import { now } from '../shared/utils/now';

/**
 * Collects what others add to a list while the user decides about all of its entries. Call `end` after the decision. Older entries can arrive
 * meanwhile as well, after a synchronization or an undo. They are not collected, since the user may have seen and selected them.
 */
export function followAdded($injector: Injector, { id: listId }: { id: number }) {
  const uuids: Uuid[] = [];
  const start = now();
  const userId = $injector.get('AuthenticationService').currentUser?.id ?? null;
  const end = $injector
    .get('TavrinStore')
    .entries({ listId })
    .subscribe(({ added }) => {
      for (const { uuid, created_by, created_at } of added ?? []) {
        if (created_by !== userId && created_at >= start) uuids.push(uuid);
      }
    });
  return { uuids, end };
}
