import { ActiveSelection, Canvas, FabricImage, type FabricObject, InteractiveFabricObject, Point, Textbox } from 'fabric';
import { brushMakers } from './brushes';

InteractiveFabricObject.ownDefaults.transparentCorners = false;

const zoomStep = 0.1;
const zoomLimits = { smallest: 0.1, largest: 20 };
const topLeft = { originX: 'left', originY: 'top' } as const;

interface Listeners {
  onSelectionChanged: (object: FabricObject | undefined) => void;
  onHistoryChanged: (history: { canUndo: boolean; canRedo: boolean; isDrawn: boolean }) => void;
}

/** The objects of a drawing on their canvas, and the undo history. */
export function makeCanvasModel(element: HTMLCanvasElement, { onSelectionChanged, onHistoryChanged }: Listeners) {
  const canvas = new Canvas(element);
  for (const event of ['selection:created', 'selection:updated', 'selection:cleared'] as const) {
    canvas.on(event, () => onSelectionChanged(canvas.getActiveObject()));
  }

  let past: string[] = [];
  let future: string[] = [];
  let present = '';
  /** While paused, changes are not recorded as steps. */
  let isPaused = false;
  const reportHistory = () => onHistoryChanged({ canUndo: past.length > 0, canRedo: future.length > 0, isDrawn: !canvas.isEmpty() });
  const takeState = () => JSON.stringify(canvas.toJSON());

  function record() {
    if (isPaused) return;
    past.push(present);
    future.length = 0;
    present = takeState();
    reportHistory();
  }
  for (const event of ['object:added', 'object:removed', 'object:modified'] as const) canvas.on(event, record);

  function inOneStep(change: () => void) {
    isPaused = true;
    try {
      change();
    } finally {
      isPaused = false;
    }
    record();
  }

  /** Also records a text that is still being edited. */
  const deselect = () => void canvas.discardActiveObject();

  async function travel(from: string[], to: string[]) {
    if (isPaused) return;
    deselect();
    if (from.length === 0) return;
    to.push(present);
    present = from.pop()!;
    isPaused = true;
    try {
      await canvas.loadFromJSON(present);
    } finally {
      isPaused = false;
    }
    canvas.requestRenderAll();
    reportHistory();
  }

  const loadImage = (url: string) => FabricImage.fromURL(url, { crossOrigin: 'anonymous' }, topLeft);
  const isTextbox = (object: unknown): object is Textbox => object instanceof Textbox;

  return {
    canvas,
    isTextbox,
    loadImage,
    undo: () => travel(past, future),
    redo: () => travel(future, past),
    /** Makes the current state the start of the history, which cannot be undone. */
    startHistory() {
      past = [];
      future = [];
      present = takeState();
      reportHistory();
    },
    /** Returns undefined if nothing was drawn since the history was started. */
    getState() {
      deselect();
      return past.length > 0 ? present : undefined;
    },
    /** Restores a state as one step that can be undone. */
    async restore(state: string) {
      future = [state];
      await travel(future, past);
    },
    clear() {
      const { backgroundColor } = canvas;
      deselect();
      inOneStep(() => {
        canvas.clear();
        canvas.backgroundColor = backgroundColor;
      });
      canvas.requestRenderAll();
    },
    remove(object: FabricObject) {
      const objects = object instanceof ActiveSelection ? object.getObjects() : [object];
      deselect();
      inOneStep(() => canvas.remove(...objects));
    },
    /** Adds a text, which is replaced by what the user types next. */
    insertText(text: string) {
      const added = new Textbox(text, { ...topLeft, left: 15, top: 15, width: 200, fontSize: 20 });
      canvas.add(added);
      canvas.setActiveObject(added);
      added.enterEditing();
      added.selectAll();
    },
    setBrush(id: string, color: string, width: number) {
      canvas.freeDrawingBrush = Object.assign(brushMakers[id](canvas), { color, width });
    },
    move(object: FabricObject, x: number, y: number) {
      object.set({ left: object.left + x, top: object.top + y });
      object.setCoords();
      canvas.fire('object:modified', { target: object });
      canvas.requestRenderAll();
    },
    zoom(direction: 1 | -1) {
      const zoom = Math.min(Math.max(canvas.getZoom() + direction * zoomStep, zoomLimits.smallest), zoomLimits.largest);
      canvas.zoomToPoint(new Point(canvas.width / 2, canvas.height / 2), zoom);
    },
    async toPng(): Promise<Blob> {
      canvas.discardActiveObject();
      canvas.renderAll();
      const picture = canvas.toCanvasElement(1);
      return new Promise((resolve, reject) =>
        picture.toBlob((blob) => (blob ? resolve(blob) : reject(new Error('The drawing could not be saved.'))), 'image/png'),
      );
    },
  };
}

export type CanvasModel = ReturnType<typeof makeCanvasModel>;
