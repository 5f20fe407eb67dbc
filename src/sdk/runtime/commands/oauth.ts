/*
 * Checks the page's parameters, turns them into paths and bodies, and sends them to the OAuth
 * endpoints. Nothing is stored or published, so pages must ask again after a change. Validation
 * runs before each request that takes parameters, and a failure there is thrown synchronously
 * because these functions are not async.
 */
import { validateParameters } from '../../../shared/utils/validateParameters';
import type { Commands, CommandTools } from '../../types';

const number = { type: 'number' } as const;
const string = { type: 'string' } as const;
/**
 * Undefined is listed so that the member may be missing.
 */
const optionalString = { type: ['string', 'undefined'] } as const;
/**
 * Null and undefined differ: JSON keeps a null member but drops an undefined one, so null can
 * clear a field while undefined leaves it out of the request.
 */
const clearableString = { type: ['string', 'null', 'undefined'] } as const;

/**
 * The values are unknown because their types have already been checked by `validateParameters`;
 * `bodyOf` only renames them.
 */
type Values = Partial<Record<'name' | 'url' | 'redirectUri' | 'isPublic' | 'privacyPolicyUrl' | 'termsOfServiceUrl', unknown>>;

/** Maps the page's `name` and `url` to the fields of the OAuth client. Absent members are left out of the request body. */
const bodyOf = ({ name, url, redirectUri, isPublic, privacyPolicyUrl, termsOfServiceUrl }: Values) => ({
  clientName: name,
  clientUrl: url,
  redirectUri,
  isPublic,
  privacyPolicyUrl,
  termsOfServiceUrl,
});

/** Commands for OAuth clients: the user's grants, and the clients that the user has registered. */
export default ({ tavrinFetch }: CommandTools): Commands => {
  const { buildUrl } = tavrinFetch;
  // For templates whose only placeholder is `:clientId`. The validated parameters fill it
  // directly.
  const forClient = (template: string, params: { clientId: number }) =>
    buildUrl(template, validateParameters(params, { clientId: number }));

  return {
    getOAuthAuthorizationRequestData: (params) =>
      tavrinFetch.get(buildUrl('oauth/requestData/:requestKey', validateParameters(params, { requestKey: string }))),
    authorizeOAuthRequest(params) {
      const { requestKey } = validateParameters(params, { requestKey: string });
      return tavrinFetch.post('oauth/authorize', { requestKey });
    },
    getOAuthClientsWithAccessToSelf: () => tavrinFetch.get('users/me/oauth/clients-with-access'),
    disconnectOAuthClientAccess: (params) => tavrinFetch.delete(forClient('users/me/oauth/client-access/:clientId', params)),

    getOAuthClientsForSelf: () => tavrinFetch.get('users/me/oauth/clients'),
    registerOAuthClient: (params) =>
      tavrinFetch.post(
        'oauth/clients',
        bodyOf(
          validateParameters(params, {
            name: string,
            redirectUri: string,
            isPublic: { type: 'boolean' },
            url: optionalString,
            privacyPolicyUrl: optionalString,
            termsOfServiceUrl: optionalString,
          }),
        ),
      ),
    updateOAuthClient(params) {
      // The id goes into the path and must not reach the body, so it is split from the changes.
      // For { clientId: 7, url: null } the body is just { clientUrl: null }, because the other
      // members are undefined.
      const { clientId, ...changes } = validateParameters(params, {
        clientId: number,
        name: optionalString,
        redirectUri: optionalString,
        isPublic: { type: ['boolean', 'undefined'] },
        url: clearableString,
        privacyPolicyUrl: clearableString,
        termsOfServiceUrl: clearableString,
      });
      return tavrinFetch.put(buildUrl('oauth/clients/:clientId', { clientId }), bodyOf(changes));
    },
    deleteOAuthClient: (params) => tavrinFetch.delete(forClient('oauth/clients/:clientId', params)),
    // A reset is a DELETE on the client's secret, not on the client itself.
    resetOAuthClientSecret: (params) => tavrinFetch.delete(forClient('oauth/secrets/:clientId', params)),
  };
};
