import type { List, ListEntry } from '../../shared/records';
import type { DialogHandle } from '../../ui/contracts';
import type { FilterOrTree } from '../../workspaces/contracts';

type ExportedList = { list: List; filter?: FilterOrTree | null; listEntries?: readonly ListEntry[] };

declare module '../../framework/injectables' {
  interface Injectables {
    // of the lazy module "tavrin.dialogs"
    ListExportDialog: (parameters: { mode: 'CSV' | 'PDF' | 'JSON' | string } & ExportedList) => DialogHandle;
    ListExportFilesDialog: (parameters: { list: List }) => DialogHandle;
  }
}
