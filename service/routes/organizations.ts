import { organizationsOf, toOrganization } from '../organizations';
import { route } from '../route';

export default [
  route('GET /api/v1/users/me/organizations', 'user', {
    handle: ({ user }) => ({ organizations: organizationsOf(user.id).map(toOrganization), myOrganizationId: user.organizationId }),
  }),
];
