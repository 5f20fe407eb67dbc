/*
 * Draws the component on real canvases and judges it by size, colours and picture. The first
 * drawing has to be awaited, since the drawing function is loaded lazily. Later changes of the
 * observables are checked at once, without waiting.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { draw, testInjector } from '../../../framework/testing';
import '../../../binding/testing/all';
import './qrCode';
import '../../../shell/lazyLoad';
import { ObservableValue } from '../../../binding/observableValue';

/** The lazy module has to be loaded first. */
const patience = { timeout: 15_000 };

/**
 * Set by each test after drawing, so that the page is released even if an expectation fails.
 */
let release = () => {};
afterEach(() => release());

const injectorWith = (isActiveBackgroundDark: () => boolean) =>
  testInjector({
    modules: ['tavgular', 'kelbro.utils', 'tavrin.lazyLoad'],
    provide: { globals: { appType: 'fendra' }, TavrinErrorCodes: {}, BackgroundsService: { isActiveBackgroundDark } },
  });

/** Returns the colours of the canvas in the order of their appearance, and the image. */
function look(canvas: HTMLCanvasElement) {
  // The data holds four bytes for each pixel: red, green, blue and opacity.
  const { data } = canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height);
  // A set keeps the order of insertion, so the first colour is that of the top left corner, which
  // belongs to the margin and shows the background.
  const colors = new Set<string>();
  for (let index = 0; index < data.length; index += 4) colors.add(data.slice(index, index + 4).join());
  return { size: [canvas.width, canvas.height], colors: [...colors], picture: canvas.toDataURL() };
}
const [white, black] = ['255,255,255,255', '0,0,0,255'];

test('the code is updated with its text and size, and keeps its initial colours', async () => {
  let isDark = false;
  const [value$, size$] = [ObservableValue('https://tavrin.example/a'), ObservableValue(300)];
  const page = draw(
    injectorWith(() => isDark),
    '<div><tavrin-qr-code value="value$"></tavrin-qr-code><tavrin-qr-code value="value$" size="size$"></tavrin-qr-code></div>',
    { value$, size$ },
  );
  release = page.release;
  const [usual, large] = page.element.find('canvas').toArray() as any as HTMLCanvasElement[];
  // The default size is there before anything is drawn.
  expect([usual.width, usual.height]).toEqual([248, 248]);
  await vi.waitFor(() => expect(look(large).colors).toEqual([white, black]), patience);
  const first = look(usual);
  expect([first.size, look(large).size]).toEqual([
    [248, 248],
    [300, 300],
  ]);

  // The colours were chosen when loading ended, so this must not change the next drawing.
  isDark = true;
  value$.setValue('https://tavrin.example/b');
  size$.setValue(200);
  expect([look(usual).picture === first.picture, look(usual).colors, look(large).size]).toEqual([false, first.colors, [200, 200]]);
  value$.setValue('');
  // A cleared canvas has transparent pixels only, which make a single colour.
  expect(look(usual).colors).toEqual(['0,0,0,0']);
});

test('the code is light on a dark background', async () => {
  const page = draw(
    injectorWith(() => true),
    '<div><tavrin-qr-code value="\'x\'"></tavrin-qr-code></div>',
  );
  release = page.release;
  const canvas: any = page.element.find('canvas')[0];
  // The same two colours as on a light background, but in reverse, as the margin is now black.
  await vi.waitFor(() => expect(look(canvas).colors).toEqual([black, white]), patience);
});
