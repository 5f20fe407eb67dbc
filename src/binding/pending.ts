import type { Pending } from '../framework/standIns';
import { escapeHtml } from '../shared/utils/html';

const nothing = 'What needs it fails with this message.';

export default {
  highlightMultipleFilter: {
    meanwhile: 'Search terms are not marked in texts.',
    make: () => (text, _terms, options) => (options?.htmlIsAlreadyEscaped ? String(text ?? '') : escapeHtml(text ?? '')),
  },
  AutoSynchronizationLogic: { meanwhile: 'Open lists do not catch up after a lost connection.', make: () => () => () => {} },
  ClipboardService: { meanwhile: nothing },
  SoundService: { meanwhile: nothing },
  TavrinCSVService: { meanwhile: nothing },
  TavrinLuceneService: { meanwhile: nothing },
} satisfies Pending;
