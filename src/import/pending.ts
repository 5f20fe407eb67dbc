import type { Pending } from '../framework/standIns';

export default {
  TavrinListImporters: { meanwhile: 'Lists are not imported.', make: () => [] },
  CSVEntriesImportDialog: { meanwhile: 'Entries are not imported.' },
} satisfies Pending;
