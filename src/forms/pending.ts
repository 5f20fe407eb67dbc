import type { Pending } from '../framework/standIns';

export default {
  FormService: { meanwhile: 'There are no forms.' },
  FormDialog: { meanwhile: 'There are no forms.' },
  FormSuccessPageDialog: { meanwhile: 'There are no forms.' },
} satisfies Pending;
