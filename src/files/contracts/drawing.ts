import type { ObservableValue, ReadOnlyObservableValue } from '../../binding/contracts';

interface DrawingConfiguration {
  lineColor?: string;
  /** Of a drawing without a picture beneath it. */
  backgroundColor?: string;
  /** A drawing to go on with, as `getState` gave it. */
  state?: string;
  /** A picture to draw on. */
  backgroundImageUrl?: string | null;
  lineWidth?: number;
  /** False leaves the keyboard alone. */
  shortcuts?: boolean;
  /** False ignores pictures that are pasted anywhere on the page. */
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

/** One surface to draw on; a toolbar and a canvas bind to it. What needs the canvas fails before `initialize` has made it. */
export interface DrawingLogic {
  initialize(elements: { canvas: HTMLCanvasElement; scrollContainer: Element }): angular.IPromise<void>;
  /** The drawing as a PNG file. */
  buildResult(): angular.IPromise<{ file: File }>;
  /** With all that can be changed in it; undefined while nothing is drawn. */
  getState(): string | undefined;
  destroy(): void;
  discardActiveObject(): void;
  setForActiveObject(properties: object): void;
  clearCanvas(): void;
  removeObjectFromCanvas(object: any): void;
  insertImageFromUrl(url: string): angular.IPromise<void>;
  insertText(text?: string): void;
  isTextbox(object: unknown): boolean;
  undo(): void;
  redo(): void;
  /** The size of the canvas is known and its background is there. */
  readonly initialSizeIsSet$: ReadOnlyObservableValue<boolean>;
  readonly canvasWidth$: ObservableValue<number | undefined>;
  readonly canvasHeight$: ObservableValue<number | undefined>;
  readonly mode$: ObservableValue<DrawingMode['id']>;
  readonly modi: readonly DrawingMode[];
  readonly modiById: Readonly<Record<DrawingMode['id'], DrawingMode>>;
  readonly activeObject$: ReadOnlyObservableValue<any>;
  /** Something can be undone. */
  readonly hasContent$: ReadOnlyObservableValue<boolean>;
  readonly lineColor$: ObservableValue<string>;
  readonly lineWidth$: ObservableValue<number>;
  readonly minLineWidth: number;
  readonly maxLineWidth: number;
  readonly brush$: ObservableValue<DrawingBrush>;
  readonly brushOptions: readonly DrawingBrush[];
}

declare module '../../framework/injectables' {
  interface Injectables {
    // of the lazy module "tavrin.dialogs"
    /** A new surface to draw on. Whoever makes it destroys it. */
    TavrinUiDrawingLogic: (configuration?: DrawingConfiguration) => DrawingLogic;
  }
}
