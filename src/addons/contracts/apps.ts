import type { DialogHandle } from '../../ui/contracts';

declare module '../../framework/injectables' {
  interface Injectables {
    // of the lazy module "tavrin.dialogs"
    UninstallAppDialog: () => DialogHandle;
    TavrinAppSelectDialog: () => DialogHandle;
  }
}
