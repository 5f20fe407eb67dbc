/*
 * Builds the models for users, groups, access rights, tags, reminders and the access token from
 * the helpers of the kit. Simple models only combine loaders, builders and subscriptions, while
 * the composed ones go through the store to other models: the groups of an organization, for
 * example, are joined from its accesses and the group collection. Where such a result has no
 * events of its own, a change in its sources makes it load again. The access token is the one
 * value kept here, and it is followed from the moment the models are made.
 */
import { difference, sortBy, uniq } from 'lodash-es';
import type { ResourceChange } from '../../../sdk/types';
import { TavrinControlsShared } from '../../../shared/constants';
import { TavrinErrorCodes } from '../../../shared/errorCodes';
import type { OrganizationGroup, User } from '../../../shared/records';
import type { ActionName, ResourceKind } from '../../../shared/sdkConstants';
import { isFoundBy } from '../../../shared/utils/foldText';
import { type ParametersFor, validateParameters } from '../../../shared/utils/validateParameters';
import type { Identifiers, PermissionChecks, ResourceModels, Subscribe, TavrinStore, UserWithAccess } from '../../contracts';
import type { ModelKit } from './modelKit';

/**
 * Picking from ResourceModels ties each model to its contract: a name listed here without an
 * implementation below does not compile.
 */
type PeopleModels = Pick<
  ResourceModels,
  | 'accesses'
  | 'currentUser'
  | 'accessToken'
  | 'user'
  | 'users'
  | 'groups'
  | 'group'
  | 'organization'
  | 'organizationAccesses'
  | 'organizationGroups'
  | 'organizationGroup'
  | 'organizationUser'
  | 'listAccesses'
  | 'listUsers'
  | 'workspaceAccesses'
  | 'workspaceUsers'
  | 'minimalNewNotifications'
  | 'userTags'
  | 'userTagAssignments'
  | 'reminders'
  | 'reminder'
>;

/**
 * A role id without an entry among the roles gives infinity, so its group sorts after those with
 * known roles.
 */
const roleOrder = (roleId?: string) =>
  (TavrinControlsShared.roles as Record<string, { sortOrder: number }>)[roleId ?? '']?.sortOrder ?? Number.POSITIVE_INFINITY;

/** Sorts the group of all members first, then by role, name and id. */
export const sortGroups = (groups: readonly OrganizationGroup[]) =>
  sortBy(groups, [
    ({ isAllUsers }) => (isAllUsers ? 0 : 1),
    ({ roleId }) => roleOrder(roleId),
    ({ name }) => name.toLowerCase(),
    ({ id }) => id,
  ]);

/**
 * Keeps the order of the items, not that of the ids. Repeated ids have no effect and unknown ones
 * are dropped: the ids [3, 1, 3, 8] on items 1, 2 and 3 give items 1 and 3.
 */
const withIds = <Item extends { id: number }>(items: readonly Item[], ids: readonly number[]) => {
  const wanted = new Set(ids);
  return items.filter(({ id }) => wanted.has(id));
};

const registered = <Someone extends User>(users: readonly Someone[]) => users.filter((user) => user.registered_at);

/**
 * Serves both the check at run time and, through ParametersFor, the type of the parameters, so the
 * two cannot drift apart.
 */
const searchParameters = { query: { type: 'string' }, limit: { type: 'number', default: 10 } } as const;

interface Options extends ModelKit {
  /** The whole client, because these models use each other and the list model. */
  store: TavrinStore;
  /**
   * Spread into the current user as soon as the models are made, so it must be complete by then.
   * The search in listUsers uses it too.
   */
  permissionChecks: PermissionChecks;
}

/** Creates the models for people, their groups and rights, and for the signed-in user's own data. */
export function makePeopleModels(kit: Options): PeopleModels {
  // The store is only referenced here and first used when a model is requested or called, so its
  // other models may be added after this function has run.
  const { $q, plain, short, long, builders, changesOf, oneOf, subscribeFor, store } = kit;

  /** Observes one field in the events of the user's own resources. */
  const fieldOf = (resource: ResourceKind, field: keyof ResourceChange, identifiers: Identifiers = {}) => ({
    subscribe: subscribeFor<never>({ resource, identifiers, transform: (event) => event[field] }),
  });

  // Gives organizations, lists and workspaces the same access model. The constraint demands
  // create, update and delete, while the inferred type keeps the concrete action names for the
  // builders.
  const accessesModel = <const Actions extends Record<'create' | 'update' | 'delete', ActionName>>(
    resource: ResourceKind,
    identifiers: Identifiers,
    actions: Actions,
  ) => ({
    ...long(resource, identifiers, 'load'),
    ...fieldOf(resource, 'accesses', identifiers),
    ...builders(identifiers, actions),
  });

  /** Loads the data again after every change, and passes the result. */
  const reloadOn =
    <Value>(subscribe: Subscribe, load: () => PromiseLike<Value>): Subscribe<Value> =>
    (callback) =>
      subscribe(() => {
        // The change itself is dropped, because it describes accesses while the observer expects
        // the loaded value, such as users. If the load fails, the callback is not called and the
        // subscription goes on.
        load().then(callback, (error) => console.error('Could not load again after a change:', error));
      });

  // Observers get no data, only the signal that something changed, and have to load the accesses
  // themselves.
  const accesses = {
    ...long('ACCESSES', {}, 'load'),
    subscribe: subscribeFor<void>({ resource: 'ACCESSES', identifiers: {}, transform: () => undefined }),
  };

  // Here loadBackgrounds is made directly with loaderFor, because its name differs from the call
  // it makes, loadForMe. The kit's loader helpers use one name for both.
  const currentUser = {
    ...long('CURRENT_USER', {}, 'load'),
    ...plain(
      'CURRENT_USER',
      {},
      'loadMatchingAccesses',
      'loadNewsletterStatus',
      'loadUserCalendarView',
      'loadUserTagsView',
      'loadUserAssignmentsView',
      'loadActivities',
      'loadActivityEnrichments',
      'loadLatestActivities',
      'loadAllListViews',
      'luceneSearchComments',
    ),
    loadBackgrounds: kit.loaderFor('loadForMe', 'BACKGROUNDS', {}),
    ...fieldOf('CURRENT_USER', 'user'),
    ...builders(
      {},
      {
        installApp: 'INSTALL_APP',
        uninstallApp: 'UNINSTALL_APP',
        update: 'UPDATE_CURRENT_USER',
        updateSettings: 'UPDATE_USER_SETTINGS',
        uploadFile: 'UPLOAD_USER_FILE',
        uploadProfileImage: 'UPLOAD_PROFILE_IMAGE',
        uploadCoverImage: 'UPLOAD_CURRENT_USER_COVER_IMAGE',
        deleteCoverImage: 'DELETE_CURRENT_USER_COVER_IMAGE',
        updateBackground: 'UPDATE_CURRENT_USER_BACKGROUND',
        delete: 'DELETE_CURRENT_USER',
        createEmail: 'CREATE_EMAIL',
        deprecateEmail: 'DEPRECATE_EMAIL',
        changeApiKey: 'CHANGE_API_KEY',
        disable2FA: 'DISABLE_2FA',
        deprecateProvider: 'DEPRECATE_PROVIDER',
        resetOnboarding: 'RESET_ONBOARDING',
        acceptPrivacyPolicy: 'ACCEPT_PRIVACY_POLICY',
      },
    ),
    ...kit.permissionChecks,
  };

  // Null until the first load or an event has reported a token.
  let token: string | null = null;
  // True only after a known token was lost. Having had no token yet does not count as an end.
  let hasEnded = false;
  const accessToken = {
    ...long('ACCESS_TOKEN', {}, 'load'),
    ...fieldOf('ACCESS_TOKEN', 'token'),
    // These are functions because a plain property would keep the value from the moment of
    // creation, which is null.
    get: () => token,
    hasEnded: () => hasEnded,
    getBearer: () => (token === null ? null : `Bearer ${token}`),
    getAuthorizationHeader() {
      const authorization = accessToken.getBearer();
      // Without a token this is an empty object rather than a header with null, so callers can
      // spread the result into their headers in both cases.
      return authorization === null ? {} : { authorization };
    },
  };
  const mirror = (reported: string | null | undefined) => {
    // Must run before the token is replaced, because it reads the previous one. A token followed
    // by null gives true, a further null keeps it true, and a new token resets it to false. A null
    // before the first token leaves it false.
    hasEnded = !reported && (hasEnded || token !== null);
    // Stores undefined and empty values as null too, so the getters need to test for null only.
    token = reported || null;
  };
  // The subscription is not ended, because the copy has to follow the token for as long as the
  // models are in use.
  accessToken.subscribe(mirror);
  // code that needs the token requests it again and handles the error
  accessToken.load().then(mirror, () => {});

  const userTags = {
    ...plain('USER_TAGS', {}, 'load'),
    ...fieldOf('USER_TAGS', 'userTags'),
    ...builders({}, { create: 'CREATE_USER_TAG', update: 'UPDATE_USER_TAGS' }),
  };
  const userTagAssignments = {
    ...plain('USER_TAG_ASSIGNMENTS', {}, 'load'),
    ...fieldOf('USER_TAG_ASSIGNMENTS', 'userTagAssignments'),
    ...builders({}, { assign: 'ASSIGN_USER_TAG', remove: 'REMOVE_USER_TAG', removeAllFromList: 'REMOVE_ALL_USER_TAGS_FROM_LIST' }),
  };

  /** People with whom the user no longer shares anything are loaded one by one. Leaves out those whose names the user may not know. */
  async function loadUsersByIds(load: () => PromiseLike<User[]>, ids: readonly number[]): Promise<User[]> {
    // Takes as many users as possible from the one collection, so that single requests are needed
    // only for the rest.
    const known = withIds(await load(), ids);
    // With the ids [4, 7, 7, 9] and only user 4 known, this gives [7, 9]. Without uniq, user 7
    // would be requested and returned twice.
    const missing = difference(
      uniq(ids),
      known.map(({ id }) => id),
    );
    // Each failure becomes an empty array, whatever its reason. Otherwise a single rejected user
    // would make Promise.all reject and lose all the others.
    const found = await Promise.all(missing.map((id) => Promise.resolve(store.user({ id }).load()).catch(() => [])));
    // Known users come first, then those loaded singly, so the result does not follow the order of
    // the ids. Flattening removes the empty arrays of the failed loads.
    return [...known, ...found.flat()];
  }

  return {
    // This model and the next four are made once, so every caller gets the same object. The others
    // are put together anew on each call.
    accesses: () => accesses,
    currentUser: () => currentUser,
    accessToken: () => accessToken,
    userTags: () => userTags,
    userTagAssignments: () => userTagAssignments,

    user: (identifiers) => ({
      ...plain('USER', identifiers, 'load'),
      ...builders(identifiers, { invite: 'INVITE_UNREGISTERED_USER', updateInOrganization: 'UPDATE_ORGANIZATION_USER' }),
    }),

    users() {
      // Takes load out by name because loadByIds below needs the same loader.
      const { load, ...others } = short('USERS', {}, 'load', 'filter', 'count', 'search');
      return {
        load,
        ...others,
        ...plain('USERS', {}, 'loadSuggestionsForAssignmentsView', 'loadAllCollaborators'),
        // The async function returns a native promise. $q.when turns it into one whose callbacks
        // run in a digest, so AngularJS views notice the result.
        loadByIds: (ids) => $q.when(loadUsersByIds(load, ids)) as angular.IPromise<User[]>,
      };
    },

    groups() {
      const { load } = short('GROUPS', {}, 'load');
      return {
        load,
        // Unlike users, groups that are absent from the collection are not requested singly but
        // left out.
        loadByIds: (ids) => load().then((groups: OrganizationGroup[]) => withIds(groups, ids)),
        ...changesOf('GROUPS', {}),
      };
    },

    // Loading asks for the single group, while changes come from the events of the whole
    // collection, narrowed to this id.
    group: (identifiers) => ({
      ...short('GROUP', identifiers, 'load'),
      ...oneOf('GROUPS', {}, { id: identifiers.id }),
    }),

    organization: (identifiers) => ({
      ...plain('ORGANIZATION', identifiers, 'loadActivities', 'loadResources', 'loadDetails'),
      ...builders(identifiers, {
        update: 'UPDATE_ORGANIZATION',
        uploadImage: 'UPLOAD_ORGANIZATION_IMAGE',
        deleteImage: 'DELETE_ORGANIZATION_IMAGE',
        uploadCoverImage: 'UPLOAD_ORGANIZATION_COVER_IMAGE',
        deleteCoverImage: 'DELETE_ORGANIZATION_COVER_IMAGE',
      }),
    }),

    organizationAccesses: (identifiers) =>
      accessesModel('ACCESSES_PER_ORGANIZATION', identifiers, {
        create: 'CREATE_ORGANIZATION_ACCESS',
        update: 'UPDATE_ORGANIZATION_ACCESS',
        delete: 'DELETE_ORGANIZATION_ACCESS',
      }),

    organizationGroups(identifiers) {
      const load = async () => {
        // Maps each group to its role in this organization. Accesses without a group are skipped,
        // and if a group occurs twice, the last role wins.
        const roles = new Map(
          (await store.organizationAccesses(identifiers).load())
            .filter(({ groupId }) => groupId)
            .map(({ groupId, roleId }) => [groupId as number, roleId as OrganizationGroup['roleId']]),
        );
        // Without any group access the groups need not be requested.
        if (roles.size === 0) return [];
        const groups = await store.groups().loadByIds([...roles.keys()]);
        // The role belongs to the access and not to the group, so it is set on a copy and the
        // loaded record stays unchanged.
        return sortGroups(groups.map((group) => ({ ...group, roleId: roles.get(group.id) })));
      };

      return {
        load: () => $q.when(load()) as angular.IPromise<OrganizationGroup[]>,
        ...builders({ organizationId: identifiers.organizationId }, { createGroup: 'CREATE_GROUP' }),
        subscribe(callback) {
          let timer: ReturnType<typeof setTimeout> | undefined;
          // groups and accesses often change several times at once, so load them once per turn
          const reload = () => {
            // Each event replaces the planned reload, so three events in one turn lead to one load
            // and one callback.
            clearTimeout(timer);
            timer = setTimeout(() => {
              $q.when(load()).then(callback, (error) => console.error('Could not load again after a change:', error));
            });
          };
          // Both sources are needed: groups report changes to their own records, and accesses
          // report which groups belong here and with which role.
          const unsubscribe = [store.groups().subscribe(reload), store.organizationAccesses(identifiers).subscribe(reload)];
          return () => {
            // Without this, a reload planned just before the end would still run.
            clearTimeout(timer);
            for (const end of unsubscribe) end();
          };
        },
      };
    },

    organizationGroup(identifiers) {
      const { id, organizationId } = identifiers;
      const load = () =>
        store
          .organizationAccesses(identifiers)
          .load()
          .then((all) => {
            // Both ids must match, because the role to be added is the one for this organization.
            const access = all.find((candidate) => candidate.groupId === id && candidate.organizationId === organizationId);
            // A group without an access here counts as not found, and its record is not requested.
            if (!access) return $q.reject(TavrinErrorCodes.NOT_FOUND);
            return store
              .group({ id })
              .load()
              .then((group) => ({ ...group, roleId: access.roleId as OrganizationGroup['roleId'] }));
          }) as angular.IPromise<OrganizationGroup>;

      return {
        load,
        // Goes through load, so a group without an access rejects here as well. An empty list of
        // ids gives [] without a request for users.
        loadUsers: () => load().then(({ userIds }) => (userIds.length > 0 ? store.users().loadByIds(userIds) : [])),
        loadSubgroups: () => load().then(({ subgroupIds }) => (subgroupIds.length > 0 ? store.groups().loadByIds(subgroupIds) : [])),
        ...builders(identifiers, {
          update: 'UPDATE_GROUP',
          delete: 'DELETE_GROUP',
          addUser: 'ADD_GROUP_USER',
          removeUser: 'REMOVE_GROUP_USER',
          addSubgroup: 'ADD_GROUP_SUBGROUP',
          removeSubgroup: 'REMOVE_GROUP_SUBGROUP',
        }),
      };
    },

    organizationUser: (identifiers) => ({
      // Loads all groups of the organization and keeps those that name the user in userIds.
      // Subgroups are not followed.
      loadGroups: () =>
        store
          .organizationGroups(identifiers)
          .load()
          .then((groups) => groups.filter(({ userIds }) => userIds.includes(identifiers.id))),
    }),

    listAccesses: (identifiers) => ({
      ...accessesModel('ACCESSES_PER_LIST', identifiers, {
        create: 'CREATE_LIST_ACCESS',
        update: 'UPDATE_LIST_ACCESS',
        delete: 'DELETE_LIST_ACCESS',
      }),
      ...plain('ACCESSES_PER_LIST', identifiers, 'resolveUsers'),
    }),

    listUsers(identifiers) {
      const resolveUsers = (includeWorkspaceUsers: boolean) =>
        store.listAccesses(identifiers).resolveUsers({ includeWorkspaceUsers }) as angular.IPromise<UserWithAccess[]>;
      // Leaves out people who have access only through the workspace; the search below may include
      // them.
      const load = () => resolveUsers(false);

      const search = async (params: ParametersFor<typeof searchParameters>) => {
        // Inside the async function, invalid parameters lead to a rejected promise instead of an
        // immediate exception.
        const { query, limit } = validateParameters(params, searchParameters);
        // The identifiers name only the list, so it is loaded to learn its workspace. If that
        // fails, the search fails.
        const { workspaceId } = await store.list({ id: identifiers.listId }).load();
        // The answer becomes includeWorkspaceUsers: someone who may not read the workspace's
        // accesses searches only the list's own users.
        const maySeeMembers = await kit.permissionChecks.hasPermissions({ workspaceId, permissions: ['getWorkspaceAccesses'] });
        const users = (await resolveUsers(maySeeMembers)).filter(({ fullname, username }) =>
          [fullname, username].some((name) => isFoundBy(query, name)),
        );
        // The total counts the matches before the limit: 25 matches with a limit of 10 give a
        // total of 25 and 10 users.
        return { total: users.length, users: users.slice(0, limit) };
      };

      return {
        load,
        loadRegistered: () => load().then(registered),
        search: (params) => $q.when(search(params)) as angular.IPromise<{ total: number; users: UserWithAccess[] }>,
        subscribe: reloadOn(store.listAccesses(identifiers).subscribe, load),
        ...builders(identifiers, { replace: 'REPLACE_LIST_USER' }),
      };
    },

    workspaceAccesses: (identifiers) => ({
      ...accessesModel('ACCESSES_PER_WORKSPACE', identifiers, {
        create: 'CREATE_WORKSPACE_ACCESS',
        update: 'UPDATE_WORKSPACE_ACCESS',
        delete: 'DELETE_WORKSPACE_ACCESS',
      }),
      ...long('ACCESSES_PER_WORKSPACE', identifiers, 'resolveUsers'),
    }),

    workspaceUsers(identifiers) {
      // Users are resolved from the accesses, so a change of those accesses is what triggers
      // loading the users again.
      const { resolveUsers, subscribe } = store.workspaceAccesses(identifiers);
      const load = () => resolveUsers();
      return { load, loadRegistered: () => load().then(registered), subscribe: reloadOn(subscribe, load) };
    },

    minimalNewNotifications: () => ({
      ...plain('MINIMAL_NEW_NOTIFICATIONS', {}, 'load'),
      ...fieldOf('MINIMAL_NEW_NOTIFICATIONS', 'minimalNewNotifications'),
      ...builders({}, { markAsRead: 'MARK_NOTIFICATIONS_AS_READ', markAsNew: 'MARK_NOTIFICATIONS_AS_NEW' }),
    }),

    // The collection only passes changes and a single reminder only builds actions; neither has a
    // loader.
    reminders: () => changesOf('REMINDERS', {}),
    reminder: (identifiers) =>
      builders(identifiers, { create: 'CREATE_REMINDER', update: 'UPDATE_REMINDER', deprecate: 'DEPRECATE_REMINDER' }),
  };
}
