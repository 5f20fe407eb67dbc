/*
 * Describes the parameters of paths and queries once by name, so that a route needs only to
 * mention them. `toParameter` in `build.ts` looks up the names in braces of a path and those in a
 * route's `query`, and throws when one is missing here. A changed text shows on the pages of all
 * routes that use the name.
 */
import type { ApiDocumentationParameter } from '../contracts';

/**
 * The name is the key in the table, and `toParameter` adds it from there.
 */
type Parameter = Omit<ApiDocumentationParameter, 'name'>;

/**
 * `value` is a sample and is written as text, also for numbers, as in `'100'`.
 */
const required = (type: string, description: string, value?: string): Parameter => ({ value, description, type, required: true });
const optional = (type: string, description: string, value?: string): Parameter => ({ value, description, type, required: false });
/**
 * `allId('workspace', '5')` gives the type `AllId`, the description "The ID, short ID or UUID of
 * the workspace." and the sample 5. Without a second argument, as for `user`, `value` stays
 * undefined.
 */
const allId = (resource: string, value?: string) => required('AllId', `The ID, short ID or UUID of the ${resource}.`, value);

/** URI parameters have the same meaning in all routes. */
export const parameters: Record<string, Parameter | undefined> = {
  workspaceAllId: allId('workspace', '5'),
  listAllId: allId('list', '5'),
  userAllId: allId('user'),
  listEntryAllId: allId('entry'),
  entryAllId: allId('entry'),
  elementAllId: allId('element'),
  fileAllId: allId('file'),
  activityAllId: allId('activity', '3f0c6a52-7d1e-4b8a-9c44-5e2b8d1f6a07'),
  backgroundId: required('ID', 'The ID of the background.', '5'),
  listId: required('ID', 'The ID of the list.', '5'),
  workspaceId: required('ID', 'The ID of the workspace.', '45'),
  webhookId: required('ID', 'The ID of the webhook.'),
  listShortId: required('ShortID', 'The short ID of the list.'),
  listUUID: required('UUID', 'The UUID of the list.'),
  limit: optional('number', 'The most results to return.', '100'),
  skip: optional('number', 'How many results to skip.', '0'),
  filter: optional('ActivityFilter', 'Which kind of activities to return.', '0'),
  provider: required('string', 'The calendar provider.', 'google'),
  scope: required('string', 'The access to ask the provider for.', 'read, write'),
  client_id: required('string', 'The client ID of your app.'),
  response_type: optional('string', 'Always "code".', 'code'),
  redirect_uri: optional('string', 'Must equal the redirect URI that your app registered.'),
  state: optional('string', 'A random value that comes back unchanged. Compare it to prevent request forgery.'),
  code_challenge: optional('string', 'The PKCE challenge (S256). Public clients must send it.'),
  code_challenge_method: optional('string', 'Always "S256".', 'S256'),
};
