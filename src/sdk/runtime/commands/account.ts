/*
 * Signs the user in and out and keeps the access token and the current user in step between the
 * in-memory store and the subscribers of the resource handlers. Sign-in commands write to the
 * store first, then publish, and finally start taking over changes in the optimistic state.
 * Signing out runs the other way: the queue is cleared, then the store, and then null is published
 * for both resources. Commands that build on one another call through the shared `commands`
 * object, which also holds commands made by other modules. The remaining commands send one request
 * and at most publish the user it returns.
 */
import { TavrinErrorCodes } from '../../../shared/errorCodes';
import type { CurrentUser, OwnAccess } from '../../../shared/records';
import { validateParameters } from '../../../shared/utils/validateParameters';
import { askAndStore } from '../../loaders/askAndStore';
import type { Commands, CommandTools, Given, ResourceHandler } from '../../types';

const text = { type: 'string' } as const;

/** Commands for signing in and out, and for the user's account. */
export default ({
  commands,
  tavrinFetch,
  connectionChecker,
  inMemoryDb,
  optimisticState,
  resourceHandlers,
  emitEvent,
}: CommandTools): Commands => {
  const { buildUrl } = tavrinFetch;
  // Null empties the resource. The identifiers are empty because the store holds one token and one
  // current user.
  const store = <Name extends 'ACCESS_TOKEN' | 'CURRENT_USER'>(resource: Name, value: Given<Name> | null) =>
    inMemoryDb.update(resource, {}, value);
  const publish = <Name extends 'ACCESS_TOKEN' | 'CURRENT_USER'>(kind: Name, resource: Given<Name> | null) =>
    (resourceHandlers[kind] as ResourceHandler).publish({ identifiers: {}, publishType: 'CHANGED', resource });

  /** Reports a missing connection as such, because the error of the request would not help the user. */
  async function postUnlessOffline<Result>(path: string, params: unknown, description: string, descriptionId: string) {
    try {
      // The await keeps a rejection inside this try. Returning the bare promise would bypass the
      // catch.
      return await tavrinFetch.post<Result>(path, params);
    } catch (error) {
      // While online, the original error is passed on unchanged. The description fields come after
      // the spread, so they win over fields of the same name in the error code.
      throw connectionChecker.isOnline() ? error : { ...TavrinErrorCodes.NOT_AVAILABLE_OFFLINE, description, descriptionId };
    }
  }

  async function requestCurrentUser(query?: Record<string, unknown>) {
    const { response: user, isStored } = await askAndStore(
      inMemoryDb,
      () => tavrinFetch.get<CurrentUser>('auth/currentuser', { query }),
      (response) => store('CURRENT_USER', response),
    );
    // include the changes that are still queued
    if (isStored) publish('CURRENT_USER', resourceHandlers.CURRENT_USER.get(optimisticState.getData(), {}) ?? null);
    // This is the server's answer as it came, whereas subscribers get the version with queued
    // changes applied.
    return user;
  }

  return {
    async login(params) {
      const { user, token } = await postUnlessOffline<{ user: CurrentUser; token: string }>(
        'auth/login',
        params,
        'Login is not available offline.',
        'ERRORS.LOGIN_OFFLINE',
      );
      // Both writes must succeed before anything is published, so subscribers never hear of a
      // login that the store rejected.
      await Promise.all([store('CURRENT_USER', user), store('ACCESS_TOKEN', token)]);
      publish('ACCESS_TOKEN', token);
      publish('CURRENT_USER', user);
      // Not awaited, so the login resolves without waiting for queued work.
      void optimisticState.takeOverChanges();
      return { user, token };
    },
    async loginViaToken(params) {
      const { token } = validateParameters(params, { token: text });
      // The token is stored and published before the user is requested, because the user belongs
      // to the new token.
      await store('ACCESS_TOKEN', token);
      publish('ACCESS_TOKEN', token);
      const user = await requestCurrentUser({ setCookie: true });
      void optimisticState.takeOverChanges();
      return user;
    },
    async logout(params) {
      await postUnlessOffline('auth/logout', params, 'Logout is not available offline.', 'ERRORS.LOGOUT_OFFLINE');
      // Reached only if the server accepted the logout; otherwise the local data stays. The empty
      // object leaves `keepsChanges` false, so the queue is cleared without naming a user to keep
      // it for.
      return commands.internalLogout({});
    },
    /** `keepsChanges` is for sessions that end without the user's request. Unsent changes are then kept until the user signs in again. */
    async internalLogout({ keepsChanges = false } = {}) {
      // Read before the store is cleared, because the user's id is needed to label the kept
      // changes.
      const { currentUser } = inMemoryDb.getData();
      // With `keepsChanges` and a current user whose id is 12, this passes { keptFor: 12 }. If
      // either is missing it passes an empty object.
      await optimisticState.clearQueue(keepsChanges && currentUser ? { keptFor: currentUser.id } : {});
      await inMemoryDb.clear();
      publish('ACCESS_TOKEN', null);
      publish('CURRENT_USER', null);
      emitEvent({ name: 'legacyEvent', args: ['tavrin-user-logged-out'] });
      return null;
    },
    async logoutOtherDevices(params) {
      const { token } = await tavrinFetch.post<{ token: string }>('auth/logout-other-devices', params);
      // The server answers with a new token, which takes the same path as any token login, so the
      // user is loaded again too.
      return commands.loginViaToken({ token });
    },
    // The wrapper drops the caller's arguments, which would otherwise be taken for the query.
    syncCurrentUser: () => requestCurrentUser(),
    async clearAccessToken() {
      // Only the token goes. Unlike `internalLogout`, this leaves the current user, the queue and
      // the other stored data alone.
      await store('ACCESS_TOKEN', null);
      publish('ACCESS_TOKEN', null);
      return null;
    },

    register: (params) => postUnlessOffline('auth/register', params, 'Register is not available offline.', 'ERRORS.REGISTER_OFFLINE'),
    async authenticatePasswordProtectedAccess({ accessAllId, password }) {
      const { token, access } = await tavrinFetch.put<{ token: string; access: OwnAccess }>(
        buildUrl('auth/accesses/:accessAllId/password', { accessAllId }),
        { password },
      );
      const identifiers = { resourceType: access.resourceType, resourceId: access.resourceId };
      // The access is filed under the resource it opens, and both writes finish before either
      // value is published.
      await Promise.all([store('ACCESS_TOKEN', token), inMemoryDb.update('ACCESS', identifiers, access)]);
      publish('ACCESS_TOKEN', token);
      resourceHandlers.ACCESS.publish({ identifiers, publishType: 'ADDED', resource: access });
      // The lists are requested last, when the new token and access are already in the store.
      return commands.syncWorkspacesWithLists();
    },
    checkAccess: ({ accessAllId }) => tavrinFetch.get(buildUrl('users/me/accesses/:accessAllId', { accessAllId })),

    async finish2FASetup(params) {
      const { token, password } = validateParameters(params, { token: text, password: text });
      const response = await tavrinFetch.put<{ user: CurrentUser }>('users/me/twofactor/setup', { token, password });
      publish('CURRENT_USER', response.user);
      return response;
    },
    async verifyEmail({ emailAllId, timestamp, hash }) {
      const response = await tavrinFetch.put<{ user?: CurrentUser } | null>(buildUrl('emails/:emailAllId/verify', { emailAllId }), {
        timestamp,
        hash,
      });
      // another user may be signed in when the link is opened
      const current = resourceHandlers.CURRENT_USER.get(optimisticState.getData(), {});
      // A null response, or one without a user, yields undefined here and so does not match the id
      // of a signed-in user.
      if (current && current.id === response?.user?.id) publish('CURRENT_USER', response.user);
      return response;
    },
    async setEmailToPrimary({ emailId, password }) {
      const response = await tavrinFetch.put<{ user: CurrentUser }>(buildUrl('emails/:emailAllId/setToPrimary', { emailAllId: emailId }), {
        password,
      });
      // The user is published only while a token is held, so a signed-out page does not receive a
      // current user.
      if (resourceHandlers.ACCESS_TOKEN.get(optimisticState.getData(), {})) publish('CURRENT_USER', response.user);
      return response;
    },
    completePasswordReset: (params) => tavrinFetch.put('auth/passwordreset/finish', params),
    confirmOrganizationInvite: (params) => tavrinFetch.post('organization-invites/confirm', params),
    resendInvitationEmail: ({ userId }) => tavrinFetch.post(buildUrl('users/:userId/resend-invitation', { userId })),
    async changeTimezone(timezone: string) {
      const user = await tavrinFetch.put<CurrentUser>('users/me/changeTimezone', { timezone });
      publish('CURRENT_USER', user);
      return user;
    },
  };
};
