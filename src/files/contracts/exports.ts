import type { FilterTree, List, ListEntry } from '../../shared/records';
import type { DialogHandle } from '../../ui/contracts';
import type { FilterOrTree } from '../../workspaces/contracts';

type ExportedList = { list: List; filter?: FilterOrTree | null; listEntries?: readonly ListEntry[] };

declare module '../../framework/injectables' {
  interface Injectables {
    // In the lazy module "tavrin.dialogs".
    ListExportDialog: (parameters: { mode: 'CSV' | 'PDF' | 'JSON' | string } & ExportedList) => DialogHandle;
    /** Downloads the files of a list's entries, and resolves to a ZIP archive. `includedFiles` are added to its root folder. */
    ExportFilesDialog: (parameters: {
      listId: number;
      filter?: FilterTree;
      includeDeprecatedEntries?: boolean;
      includedFiles?: Readonly<Record<string, Uint8Array>>;
    }) => DialogHandle<Blob>;
    ListExportFilesDialog: (parameters: { list: List }) => DialogHandle;
  }
}
