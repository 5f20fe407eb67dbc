import { afterEach, expect, test, vi } from 'vitest';
import { draw, testInjector } from '../../framework/testing';
import '../../binding/testing/all';
import '../../framework/styleSheets';
import { printingEvent } from '../../binding/directives/observeSize';
import { ObservableValue } from '../../binding/observableValue';
import { mouse } from '../../binding/testing/devices';

/** Waits until the browser has painted the page, because wheel events scroll what is visible. */
async function frames(count = 4) {
  for (let frame = 0; frame < count; frame += 1) await new Promise((resolve) => requestAnimationFrame(resolve));
}

const injector = testInjector({ modules: ['tavgular', 'kelbro.utils'] });
const content = '<div style="width: 900px; height: 900px"></div>';

let release = () => {};
afterEach(() => {
  vi.useRealTimers();
  release();
});

/** Use fake timers for tests that depend on the speed of scrolling, so that a slow machine does not matter. */
const stopClock = () => vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });

test('parent elements receive events for the start, the steps and the end of scrolling', async () => {
  const page = draw(
    injector,
    `<div><main tavrin-bubble-scroll style="width: 100px; height: 100px; overflow: auto hidden">${content}</main></div>`,
  );
  release = page.release;
  const seen: unknown[] = [];
  for (const phase of ['-start', '', '-end']) {
    for (const axis of ['x', 'y']) page.element.on(`tavrin-scroll-${axis}${phase}`, (event: any) => seen.push(event.type, event.deltaX));
  }
  const pane = page.element.find('main')[0];
  stopClock();
  pane.scrollLeft = 30;
  await expect.poll(() => seen).toEqual(['tavrin-scroll-x-start', undefined, 'tavrin-scroll-x', 30]);
  pane.scrollLeft = 50;
  await expect.poll(() => seen.slice(4)).toEqual(['tavrin-scroll-x', 20]);
  vi.advanceTimersByTime(500);
  expect(seen.slice(6)).toEqual(['tavrin-scroll-x-end', undefined]);
});

test.each(['x', 'y'])(
  'a board that prefers %s disables scrolling of its other panes until some time after the last step',
  async (preferred) => {
    const pane = (overflow: string, inner: string) =>
      `<div tavrin-bubble-scroll style="width: 200px; height: 200px; overflow: ${overflow}">${inner}</div>`;
    const page = draw(
      injector,
      `<section tavrin-perfect-scrollbar-prefer="${preferred}" style="position: fixed; left: 0; top: 0">
      ${pane('auto hidden', `<div style="width: 900px">${pane('hidden auto', '<div style="height: 900px"></div>')}</div>`)}</section>`,
    );
    release = page.release;
    const [board, column] = page.element.find('[tavrin-bubble-scroll]').toArray();
    const overflows = () => [getComputedStyle(board).overflowX, getComputedStyle(column).overflowY];

    // both axes start at the same time, as with a diagonal swipe
    stopClock();
    board.scrollLeft = 10;
    column.scrollTop = 10;
    await expect.poll(overflows).toEqual(preferred === 'x' ? ['auto', 'hidden'] : ['hidden', 'auto']);
    expect([board, column].map((element) => element.classList.contains('tavrin-ps-scroll-in-progress'))).toEqual([
      preferred === 'x',
      preferred === 'y',
    ]);

    await frames();
    await mouse.wheel([100, 100], preferred === 'x' ? 0 : 50, preferred === 'x' ? 50 : 0);
    await frames();
    expect([board.scrollLeft, column.scrollTop]).toEqual([10, 10]);
    vi.advanceTimersByTime(1000);
    expect(overflows()).toEqual(['auto', 'auto']);
  },
);

test('only one of several nested panes scrolls, and at its end the one around it', async () => {
  const pane = (size: number, inner: string) =>
    `<div tavrin-ui-scrollpane class="tavrin-panel-scroll" style="height: ${size}px; overflow: hidden auto">${inner}</div>`;
  const page = draw(
    injector,
    `<section tavrin-perfect-scrollbar-one-at-the-time style="position: fixed; left: 0; top: 0; width: 200px">
      ${pane(200, `${pane(150, '<div style="height: 250px"></div>')}<div style="height: 900px"></div>`)}</section>`,
  );
  release = page.release;
  const panes = page.element.find('[tavrin-ui-scrollpane]').toArray();
  const at = () => panes.map(({ scrollTop }) => scrollTop);
  for (const offsets of [
    [0, 80],
    [0, 100],
    [80, 100],
  ]) {
    const before = String(at());
    // a busy browser may lose a wheel event
    for (let turn = 0; turn < 10 && String(at()) === before; turn += 1) {
      await frames();
      await mouse.wheel([50, 50], 0, 80);
      await frames(20);
    }
    await expect.poll(at).toEqual(offsets);
  }
});

test('observables contain the current size of the element', async () => {
  const [width$, outerHeight$] = [ObservableValue(0), ObservableValue(0)];
  const changed = vi.fn();
  const error = vi.spyOn(console, 'error').mockImplementation(() => {});
  const style = 'box-sizing: content-box; width: 100px; height: 50px; padding: 5px; border: 1px solid';
  const page = draw(
    injector,
    `<div><p style="${style}" tavrin-observe-size="{ width$: width$, outerHeight$: outerHeight$ }" on-size-changed="changed(outerWidth)"></p>
      <p tavrin-observe-size></p></div>`,
    { width$, outerHeight$, changed },
  );
  release = page.release;
  await expect.poll(() => [width$.getValue(), outerHeight$.getValue(), changed.mock.calls]).toEqual([100, 62, [[112]]]);
  page.element.find('p')[0].style.height = '70px';
  await expect.poll(() => outerHeight$.getValue()).toBe(82);
  page.element.find('p')[0].style.width = '99.75px';
  await expect.poll(() => width$.getValue()).toBe(99.75);
  dispatchEvent(new Event(printingEvent));
  expect(width$.getValue(), 'after printing').toBe(99.75);
  expect(error).toHaveBeenCalledTimes(1);
  error.mockRestore();

  page.scope.$destroy();
  page.element.find('p')[0].style.height = '10px';
  await frames();
  expect(outerHeight$.getValue()).toBe(82);
});
