import type { Pending } from '../framework/standIns';

export default {
  ListAutomationsDialog: { meanwhile: 'There are no automations.' },
} satisfies Pending;
