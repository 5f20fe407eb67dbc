import { createHash } from 'node:crypto';
import { uniqBy } from 'lodash-es';
import type { ConnectedApp, OAuthClient, OAuthCredentials, OAuthRequest, OAuthTokens } from '../../src/shared/records';
import { now, table } from '../db/database';
import { type StoredUser, sessions } from '../db/tables';
import { accountDeleted, consentEnded, keysEnded } from '../events';
import { caller, isOAuthClient } from '../http/caller';
import { failure, found } from '../http/errors';
import { demandOwnSession, openSession } from './accounts';
import { hashToken, makeToken } from './secrets';

/** Third-party OAuth 2 clients that may act for a user who has agreed (authorization code flow). */

export interface StoredClient extends OAuthClient {
  /** The client id that the OAuth client sends. */
  publicId: string;
  secretHash: string;
  userId: number;
}

interface Pending {
  id: number;
  hash: string;
  clientId: number;
  redirectUri: string;
  /** PKCE: the hash of a secret that only the requesting client knows. */
  challenge: string | null;
  /** The request named no redirect URI, so the registered one is used. */
  isRedirectUriImplied?: boolean;
  created_at: string;
}

export const clients = table<StoredClient>('oauthClients', { columns: ['publicId', 'userId'] });
/** Authorization requests that wait for the user's consent. */
const requests = table<Pending & { state: string; prompt: string }>('oauthRequests', { columns: ['hash', 'clientId', 'created_at'] });
const codes = table<Pending & { userId: number }>('oauthCodes', { columns: ['hash', 'clientId', 'userId', 'created_at'] });
/** Users' consents to OAuth clients, one for each installation, with the hash of its refresh token. */
const grants = table<{ id: number; userId: number; clientId: number; refreshHash: string; created_at: string }>('oauthGrants', {
  columns: ['userId', 'clientId', 'refreshHash'],
});

const REQUEST_TIME = 30 * 60_000;
const CODE_TIME = 60_000;
const TOKEN_TIME = 3600;

const isOver = ({ created_at }: Pick<Pending, 'created_at'>, lifetime: number) => Date.parse(created_at) < Date.now() - lifetime;

export function removeWhatIsOver(): void {
  for (const { id } of sessions.select('"expires_at" < ?', now())) sessions.remove(id);
  const before = (lifetime: number) => new Date(Date.now() - lifetime).toISOString();
  for (const { id } of requests.select('"created_at" < ?', before(REQUEST_TIME))) requests.remove(id);
  for (const { id } of codes.select('"created_at" < ?', before(CODE_TIME))) codes.remove(id);
}

/* ------------------------------------------------------------------- clients */

export const toClient = ({ publicId: _, secretHash: __, userId: ___, ...client }: StoredClient): OAuthClient => client;

/** Whoever controls an OAuth client acts for all who use it, so one client gets nothing of the others that its user has made. */
function refuseOtherClients(): void {
  if (isOAuthClient()) throw failure('FORBIDDEN', 'An OAuth client cannot manage others.');
}

export function ownClients(userId: number): OAuthClient[] {
  refuseOtherClients();
  return clients.where({ userId }).map(toClient);
}

export function registerClient(userId: number, values: Omit<OAuthClient, 'id' | 'created_at'>): OAuthCredentials {
  refuseOtherClients();
  const [clientId, clientSecret] = [makeToken(), makeToken()];
  clients.insert({ ...values, userId, publicId: clientId, secretHash: hashToken(clientSecret) });
  return { clientId, clientSecret };
}

/** Finds an OAuth client that the user may change. */
export function findOwnClient(user: StoredUser, id: string): StoredClient {
  refuseOtherClients();
  const client = found(clients.find(id));
  if (client.userId !== user.id && !user.isSuperAdmin) throw failure('NOT_FOUND');
  return client;
}

export function renewSecret(client: StoredClient): OAuthCredentials {
  const clientSecret = makeToken();
  clients.update(client.id, { secretHash: hashToken(clientSecret) });
  return { clientId: client.publicId, clientSecret };
}

/** Revokes access by OAuth client, by user, or by both. What the client has set up to be told of changes ends too. */
export function endAccess(place: { clientId: number } | { userId: number }): void {
  for (const { id, userId, clientId } of grants.where(place)) {
    grants.remove(id);
    consentEnded.emit(userId, clientId);
  }
  for (const { id } of codes.where(place)) codes.remove(id);
  for (const { id } of sessions.where(place)) sessions.remove(id);
}

for (const event of [accountDeleted, keysEnded]) event.listen((userId) => endAccess({ userId }));

export function deleteClient({ id }: StoredClient): void {
  endAccess({ clientId: id });
  for (const request of requests.where({ clientId: id })) requests.remove(request.id);
  clients.remove(id);
}

export const connectedApps = (userId: number): ConnectedApp[] =>
  uniqBy(grants.where({ userId }), 'clientId').map(({ clientId, created_at }) => {
    const { id, name, url, privacyPolicyUrl, termsOfServiceUrl } = found(clients.get(clientId));
    return { id, name, url, privacyPolicyUrl, termsOfServiceUrl, connected_at: created_at };
  });

/* ------------------------------------------------------------- authorization */

const withQuery = (uri: string, values: Record<string, string>) => {
  const url = new URL(uri);
  for (const [name, value] of Object.entries(values)) if (value) url.searchParams.set(name, value);
  return url.href;
};

interface Question {
  client_id?: string;
  response_type?: string;
  redirect_uri?: string;
  state?: string;
  code_challenge?: string;
  code_challenge_method?: string;
  prompt?: string;
}

/** Returns the URL of the consent page. */
export function startRequest({
  client_id = '',
  response_type = 'code',
  redirect_uri,
  state = '',
  code_challenge,
  code_challenge_method = 'S256',
  prompt = '',
}: Question): string {
  const client = clients.first({ publicId: client_id });
  const isValid = response_type === 'code' && code_challenge_method === 'S256' && code_challenge !== '';
  // Never redirect to a URL that is not the registered one. Without a request, our page says that it cannot be answered.
  if (!client || !isValid || client.redirectUri !== (redirect_uri ?? client.redirectUri)) return '/authorize';
  if (client.isPublic && !code_challenge) return '/authorize';
  const requestKey = makeToken();
  requests.insert({
    ...{ hash: hashToken(requestKey), clientId: client.id, redirectUri: client.redirectUri, challenge: code_challenge ?? null },
    ...{ state, prompt, isRedirectUriImplied: redirect_uri === undefined },
  });
  return `/authorize?requestKey=${requestKey}`;
}

function findRequest(requestKey: string) {
  const request = requests.first({ hash: hashToken(requestKey) });
  if (!request || isOver(request, REQUEST_TIME)) throw failure('OAUTH_REQUEST_EXPIRED');
  return request;
}

export function describeRequest(requestKey: string): OAuthRequest {
  const { clientId, redirectUri, state, prompt } = findRequest(requestKey);
  const { id, name, url, privacyPolicyUrl, termsOfServiceUrl, isFirstParty } = found(clients.get(clientId));
  const { user } = caller();
  return {
    client: { id, name, url, privacyPolicyUrl, termsOfServiceUrl, isFirstParty },
    prompt,
    hasExistingToken: user !== null && grants.first({ userId: user.id, clientId }) !== undefined,
    redirectUri: withQuery(redirectUri, { state }),
  };
}

/** Returns the URL that the user is redirected to, with the authorization code for the client. */
export function agree(userId: number, requestKey: string): string {
  // an OAuth client cannot authorize another one
  demandOwnSession();
  const { id, clientId, redirectUri, isRedirectUriImplied, state, challenge } = findRequest(requestKey);
  requests.remove(id);
  const code = makeToken();
  codes.insert({ hash: hashToken(code), clientId, redirectUri, isRedirectUriImplied, challenge, userId });
  return withQuery(redirectUri, { code, state });
}

/* -------------------------------------------------------------------- tokens */

function issueTokens(userId: number, clientId: number, grantId?: number): OAuthTokens {
  const refresh_token = makeToken();
  const refreshHash = hashToken(refresh_token);
  if (grantId) grants.update(grantId, { refreshHash });
  else grants.insert({ userId, clientId, refreshHash });
  const expires_at = new Date(Date.now() + TOKEN_TIME * 1000).toISOString();
  return { access_token: openSession({ userId, clientId, expires_at }), token_type: 'Bearer', expires_in: TOKEN_TIME, refresh_token };
}

interface Exchange {
  grant_type?: string;
  client_id?: string;
  client_secret?: string;
  code?: string;
  redirect_uri?: string;
  code_verifier?: string;
  refresh_token?: string;
}

/** An error of the token endpoint (RFC 6749, 5.2), by which OAuth clients decide whether to ask the user again. */
export class TokenFailure extends Error {
  constructor(
    readonly error: 'invalid_request' | 'invalid_client' | 'invalid_grant' | 'unsupported_grant_type',
    description: string,
  ) {
    super(description);
  }
}

const isProven = (challenge: string | null, verifier = '') =>
  challenge === null || createHash('sha256').update(verifier).digest('base64url') === challenge;

export function exchange(body: Exchange): OAuthTokens {
  const [client_id, client_secret] = caller().basicCredentials ?? [body.client_id, body.client_secret];
  const given = { ...body, client_secret };
  const client = clients.first({ publicId: client_id ?? '' });
  const isKnown = client && (client.isPublic || client.secretHash === hashToken(given.client_secret ?? ''));
  if (!isKnown) throw new TokenFailure('invalid_client', 'The client is unknown, or its secret is wrong.');
  if (given.grant_type === 'refresh_token') {
    const grant = grants.first({ clientId: client.id, refreshHash: hashToken(given.refresh_token ?? '') });
    if (!grant) throw new TokenFailure('invalid_grant', 'The refresh token has ended.');
    return issueTokens(grant.userId, client.id, grant.id);
  }
  if (given.grant_type !== 'authorization_code') {
    throw new TokenFailure(given.grant_type ? 'unsupported_grant_type' : 'invalid_request', '"grant_type" is missing or unknown.');
  }
  const code = codes.first({ clientId: client.id, hash: hashToken(given.code ?? '') });
  // RFC 6749, 4.1.3: the redirect URI is required only when the authorization request had one
  const redirectUri = given.redirect_uri ?? (code?.isRedirectUriImplied ? code.redirectUri : null);
  const isValid = code && !isOver(code, CODE_TIME) && code.redirectUri === redirectUri && isProven(code.challenge, given.code_verifier);
  if (!isValid) throw new TokenFailure('invalid_grant', 'The code has ended, or belongs to another request.');
  codes.remove(code.id);
  return issueTokens(code.userId, client.id);
}
