import type { Injector } from '../framework/injectables';
import type { Uuid } from '../shared/records';

/** Collects what others add to a list while the user decides about all of its entries. Call `end` after the decision. */
export function followAdded($injector: Injector, { id: listId }: { id: number }) {
  const uuids: Uuid[] = [];
  const userId = $injector.get('AuthenticationService').currentUser?.id ?? null;
  const end = $injector
    .get('TavrinStore')
    .entries({ listId })
    .subscribe(({ added }) => {
      for (const { uuid, created_by } of added ?? []) if (created_by !== userId) uuids.push(uuid);
    });
  return { uuids, end };
}
