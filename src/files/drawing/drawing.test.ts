import type { Textbox } from 'fabric';
import { expect, test, vi } from 'vitest';
import { reasonsToCloseDialog } from '../../shared/constants/dialogs';
import { lazyDialogKit } from '../../ui/testing/lazyDialogs';
import '../../ui/dialogs/drawDialog.dialogs';
import '../../ui/selectDialogs/selectDialogs.dialogs';
import './drawingLogic.dialogs';
import './tavrinUiDrawingCanvas.dialogs';
import './tavrinUiDrawingToolbar.dialogs';

/** Waits until the dialog's animation has ended, since the canvas computes pointer positions relative to its own. */
async function atRest(getElement: () => Element) {
  const place = () => JSON.stringify(getElement().getBoundingClientRect());
  let last = '';
  for (let quiet = 0; quiet < 10; ) {
    await new Promise((resolve) => requestAnimationFrame(resolve));
    quiet = place() === last ? quiet + 1 : 0;
    last = place();
  }
}

async function pixelsOf(file: File) {
  const picture = await createImageBitmap(file);
  const context = new OffscreenCanvas(picture.width, picture.height).getContext('2d')!;
  context.drawImage(picture, 0, 0);
  return (x: number, y: number) => [...context.getImageData(x, y, 1, 1).data].join();
}

test('a drawing becomes an image; neither a swipe nor a failure loses it', async () => {
  let paste = (_files: File[]) => {};
  const kit = lazyDialogKit({
    TavrinFileService: {
      shouldPastedTextBeIgnored: () => false,
      canBeShownAsImage: () => false,
      onFilesPasted(callback: typeof paste) {
        paste = callback;
        return () => {};
      },
    },
    ToastService: { create: vi.fn() },
    TavrinConfirmService: {},
  });
  const transformResult = vi.fn(async (drawing: { file: File }) => drawing);
  transformResult.mockRejectedValueOnce(new Error('not stored'));
  const error = vi.spyOn(console, 'error').mockImplementation(() => {});
  const dialog = kit.get('TavrinUiDrawDialog')({ transformResult });
  const outcome = kit.follow(dialog.open());
  const canvas = () => kit.box().find('canvas.upper-canvas')[0];
  const undo = () => kit.box().find('[title="RICH_TEXT_EDITOR.BUTTON_BAR.UNDO"]')[0] as HTMLButtonElement;
  await kit.until(() => expect(canvas()?.offsetWidth).toBeGreaterThan(100));
  expect(undo().disabled).toBe(true);
  await atRest(canvas);

  const { left, top } = canvas().getBoundingClientRect();
  const draw = (type: string, x: number, y: number) => {
    const target = type === 'mousedown' ? canvas() : document;
    target.dispatchEvent(new MouseEvent(type, { clientX: left + x, clientY: top + y, bubbles: true, button: 0, buttons: 1 }));
  };
  const drawLine = (y: number) => {
    draw('mousedown', 20, y);
    for (const x of [40, 60, 80]) draw('mousemove', x, y);
    draw('mouseup', 80, y);
  };
  drawLine(30);
  drawLine(60);
  await kit.until(() => expect(undo().disabled).toBe(false));
  undo().click();

  dialog.cancel(reasonsToCloseDialog.swipeToDismiss);
  await kit.settle();
  const save = () => kit.click('.tavrin-button-primary');
  save();
  await kit.until(() => expect(error).toHaveBeenCalledTimes(1));
  expect(outcome).toEqual({});
  error.mockRestore();
  await kit.settle();

  save();
  await kit.until(() => expect(outcome).toHaveProperty('result'));
  const { file } = outcome.result as { file: File };
  expect([file.name, file.type]).toEqual(['FILES.DRAWING.png', 'image/png']);
  const pixel = await pixelsOf(file);
  expect([pixel(50, 30), pixel(50, 60), pixel(5, 5)]).toEqual(['0,122,255,255', '255,255,255,255', '255,255,255,255']);
  paste([]);
  await kit.closed();
});

/** Creates a drawing surface of 300 by 200 pixels without a dialog. */
async function makeSurface(configuration = {}) {
  const toasts = vi.fn();
  const kit = lazyDialogKit({
    TavrinFileService: { shouldPastedTextBeIgnored: () => false, onFilesPasted: () => () => {} },
    ToastService: { create: toasts },
  });
  const scrollContainer = document.body.appendChild(document.createElement('div'));
  Object.assign(scrollContainer.style, { width: '300px', height: '200px' });
  const canvas = scrollContainer.appendChild(document.createElement('canvas'));
  const logic = kit.get('TavrinUiDrawingLogic')(configuration);
  await logic.initialize({ canvas, scrollContainer });
  const press = (key: string, keyCode: number) => !kit.press(key, keyCode);
  await kit.settle();
  return {
    ...kit,
    logic,
    toasts,
    press,
    size: () => [logic.canvasWidth$.getValue(), logic.canvasHeight$.getValue()],
    end() {
      logic.destroy();
      scrollContainer.remove();
    },
  };
}

const typeText = (text: string) => document.execCommand('insertText', false, text);

test('typed words replace a new text, which can then be moved and removed with the keyboard', async () => {
  const { logic, press, until, end, toasts } = await makeSurface({ backgroundImageUrl: 'data:image/png;base64,broken' });
  expect(toasts.mock.calls).toMatchObject([[{ message: 'DRAWING.IMAGE_NOT_LOADED' }]]);
  expect(press('ArrowUp', 38)).toBe(false);

  logic.insertText();
  typeText('Low tide');
  await until(() => expect(logic.activeObject$.getValue()).toBeTruthy());
  const text = logic.activeObject$.getValue() as Textbox;
  expect([text.text, press('-', 189), press('Backspace', 8)]).toEqual(['Low tide', false, false]);
  text.exitEditing();
  expect([press('ArrowUp', 38), press('ArrowRight', 39), text.left, Math.round(text.top)]).toEqual([true, true, 20, 10]);
  expect(press('Delete', 46)).toBe(true);
  await until(() => expect(logic.activeObject$.getValue()).toBeUndefined());
  end();
});

test('undo, redo and the stored state contain the words that were typed last', async () => {
  const { logic, until, end } = await makeSurface();
  logic.insertText();
  typeText('Low tide');
  logic.undo();
  await until(() => expect(logic.canRedo$.getValue()).toBe(true));
  expect(logic.getState()).not.toContain('Low tide');
  logic.redo();
  await until(() => expect(logic.canRedo$.getValue()).toBe(false));
  expect(logic.getState()).toContain('Low tide');
  logic.insertText();
  typeText('High tide');
  logic.clearCanvas();
  logic.undo();
  await until(() => expect(logic.canRedo$.getValue()).toBe(true));
  expect(logic.getState()).toContain('High tide');
  end();
});

test('a surface that was cleared holds no drawing, but can be restored', async () => {
  const { logic, until, end } = await makeSurface();
  const state = () => [logic.isDrawn$.getValue(), logic.hasContent$.getValue()];
  expect(state()).toEqual([false, false]);
  logic.insertText('Low tide');
  await until(() => expect(state()).toEqual([true, true]));
  logic.clearCanvas();
  await until(() => expect(state()).toEqual([false, true]));
  logic.undo();
  await until(() => expect(state()).toEqual([true, true]));
  end();
});

test.each([
  ['wider than the room', 600, 300, [300, 150]],
  ['higher than the room', 200, 400, [100, 200]],
  ['small', 120, 110, [120, 110]],
])('the canvas takes the shape of a picture that is %s', async (_name, width, height, size) => {
  const picture = Object.assign(document.createElement('canvas'), { width, height });
  const surface = await makeSurface({ backgroundImageUrl: picture.toDataURL() });
  expect(surface.size()).toEqual(size);
  expect(surface.logic.hasContent$.getValue()).toBe(false);
  surface.end();
});
