import { defaults } from 'lodash-es';
import { LocalStorage } from './localStorage';
import type { Font, Node } from './model';

const DOCUMENT_KEY = 'tavrin-mindmap-view.bravinet.document';

/** The handle from which the user draws out a child. */
export interface Creator {
  isDragging(): boolean;
}

/** What the host passes to `init`. Components read an option each time they need it. */
export interface Config {
  /** The wheel zooms while Shift is held. */
  scrollToZoom: boolean;
  supportInlineEditing: boolean;
  supportShortcuts: boolean;
  /** In map units. */
  estimatedNodeWidth?: number;
  /** Milliseconds by which a branch line is drawn after its node. */
  estimatedRenderingPerformancePerNode: number;
  /** The accessible names of a node's buttons. */
  labels: Record<'fold' | 'unfold' | 'remove' | 'openDetails' | 'addChild', string>;

  /** The document's JSON text, or nothing when there is no map yet. */
  load(): string | null | undefined;
  /** Called after every action, so a host should debounce it. */
  save(text: string): unknown;

  renderNode?(node: Node): HTMLElement;
  /** Without it there is no navigator. */
  renderNavigator?(element: HTMLElement): void;
  renderForExport?(node: Node): { caption?: string; font?: Partial<Font> };
  getNextBranchColor?(): string;
  transformBranchColor?(color: string, depth: number): string;
  isNodeAllowedToBeMoved(node: Node): boolean;
  askForRemovalConfirmation?(node: Node): PromiseLike<boolean>;

  /** Also for a branch that undo brings back, or that was dropped on another node. */
  onNodeCreated(node: Node): void;
  onBeforeNodeRemoved(node: Node | 'ALL'): void;
  onNodesSelected(nodes: Node[]): void;
  onZoomFactorChanged?(factor: number): void;
  onHistoryChanged?(history: { canUndo: boolean; canRedo: boolean }): void;
  /** The exported picture was larger than a canvas can hold. */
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

/** A page runs one map at a time: a second `init` replaces the options of the first. */
export let config = defaultConfig;
export let isOnTouchScreen = false;

export function configure(options: Partial<Config>) {
  config = defaults(options, defaultConfig);
  isOnTouchScreen = 'ontouchstart' in window || navigator.maxTouchPoints > 0;
}
