/*
 * Gives two dialogs a fallback text each, with the shape checked against Pending.
 */
import type { Pending } from '../framework/standIns';

export default {
  OrganizationSettingsDialog: { meanwhile: 'Organizations cannot be managed.' },
  OrganizationGroupDialog: { meanwhile: 'Groups are not shown.' },
} satisfies Pending;
