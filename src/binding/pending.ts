import type { Pending } from '../framework/standIns';

const nothing = 'What needs it fails with this message.';

export default {
  AutoSynchronizationLogic: { meanwhile: 'Open lists do not catch up after a lost connection.', make: () => () => () => {} },
  ClipboardService: { meanwhile: nothing },
  SoundService: { meanwhile: nothing },
  TavrinCSVService: { meanwhile: nothing },
  TavrinLuceneService: { meanwhile: nothing },
} satisfies Pending;
