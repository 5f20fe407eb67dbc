import { route } from '../route';
import { userTags } from '../tables';
import { tagAssignments } from '../tags';

export default [
  route('GET /api/v1/users/me/tags-and-assignments', 'user', {
    handle: ({ user }) => ({
      tags: userTags.where({ userId: user.id }).filter((tag) => !tag.deprecated_at),
      tagAssignments: tagAssignments.where({ userId: user.id }),
    }),
  }),
];
