import type { Pending } from '../framework/standIns';

const nothing = 'What needs it fails with this message.';

export default {
  TavrinCSVService: { meanwhile: nothing },
  TavrinLuceneService: { meanwhile: nothing },
} satisfies Pending;
