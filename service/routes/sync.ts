import { caller } from '../caller';
import { route } from '../route';
import { userStamps } from '../userStamps';

export default [route('GET /api/v1/users/me/resources-updated-at', 'user', { handle: () => userStamps(caller().holder) })];
