import { route } from '../route';
import { viewsOfUser } from '../views';

export default [route('GET /api/v1/users/me/views', 'user', { handle: ({ user }) => viewsOfUser(user.id) })];
