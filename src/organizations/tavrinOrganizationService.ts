/*
 * Keeps the organizations of the signed-in user in observables and wraps the server requests about
 * organizations, their members, groups, settings and single sign-on. A change of authentication
 * replaces the session object and clears the values; a throttled load then fills them from the
 * store, and the async lookups wait for a pending load before they read. Requests that change
 * something do not write the observables: a reload does, started by the change event or when users
 * remove their own access. One wrapper shows failures in a toast, another rejects with the
 * server's error for the caller to show, and a few requests are passed on without either.
 */
import { keyBy, throttle } from 'lodash-es';
import { startAttempt } from '../binding/failureToast';
import { ObservableValue } from '../binding/observableValue';
import { computed } from '../binding/screen';
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import { TavrinErrorCodes } from '../shared/errorCodes';
import type { Organization, OrganizationGroup, OrganizationResources, Organizations } from '../shared/records';
import type { TextId } from '../shared/textIds';
import { isSafeLink, path } from '../shared/urls';
import { validateParameters } from '../shared/utils/validateParameters';
import { resolveGroupMembershipsForGroup, resolveGroupMembershipsForUser } from './groupMemberships';

/**
 * Shared by installing and uninstalling, so that both accept the same parameters. `as const` keeps
 * the type names literal, which lets the validated values be typed from them.
 */
const appOfUserParameters = {
  organizationId: { type: 'number' },
  userId: { type: 'number' },
  appType: { type: 'string' },
} as const;

const { NOT_FOUND, UNKNOWN_ERROR } = TavrinErrorCodes;

module('tavrin.organizations').factory(
  'TavrinOrganizationService',
  inject(
    [
      '$rootScope',
      '$translate',
      '$window',
      'globals',
      'TavrinStore',
      'TavrinRest',
      'AuthenticationService',
      'WorkspacesAndListsLiveCache',
      '$injector',
      'tavrinLazyLoad',
      'TavrinMobileService',
      'TavrinDesktopService',
    ],
    (
      $rootScope,
      $translate,
      $window,
      { isMobileApp },
      TavrinStore,
      TavrinRest,
      AuthenticationService,
      WorkspacesAndListsLiveCache,
      $injector,
      tavrinLazyLoad,
      TavrinMobileService,
      TavrinDesktopService,
    ) => {
      // Holds an object from the start and is cleared to an empty one, so lookups by id need no
      // check for null.
      const organizationsById$ = ObservableValue<Record<number, Organization>>({});
      const primaryOrganizationId$ = ObservableValue<number | null>();
      // Becomes false when the first response is applied. Later loads and changes of the user
      // leave it false.
      const isLoading$ = ObservableValue(true);
      // The id is undefined before the first load and null after a sign-out, hence the loose
      // comparison. An id whose organization is not in the map also gives null.
      const organizationOfCurrentUser$ = computed($rootScope, [organizationsById$, primaryOrganizationId$], (organizations, id) =>
        id == null ? null : (organizations[id] ?? null),
      );

      // ---- loading

      /** The latest load. It is a new object for each sign-in, so that responses for the previous user can be ignored. */
      let session: { latestLoad?: Promise<void> } = {};

      async function load() {
        // Remembered before the await, because `session` may point to another object by the time
        // the response arrives.
        const own = session;
        const { myOrganizationId, organizations }: Organizations = await TavrinStore.getOrganizations();
        // A response for a replaced session is dropped before it touches any of the shared values.
        if (own !== session) return;
        isLoading$.setValue(false);
        primaryOrganizationId$.setValue(myOrganizationId);
        organizationsById$.setValue(keyBy(organizations, 'id'));
      }

      /** Starts at most one load per second. Calls in between return the latest load, and a further load follows at the end. */
      const requestLoad = throttle((): Promise<void> => {
        // Read when the throttle runs the function, so a delayed load is recorded in the session
        // that is current at that time.
        const own = session;
        const started = load();
        own.latestLoad = started;
        // Forgets a failed load, unless a newer one has taken its place. This handler also keeps
        // the failure from being reported as an unhandled rejection where callers discard the
        // promise.
        started.catch(() => {
          if (own.latestLoad === started) own.latestLoad = undefined;
        });
        return started;
      }, 1000);

      // The order matters: the session is replaced first, so that a response arriving later fails
      // the comparison in `load`, and the values are emptied before the new load starts.
      AuthenticationService.isAuthenticated$.stream((isAuthenticated) => {
        // the next user must not get any data of the previous one, nor the response to a request made before signing in
        session = {};
        // Drops a delayed call and resets the interval. Without this, a sign-in within a second of
        // the last load would get the previous user's promise back instead of starting a load.
        requestLoad.cancel();
        primaryOrganizationId$.setValue(null);
        organizationsById$.setValue({});
        if (isAuthenticated) void requestLoad();
      });
      // A burst of events is cheap: of five events within 300 ms, the first loads at once and the
      // other four share one load at the end of the second.
      $rootScope.$on('tavrin-organization-changed', () => {
        void requestLoad();
      });

      /** Waits for a pending load of the organizations. Never rejects. */
      async function ensureLoaded() {
        // Compared again after the wait, to notice that the user has changed meanwhile.
        const own = session;
        const load = own.latestLoad ?? (AuthenticationService.isAuthenticated() ? undefined : requestLoad());
        await load?.catch(() => {});
        // The awaited load belonged to a former session, so its response was dropped. Waits for
        // the load of the new session instead; after a sign-out there is none, and the recursion
        // ends.
        if (own !== session && session.latestLoad) await ensureLoaded();
      }

      // Null can mean that the user has no primary organization or that the load failed, since the
      // wait swallows the error.
      async function getOrganizationOfCurrentUser() {
        await ensureLoaded();
        return organizationOfCurrentUser$.getValue();
      }

      async function getOrganizationForWorkspace({ workspaceId }: { workspaceId: number }) {
        try {
          const { organizationId } = await WorkspacesAndListsLiveCache.getWorkspace({ id: workspaceId });
          await ensureLoaded();
          // Compares with null, so that an id of 0 would still be looked up. An organization that
          // is not among those loaded for the user gives null as well.
          return (organizationId != null && organizationsById$.getValue()[organizationId]) || null;
        } catch {
          // a workspace that the user cannot see has no organization
          return null;
        }
      }

      // ---- requests

      type Failure = { data?: { error?: { message?: string } } } | undefined;

      // Passed as the last argument of each request that goes through `withToast`. The requests in
      // `withError` and the bare ones do not get it.
      const withoutDialog = { showsFailure: true };
      /** Shows a failure until the user has read it, or tries again. */
      const withToast = <Result>(request: angular.IPromise<Result>, titleId: TextId): angular.IPromise<Result> => {
        // Registered when the call is made, before the outcome is known. The returned function is
        // called on failure only, and the error is thrown again, so steps chained after the
        // wrapper run only on success.
        const tellFailure = startAttempt($injector, { title: $translate.instant(titleId), action: 'organization members' });
        return request.catch((response: Failure) => {
          tellFailure(response);
          throw response;
        });
      };

      /** Rejects with the server's error only. The caller shows it. */
      const withError = <Result>(request: angular.IPromise<Result>): angular.IPromise<Result> =>
        request.catch((response: Failure) => {
          // Without an error in the response, for example when there is no response at all,
          // callers get a copy of the unknown error with a translated description. Copying leaves
          // the shared constant untouched.
          throw response?.data?.error ?? { ...UNKNOWN_ERROR, description: $translate.instant(UNKNOWN_ERROR.descriptionTranslateId!) };
        });

      type Removal = { fullname: string; owned: string[] } | undefined;

      /** Reloads the organizations if users have removed their own access, because they may have lost some. Names what has not ended. */
      const removeAccesses = (userId: number, url: string) =>
        withToast(
          TavrinRest.delete<Removal>(url, undefined, undefined, withoutDialog),
          'ORGANIZATIONS.ERRORS.USER_COULD_NOT_BE_REMOVED',
        ).then((response) => {
          // Not awaited: the removal resolves without waiting for the reload.
          if (userId === AuthenticationService.currentUser?.id) void requestLoad();
          if (response?.owned) {
            // Joined into one text for the message: `['Home', 'Work']` becomes `Home, Work`.
            const values = { user: response.fullname, lists: response.owned.join(', ') };
            const message = $translate.instant('SHARE_DIALOG.MEMBER_KEEPS_LISTS', values);
            $injector.get('ToastService').create({ message, showOkayButton: true });
          }
          return response;
        });

      // Being allowed to read the details counts as being allowed to manage. Await the result, as
      // the dialog below does: a promise would pass any condition.
      const canCurrentUserManageOrganization = ({ organizationId }: { organizationId: number }) =>
        TavrinStore.currentUser().hasPermissions({ organizationId, permissions: ['getOrganizationDetails'] });

      // Resolves to null without the permission, and then does not load the code of the dialog
      // either.
      async function openOrganizationSettingsDialog({ organizationId, initialTab }: { organizationId: number; initialTab?: 'users' }) {
        if (!(await canCurrentUserManageOrganization({ organizationId }))) return null;
        const makeDialog = tavrinLazyLoad.makeDialog('tavrin.organization.settings', 'OrganizationSettingsDialog');
        return (await makeDialog({ organizationId, initialTab })).open();
      }

      /** Leaves counts of zero out of the parameters of the text. */
      const countText = (counts: Record<string, number>, textIds: readonly [both: string, first: string, second: string, none: string]) => {
        // Relies on the order in which the keys are written: callers must list the counts in the
        // order of the `first` and `second` texts.
        const [first, second] = Object.values(counts);
        // With `{ users: 3, subgroups: 0 }`, `first` is 3 and `second` is 0, so index 1 is chosen
        // and the text gets `{ users: 3 }` only. Two zeros choose index 3.
        const textId = textIds[first ? (second ? 0 : 1) : second ? 2 : 3];
        return $translate.instant(textId, Object.fromEntries(Object.entries(counts).filter(([, count]) => count)));
      };

      // Callers get read-only views of the values that are written above, so that only loads and
      // changes of authentication alter them.
      return {
        organizationSettingTabs: { users: 'users' },
        organizationsById$: organizationsById$.readOnly(),
        primaryOrganizationId$: primaryOrganizationId$.readOnly(),
        organizationOfCurrentUser$,
        isLoading$: isLoading$.readOnly(),
        // A getter, because a plain property would keep the value from the moment the service was
        // created.
        get stateIsLoaded() {
          return !isLoading$.getValue();
        },
        onChange: organizationsById$.onChange,

        getOrganizationOfCurrentUser,

        // Throws where the lookup itself gives null, so callers must handle a user without an
        // organization as an error.
        async getGroupsForOrganizationOfCurrentUser() {
          const organization = await getOrganizationOfCurrentUser();
          if (!organization) throw NOT_FOUND;
          return TavrinStore.organizationGroups({ organizationId: organization.id }).load();
        },

        getOrganizationForWorkspace,

        async getOrganizationForList({ listId }) {
          // Turns a rejection into undefined, so a list that cannot be fetched has no organization
          // instead of causing an error.
          const list = await WorkspacesAndListsLiveCache.getList({ id: listId }).then(undefined, () => undefined);
          return list ? getOrganizationForWorkspace({ workspaceId: list.workspaceId }) : null;
        },

        // Owning means here that it is the user's primary organization; permissions are not asked.
        // A missing organization gives false without waiting for a load.
        async doesCurrentUserOwnOrganization(organization) {
          return !!organization && (await getOrganizationOfCurrentUser())?.id === organization.id;
        },

        canCurrentUserManageOrganization,
        openOrganizationSettingsDialog,

        // Resolves to null both without a primary organization and without the permission to
        // manage it.
        async openPrimaryOrganizationSettingsDialog({ initialTab } = {}) {
          const organization = await getOrganizationOfCurrentUser();
          return organization && openOrganizationSettingsDialog({ organizationId: organization.id, initialTab });
        },

        getOrganizationDisplayName: ({ organization }) => organization.name,
        isUserGuest: (user) => !user?.roleId,
        // A missing user counts as imported, as it counts as a guest above. A user without
        // registration but with one email address does not.
        isUserImported: (user) => !user || (!user.registered_at && !user.emails?.length),
        isMultiUserOrganization: (organization) => !!organization?.showAsOrganization,
        // Apps are installable unless the settings say `false` explicitly; a missing setting
        // allows them, a missing organization does not.
        isAppInstallableForOrganization: ({ organization, appType }) =>
          !!organization && organization.settings?.installableApps?.[appType] !== false,

        // ---- groups

        getGroupName: (group) => (group?.isAllUsers === true ? $translate.instant('ALL_USERS_GROUP') : (group?.name ?? '')),

        getGroupMembershipSummary: ({ userIds, subgroupIds }) =>
          countText({ users: userIds?.length ?? 0, subgroups: subgroupIds?.length ?? 0 }, [
            'USER_AND_SUBGROUP_COUNT',
            'USER_COUNT',
            'SUBGROUP_COUNT',
            'NO_USERS_OR_SUBGROUPS',
          ]),

        // An access without a group id counts as that of a user: 5 accesses, 2 of them with a
        // `groupId`, give 3 users and 2 groups.
        getResourceAccessSummary(accesses) {
          const groups = accesses.filter(({ groupId }) => groupId).length;
          return countText({ users: accesses.length - groups, groups }, [
            'USER_AND_GROUP_COUNT',
            'USER_COUNT',
            'GROUP_COUNT',
            'NO_ACCESSES',
          ]);
        },

        resolveGroupMembershipsForUser,
        resolveGroupMembershipsForGroup,

        // Does not wait for a load, so the organizations must be there already; otherwise it warns
        // and returns null.
        async getOrganizationGroupDialog({ organizationId, groupId }) {
          const organization = organizationsById$.getValue()[organizationId];
          if (!organization) {
            console.warn('Organization not found', organizationId);
            return null;
          }
          // Fetches code and data side by side. If either fails, the whole call rejects, unlike
          // the two cases that return null.
          const [{ OrganizationGroupDialog }, resources] = await Promise.all([
            tavrinLazyLoad.load('tavrin.organization.settings', ['OrganizationGroupDialog']),
            TavrinStore.organization({ id: organizationId }).loadResources(),
          ]);
          const group = resources.groups.find(({ id }: OrganizationGroup) => id === groupId);
          if (!group) {
            console.warn('Group not found', organizationId, groupId);
            return null;
          }
          // The dialog gets observables of its own, so a later reload of the organizations does
          // not reach it.
          return OrganizationGroupDialog({
            resources$: ObservableValue<OrganizationResources | null>(resources),
            group$: ObservableValue(group),
            organization$: ObservableValue(organization),
            isOpenedAlone: true,
          });
        },

        // ---- members

        addUserToOrganization: ({ organizationId, userId }) =>
          withToast(
            TavrinRest.post(path`organizations/${organizationId}/members`, { userId }, undefined, withoutDialog),
            'ADD_USER_TO_ORGANIZATION',
          ),
        inviteUserToOrganization: ({ organizationId, email, name }) =>
          withToast(
            TavrinRest.post(path`organizations/${organizationId}/members/invites`, { email, name }, undefined, withoutDialog),
            'ADD_MEMBER_DIALOG.SEND_INVITATION',
          ),
        removeUserFromOrganization: ({ organizationId, userId }) =>
          withToast(
            TavrinRest.delete(path`organizations/${organizationId}/members/${userId}`, undefined, undefined, withoutDialog),
            'ORGANIZATIONS.ERRORS.USER_COULD_NOT_BE_REMOVED',
          ),

        // Resolves to null instead of the server's response. The success message is skipped on
        // failure, because the wrapper rejects.
        acquireUser: ({ organizationId, userId }) =>
          withToast(
            TavrinRest.post(path`organizations/${organizationId}/acquisition`, { userId }, undefined, withoutDialog),
            'ORGANIZATION_ACQUIRE_USER',
          ).then(() => {
            $injector.get('ToastService').create({
              type: 'success',
              message: $translate.instant('ORGANIZATION_ACQUISITION_SUCCESS'),
              showOkayButton: true,
              timeout: 5000,
            });
            return null;
          }),

        removeUserFromResourcesOfApp: ({ organizationId, userId, appType }) =>
          removeAccesses(userId, path`organizations/${organizationId}/apps/${appType}/users/${userId}/accesses`),
        removeUserFromResourcesOfAllApps: ({ organizationId, userId }) =>
          removeAccesses(userId, path`organizations/${organizationId}/users/${userId}/accesses`),

        // Validates before the request is built. Neither wrapper is used here or for uninstalling,
        // so callers have to deal with the rejection as it comes.
        installAppForUser(parameters) {
          const { organizationId, userId, appType } = validateParameters(parameters, appOfUserParameters);
          return TavrinRest.post(path`organizations/${organizationId}/users/${userId}/app-instances`, { appType });
        },
        uninstallAppForUser(parameters) {
          const { organizationId, userId, appType } = validateParameters(parameters, appOfUserParameters);
          return TavrinRest.delete(path`organizations/${organizationId}/users/${userId}/app-instances/${appType}`);
        },

        // ---- settings

        updatePermissions: ({ organizationId, permissions }) =>
          withError(TavrinRest.put(path`organizations/${organizationId}/permissions`, permissions)),
        updateSettings: ({ organizationId, settings }) =>
          withError(TavrinRest.put(path`organizations/${organizationId}/settings`, settings)),
        updateSAMLConfig: ({ organizationId, config }) => withError(TavrinRest.put(path`organizations/${organizationId}/saml`, config)),
        updateSCIMConfig: ({ organizationId, config }) => withError(TavrinRest.put(path`organizations/${organizationId}/scim`, config)),
        generateSCIMSecret: ({ organizationId }) => withError(TavrinRest.put(path`organizations/${organizationId}/scim/secret`, {})),
        importOrganizationUsers: ({ organizationId, users }) =>
          withError(TavrinRest.post(path`organizations/${organizationId}/users/import`, { users })),
        getOrganizationDetails: () => TavrinRest.get('users/me/organization-details'),

        // ---- single sign-on

        getSAMLUrlsForUser: ({ emailOrUsername }) => withError(TavrinRest.get('auth/saml', { emailOrUsername })),

        // The check precedes all three ways of opening the URL. Its error is thrown synchronously,
        // not as a rejected promise, because the method is not async.
        authenticateWithSAMLUrl({ samlUrl }) {
          // the URL comes from whoever manages the organization
          if (!isSafeLink(samlUrl)) throw new Error('The URL of the identity provider is not safe to open.');
          if (isMobileApp) return TavrinMobileService.authenticateThirdParty({ url: samlUrl });
          if (TavrinDesktopService.oAuthSupported()) return TavrinDesktopService.authenticateThirdParty({ url: samlUrl });
          // The last resort leaves the current page, while the app services above return a result
          // to the caller.
          $window.location.href = samlUrl;
          return undefined;
        },
      };
    },
  ),
);
