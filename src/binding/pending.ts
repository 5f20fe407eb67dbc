import type { Pending } from '../framework/standIns';
import type { SoundService } from './contracts';

const nothing = 'What needs it fails with this message.';

export default {
  AutoSynchronizationLogic: { meanwhile: 'Open lists do not catch up after a lost connection.', make: () => () => () => {} },
  ClipboardService: { meanwhile: nothing },
  SoundService: {
    meanwhile: 'Nothing is heard or recorded.',
    make: () => ({ isSoundEnabled: () => false, canRecordAudio: () => false }) as Partial<SoundService> as SoundService,
  },
  TavrinCSVService: { meanwhile: nothing },
  TavrinLuceneService: { meanwhile: nothing },
} satisfies Pending;
