import { TavrinControlsShared } from '../../shared/constants';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import type { Access, List, OwnAccess } from '../../shared/records';
import { getVisitorPermissions, type Permission, roles } from '../../shared/roles';
import { validateParameters } from '../../shared/utils/validateParameters';
import type { PermissionChecks, PermissionQuery, TavrinStore } from '../contracts';

const { accessTypes, accessProviders } = TavrinControlsShared;
const id = { type: ['number', 'null', 'undefined'] } as const;

const permissionQuery = {
  listId: id,
  workspaceId: id,
  organizationId: id,
  permissions: { type: 'array' },
  operator: { type: 'string', default: 'and' },
  negated: { type: 'boolean', default: false },
  seesAll: { type: 'boolean', default: false },
} as const;

/** Returns the permissions that an access grants. An unknown role grants none. */
function permissionsOf({ roleId, provider }: Pick<Access, 'roleId' | 'provider'>): readonly string[] {
  if (!Object.hasOwn(roles, roleId)) return [];
  return provider === accessProviders.PUBLIC ? getVisitorPermissions(roleId) : roles[roleId].permissions;
}

type Where = Pick<PermissionQuery, 'listId' | 'workspaceId' | 'organizationId'>;

/**
 * Returns the access that applies. For an organization, only its own access counts. Otherwise the list's access takes precedence
 * over its workspace's.
 */
function findOwnAccess(accesses: readonly Access[], { organizationId, listId, workspaceId }: Where): Access | undefined {
  const find = (resourceType: OwnAccess['resourceType'], resourceId?: number | null) =>
    resourceId ? accesses.find((access) => access.resourceType === resourceType && access.resourceId === resourceId) : undefined;

  if (organizationId) return find(accessTypes.ORGANIZATION, organizationId);
  return find(accessTypes.LIST, listId) ?? find(accessTypes.WORKSPACE, workspaceId);
}

/** Determines the permissions of the signed-in user from the accesses that the SDK has stored. */
export function makePermissions({ $q, store }: { $q: angular.IQService; store: Pick<TavrinStore, 'accesses' | 'list'> }) {
  const access = (where: Where) => ({
    load: (): angular.IPromise<Access> =>
      store
        .accesses()
        .load()
        .then((accesses) => {
          const own = findOwnAccess(accesses, where);
          if (own || !where.listId) return own;
          // the public access of a published list applies to every user
          return store
            .list({ id: where.listId })
            .load()
            .then(
              (list) => list.publicAccess as Access | null,
              () => null,
            );
        })
        .then((found) => found ?? $q.reject(TavrinErrorCodes.NOT_FOUND)) as angular.IPromise<Access>,
  });

  /** Throws immediately if the query is invalid. Later errors are treated as missing permissions. */
  function ask(query: PermissionQuery): angular.IPromise<boolean> {
    const { permissions, operator, negated, seesAll, ...where } = validateParameters(query, permissionQuery);
    return access(where)
      .load()
      .then(
        (found) => {
          if (seesAll && (found.elementRestrictions || found.entryRestrictions)) return false;
          const granted = permissionsOf(found);
          const isGranted = (permission: Permission) => granted.includes(permission);
          return operator === 'and' ? permissions.every(isGranted) : permissions.some(isGranted);
        },
        () => false,
      )
      .then((isPermitted) => isPermitted !== negated);
  }

  const checks: PermissionChecks = {
    checkPermissions: (query) =>
      ask(query).then((isPermitted) =>
        isPermitted ? undefined : $q.reject(TavrinErrorCodes.MISSING_PERMISSIONS),
      ) as angular.IPromise<void>,

    hasPermissions: ask,

    hasPermissionsStream: (query) => ({
      subscribe(callback) {
        let { workspaceId } = query;
        let reported: boolean | undefined;
        let started = 0;
        /**
         * Number of the latest check that has finished. Results of earlier checks are outdated, and so are all results after the
         * subscription ends.
         */
        let latestFinished = 0;
        const check = () => {
          started += 1;
          const current = started;
          void ask({ ...query, workspaceId }).then((isPermitted) => {
            if (current < latestFinished) return;
            latestFinished = current;
            if (isPermitted === reported) return;
            reported = isPermitted;
            callback(isPermitted);
          });
        };
        check();
        const unsubscribe = [store.accesses().subscribe(check)];
        if (query.listId) {
          const followList = (list: List) => {
            // somebody may have moved the list to a workspace in which the user has other permissions
            if (workspaceId) ({ workspaceId } = list);
            check();
          };
          unsubscribe.push(store.list({ id: query.listId }).subscribe(followList));
        }
        return () => {
          latestFinished = Number.POSITIVE_INFINITY;
          for (const end of unsubscribe) end();
        };
      },
    }),

    setupObservablePermissions: (query) => (observable) => checks.hasPermissionsStream(query).subscribe(observable.setValue),
  };

  return { access, checks };
}
