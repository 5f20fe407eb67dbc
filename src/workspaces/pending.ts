import type { Pending } from '../framework/standIns';

export default {
  ListUsersDialog: { meanwhile: 'The members of a list are not shown.' },
} satisfies Pending;
