import type { Pending } from '../framework/standIns';

export default {
  RichTextAddTavrinInlineDialog: { meanwhile: 'It does not open.' },
} satisfies Pending;
