import type { Injector } from '../framework/injectables';
import type { Uuid } from '../shared/records';
import { now } from '../shared/utils/now';

/**
 * Collects what others add to a list while the user decides about all of its entries. Call `end` after the decision. Older entries that only
 * arrive now, after a synchronization, are not collected: the page may already have shown and counted them.
 */
export function followAdded($injector: Injector, { id: listId }: { id: number }) {
  const uuids: Uuid[] = [];
  const start = now();
  const userId = $injector.get('AuthenticationService').currentUser?.id ?? null;
  const end = $injector
    .get('TavrinStore')
    .entries({ listId })
    .subscribe(({ added }) => {
      for (const { uuid, created_by, updated_at } of added ?? []) {
        if (created_by !== userId && updated_at >= start) uuids.push(uuid);
      }
    });
  return { uuids, end };
}
