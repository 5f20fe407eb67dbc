import type { DialogHandle } from '../../ui/contracts';

declare module '../../framework/injectables' {
  interface Injectables {
    // of the lazy module "tavrin.dialogs"
    /** Archived lists, workspaces and entries. */
    UserArchiveDialog: () => DialogHandle;
    UserProfileDialog: (parameters?: { initialTab?: any; ignoreInitialTabIfThereIsNotEnoughSpace?: boolean }) => DialogHandle;
    GuestProfileDialog: () => DialogHandle;
  }
}
