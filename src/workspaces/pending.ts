import type { Pending } from '../framework/standIns';

export default {
  ListDialogTabs: {
    meanwhile: 'Lists cannot be managed.',
    make: () => ({
      settings: { id: 'settings' },
      accesses: { id: 'accesses' },
      customization: { id: 'customization' },
      listElements: { id: 'listElements' },
      apps: { id: 'apps' },
      automations: { id: 'automations' },
    }),
  },
  SelectWorkspaceViewDialog: { meanwhile: 'Workspaces have no views.' },
  WorkspaceExportDialog: { meanwhile: 'Workspaces are not exported.' },
  WorkspaceDialog: { meanwhile: 'Workspaces cannot be managed.' },
  WorkspaceSettingsDialog: { meanwhile: 'Workspaces cannot be managed.' },
  WorkspaceActivitiesDialog: { meanwhile: 'The activities of a workspace are not shown.' },
  ListContextMenuDialog: { meanwhile: 'Lists have no menu.' },
  ListDialog: { meanwhile: 'Lists cannot be managed.' },
  ListSettingsDialog: { meanwhile: 'Lists cannot be managed.' },
  ListArchiveDialog: { meanwhile: 'Archived entries are not shown.' },
  ListWebhooksDialog: { meanwhile: 'Webhooks are not shown.' },
  ListAppsDialog: { meanwhile: 'Lists stay in their edition.' },
  ListUsersDialog: { meanwhile: 'The members of a list are not shown.' },
  TemplatesService: { meanwhile: 'There are no templates.' },
  TemplatesDialog: { meanwhile: 'There are no templates.' },
  TemplatesCategoryDialog: { meanwhile: 'There are no templates.' },
  TemplatesDetailsDialog: { meanwhile: 'There are no templates.' },
} satisfies Pending;

/** Named by the router, and not written yet. */
export const templates = ['/templates/workspaces/tavrin-workspace-state'];
