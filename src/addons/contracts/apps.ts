import type { DialogHandle } from '../../ui/contracts';

declare module '../../framework/injectables' {
  interface Injectables {
    // in the lazy module "tavrin.dialogs"
    UninstallAppDialog: () => DialogHandle;
    TavrinAppSelectDialog: () => DialogHandle;
  }
}
