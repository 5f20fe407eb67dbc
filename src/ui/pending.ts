import type { Pending } from '../framework/standIns';

export default {
  TavrinUiDrawDialog: { meanwhile: 'Nothing can be drawn.' },
} satisfies Pending;
