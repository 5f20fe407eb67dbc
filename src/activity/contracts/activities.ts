import type { Activity, List, Organization, User } from '../../shared/records';
import type { DialogHandle } from '../../ui/contracts';

export interface TavrinActivityService {
  getActivityUser(activity: Activity): User | null | undefined;
  getActivityProviderForResourceIcon(activity: Activity): any;
  /** True also without an organization. */
  areSystemActivitiesHiddenInModeForOrganization(parameters: { organization: Organization | null | undefined; mode: string }): boolean;
  isActivityTimestampHiddenForOrganization(parameters: { organization: Organization | null | undefined }): boolean;
  getActivityFilterSettingsKey(mode: string): string;
  updateActivityFilterSettings(parameters: { filter: any; mode: string }): angular.IPromise<any>;
}

declare module '../../framework/injectables' {
  interface Injectables {
    TavrinActivityService: TavrinActivityService;

    // of the lazy module "tavrin.dialogs"
    /** What has happened in everything that the user can see. */
    UserActivitiesDialog: () => DialogHandle;
    ListActivitiesDialog: (parameters: { list: List }) => DialogHandle;
  }
}
