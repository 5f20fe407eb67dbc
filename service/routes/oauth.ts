/*
 * Serves both sides of OAuth: apps that ask for access, and users who register clients or withdraw
 * access. An authorization begins with a link that startRequest turns into a redirect; the request
 * is then described, and agreed to, by its requestKey, and the app turns to the token route.
 * Bodies are checked and renamed here, while clients and requests are handled by the functions of
 * auth/oauth.
 */
import { isSafeLink } from '../../src/shared/urls';
import {
  agree,
  clients,
  connectedApps,
  deleteClient,
  describeRequest,
  endAccess,
  exchange,
  findOwnClient,
  ownClients,
  registerClient,
  removeWhatIsOver,
  renewSecret,
  startRequest,
  TokenFailure,
  toClient,
} from '../auth/oauth';
import { caller } from '../http/caller';
import { failure } from '../http/errors';
import { boolean, type Check, filledText, integer, optional, orNull, text, type Values } from '../http/parameters';
import { Reply, redirect } from '../http/replies';
import { route } from '../http/route';

export const due = removeWhatIsOver;

/** Validates a redirect URI: HTTPS, this machine, or an app's own URL scheme. */
const redirectUri: Check<string> = (value, name) => {
  const uri = text(value, name);
  // canParse comes first because the URL constructor throws on text that it cannot read. Whatever
  // fails here becomes null and is refused below.
  const url = URL.canParse(uri) && isSafeLink(uri) ? new URL(uri) : null;
  // For http only the local host names count, and since hostname leaves out the port, localhost
  // with port 3000 passes. Other schemes need a dot: "com.example.app:" meets this condition,
  // "myapp:" does not.
  const isPrivate =
    url?.protocol === 'https:' ||
    (url?.protocol === 'http:' ? /^(localhost|127\.0\.0\.1|\[::1\])$/.test(url.hostname) : url?.protocol.includes('.'));
  if (!url || !isPrivate || url.hash) throw failure('API_VALIDATION_FAILED', `"${name}" must be an address that begins with https.`);
  // Returns the text as it was given, because the parsed form can differ from it, for instance by
  // an added slash.
  return uri;
};
/**
 * Empty or blank text becomes null, so a client can clear an address by sending either.
 */
const webUrl: Check<string | null> = (value, name) => {
  const url = text(value, name).trim();
  if (url && !/^https?:\/\//i.test(url)) throw failure('API_VALIDATION_FAILED', `"${name}" must be a web address.`);
  return url || null;
};
/**
 * Shared by registration and update. The update needs the difference between a missing value,
 * which changes nothing, and null, which clears the address.
 */
const clientUrls = {
  clientUrl: optional(orNull(webUrl)),
  privacyPolicyUrl: optional(orNull(webUrl)),
  termsOfServiceUrl: optional(orNull(webUrl)),
};

const newClient = { clientName: filledText, redirectUri: redirectUri, isPublic: optional(boolean), ...clientUrls };

/**
 * Translates the names of the request into those of the stored client and fills what is missing
 * with null or false. isFirstParty is an argument of its own because it must come from the route
 * and not from the body.
 */
function register(userId: number, body: Values<typeof newClient>, isFirstParty: boolean) {
  const {
    clientName: name,
    clientUrl: url = null,
    privacyPolicyUrl = null,
    termsOfServiceUrl = null,
    redirectUri,
    isPublic = false,
  } = body;
  return registerClient(userId, { name, url, privacyPolicyUrl, termsOfServiceUrl, redirectUri, isPublic, isFirstParty });
}

export default [
  route('GET /api/v1/oauth/authorize', 'public', {
    // A person has followed a link, so a wrong request leads to a page that says so, and not to an error in JSON.
    query: {
      client_id: optional(text),
      response_type: optional(text),
      redirect_uri: optional(text),
      state: optional(text),
      code_challenge: optional(text),
      code_challenge_method: optional(text),
      prompt: optional(text),
    },
    handle: ({ query }) => redirect(startRequest(query)),
  }),
  route('GET /api/v1/oauth/requestData/:requestKey', 'public', { handle: ({ params }) => describeRequest(params.requestKey) }),
  route('POST /api/v1/oauth/authorize', 'user', {
    body: { requestKey: text },
    // Returns the address as data and not as a redirect, so the page that called has to go there
    // itself.
    handle: ({ user, body }) => ({ redirectUri: agree(user.id, body.requestKey) }),
  }),
  route('POST /api/v1/oauth/token', 'public', {
    takesForms: true,
    body: {
      grant_type: optional(text),
      client_id: optional(text),
      client_secret: optional(text),
      code: optional(text),
      redirect_uri: optional(text),
      code_verifier: optional(text),
      refresh_token: optional(text),
    },
    handle({ body }) {
      try {
        return exchange(body);
      } catch (failure) {
        // Inside this block, failure is the caught error and hides the imported function of that
        // name. Errors other than TokenFailure pass on to the general handling.
        if (!(failure instanceof TokenFailure)) throw failure;
        const { error, message: error_description } = failure;
        // Token errors have their own form in OAuth, with error and error_description, hence a
        // reply built by hand. The www-authenticate header is added only if the client itself used
        // Basic credentials.
        const headers = {
          'content-type': 'application/json',
          'cache-control': 'no-store',
          ...(caller().basicCredentials && error === 'invalid_client' ? { 'www-authenticate': 'Basic' } : {}),
        };
        // A client that could not be identified gets 401, and other token errors, such as
        // invalid_grant, get 400.
        return new Reply(JSON.stringify({ error, error_description }), headers, error === 'invalid_client' ? 401 : 400);
      }
    },
  }),

  route('POST /api/v1/oauth/clients', 'user', { body: newClient, handle: ({ user, body }) => register(user.id, body, false) }),
  route('POST /api/internal/admin/oauth/first-party-clients', 'admin', {
    body: newClient,
    handle: ({ user, body }) => register(user.id, body, true),
  }),
  route('GET /api/internal/admin/oauth/first-party-clients', 'admin', {
    handle: () =>
      clients
        .select('true')
        .filter(({ isFirstParty }) => isFirstParty)
        .map(toClient),
  }),
  route('PUT /api/v1/oauth/clients/:clientId', 'user', {
    body: { clientName: optional(filledText), redirectUri: optional(redirectUri), isPublic: optional(boolean), ...clientUrls },
    handle({ user, params, body: { clientName, clientUrl, ...changes } }) {
      // The update uses the id of the client that findOwnClient returned for this user, not the id
      // from the path. It has to run before anything is changed.
      const { id } = findOwnClient(user, params.clientId);
      // Only these two fields have other names in storage; the rest pass through in changes. A
      // clientUrl of null is kept and clears the stored address, while undefined leaves it as it
      // is.
      const named = { ...(clientName ? { name: clientName } : {}), ...(clientUrl === undefined ? {} : { url: clientUrl }) };
      return toClient(clients.update(id, { ...changes, ...named }));
    },
  }),
  route('DELETE /api/v1/oauth/clients/:clientId', 'user', {
    handle: ({ user, params }) => deleteClient(findOwnClient(user, params.clientId)),
  }),
  route('DELETE /api/v1/oauth/secrets/:clientId', 'user', {
    handle: ({ user, params }) => renewSecret(findOwnClient(user, params.clientId)),
  }),

  route('GET /api/v1/users/me/oauth/clients', 'user', { handle: ({ user }) => ownClients(user.id) }),
  route('GET /api/v1/users/me/oauth/clients-with-access', 'user', { handle: ({ user }) => connectedApps(user.id) }),
  route('DELETE /api/v1/users/me/oauth/client-access/:clientId', 'user', {
    // Path parameters are text, so the id is checked and converted by hand. The userId comes from
    // the session, which limits the call to the user's own connections.
    handle: ({ user, params }) => endAccess({ clientId: integer(params.clientId, 'clientId'), userId: user.id }),
  }),
];
