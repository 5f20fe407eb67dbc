/*
 * Plain data without logic: maps the names of injectable services and dialogs to a text in
 * `meanwhile`, and exports a list of template paths. `satisfies Pending` checks the shape and
 * keeps the exact keys in the type.
 */
import type { Pending } from '../framework/standIns';

export default {
  AdminOrganizationService: { meanwhile: 'Operators have no console.' },
  AdminOrganizationsDialog: { meanwhile: 'Operators have no console.' },
  AdminOrganizationDetailsDialog: { meanwhile: 'Operators have no console.' },
  AdminRegistrationsDialog: { meanwhile: 'Operators have no console.' },
  DebugTavrinIconsDialog: { meanwhile: 'Of the developer pages, only the widgets and dialogs can be seen.' },
  DebugConnectionDialog: { meanwhile: 'Of the developer pages, only the widgets and dialogs can be seen.' },
  DebugRoutesDialog: { meanwhile: 'Of the developer pages, only the widgets and dialogs can be seen.' },
} satisfies Pending;

/** Named by the router, and not written yet. */
export const templates = ['/templates/admin/admin-layout'];
