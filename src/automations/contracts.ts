/** The contracts of automations: what other areas may use. */
import type { Automation, FilterTree } from '../shared/records';
import type { DialogHandle } from '../ui/contracts';

declare module '../framework/injectables' {
  interface Injectables {
    /** Of the lazy module "tavrin.automations"; null when the list belongs to no organization. */
    ListAutomationsDialog: (parameters: { listId: number }) => DialogHandle | null;
    OrganizationAutomationsDialog: (parameters: { organizationId: number }) => DialogHandle;
    /** Of the same module: a new automation that runs when an entry comes to match the filter. */
    CreateAutomationWithMatchedEntryTriggerDialog: (parameters: { listId: number; toFilter: FilterTree }) => DialogHandle | null;
    AutomationService: { getAutomation(parameters: { organizationId: number; uuid: string }): angular.IPromise<Automation> };
    AutomationDetailsDialog: (parameters: { organizationId: number; automation: Automation }) => DialogHandle;
  }
}
