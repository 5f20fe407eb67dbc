import { defaults } from 'lodash-es';
import { LocalStorage } from './localStorage';
import type { Font, Node } from './model';

const DOCUMENT_KEY = 'tavrin-mindmap-view.bravinet.document';

/** The handle that the user drags to create a child. */
export interface Creator {
  isDragging(): boolean;
}

/** The options that the host passes to `init`. Components read an option each time they need it. */
export interface Config {
  /** Zooms with the mouse wheel while Shift is held. */
  scrollToZoom: boolean;
  supportInlineEditing: boolean;
  supportShortcuts: boolean;
  /** In map units. */
  estimatedNodeWidth?: number;
  /** The delay in milliseconds after which the branch line of a node is drawn. */
  estimatedRenderingPerformancePerNode: number;
  /** The accessible names of a node's buttons. */
  labels: Record<'fold' | 'unfold' | 'remove' | 'openDetails' | 'addChild', string>;

  /** Returns the document as JSON text, or nothing if there is no map yet. */
  load(): string | null | undefined;
  /** Called after every action, so hosts should debounce it. */
  save(text: string): unknown;

  renderNode?(node: Node): HTMLElement;
  /** The navigator is only created if this is set. */
  renderNavigator?(element: HTMLElement): void;
  renderForExport?(node: Node): { caption?: string; font?: Partial<Font> };
  getNextBranchColor?(): string;
  transformBranchColor?(color: string, depth: number): string;
  isNodeAllowedToBeMoved(node: Node): boolean;
  askForRemovalConfirmation?(node: Node): PromiseLike<boolean>;

  /** Also called for a branch that undo restores, or that was dropped on another node. */
  onNodeCreated(node: Node): void;
  onBeforeNodeRemoved(node: Node | 'ALL'): void;
  onNodesSelected(nodes: Node[]): void;
  onZoomFactorChanged?(factor: number): void;
  onHistoryChanged?(history: { canUndo: boolean; canRedo: boolean }): void;
  /** Called if the exported image had to be scaled down to fit into a canvas. */
  onExportScaledDown?(): void;
  onNodeDragStart?(node: Node): void;
  onNodeDragEnd?(node: Node): void;
  onCreatorDragStart?(creator: Creator, node: Node): void;
  onCreatorDragEnd?(creator: Creator, node: Node): void;
  onOpenDetailsButtonClicked?(node: Node): void;
  onClickBackground?(): void;
}

const defaultConfig: Config = {
  scrollToZoom: true,
  supportInlineEditing: true,
  supportShortcuts: true,
  estimatedRenderingPerformancePerNode: 0,
  labels: { fold: 'Fold', unfold: 'Unfold', remove: 'Remove', openDetails: 'Open', addChild: 'Add' },
  load: () => LocalStorage.get(DOCUMENT_KEY),
  save: (text) => LocalStorage.put(DOCUMENT_KEY, text),
  isNodeAllowedToBeMoved: () => true,
  onNodeCreated() {},
  onBeforeNodeRemoved() {},
  onNodesSelected() {},
};

/** A page runs only one map at a time: a second `init` replaces the options of the first. */
export let config = defaultConfig;
export let isOnTouchScreen = false;

export function configure(options: Partial<Config>) {
  config = defaults(options, defaultConfig);
  isOnTouchScreen = 'ontouchstart' in window || navigator.maxTouchPoints > 0;
}
