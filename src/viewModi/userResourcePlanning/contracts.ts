/*
 * Describes the settings of the resource plan and the injectables that its parts offer each other.
 * The user filter is the shared piece: it is stored in the view settings, edited by the dialog and
 * given a default by the service. The export receives observables, so it can read the values
 * current at the time it runs.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import type { OrganizationGroup } from '../../shared/records';
import type { TextId } from '../../shared/textIds';
import type { DialogHandle } from '../../ui/contracts';
import type { ViewSettings } from '../../workspaces/contracts';
import type { Unit } from '../timeAxis/days';
import type { UserWorkload, WorkloadRules } from '../timeAxis/workload';
import type { PlannedUser } from './csvTable';

/** Determines which people have a row in the resource plan. */
export interface UserFilter {
  /** "denyList" shows everybody except the listed people. */
  mode: 'denyList' | 'allowList';
  userIds: number[];
  groupIds: number[];
}

/** The time axis also stores its unit and zoom. */
export interface PlanViewSettings extends ViewSettings, Partial<WorkloadRules> {
  /**
   * If it is missing, the plan uses the default filter.
   */
  userFilter?: UserFilter;
}

export interface UserFilterMode {
  id: UserFilter['mode'];
  translateId: TextId;
  sectionHeaderTranslateId: TextId;
}

/**
 * Merges these entries into the framework's interface, which gives injected parameters of these
 * names their types.
 */
declare module '../../framework/injectables' {
  interface Injectables {
    UserFilterService: { getModes(): readonly UserFilterMode[]; getDefaultUserFilter(): UserFilter };
    UserFilterDialog: (data: { userFilter: UserFilter; users?: PlannedUser[]; groups?: OrganizationGroup[] }) => DialogHandle<UserFilter>;
    UserResourcePlanningCSVExport: (data: {
      workloadStatsPerUserAndUnit$: ReadOnlyObservableValue<ReadonlyMap<number, UserWorkload>>;
      users$: ReadOnlyObservableValue<readonly PlannedUser[]>;
      unit$: ReadOnlyObservableValue<Unit>;
    }) => DialogHandle;
  }
}
