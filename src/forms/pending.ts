import type { Pending } from '../framework/standIns';

export default {
  // the address of a form asks it for the pages before the dialog says so
  FormService: { meanwhile: 'There are no forms.', make: () => ({ getPagesForView: () => [] }) as any },
  FormDialog: { meanwhile: 'There are no forms.' },
  FormSuccessPageDialog: { meanwhile: 'There are no forms.' },
} satisfies Pending;
