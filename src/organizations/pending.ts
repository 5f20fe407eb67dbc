import type { Pending } from '../framework/standIns';

export default {
  OrganizationInviteDialog: { meanwhile: 'Invitations into an organization cannot be accepted.' },
  OrganizationAcquisitionDialog: { meanwhile: 'Users cannot join an organization.' },
  SelectOrganizationGroupDialog: { meanwhile: 'Groups get no access.' },
  CreateOrganizationGroupDialog: { meanwhile: 'Groups are not created.' },
  OrganizationSettingsDialog: { meanwhile: 'Organizations cannot be managed.' },
  OrganizationGroupDialog: { meanwhile: 'Groups are not shown.' },
  TransferOwnershipService: { meanwhile: 'Lists and workspaces keep their owner.' },
  ListAccessService: { meanwhile: 'Accesses are not restricted.' },
  RoleAccessDialog: { meanwhile: 'Roles cannot be changed.' },
  PublishListDialog: { meanwhile: 'Lists are not published.' },
  PublishListPreviewDialog: { meanwhile: 'Lists are not published.' },
  WorkspaceAccessDialog: { meanwhile: 'The members of a workspace are not shown.' },
  ListAccessDialog: { meanwhile: 'The members of a list are not shown.' },
  ListAccessDetailsDialog: { meanwhile: 'Accesses to a list cannot be changed.' },
  CreateListAccessDialog: { meanwhile: 'Accesses to a list are not created.' },
  CreatePasswordProtectedAccessDialog: { meanwhile: 'Lists cannot be opened with a password.' },
  ListAccessRestrictionsDialog: { meanwhile: 'Accesses are not restricted.' },
  TransferOwnershipDialog: { meanwhile: 'Lists and workspaces keep their owner.' },
  OwnershipTransferBeforeUninstallingAppDialog: { meanwhile: 'Owners are not asked before an edition is removed.' },
} satisfies Pending;
