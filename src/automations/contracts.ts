/** The contracts of automations: what other areas may use. */
import type { DialogHandle } from '../ui/contracts';

declare module '../framework/injectables' {
  interface Injectables {
    /** Of the lazy module "tavrin.automations"; null when the list belongs to no organization. */
    ListAutomationsDialog: (parameters: { listId: number }) => DialogHandle | null;
  }
}
