import type { ReadOnlyObservableValue } from './observables';

/** Content that is offered for the host of its key. */
export interface Portal {
  id: string;
  element: HTMLElement;
  /** The highest is shown, the last added among equals; a host's own content has -1. */
  priority: number;
}

export interface TavPortalService {
  /** Ascending by priority: the host shows the last. */
  getPortals$(options: { key: string; namespace?: string }): ReadOnlyObservableValue<Portal[]>;
  /** Returns the function that removes the portal. */
  addPortal(options: { key: string; namespace?: string; element: HTMLElement; priority?: number }): () => void;
  /** Returns the function that ends the namespace. */
  initNamespace(namespace: string): () => void;
  isNamespaceAvailable(namespace: string): boolean;
}

declare module '../../framework/injectables' {
  interface Injectables {
    TavPortalService: TavPortalService;
  }
}
