import type { Pending } from '../framework/standIns';

export default {
  TavrinUiDialogService: { meanwhile: 'No dialog opens.' },
  TavrinConfirmService: { meanwhile: 'No question is asked.' },
  ToastService: { meanwhile: 'No toast is shown.' },
} satisfies Pending;
