import type {
  Activity,
  List,
  ListElement,
  ListEntry,
  Notification,
  RecurrenceRule,
  Subscription,
  User,
  View,
  WorkspaceWithLists,
} from '../../shared/records';

type Change = 'added' | 'changed' | 'removed';
/** The user who made the change, if known. */
type Author = User | null;

/** Changes of data, which the SDK client broadcasts on the root scope. In new code, subscribe to the resource model instead. */
type DataEvents = Record<`tavrin-collection-listentries-${Change | 'deleted'}`, [entries: ListEntry[], user?: Author]> &
  Record<`tavrin-list-elements-${Change}`, [elements: ListElement[], user?: Author]> &
  Record<`tavrin-activities-${Change}`, [activities: Activity[]]> &
  Record<`tavrin-list-views-${Change}`, [views: View[]]> &
  Record<`tavrin-list-${Change}`, [change: { list: List; user?: Author }]> &
  Record<`tavrin-workspace-${Change}`, [workspace: WorkspaceWithLists]> &
  Record<`tavrin-recurrence-rule-${'added' | 'removed'}`, [rule: RecurrenceRule, user?: Author]> &
  Record<`tavrin-${'entries' | 'elements'}-might-be-outdated`, [where: { listId: number }]>;

declare module '../../framework/rootScope' {
  interface RootScopeEvents extends DataEvents {
    'socket::push::notifications': [message: { action?: string; data?: Notification[] }];
    'socket::push::remindertemplates': [];
    'socket::push::subscriptions': [message: { action?: string; data?: Subscription | Subscription[] }];
    /** The server has rejected the access token of a request. The session may have ended on another device. */
    'tavrin-access-token-refused': [];
    'tavrin-activities-might-be-outdated': [where: { listId?: number; workspaceId?: number }];
    'tavrin-automations-might-be-outdated': [where: { organizationId: number }];
    /** Files of the list were added, removed or renamed on another device. */
    'tavrin-files-might-be-outdated': [where: { listId: number }];
    /** A listener can call `preventDefault` to cancel loading. */
    'tavrin-lazy-load-start': [];
    'tavrin-notifications-updated-at': [timestamp: string];
    /** The server was restored from a backup, and the SDK has dropped the data that was stored on this device. */
    'tavrin-offline-data-dropped': [];
    'tavrin-organization-changed': [organizationId?: number];
    /** Workspaces, lists or their members have changed, including those that the user cannot access. */
    'tavrin-organization-resources-might-be-outdated': [where: { organizationId: number }];
    /** A text was saved in an entry that somebody else has archived. A listener that shows it there can call `preventDefault`. */
    'tavrin-text-saved-in-archive': [entryUuid: string];
    'tavrin-webhooks-might-be-outdated': [where: { listId: number }];
    'tavrin-user-changed': [user: User];
    'tavrin-user-logged-out': [];
  }
}
