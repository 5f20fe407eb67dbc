import { keyBy, omit } from 'lodash-es';
import type { ReadOnlyObservableValue, Unsubscribe } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed, loadResource, onScopeEnd } from '../../binding/screen';
import type { Injector } from '../../framework/injectables';
import type { Access, AccessesResponse, OrganizationGroup, User, Uuid } from '../../shared/records';
import { path } from '../../shared/urls';
import { sortGroupsByRole, sortUsersByRole } from '../../shared/utils/roleSorting';
import type { TavrinStore } from '../../shell/contracts';

export type Member<Holder> = Holder & { access: Access };

export const withoutAccess = <Holder extends object>(member: Holder & { access?: Access }) => omit(member, 'access') as Holder;

/** Follows the UUIDs of the accesses that the current user cannot give up, because more would remain. */
export function followLimitingAccesses(scope: angular.IScope, store: TavrinStore): ReadOnlyObservableValue<readonly Uuid[]> {
  const { value$ } = loadResource(scope, store.accesses(), store.accesses().load);
  return computed(scope, [value$], (held) => held?.flatMap(({ isLimiting, uuid }) => (isLimiting ? uuid : [])) ?? []);
}

/** Follows the accesses to the workspace of those from whom something is hidden in the list, with what they give there. */
export function followNarrowedAccesses(
  scope: angular.IScope,
  $injector: Injector,
  listId: number,
  changes: { subscribe(callback: () => void): Unsubscribe },
): ReadOnlyObservableValue<readonly Access[]> {
  const load = () => $injector.get('TavrinRest').get<AccessesResponse>(path`lists/${listId}/accesses`);
  const { value$ } = loadResource(scope, changes, load);
  return computed(scope, [value$], (response) => response?.narrowed ?? []);
}

/** Subscribes at once. `load` adds the existing accesses, unless a change has arrived in the meantime. */
export function followAccesses(scope: angular.IScope, model: Pick<ReturnType<TavrinStore['listAccesses']>, 'load' | 'subscribe'>) {
  const accesses$ = ObservableValue<readonly Access[]>([]);
  const hasFailed$ = ObservableValue(false);
  let changes = 0;
  const unsubscribe = model.subscribe((accesses) => {
    changes++;
    accesses$.setValue(accesses);
    hasFailed$.setValue(false);
  });
  onScopeEnd(scope, unsubscribe);

  function load(): void {
    const seen = changes;
    hasFailed$.setValue(false);
    model.load().then(
      (accesses) => seen === changes && accesses$.setValue(accesses),
      () => seen === changes && hasFailed$.setValue(true),
    );
  }
  return { accesses$: accesses$.readOnly(), hasFailed$: hasFailed$.readOnly(), load };
}

/** Returns the users and groups who have the accesses, each with their access, sorted by role. */
export function followMembers(
  scope: angular.IScope,
  store: TavrinStore,
  accesses$: ReadOnlyObservableValue<readonly Access[]>,
  { withGroups }: { withGroups: boolean },
) {
  async function join<Holder extends { id: number }>(key: 'userId' | 'groupId', load: (ids: number[]) => PromiseLike<Holder[]>) {
    const byId = keyBy(
      accesses$.getValue().filter((access) => access[key]),
      key,
    );
    const ids = Object.keys(byId).map(Number);
    return ids.length ? (await load(ids)).map((holder): Member<Holder> => ({ ...holder, access: byId[holder.id] })) : [];
  }
  const changes = { subscribe: accesses$.onChange };
  return {
    users$: loadResource(scope, changes, async () => sortUsersByRole(await join<User>('userId', store.users().loadByIds))).value$,
    groups$: loadResource(scope, changes, async () =>
      withGroups ? sortGroupsByRole(await join<OrganizationGroup>('groupId', store.groups().loadByIds)) : [],
    ).value$,
  };
}

/** Handles failures of click handlers. A cancelled confirmation changes nothing, and the SDK reports a failed action itself. */
export const alreadyReported = () => {};
