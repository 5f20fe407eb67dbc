import type { Injector } from '../../framework/injectables';
import { TavrinControlsShared } from '../../shared/constants';
import type { CurrentUser } from '../../shared/records';
import { isRefusal } from './isRefusal';

/** The storage key of the access token, for pages whose data SDK has none. */
const tokenKey = 'jwt';

/** Signs in with tokens, and remembers those that the server has refused, because a cookie may still contain one. */
export function makeTokenCheck($injector: Injector) {
  const $q = $injector.get('$q');
  const storage = $injector.get('LocalStorageService');
  const TavrinStore = $injector.get('TavrinStore');
  const refused = new Set<string | null>();

  /** Removes a rejected token. Otherwise every screen would fail with it, even the sign-in screen. */
  async function forget(token: string) {
    refused.add(token);
    if (storage.getItem(tokenKey) === token) storage.removeItem(tokenKey);
    // another tab may have signed in in the meantime
    const current = TavrinStore.accessToken().get();
    if (!current || current === token) await TavrinStore.clearAccessToken();
  }

  /** Bypasses `$http`, because its interceptor would treat a 401 as the end of the current session. */
  async function fetchOwner(token: string): Promise<CurrentUser | null> {
    const response = await fetch($injector.get('TavrinUrlService').getAbsolutePath('/api/v1/users/me'), {
      headers: { authorization: `Bearer ${encodeURIComponent(token)}` },
    });
    if (response.status === 401 || response.status === 403) return null;
    const body = await response.json();
    if (!response.ok) throw body.error;
    return body;
  }

  return {
    forget,
    isRefused: (token: string | null) => refused.has(token),
    signIn: (token: string): angular.IPromise<CurrentUser> =>
      TavrinStore.loginViaToken({ token }).catch((error) =>
        isRefusal(error) ? $q.when(forget(token)).then(() => $q.reject(error)) : $q.reject(error),
      ),
    getOwner: (token: string) => $q.when(fetchOwner(token)),

    getStored: () => storage.getItem(tokenKey),
    store(token: string | null) {
      if (token) storage.setItem(tokenKey, token);
      else storage.removeItem(tokenKey);
    },

    /** Checks whether the token gives access to a list with a password. Such a token does not belong to a user. */
    opensProtectedAccess: async () =>
      (await TavrinStore.accesses().load()).some(({ provider }) => provider === TavrinControlsShared.accessProviders.PASSWORD),
  };
}
