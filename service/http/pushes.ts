import { castArray } from 'lodash-es';
import {
  type AccessChange,
  type CategorySortOrder,
  CODES,
  type Json,
  type List,
  type Notification,
  type PushMessage,
  type RecurrenceRule,
  type Reminder,
  type Subscription,
  type TagAssignment,
  type User,
  type UserTag,
  type View,
  type Workspace,
} from '../../src/shared/records';
import type { Permission } from '../../src/shared/roles';
import { toAccess } from '../access/accesses';
import { asSeenBy, grantOf, type Holder, may } from '../access/rights';
import { toUser } from '../auth/people';
import { lists, type StoredAccess, workspaces } from '../db/tables';
import { asSetBy } from '../lists/ownViewSettings';
import { isSeenBy, withFormOfSubmitter } from '../lists/views';
import { caller, queuePush } from './caller';

/**
 * Messages that the server sends unprompted over the WebSocket. Each function queues one message. It is sent once the change is
 * stored, to those who may see the change at that moment.
 */

export type Audience =
  | { users: readonly number[] }
  | { organizationId: number; users?: readonly number[]; permission?: Permission }
  | { listId: number; topic?: 'listentries' | 'activities'; permission?: Permission }
  | { workspaceId: number; topic?: 'activities'; permission?: Permission };

export interface Push {
  to: Audience;
  message: PushMessage;
  /** Also sends the message to the sender's own connection. */
  toSender?: boolean;
  /** Skips all connections with the sender's token. */
  exceptToken?: boolean;
  /** Decides for each receiver, who is set as the caller, whether they get the message. */
  mayHear?: () => boolean;
  /** Returns the message that one receiver gets instead. */
  forUser?: (message: PushMessage, holder: Holder) => PushMessage | null;
}

type Change = 'create' | 'update' | 'delete';

const maker = (): { user?: User } => {
  const { user } = caller();
  // strangers who look at a public list get this too, so it has no e-mail addresses
  return user ? { user: toUser(user, { withEmail: false }) } : {};
};
const push = (modelName: string, action: PushMessage['action'], rest: Partial<PushMessage>): PushMessage => ({
  messagetype: 'push',
  modelName,
  action,
  ...rest,
});
const sync = (modelName: string, rest: Partial<PushMessage> = {}): PushMessage => ({
  messagetype: 'sync',
  modelName,
  action: 'update',
  ...rest,
});

/** Entries of the list changed in any way. Sent once per request. */
export const syncEntries = (listId: number, { toSender = false } = {}) =>
  queuePush({ to: { listId, topic: 'listentries' }, message: sync('entries', { listIdentifier: listId }), toSender });

/** Elements, saved filters or recurrence rules of the list changed. */
export const syncElements = (listId: number, { toSender = false } = {}) =>
  queuePush({ to: { listId }, message: sync('elements', { listIdentifier: listId }), toSender });

/** Files of the list were added, removed or renamed, also in entries. */
export const syncFiles = (listId: number) => queuePush({ to: { listId }, message: sync('files', { listIdentifier: listId }) });

export const syncWebhooks = (listId: number) =>
  queuePush({ to: { listId, permission: 'getWebhooksForList' }, message: sync('webhooks', { listIdentifier: listId }) });

export const syncAutomations = (organizationId: number) =>
  queuePush({ to: { organizationId }, message: sync('automations', { organizationId }) });

/** The role or restrictions of some members changed, so the data that they have loaded may be too much or incomplete. */
export const syncListRights = (listId: number, isAffected: () => boolean) =>
  queuePush({ to: { listId }, message: sync('list-rights', { listIdentifier: listId }), toSender: true, mayHear: isAffected });

export const syncListActivities = (listId: number, { toSender = false } = {}) =>
  queuePush({ to: { listId, topic: 'activities' }, message: sync('activities', { action: 'create', listIdentifier: listId }), toSender });

/** Activities or views of the workspace itself changed. */
export const syncWorkspaceActivities = (workspaceId: number) =>
  queuePush({
    to: { workspaceId, topic: 'activities' },
    message: sync('activities', { action: 'create', workspaceIdentifier: workspaceId }),
  });

/** `formerUserIds` are users who have just left. They are notified too. */
export const syncOrganization = (organizationId: number, formerUserIds: readonly number[] = []) =>
  queuePush({ to: { organizationId, users: formerUserIds }, message: sync('organization', { organizationId }) });

/** Workspaces, their lists or who has access to them changed. Administrators see them all, also without access of their own. */
function syncOrganizationResources(workspace: Pick<Workspace, 'organizationId'> | undefined) {
  if (!workspace?.organizationId) return;
  const { organizationId } = workspace;
  queuePush({ to: { organizationId, permission: 'getOrganizationDetails' }, message: sync('organization-resources', { organizationId }) });
}

/** The rights of these users changed, directly or through a group. */
export const syncAccesses = (...users: number[]) => queuePush({ to: { users }, message: sync('accesses'), toSender: true });

/** The user's own views across lists changed. */
export const syncUserViews = (userId: number) => queuePush({ to: { users: [userId] }, message: sync('user-views') });

/** The name or picture of somebody whom these users know changed. */
export const syncPeople = (users: readonly number[]) => queuePush({ to: { users }, message: sync('people') });

export const syncMe = (userId: number) => queuePush({ to: { users: [userId] }, message: sync('me') });

/** `to` names the receivers when nobody can see the list any more. */
export function pushList(action: Change, list: List, { toSender = false, to }: { toSender?: boolean; to?: Audience } = {}) {
  queuePush({
    to: to ?? { listId: list.id },
    // some of these receivers could only fill in its form, and saw no members
    message: push('lists', action, { data: list, ...(to ? {} : maker()) }),
    toSender,
    forUser: (message, holder) => ({ ...message, data: withFormOfSubmitter(list, holder) }),
  });
  syncOrganizationResources(workspaces.get(list.workspaceId));
}

/** Each receiver gets only those lists of the workspace that they may see. */
export function pushWorkspace(action: Change, workspace: Workspace, { toSender = action === 'create' } = {}) {
  queuePush({
    to: { workspaceId: workspace.id },
    message: push('workspace', action, { data: workspace, ...maker() }),
    toSender,
    forUser(message, holder) {
      const lists = workspace.lists?.flatMap((list) => (grantOf(holder, 'list', list.id) ? withFormOfSubmitter(list, holder) : []));
      return { ...message, data: { ...asSeenBy(holder, workspace), ...(lists && { lists }) } };
    },
  });
  syncOrganizationResources(workspace);
}

/** Sends a private view only to its owner. For everybody else, it is removed. */
export function pushViews(action: Change, listId: number, views: View[]) {
  queuePush({
    to: { listId },
    message: push('views', action, { listIdentifier: listId, data: views, ...maker() }),
    forUser(message, holder) {
      const isSeen = (view: View) => isSeenBy(holder, view);
      const seen = views.map((view) => (isSeen(view) ? asSetBy(holder, view) : hidden(view)));
      const isNew = action === 'create' && !views.some(isSeen);
      return isNew ? null : { ...message, data: seen };
    },
  });
  // who may only fill in the forms of the list sees the fields for which they ask
  if (views.some(({ type }) => type === CODES.viewTypes.FORM))
    syncListRights(listId, () => !may(caller().holder, 'getListEntries', 'list', listId));
}

/** Updates a view on the user's other devices with the settings made on this one. */
export const pushOwnView = (userId: number, view: View) =>
  queuePush({ to: { users: [userId] }, message: push('views', 'update', { listIdentifier: view.listId!, data: [view], ...maker() }) });

const hidden = (view: View): View => ({
  ...view,
  name: '',
  description: null,
  settings: {},
  deprecated_at: view.deprecated_at ?? view.updated_at,
});

export const pushCategorySortOrder = (order: CategorySortOrder) =>
  queuePush({ to: { listId: order.listId }, message: push('categories-sort-order', 'update', { data: order, ...maker() }) });

/** Tells the other members of the list or workspace. `users` and `groups` are those to whom the access belongs. */
export function pushAccess(
  action: Change,
  access: StoredAccess,
  { users, groups }: Omit<AccessChange, 'access'> = { users: [], groups: [] },
) {
  const { listId, workspaceId } = access;
  const data = { access: toAccess(access), users, groups };
  const send = (to: Audience, message: PushMessage) => queuePush({ to, message, toSender: true });
  if (listId) send({ listId, permission: 'getListAccesses' }, push('list-accesses', action, { listIdentifier: listId, data }));
  if (workspaceId) {
    send(
      { workspaceId, permission: 'getWorkspaceAccesses' },
      push('workspace-accesses', action, { workspaceIdentifier: workspaceId, data }),
    );
  }
  syncOrganizationResources(workspaces.get(workspaceId ?? lists.get(listId)?.workspaceId));
}

export const pushRecurrenceRule = (action: 'create' | 'delete', rule: RecurrenceRule, mayHear: () => boolean) =>
  queuePush({ to: { listId: rule.listId }, message: push('recurrence-rule', action, { data: rule, ...maker() }), toSender: true, mayHear });

interface OwnThings {
  tags: UserTag;
  tagAssignments: TagAssignment[];
  /** Null makes clients reload the new ones. */
  notifications: Notification[] | null;
  subscriptions: Subscription[];
  /** Null makes clients reload all of them. */
  reminders: Reminder | null;
  remindertemplates: null;
}
const isReachable = (holder: Holder, { listId, workspaceId }: Partial<Notification>) =>
  (listId ? grantOf(holder, 'list', listId) : grantOf(holder, 'workspace', workspaceId!)) !== null;

/**
 * Sends a record that belongs to a single user. An organization may refuse the IP address of one of the user's devices. That one only loads
 * its notifications and reminders again, since they quote entries.
 */
export function pushToUser<Kind extends keyof OwnThings>(
  userId: number,
  kind: Kind,
  action: NonNullable<PushMessage['action']>,
  data: OwnThings[Kind],
  { toSender = false } = {},
) {
  const quoting = kind === 'notifications' || kind === 'reminders' ? castArray<Partial<Notification>>(data ?? []) : [];
  queuePush({
    to: { users: [userId] },
    message: push(kind, action, { data }),
    toSender,
    forUser: (message, holder) => (quoting.every((one) => isReachable(holder, one)) ? message : { ...message, data: null }),
  });
}

/** Forwards a message to other clients without storing it, such as "is typing". */
export const broadcast = (
  to: Audience,
  modelName: 'list' | 'entry' | 'workspace',
  rest: Partial<PushMessage> & { data: Json },
  mayHear: () => boolean,
) => queuePush({ to, message: { messagetype: 'broadcast', modelName, ...rest }, exceptToken: true, mayHear });
