import type { ReadOnlyObservableValue } from '../../binding/contracts';
import type { ActivityFormatter, TranslateValues } from '../../shared/activityFormatter';
import type { Activity, List, Organization, User, Workspace } from '../../shared/records';
import type { DialogHandle } from '../../ui/contracts';
import type { ChatInput } from './chat';

export type ActivityFilterSettingsKey = `${'user' | 'workspace' | 'list' | 'listEntry'}ActivityFilter`;

type Origin = Partial<Pick<Activity, 'originProvider' | 'originData'>>;

export interface TavrinActivityService {
  /** Creates a comment in the place of the activity. The comment has no reference to the activity. */
  replyToActivity(message: string, activity: Activity): angular.IPromise<unknown>;
  getActivityProviderName(origin: Origin): string;
  /** Returns the author, or the provider as a user with the id -1. */
  getActivityUser(activity: Activity): Partial<User> & { id: number; email?: string };
  getActivityProviderForResourceIcon(origin: Origin): {
    name: string;
    iconClassNames?: string;
    iconBackgroundColor?: string;
    iconColor?: string;
  };
  /** Returns the translated `defaultValues` for the formatter, with the list's own word for an entry. */
  getFormatterDefaults(list?: List | null): TranslateValues;
  /** Also returns true without an organization. */
  areSystemActivitiesHiddenInModeForOrganization(parameters: { organization: Organization | null | undefined; mode: string }): boolean;
  isActivityTimestampHiddenForOrganization(parameters: { organization: Organization | null | undefined }): boolean;
  getActivityFilterSettingsKey(mode: string): ActivityFilterSettingsKey;
  updateActivityFilterSettings(parameters: { filter: number; mode: string }): angular.IPromise<unknown>;
}

declare module '../../framework/injectables' {
  interface Injectables {
    TavrinSharedActivityFormatter: ActivityFormatter;
    TavrinActivityService: TavrinActivityService;

    // In the lazy module "tavrin.dialogs".
    /** The activities in everything that the user can access. */
    UserActivitiesDialog: () => DialogHandle;
    ListActivitiesDialog: (parameters: { list: List }) => DialogHandle;
    WorkspaceActivitiesDialog: (parameters: { workspace: Workspace }) => DialogHandle;
    /** Null for a deleted comment. */
    ActivityDetailsDialog: (parameters: {
      activity$: ReadOnlyObservableValue<Activity>;
      hideActivityTimestamps$: ReadOnlyObservableValue<boolean>;
      chatInputLogic: ChatInput;
    }) => DialogHandle | null;
  }
}
