import type { Pending } from '../framework/standIns';

export default {
  GlobalEntriesSidepanel: { meanwhile: 'Entries of other lists are not beside the page.' },
} satisfies Pending;
