import { inject } from '../framework/injectables';
import { lazyModule } from '../framework/modules';

lazyModule('tavrin.dialogs').factory(
  'PrintEntryDialog',
  inject(
    ['PrintEntriesDialog'],
    (PrintEntriesDialog) =>
      ({ list, listEntry }) =>
        PrintEntriesDialog({ list, listEntries: [listEntry] }),
  ),
);
