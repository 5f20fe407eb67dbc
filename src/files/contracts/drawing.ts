import type { FabricObject } from 'fabric';
import type { ObservableValue, ReadOnlyObservableValue } from '../../binding/contracts';

interface DrawingConfiguration {
  lineColor?: string;
  /** Background of drawings without an image. */
  backgroundColor?: string;
  /** The state of an existing drawing, as returned by `getState`. */
  state?: string;
  /** An image to draw on. */
  backgroundImageUrl?: string | null;
  lineWidth?: number;
  /** If false, the drawing handles no keyboard shortcuts. */
  shortcuts?: boolean;
  /** If false, images that are pasted on the page are ignored. */
  takesPastedFiles?: boolean;
}

export interface DrawingMode {
  id: 'TOUCH_SCROLL' | 'SELECTION' | 'DRAWING';
  name: string;
  iconClassNames: string;
  visible: boolean;
}

export interface DrawingBrush {
  id: string;
  name: string;
}

/**
 * A drawing surface, to which a toolbar and a canvas are bound. Functions that need the canvas throw until `initialize` has created
 * it.
 */
export interface DrawingLogic {
  initialize(elements: { canvas: HTMLCanvasElement; scrollContainer: Element }): angular.IPromise<void>;
  /** Returns the drawing as a PNG file. */
  buildResult(): angular.IPromise<{ file: File }>;
  /** Returns the drawing in an editable format. Undefined if nothing was drawn. */
  getState(): string | undefined;
  destroy(): void;
  discardActiveObject(): void;
  setForActiveObject(properties: object): void;
  clearCanvas(): void;
  removeObjectFromCanvas(object: FabricObject): void;
  insertImageFromUrl(url: string): angular.IPromise<void>;
  insertText(text?: string): void;
  isTextbox(object: unknown): boolean;
  undo(): void;
  redo(): void;
  /** True once the size of the canvas is known and the background has loaded. */
  readonly initialSizeIsSet$: ReadOnlyObservableValue<boolean>;
  readonly canvasWidth$: ObservableValue<number | undefined>;
  readonly canvasHeight$: ObservableValue<number | undefined>;
  readonly mode$: ObservableValue<DrawingMode['id']>;
  readonly modi: readonly DrawingMode[];
  readonly modiById: Readonly<Record<DrawingMode['id'], DrawingMode>>;
  readonly activeObject$: ReadOnlyObservableValue<FabricObject | undefined>;
  /** Whether there is anything to undo. */
  readonly hasContent$: ReadOnlyObservableValue<boolean>;
  readonly canRedo$: ReadOnlyObservableValue<boolean>;
  /** Whether the surface shows anything. False after clearing it, which can be undone. */
  readonly isDrawn$: ReadOnlyObservableValue<boolean>;
  readonly lineColor$: ObservableValue<string>;
  readonly lineWidth$: ObservableValue<number>;
  readonly minLineWidth: number;
  readonly maxLineWidth: number;
  readonly brush$: ObservableValue<DrawingBrush>;
  readonly brushOptions: readonly DrawingBrush[];
}

declare module '../../framework/injectables' {
  interface Injectables {
    // In the lazy module "tavrin.dialogs".
    /** Creates a drawing surface. The caller has to destroy it. */
    TavrinUiDrawingLogic: (configuration?: DrawingConfiguration) => DrawingLogic;
  }
}
