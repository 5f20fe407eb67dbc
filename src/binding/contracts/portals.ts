import type { ReadOnlyObservableValue } from './observables';

/** Content that a host with the same key can show. */
export interface Portal {
  id: string;
  element: HTMLElement;
  /** The portal with the highest priority is shown, or the last one if several have the same. The host's own content has -1. */
  priority: number;
}

export interface TavPortalService {
  /** Sorted by priority. The host shows the last one. */
  getPortals$(options: { key: string; namespace?: string }): ReadOnlyObservableValue<Portal[]>;
  /** Returns a function that removes the portal. */
  addPortal(options: { key: string; namespace?: string; element: HTMLElement; priority?: number }): () => void;
  /** Returns a function that ends the namespace. */
  initNamespace(namespace: string): () => void;
  isNamespaceAvailable(namespace: string): boolean;
}

declare module '../../framework/injectables' {
  interface Injectables {
    TavPortalService: TavPortalService;
  }
}
