import { caller } from '../caller';
import { notifications, toMinimalNotification } from '../notifications';
import { route } from '../route';

export default [
  route('GET /api/v1/users/me/new-notifications-in-minimal-format', 'user', {
    handle: ({ user }) =>
      notifications
        .where({ receiverId: user.id, isNew: true })
        .filter(({ appTypes }) => appTypes.includes(caller().appType))
        .map(toMinimalNotification),
  }),
];
