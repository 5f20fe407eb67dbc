/*
 * Maps five names to a sentence each about what holds in the meantime, and satisfies checks the
 * shape while keeping the exact keys.
 */
import type { Pending } from '../framework/standIns';

export default {
  CreateAutomationWithMatchedEntryTriggerDialog: { meanwhile: 'A column of the board cannot start an automation.' },
  ListAutomationsDialog: { meanwhile: 'There are no automations.' },
  AutomationService: { meanwhile: 'There are no automations.' },
  AutomationDetailsDialog: { meanwhile: 'There are no automations.' },
  OrganizationAutomationsDialog: { meanwhile: 'The automations of an organization are not listed.' },
} satisfies Pending;
