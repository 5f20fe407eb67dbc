/** The contracts of the importers: what other areas may use. */
import type { Workspace } from '../shared/records';
import type { DialogHandle } from '../ui/contracts';

export interface ListImporter {
  id: string;
  name: string;
  iconClassNames: string;
  sortOrder: number;
  /** The importer needs no workspace to import into. */
  skipWorkspaceSelection?: boolean;
  getDialogFactory(): (parameters: { workspace?: Workspace | null }) => DialogHandle | PromiseLike<DialogHandle>;
}

declare module '../framework/injectables' {
  interface Injectables {
    /** Those that the running edition offers. */
    TavrinListImporters: ListImporter[];
    // a pop-up's promise resolves once its token is stored
    TrelloService: { checkTrelloToken(): PromiseLike<boolean>; openTrelloPopup(): PromiseLike<unknown> };
    AsanaService: { checkAsanaToken(): PromiseLike<boolean>; openAsanaPopup(): PromiseLike<unknown> };
    // of the lazy module "tavrin.dialogs"
    ListImportDialog: (parameters?: { workspace?: Workspace | null }) => DialogHandle;
    /** For those who brought tasks into the general edition. */
    PitchPemmoAppDialog: () => DialogHandle;
    CSVEntriesImportDialog: (parameters: { listId: number }) => DialogHandle;
  }
}
