/*
 * Supplies messages for services that are not available yet, and an empty list in place of the
 * importers.
 */
import type { Pending } from '../framework/standIns';

export default {
  TavrinListImporters: { meanwhile: 'Lists are not imported.', make: () => [] },
  TrelloService: { meanwhile: 'Trello cannot be connected.' },
  AsanaService: { meanwhile: 'Asana cannot be connected.' },
  CSVEntriesImportDialog: { meanwhile: 'Entries are not imported.' },
} satisfies Pending;
