/*
 * Reads organizations and manages their users through the server. Only the list of organizations
 * is also written to the in-memory store, where it serves as a fallback when the request fails.
 * The user commands validate their parameters first and have no such fallback.
 */
import type { Organizations, User } from '../../../shared/records';
import { validateParameters } from '../../../shared/utils/validateParameters';
import type { Commands, CommandTools } from '../../types';

const number = { type: 'number' } as const;
const string = { type: 'string' } as const;

export default ({ tavrinFetch, inMemoryDb }: CommandTools): Commands => {
  const { buildUrl } = tavrinFetch;
  // Shared by listing, creating and deleting, so the placeholder name must match the key passed to
  // `buildUrl`.
  const usersPath = 'organizations/:organizationId/users';

  return {
    async getOrganizations() {
      try {
        const organizations = await tavrinFetch.get<Organizations>('users/me/organizations');
        // the page need not wait for the store, which reports its own errors
        inMemoryDb.update('ORGANIZATIONS', {}, organizations).catch(() => {});
        return organizations;
      } catch (error) {
        // The request can fail before the store has loaded, so wait for it before looking. If
        // loading fails too, the original request error is the one to report.
        await inMemoryDb.initialLoad.catch(() => {});
        const stored = inMemoryDb.getData().organizations;
        // Any request error leads here, not just a lost connection, so the result may be older
        // than the server's data.
        if (stored) return stored;
        throw error;
      }
    },
    async getOrganizationUsers(params) {
      const { organizationId } = validateParameters(params, { organizationId: number });
      const { users } = await tavrinFetch.get<{ users: User[] }>(buildUrl(usersPath, { organizationId }));
      return users;
    },
    async createOrganizationUser(params) {
      // Only the validated name and email enter the body; the organization is named by the path.
      const { organizationId, name, email } = validateParameters(params, { organizationId: number, name: string, email: string });
      return tavrinFetch.post(buildUrl(usersPath, { organizationId }), { name, email });
    },
    async deleteOrganizationUser(params) {
      const { organizationId, userId } = validateParameters(params, { organizationId: number, userId: number });
      // Organization 3 and user 8 give the path organizations/3/users/8.
      return tavrinFetch.delete(buildUrl(`${usersPath}/:userId`, { organizationId, userId }));
    },
    getOrganizationAcquisition: ({ organizationId, hash }) =>
      tavrinFetch.get(buildUrl('users/me/organization-acquisition/:organizationId/:hash', { organizationId, hash })),
    confirmOrganizationAcquisition: (params) => tavrinFetch.post('users/me/organization-acquisition/confirm', params),
  };
};
