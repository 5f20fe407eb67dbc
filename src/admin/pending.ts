import type { Pending } from '../framework/standIns';

export default {
  AdminOrganizationService: { meanwhile: 'Operators have no console.' },
  AdminOrganizationsDialog: { meanwhile: 'Operators have no console.' },
  AdminOrganizationDetailsDialog: { meanwhile: 'Operators have no console.' },
  AdminRegistrationsDialog: { meanwhile: 'Operators have no console.' },
  DebugTavrinIconsDialog: { meanwhile: 'There are no developer pages.' },
  DebugConnectionDialog: { meanwhile: 'There are no developer pages.' },
  DebugRoutesDialog: { meanwhile: 'There are no developer pages.' },
} satisfies Pending;
