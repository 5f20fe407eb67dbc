/*
 * Holds the documented calls in the short notation, grouped under the titles of the menu, for
 * `build.ts` to convert into page records while it loads. The constants before the table are
 * pieces that its routes have in common: parameter names, fields, paragraphs and samples. The
 * conversion reads them and makes new records, so several routes can refer to one constant, and an
 * edit to it shows on the pages of them all. Type names inside shapes must exist among the types,
 * and names in braces or in `query` among the parameters; otherwise loading throws.
 */
import { type Fields, noContent, type RouteNotation, Success } from './notation';

/**
 * The `query` of the three searches that return `activityPage`. `toRoute` copies the names behind
 * those from the path: `workspaces/{workspaceAllId}/activities` shows `workspaceAllId`, `limit`,
 * `skip`, `filter`, while `users/me/activities` shows just the last three. They do not count as
 * path parameters, so `users/me/activities` keeps the default errors without 404. A name added
 * here appears in all three routes and needs an entry in `parameters.ts`, or `toParameter` throws.
 * The `sync` route describes its `limit` and `filter` as fields of its JSON body instead, so a
 * change here does not reach it.
 */
const paging = ['limit', 'skip', 'filter'];

/**
 * One page of a search, returned by the searches for a user, a workspace and a list. `Activity[]`
 * has no example of its own, so `toDefinition` takes the example of `Activity` and wraps it into
 * an array with one item. The two other samples are chosen to agree with that: one activity in
 * all, and no more results. If you give the array a longer example, adapt `total` as well. The
 * `false` survives because a field's example counts as missing only when it is `undefined`. The
 * `sync` route does not use this, as it returns the oldest first, with a watermark.
 */
const activityPage: Fields = {
  activities: ['Activity[]', 'The newest first.'],
  thereAreMoreResults: ['boolean', 'A higher `skip` returns more.', false],
  total: ['number', 'How many there are in all.', 1],
};
/**
 * The whole body of the two routes that change a comment, and the first part of `comment` below.
 * In the tuple, the shape comes first, then the description, then the sample. The key has no `?`,
 * so the field is shown as required. The sample matters: a builtin such as `string` has none to
 * fall back on, so without it `JSON.stringify` would drop the key and the request body would be
 * shown as an empty object. A field added here also becomes part of the body for creating
 * comments, because `comment` spreads this object.
 */
const message: Fields = { message: ['string', 'The text of the comment.', 'The tide tables of 1911 are online.'] };
/**
 * The body for creating a comment in a workspace or on a list. The spread puts `message` first,
 * and the pages get the fields in this order. The `?` is cut off by `toFields`, which shows
 * `parentUUID` as not required. The `null` is a real sample, because `toDefinition` tests for
 * `undefined`: the rendered body contains `"parentUUID": null`, the case of a comment that replies
 * to nothing. Left out, the example of the type `UUID` would take its place. That type has to
 * exist in either case, since its example is looked up before the choice is made.
 */
const comment: Fields = { ...message, 'parentUUID?': ['UUID', 'The comment to reply to, or `null`.', null] };
const aboutComments = 'To reply to a comment, send its UUID as `parentUUID`. People who are mentioned as `@username` are notified.';
/**
 * The one paragraph of both routes that remove a comment, for workspaces and for lists. It
 * explains why they return an `Activity` with status 200, whereas deleting a file or a webhook
 * returns `noContent` with 204: the record is still there to be sent back. The sample of the
 * response is the general example of `Activity`, not one made for a removed comment, so the text
 * has to tell what is different about it. Because the removal counts as a change of the record,
 * keep the wording in line with `excludeDeprecatedBefore` of the `sync` route, which leaves out
 * old removed comments.
 */
const aboutRemovedComments = 'Deletes a comment. Its record stays, with `deprecated_at` set and without its message.';
/**
 * Makes the tuple for one field, not a set of fields, which is why the type is `Fields[string]`.
 * The argument has to fit into the sentence, with its article: `changedAt('an entry')` gives the
 * description "When an entry changed last, or `null`." The escaped backticks stay in the string,
 * and `inline` later turns them into code. The six times in the response of
 * `lists/{listAllId}/updated-at` are made this way and share one sample; `listEntryCount` beside
 * them is a number and is written out. The key is not derived from the argument, so the two must
 * be matched by hand.
 */
const changedAt = (what: string): Fields[string] => ['DateString', `When ${what} changed last, or \`null\`.`, '2026-03-05T08:00:00.000Z'];
/**
 * The body for creating and for updating an entry. Real keys depend on the elements of a list, so
 * a single one stands for the pattern: the UUID of an element, an underscore and a suffix, here
 * `text`. Other suffixes in use are `files`, named in the description of the upload route, and
 * `categories` in the code samples. The final `?` is not part of the key; `toFields` removes it
 * and shows the field as not required. That fits both routes: a value left out takes its default
 * on creation and stays unchanged on an update.
 */
const entryValues: Fields = {
  '0c5e9f72-1b48-4d3a-8e61-b7a24d90f5c3_text?': ['string', "One key per value: the element's UUID and a suffix.", 'Mara Lindqvist'],
};
/**
 * The body of two routes with the same method and path: creating a connection, and finishing one
 * after the provider's consent, which adds `listUUID` to the query. `calendarId` and
 * `calendarName` are alternatives. Only the latter has a sample, so the rendered body shows a new
 * calendar being created: `calendarId` is `undefined` there and `JSON.stringify` drops it.
 * `descriptionElementId` has no `?`, so it is shown as required, and its sample `null` stands for
 * no such element. The text of `refreshToken` quotes the title of another route in this table, so
 * change that title in both places.
 */
const calendarConnection: Fields = {
  provider: ['string', 'The calendar provider.', 'google'],
  'calendarId?': ['string', 'An existing calendar.'],
  'calendarName?': ['string', 'The name of a calendar to create, in place of `calendarId`.', 'Opening hours'],
  refreshToken: ['string', 'From "Connect OAuth calendar provider".', 'google-1'],
  fromDate: ['DateString', 'The oldest date from which entries are synchronized, or `null`.', '2026-03-05T08:00:00.000Z'],
  titleElementId: ['ID', "The element that takes an event's title.", 31],
  dateElementId: ['ID', "The element that takes an event's date.", 32],
  descriptionElementId: ['ID', "The element that takes an event's description, or `null`.", null],
};

/**
 * The raw body of the upload route, also used by the `upload` code sample. The boundary `upload`
 * in `contentType` must match the text, where `--upload` opens the part and `--upload--` ends the
 * whole body. The empty line after the part's headers separates them from the content, as the
 * multipart format requires. `toRequest` turns `contentType` into a header and puts the escaped
 * text into a `<pre>`, so the line breaks are kept as written and quotes need no escaping for
 * HTML. Because the route has a `rawBody`, its request record gets `body` and `headers` but no
 * `data`.
 */
export const uploadExample = {
  contentType: 'multipart/form-data; boundary=upload',
  text: '--upload\nContent-Disposition: form-data; name="file"; filename="card.png"\nContent-Type: image/png\n\n(the bytes of the file)\n--upload--',
};

/** Keyed by the titles of their groups, in the order of the menu. */
export const routeNotations: Record<string, RouteNotation[]> = {
  Authentication: [
    {
      id: 'post-api-v1-oauth-clients',
      call: 'POST oauth/clients',
      title: 'Register OAuth client',
      description: ['Registers an app that acts for other users. The secret is shown only once.'],
      body: {
        clientName: ['string', 'The name of the app, shown when a user is asked for consent.', 'Example App'],
        'clientUrl?': ['string', 'The web site of the app.'],
        redirectUri: ['string', 'The redirect URI of the OAuth 2.0 authorization code grant.', 'https://app.example/oauth'],
      },
      returns: { clientId: ['string', 'Identifies the app.'], clientSecret: ['string', 'Keep it on your server.'] },
    },
    {
      id: 'get-api-v1-oauth-authorize',
      call: 'GET oauth/authorize',
      title: 'User Authorization Endpoint',
      description: ["Send the user's browser here. After the user has agreed, it returns to your redirect URI with `code` and `state`."],
      query: ['client_id', 'response_type', 'redirect_uri', 'state', 'code_challenge', 'code_challenge_method'],
      returns: new Success(302, 'Leads to the page that asks for consent.', { Location: 'The URL of the consent page' }),
      errors: [400, 404, 500],
    },
    {
      id: 'post-api-v1-oauth-token',
      call: 'POST oauth/token',
      title: 'Token Exchange Endpoint',
      description: [
        'Exchanges an authorization code or a refresh token for an access token. Each of them works once.',
        'The client ID and secret go into the body, or into an HTTP Basic `Authorization` header.',
      ],
      body: {
        grant_type: ['string', '`authorization_code` or `refresh_token`.', 'authorization_code'],
        'code?': ['string', 'The code that came to your redirect URI.'],
        'refresh_token?': ['string', 'From an earlier response.'],
        'client_id?': ['string', 'The client ID of your app.'],
        'client_secret?': ['string', 'Its secret.'],
        'redirect_uri?': ['string', 'The one that was sent to the authorization endpoint, if any.'],
        'code_verifier?': ['string', 'The PKCE verifier, when a challenge was sent.'],
      },
      returns: {
        access_token: ['string', 'Send it in the `Authorization` header.'],
        token_type: ['string', 'Always `Bearer`.', 'Bearer'],
        expires_in: ['number', 'Seconds until the access token expires.', 3600],
        refresh_token: ['string', 'Gets the next access token, and replaces the former refresh token.'],
      },
    },
  ],
  Access: [
    {
      id: 'get-api-v1-users-me-accesses',
      call: 'GET users/me/accesses',
      title: 'Get user accesses',
      description: ['Returns one access for each list, workspace and organization that the current user can open.'],
      returns: 'Access[]',
    },
    {
      id: 'get-api-v1-users-me-matching-accesses-userallid',
      call: 'GET users/me/matching-accesses/{userAllId}',
      title: 'Get shared accesses',
      description: ['Returns what the current user shares with another one.'],
      returns: { workspaceIds: ['ID[]', 'The shared workspaces.', [45]], listIds: ['ID[]', 'The shared lists.', [5]] },
    },
  ],
  Activity: [
    {
      id: 'get-api-v1-users-me-activities-limit-skip-filter',
      call: 'GET users/me/activities',
      title: 'Search user activities',
      description: ['Returns the activities of all workspaces and lists of the current user.'],
      query: paging,
      returns: activityPage,
    },
    {
      id: 'get-api-v1-workspaces-workspaceallid-activities-limit-skip-filter',
      call: 'GET workspaces/{workspaceAllId}/activities',
      title: 'Search workspace activites',
      description: ['Returns the activities of a workspace.'],
      query: paging,
      returns: activityPage,
    },
    {
      id: 'post-api-v1-users-me-workspaces-workspaceallid-activities',
      call: 'POST users/me/workspaces/{workspaceAllId}/activities',
      title: 'Create workspace comment',
      description: ['Writes a comment into the chat of a workspace, in the name of the current user.', aboutComments],
      body: comment,
      returns: 'Activity',
    },
    {
      id: 'put-api-v1-workspaces-workspaceallid-activities-activityallid',
      call: 'PUT workspaces/{workspaceAllId}/activities/{activityAllId}',
      title: 'Update workspace activity',
      description: ['Changes the text of a comment of the current user.'],
      body: message,
      returns: 'Activity',
    },
    {
      id: 'delete-api-v1-workspaces-workspaceallid-activities-activityallid',
      call: 'DELETE workspaces/{workspaceAllId}/activities/{activityAllId}',
      title: 'Remove workspace activity',
      description: [aboutRemovedComments],
      returns: 'Activity',
    },
    {
      id: 'get-api-v1-lists-listallid-activities-limit-skip-filter',
      call: 'GET lists/{listAllId}/activities',
      title: 'Search list activities',
      description: ['Returns the activities of a list and its entries.'],
      query: paging,
      returns: activityPage,
    },
    {
      id: 'post-api-v1-lists-listallid-activities-sync',
      call: 'POST lists/{listAllId}/activities/sync',
      title: 'Get list activities from watermark',
      description: ['Returns the activities that changed after a watermark, the oldest first. Repeat the call until it returns none.'],
      body: {
        listAllId: ['AllId', 'The list, as in the path.'],
        'limit?': ['number', 'The most activities to return.', 100],
        'filter?': ['ActivityFilter', 'Which kind of activities to return.'],
        'watermark?': [
          {
            id: ['ID', 'The ID of the newest activity that the previous call returned.'],
            updated_at: ['DateString', 'When that activity was updated.'],
          },
          'Where to go on. At first `null` or empty.',
        ],
        'excludeDeprecatedBefore?': ['DateString', 'Leaves out comments that were deleted before. May be `null`.'],
      },
      returns: {
        activities: ['Activity[]', 'The oldest first.'],
        nextWatermark: [
          { id: ['ID', 'The last activity.', 4711], updated_at: ['DateString', 'Its update time.', '2026-03-05T08:00:00.000Z'] },
          'Send it with the next call. When there is nothing new, it is the one that was sent.',
        ],
      },
    },
    {
      id: 'post-api-v1-users-me-lists-listallid-activities',
      call: 'POST users/me/lists/{listAllId}/activities',
      title: 'Create list comment',
      description: ['Writes a comment on a list, in the name of the current user.', aboutComments],
      body: comment,
      returns: 'Activity',
    },
    {
      id: 'put-api-v1-lists-listallid-activities-activityallid',
      call: 'PUT lists/{listAllId}/activities/{activityAllId}',
      title: 'Update list activity',
      description: ['Changes the text of a comment of the current user.'],
      body: message,
      returns: 'Activity',
    },
    {
      id: 'delete-api-v1-lists-listallid-activities-activityallid',
      call: 'DELETE lists/{listAllId}/activities/{activityAllId}',
      title: 'Remove list activity',
      description: [aboutRemovedComments],
      returns: 'Activity',
    },
  ],
  Background: [
    {
      id: 'get-api-v1-backgrounds-backgroundid',
      call: 'GET backgrounds/{backgroundId}',
      title: 'Get background',
      description: ['Returns a background of the catalogue, of a user or of a list.'],
      returns: 'Background',
    },
    {
      id: 'put-api-v1-backgrounds-backgroundid-3',
      call: 'PUT backgrounds/{backgroundId}',
      title: 'Update list background',
      description: ['Changes how a picture that was uploaded for a list is shown.'],
      query: ['listId'],
      body: {
        backgroundId: ['ID', 'The background, as in the path.'],
        'style?': ['BackgroundStyle', 'How the picture fills the page.'],
        'theme?': ['BackgroundTheme', 'The theme that goes with it.'],
      },
      returns: 'Background',
    },
  ],
  'Calendar Synchronization': [
    {
      id: 'get-api-v1-users-me-oauth-calendars-provider-scope',
      call: 'GET users/me/oauth/calendars/{provider}',
      title: 'Connect OAuth calendar provider',
      description: ["Open this URL in a pop-up window. It asks for access to the user's calendars."],
      query: ['scope'],
      returns: new Success(200, 'A page that posts the refresh token to its opener.', { 'Content-Type': 'text/html' }),
    },
    {
      id: 'post-api-v1-lists-listallid-connections-calendar',
      call: 'POST lists/{listAllId}/connections/calendar',
      title: 'Create calendar connection',
      description: ['Connects a list with a calendar. The connection is stored in the list under `settings.calendarSync`.'],
      body: calendarConnection,
      returns: 'List',
    },
    {
      id: 'delete-api-v1-lists-listallid-connections-calendar',
      call: 'DELETE lists/{listAllId}/connections/calendar',
      title: 'Remove calendar connection',
      description: ['Ends the synchronization. Entries and events stay as they are.'],
      returns: 'List',
    },
    {
      id: 'post-api-v1-lists-listallid-connections-calendar-1',
      call: 'POST lists/{listAllId}/connections/calendar',
      title: 'Calendar synchronization callback',
      description: [
        "Finishes a connection after the provider's consent: the same call as for creating one, with the UUID of the list that asked.",
      ],
      query: ['listUUID'],
      body: calendarConnection,
      returns: 'List',
    },
  ],
  Elementcategories: [
    {
      id: 'get-api-v1-elementcategories',
      call: 'GET elementcategories',
      title: 'Get element categories',
      description: ['Returns the types that elements can have. This call needs no authentication.'],
      returns: 'ElementCategory[]',
      errors: [500],
    },
  ],
  Elements: [
    {
      id: 'get-api-v1-lists-listallid-elements',
      call: 'GET lists/{listAllId}/elements',
      title: 'Get elements in list',
      description: ["Returns the fields of a list. Their UUIDs are the first half of the keys of an entry's values."],
      returns: 'Element[]',
    },
  ],
  Entries: [
    {
      id: 'get-api-v1-lists-listallid-entries-listentryallid',
      call: 'GET lists/{listAllId}/entries/{listEntryAllId}',
      title: 'Get an entry',
      description: ['Returns an entry with all values that the current user may see.'],
      returns: 'Entry',
    },
    {
      id: 'post-api-v1-lists-listshortid-entries-filter-list',
      call: 'POST lists/{listShortId}/entries/filter/list',
      title: 'Filter entries',
      description: ['Returns one page of the entries that match a filter. Archived entries are left out.'],
      body: {
        filter: ['object', 'Terms under `AND` or `OR`, or `null` for all entries.', { AND: { TERMS: [] } }],
        'limit?': ['number', 'The most entries to return.', 100],
        'skip?': ['number', 'How many entries to skip.', 0],
        'sort?': [
          { elementId: ['ID', 'The element to sort by.', 31], 'direction?': ['string', '`asc` or `desc`.', 'asc'] },
          'Left out, the entries come in the order of the list.',
        ],
      },
      returns: {
        listEntries: ['Entry[]', 'One page of the entries.'],
        countData: [
          { total: ['number', 'All entries.', 12], filteredTotal: ['number', 'Those that match.', 1] },
          'The counts, regardless of `limit` and `skip`.',
        ],
      },
    },
    {
      id: 'post-api-v1-lists-listallid-entries',
      call: 'POST lists/{listAllId}/entries',
      title: 'Create entry',
      description: ['Creates an entry. Fields without a value take their default.'],
      body: entryValues,
      returns: 'Entry',
    },
    {
      id: 'put-api-v1-lists-listallid-entries-entryallid',
      call: 'PUT lists/{listAllId}/entries/{entryAllId}',
      title: 'Update entry',
      description: ['Changes the values that the body names and leaves the others.'],
      body: entryValues,
      returns: 'Entry',
    },
    {
      id: 'delete-api-v1-lists-listallid-entries-entryallid',
      call: 'DELETE lists/{listAllId}/entries/{entryAllId}',
      title: 'Deprecate entry',
      description: ['Moves an entry and its subentries to the archive, from where they can be restored.'],
      returns: { entry: ['Entry', 'The entry as it is now.'] },
    },
    {
      id: 'delete-api-v1-lists-listallid-deprecated-entries-entryallid',
      call: 'DELETE lists/{listAllId}/deprecated-entries/{entryAllId}',
      title: 'Delete entry',
      description: ['Deletes an archived entry for good.'],
      returns: { entry: ['Entry', 'The entry as it was.'] },
    },
    {
      id: 'post-api-v1-lists-listallid-entries-listentryallid-restore',
      call: 'POST lists/{listAllId}/entries/{listEntryAllId}/restore',
      title: 'Restore entry',
      description: ['Brings an entry and its subentries back from the archive.'],
      returns: { entry: ['Entry', 'The entry as it is now.'] },
    },
  ],
  Files: [
    {
      id: 'post-api-v1-lists-listallid-elements-elementallid-files',
      call: 'POST lists/{listAllId}/elements/{elementAllId}/files',
      title: 'Upload file',
      description: ["Uploads a file for a files field. To attach it, add its ID to an entry's value with the suffix `files`."],
      rawBody: uploadExample,
      returns: 'File[]',
    },
    {
      id: 'get-api-v1-files-fileallid-model',
      call: 'GET files/{fileAllId}/model',
      title: 'Get file details',
      description: ['Returns the name, type and size of a file.'],
      returns: 'File',
    },
    {
      id: 'get-api-v1-files-fileallid',
      call: 'GET files/{fileAllId}',
      title: 'Download file',
      description: ['Returns the content of a file.'],
      returns: new Success(200, 'The bytes of the file.', { 'Content-Type': 'The media type of the file' }),
    },
    {
      id: 'delete-api-v1-files-fileallid',
      call: 'DELETE files/{fileAllId}',
      title: 'Delete file',
      description: ['Deletes a file, and takes it out of the entries that have it.'],
      returns: noContent,
    },
  ],
  Lists: [
    {
      id: 'get-api-v1-lists-listshortid',
      call: 'GET lists/{listShortId}',
      title: 'Get a list',
      description: ['Returns a list without its elements and entries.'],
      returns: 'List',
    },
    {
      id: 'get-api-v1-lists-listallid-updated-at',
      call: 'GET lists/{listAllId}/updated-at',
      title: 'Get updated_at of resources',
      description: ['Returns when each kind of resource of a list changed last: a cheap way to find out what to fetch again.'],
      returns: {
        listEntries: changedAt('an entry'),
        listElements: changedAt('an element'),
        views: changedAt('a view'),
        filters: changedAt('a saved filter'),
        activities: changedAt('an activity'),
        listAccesses: changedAt('an access'),
        listEntryCount: ['number', 'How many entries the list has.', 12],
      },
    },
    {
      id: 'get-api-v1-lists-listallid-users',
      call: 'GET lists/{listAllId}/users',
      title: 'Get users for list',
      description: ['Returns everybody who has access to a list, also through a group or its workspace.'],
      returns: 'User[]',
    },
    {
      id: 'get-api-v1-users-me-lists-without-workspace-access',
      call: 'GET users/me/lists-without-workspace-access',
      title: 'Get lists without workspace access',
      description: ['Returns the lists that were shared with the current user without their workspace.'],
      returns: 'List[]',
    },
    {
      id: 'post-api-v1-users-userallid-recently-used-lists-listallid',
      call: 'POST users/{userAllId}/recently-used-lists/{listAllId}',
      title: 'Set the most recent list',
      description: ['Puts a list first among the recently used ones. The user must be the current one.'],
      returns: noContent,
    },
    {
      id: 'put-api-v1-lists-listallid',
      call: 'PUT lists/{listAllId}',
      title: 'Edit list properties',
      description: ['Changes the name, description or settings of a list.'],
      body: 'ListPrototype',
      returns: 'List',
    },
    {
      id: 'delete-api-v1-lists-listallid',
      call: 'DELETE lists/{listAllId}',
      title: 'Deprecate list',
      description: ['Moves a list to the archive, from where it can be restored.'],
      returns: 'List',
    },
  ],
  Notifications: [
    {
      id: 'get-api-v1-users-me-new-notifications-in-minimal-format',
      call: 'GET users/me/new-notifications-in-minimal-format',
      title: 'Get all new notifications in minimal format',
      description: ['Returns the notifications that the current user has not seen yet, with just enough to count them by list.'],
      returns: 'MinNotification[]',
    },
  ],
  Users: [
    {
      id: 'get-api-v1-users-me',
      call: 'GET users/me',
      title: 'Get current user',
      description: ['Returns the user whom the API key or access token belongs to.'],
      returns: 'User',
    },
    {
      id: 'post-api-v1-users-me-devices',
      call: 'POST users/me/devices',
      title: 'Register device',
      description: ['Registers a phone or tablet for push notifications.'],
      body: {
        deviceToken: ['string', "From the device's push service.", 'a-device-token'],
        operatingSystem: ['DeviceOperatingSystem', 'Its system.'],
      },
      returns: noContent,
    },
  ],
  Workspaces: [
    {
      id: 'get-api-v1-users-me-workspaceswithlists',
      call: 'GET users/me/workspacesWithLists',
      title: 'Get workspaces with lists',
      description: ['Returns all workspaces of the current user, each with its `lists`.'],
      returns: 'Workspace[]',
    },
    {
      id: 'get-api-v1-workspaces-workspaceallid',
      call: 'GET workspaces/{workspaceAllId}',
      title: 'Get workspace',
      description: ['Returns a workspace.'],
      returns: 'Workspace',
    },
    {
      id: 'get-api-v1-workspaces-workspaceid-users',
      call: 'GET workspaces/{workspaceId}/users',
      title: 'Get users for workspace',
      description: ['Returns the members of a workspace.'],
      returns: 'User[]',
    },
    {
      id: 'post-api-v1-workspaces',
      call: 'POST workspaces',
      title: 'Create workspace',
      description: ['Creates an empty workspace that the current user owns.'],
      body: {
        name: ['string', 'Its name.', 'Harbour museum'],
        'organizationId?': ['ID', "The organization; by default the user's own."],
      },
      returns: 'Workspace',
    },
    {
      id: 'put-api-v1-workspaces-workspaceallid',
      call: 'PUT workspaces/{workspaceAllId}',
      title: 'Update workspace details',
      description: ['Changes the members that the body names and leaves the others.'],
      body: { 'name?': ['string', 'Its name.', 'Harbour museum'], 'description?': ['string', 'An explanation.', 'All exhibitions'] },
      returns: 'Workspace',
    },
    {
      id: 'delete-api-v1-workspaces-workspaceallid',
      call: 'DELETE workspaces/{workspaceAllId}',
      title: 'Deprecate workspace',
      description: ['Moves a workspace with its lists to the archive, from where it can be restored.'],
      returns: 'Workspace',
    },
  ],
  Webhooks: [
    {
      id: 'post-api-v1-webhooks',
      call: 'POST webhooks',
      title: 'Create webhook',
      description: ['Registers a URL that is called when something happens in a list.'],
      body: {
        provider: ['string', 'The name of your integration.', 'example'],
        listId: ['ID', 'The list to watch.', 5],
        triggerType: ['WebhookTriggerType', 'What fires it.'],
        url: ['string', 'An HTTPS URL.', 'https://app.example/hooks/tavrin'],
      },
      returns: 'Webhook',
    },
    {
      id: 'delete-api-v1-webhooks-webhookid',
      call: 'DELETE webhooks/{webhookId}',
      title: 'Delete webhook',
      description: ['Deletes a webhook. Its URL is not called any more.'],
      returns: noContent,
    },
  ],
};
