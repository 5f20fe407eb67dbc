/**
 * Requests that the route walk allows, as "METHOD path" without "/api/v1/". "*" matches any text, ":" any parameter.
 * Keep this independent of what the routes declare: it is the second opinion.
 */
export interface Allowed {
  /** Routes that may succeed. Their responses must still not contain anything that the caller may not see. */
  succeeds: string[];
  /** Routes that may add to or change data of the owner's lists, workspace, organization or account. */
  changes: string[];
}

const background = { type: 'adminColor', theme: 'light', colorHex: null, fileId: null, previewFileShortId: null, resourceTags: [] };

const wunderlist = { wunderlistData: [{ title: 'Errands' }] };

const everybody = [
  'GET /alive',
  'GET /about-us',
  'GET /about-us/:',
  'GET /trello',
  'GET /stand-ins/trello/1/authorize',
  'GET /stand-ins/teams*',
  'GET /mails',
  'GET /webhook-deliveries',
  'GET elementcategories',
  'GET templates',
  'GET icons',
  'GET backgrounds',
  'GET backgrounds/:',
  'GET oauth/authorize',
  'GET auth/captcha/challenge',
  'GET auth/:',
  'GET auth/handover/:',
  'GET entries/search',
  'GET organizations/:/saml/metadata',
  'POST auth/:',
  'POST auth/logout',
  'POST auth/passwordreset/init',
  'POST users/me/files',
];

/** Routes for the caller's own account and records, or whose results only contain what the caller may see. */
const signedIn = [
  ...everybody,
  '* users/me',
  '* users/me/*',
  'GET auth/currentuser',
  'POST auth/logout-other-devices',
  'GET users',
  'GET users/isEmailAvailable',
  'POST workspaces',
  'POST workspaces/import/*',
  'POST workspaces/default/lists/import/*',
  'POST files',
  'GET backgrounds/users/me',
  'POST latest-activities',
  'POST multiple-lists/updated-at',
  'POST multiple-workspaces/updated-at',
  'GET links/metadata',
  '* release-notes/*',
  'POST oauth/clients',
];

const readList = [
  'GET lists/:',
  'GET lists/:/*',
  'GET files/:',
  'GET files/:/*',
  'GET backgrounds/lists/:',
  'GET workspaces/:',
  'GET workspaces/:/lists',
  'GET workspaces/:/deprecated-lists',
  'GET workspaces/:/export',
  'GET users/:/public',
  'POST lists/:/entries/filter*',
  'POST lists/:/filter/listEntryIds',
  'POST lists/:/*/sync',
  'POST lists/:/category-sort-orders',
  'POST lists/:/export-files',
  'POST clone/workspace/:',
  'PUT lists/:/views/:',
];

const addEntries = ['POST lists/:/entries', 'POST lists/:/entries-bulk', 'POST lists/:/files'];

/** Requests that load a form, and requests that return no entries. */
const fillForm = [
  ...addEntries,
  'GET lists/:',
  'GET lists/:/elements',
  'GET lists/:/elementMappingSuggestions/:',
  'GET lists/:/formulaBuildingBlocks',
  'GET lists/:/lastTargetList',
  'GET lists/:/recently-changed-resources',
  'GET lists/:/statistics',
  'GET lists/:/updated-at',
  'GET backgrounds/lists/:',
  'GET workspaces/:',
  'GET workspaces/:/lists',
  'GET workspaces/:/deprecated-lists',
  'GET workspaces/:/export',
  'GET users/me/lists/:/views',
  '* users/me/lists/:/views/preferred',
  'GET users/me/subscriptions/*',
  'POST lists/:/category-sort-orders',
  'PUT lists/:/elements/:/entries/filter/:',
  'PUT lists/:/entries/save-volatile-sort-order',
  'PUT lists/:/dependencies/:/dates/:',
];

/** Changes of entries, comments, filters and views, but not of the list, its fields and its members. */
const writeList = [
  'POST activities/:/*',
  '* lists/:/entries*',
  '* lists/:/deprecated-entries*',
  '* lists/:/elements/:/entries/*',
  '* lists/:/elements/:/files/:',
  'DELETE lists/:/recurrence/rules/:',
  'POST lists/:/files',
  'DELETE files/:',
  '* lists/:/filters/:',
  '* lists/:/views/:*',
  'PUT lists/:/moveToList/:',
  'PUT lists/:/dependencies/:/dates/:',
  'PUT lists/:/broadcast',
  'DELETE lists/:/elements/:/categories-sort-order-combination',
  'GET webhooks/list/:',
];

/** Records that members create in a list belong to the list. */
const ownInList = [
  'POST users/me/lists/:/activities',
  'POST users/me/lists/:/entries/:/activities',
  'POST users/me/lists/:/filters',
  'POST users/me/lists/:/views',
];

/** The member's own list, with comments by others on entries that the member has moved there. */
const movedComments = ['DELETE deprecated-lists/:'];

/** Records that name the list but are the member's own, and the member's own lists when they are given to the owner. */
const personal = [
  'PUT */:/owner/:',
  'PUT users/me/notifications',
  '* users/me/lists/:/views/preferred',
  '* users/me/subscriptions/*',
  '* users/me/reminders',
  '* users/me/reminders/templates',
  'POST users/:/recently-used-lists/:',
];

export const allowed = {
  visitor: { succeeds: everybody, changes: [] },
  stranger: { succeeds: signedIn, changes: [] },
  /** Keeps the notifications of that time. */
  formerMember: { succeeds: signedIn, changes: ['PUT users/me/notifications'] },
  /** Has a token that opened a list with a password, and opens nothing now. */
  formerGuest: { succeeds: [...everybody, 'GET users/me/workspacesWithLists'], changes: [] },
  readOnlyInList: { succeeds: [...signedIn, ...readList], changes: personal },
  readOnlyInWorkspace: {
    succeeds: [
      ...signedIn,
      ...readList,
      'GET workspaces/:/*',
      'POST workspaces/:/activities/sync',
      'GET organizations/:/accesses',
      'GET organizations/:/resources',
    ],
    changes: personal,
  },
  /** May do nearly everything, so this only finds what is hidden. */
  ownerOfWorkspace: { succeeds: ['*'], changes: ['*'] },
  visitorOfForm: { succeeds: [...everybody, ...fillForm], changes: addEntries },
  restrictedInList: {
    succeeds: [...signedIn, ...readList, ...writeList],
    changes: [...personal, ...writeList, ...ownInList, ...movedComments],
  },
} satisfies Record<string, Allowed>;

/** Bodies that cannot be derived from a route's checks. */
export const bodies: Record<string, object> = {
  'POST workspaces/import/wunderlist': wunderlist,
  'POST workspaces/:/lists/import/wunderlist': wunderlist,
  'POST workspaces/default/lists/import/wunderlist': wunderlist,
  'POST organizations/:/automations': { name: 'Rule', trigger: { type: 'created-entry-trigger', inputs: {} }, actions: [] },
  'POST /api/internal/admin/backgrounds': background,
  'PUT /api/internal/admin/backgrounds/:': background,
  'POST /api/internal/admin/retention': { periodEnd: '2024-03-05', periodX: 1, periodY: 1, periodUnit: 'day', originProviders: [] },
};
