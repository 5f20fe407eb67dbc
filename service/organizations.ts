import type { Organization } from '../src/shared/records';
import { accessesOf } from './rights';
import { accesses, organizations, type StoredOrganization } from './tables';

/** An organization as its members see it; how people sign in is for those who manage it. */
export function toOrganization(organization: StoredOrganization): Organization {
  const { id, uuid, shortId, name, description, iconClassNames, iconColor, iconBackgroundColor, imageId, coverImageId } = organization;
  const { canUsersChangeTheirEmails, canUsersChangeTheirNames, canUsersChangeTheirUsernames, canUsersDeleteThemselves } = organization;
  const { showAsOrganization, allowManualProvisioning, settings, created_at, updated_at } = organization;
  const userIds = accesses.where({ organizationId: id }).flatMap(({ userId }) => userId ?? []);
  return {
    ...{ id, uuid, shortId, name, description, iconClassNames, iconColor, iconBackgroundColor, imageId, coverImageId },
    ...{ showAsOrganization, allowManualProvisioning },
    ...{ canUsersChangeTheirEmails, canUsersChangeTheirNames, canUsersChangeTheirUsernames, canUsersDeleteThemselves },
    ...{ settings, volumeDetails: { userIds }, created_at, updated_at },
  };
}

/** The organizations in which a user has a role, oldest first. */
export function organizationsOf(userId: number) {
  const ids = accessesOf(userId).flatMap(({ organizationId }) => organizationId ?? []);
  return organizations.where({ id: [...new Set(ids)] });
}
