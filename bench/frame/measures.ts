import type { CDPSession, Page } from '@playwright/test';
import type { ViewBenchmark } from './types';

export interface Subject {
  page: Page;
  devTools: CDPSession;
  view: ViewBenchmark;
  url: string;
  size: number;
}

const frames = 90;
/** Corresponds to turning the mouse wheel fast. */
const pixelsPerFrame = 100;

async function medianOf(rounds: number, measure: (round: number) => Promise<number>) {
  const times: number[] = [];
  for (let round = 0; round < rounds; round += 1) times.push(await measure(round));
  return times.sort((one, other) => one - other)[rounds >> 1];
}

async function readMetrics({ devTools }: Subject) {
  const { metrics } = await devTools.send('Performance.getMetrics');
  return Object.fromEntries(metrics.map(({ name, value }) => [name, value]));
}

/** Returns the CPU time of the page per frame in milliseconds, which other processes hardly affect. */
async function measurePerFrame(subject: Subject, work: () => Promise<unknown>) {
  const before = await readMetrics(subject);
  await work();
  const after = await readMetrics(subject);
  const perFrame = (name: string) => ((after[name] - before[name]) * 1000) / frames;
  return { script: perFrame('ScriptDuration'), all: perFrame('TaskDuration') };
}

/** Resolves with the page's time when an item shows the text, not counting the editor in which it is typed. */
const waitForText = async ({ page, view }: Subject, text: string) => {
  const isShown = ([item, wanted]: string[]) =>
    [...document.querySelectorAll(item)].some(
      (element) => element.textContent?.includes(wanted) && !element.querySelector(':read-write:focus, .tavrin-inline-edit-input'),
    ) && performance.now();
  return (await (await page.waitForFunction(isShown, [view.item, text])).jsonValue()) as number;
};

export async function open(subject: Subject) {
  await subject.page.goto(subject.url);
  return waitForText(subject, 'Entry');
}

export const measureOpening = (subject: Subject) => medianOf(3, () => open(subject));

const scrollFrames = (page: Page, selector: string, byWheel = false) =>
  page.evaluate(
    async ([scroller, count, step, isWheel]) => {
      const element = document.querySelector(scroller) as Element;
      for (let frame = 0; frame < count; frame += 1) {
        await new Promise(requestAnimationFrame);
        // Scroll after the layout of the frame, as browsers do. Earlier, setting the offset would force a layout, which counts as
        // script time.
        await new Promise((resolve) => setTimeout(resolve));
        if (isWheel) element.dispatchEvent(new WheelEvent('wheel', { deltaY: step }));
        else element.scrollTop += step;
      }
      await new Promise(requestAnimationFrame);
    },
    [selector, frames, pixelsPerFrame, byWheel] as const,
  );

export const measureScrolling = (subject: Subject) =>
  measurePerFrame(subject, () => scrollFrames(subject.page, subject.view.scroller, subject.view.scrollsByWheel));

/** Measures scrolling through static copies of the same rows, without any script. */
export async function measureStaticScrolling(subject: Subject, rows: string) {
  const { page, view } = subject;
  await page.evaluate(
    async ([scroller, rowsSelector, distance]) => {
      const original = document.querySelector(scroller) as HTMLElement;
      const copy = original.cloneNode(true) as HTMLElement;
      copy.id = 'static-copy';
      original.before(copy);
      original.style.display = 'none';
      const parent = copy.querySelector(rowsSelector) as HTMLElement;
      parent.style.transform = '';
      const items = [...parent.children];
      while (parent.offsetHeight < distance + innerHeight) parent.append(...items.map((item) => item.cloneNode(true)));
      for (let frame = 0; frame < 3; frame += 1) await new Promise(requestAnimationFrame);
    },
    [view.scroller, rows, frames * pixelsPerFrame] as const,
  );
  return measurePerFrame(subject, () => scrollFrames(page, '#static-copy'));
}

/**
 * Returns a position at which an item in view can be dragged. Waits until the view is at rest, because the previous edit may still
 * scroll and redraw it.
 */
const findItemToDrag = ({ page, view }: Subject) =>
  page.evaluate(async (selector) => {
    // a mind map also renders items outside the viewport, in no particular order
    const find = () =>
      [...document.querySelectorAll(selector)].slice(2).flatMap((item) => {
        const { left, top, width, height } = item.getBoundingClientRect();
        const [x, y] = [left + Math.min(width / 2, 150), top + height / 2];
        return item.contains(document.elementFromPoint(x, y)) ? { item, x, y } : [];
      })[0];
    let former = find();
    for (let attempt = 0; attempt < 20; attempt += 1) {
      await new Promise((resolve) => setTimeout(resolve, 250));
      const found = find();
      if (found && found.item === former?.item && found.x === former.x && found.y === former.y) return { x: found.x, y: found.y };
      former = found;
    }
    throw new Error('There is no item to drag.');
  }, view.item);

export async function measureDragging(subject: Subject) {
  const { page, view } = subject;
  const { x, y } = await findItemToDrag(subject);
  await page.mouse.move(x, y);
  await page.mouse.down();
  const moveBy = (distance: number, steps: number) =>
    view.dragsSideways ? page.mouse.move(x + distance, y, { steps }) : page.mouse.move(x, y + distance, { steps });
  await moveBy(12, 3);
  // the browser sends one mouse event per frame
  const cost = await measurePerFrame(subject, () => moveBy(12 + frames * 4, frames));
  await page.keyboard.press('Escape');
  await page.mouse.up();
  return cost.script;
}

export const measureEditing = (subject: Subject, typeTitle: NonNullable<ViewBenchmark['typeTitle']>) =>
  medianOf(7, async (round) => {
    const { page } = subject;
    const title = `Edited in round ${round}.`;
    await typeTitle(page, title);
    await page.evaluate(() => addEventListener('keydown', () => performance.mark('key'), { capture: true, once: true }));
    const shown = waitForText(subject, title);
    await page.keyboard.press('Enter');
    return (await shown) - (await page.evaluate(() => performance.getEntriesByName('key').at(-1)?.startTime ?? 0));
  });

export async function measureJump(subject: Subject) {
  // Scroll back to the start first, because the previous frames may have reached the end of a short list.
  await subject.page.locator(subject.view.scroller).evaluate(async (element, byWheel) => {
    if (byWheel) element.dispatchEvent(new WheelEvent('wheel', { deltaY: -1e8 }));
    else element.scrollTop = 0;
    for (let frame = 0; frame < 3; frame += 1) await new Promise(requestAnimationFrame);
  }, subject.view.scrollsByWheel);
  const started = await subject.page.locator(subject.view.scroller).evaluate((element, byWheel) => {
    const now = performance.now();
    if (byWheel) element.dispatchEvent(new WheelEvent('wheel', { deltaY: 1e8 }));
    else element.scrollTop = element.scrollHeight;
    return now;
  }, subject.view.scrollsByWheel);
  return (await waitForText(subject, `Entry ${subject.size}`)) - started;
}

/**
 * Returns the memory of the page after garbage collection, once it has stopped growing. Long views show their first rows while others
 * are loading.
 */
export async function measureMemory(subject: Subject) {
  let metrics = await readMetrics(subject);
  for (let round = 0, former = 0; round < 20 && Math.abs(metrics.JSHeapUsedSize - former) > former / 200; round += 1) {
    former = metrics.JSHeapUsedSize;
    await subject.page.waitForTimeout(1200);
    await subject.devTools.send('HeapProfiler.collectGarbage');
    await subject.devTools.send('HeapProfiler.collectGarbage');
    metrics = await readMetrics(subject);
  }
  const { JSHeapUsedSize, Nodes, JSEventListeners } = metrics;
  const ofScopes = await subject.page.evaluate(() => {
    type Scope = { $$listeners: Record<string, unknown[]>; $$childHead: Scope | null; $$nextSibling: Scope | null };
    const counts = { scopes: 0, scopeListeners: 0 };
    const visit = (first: Scope | null) => {
      for (let scope = first; scope; scope = scope.$$nextSibling) {
        counts.scopes += 1;
        for (const slots of Object.values(scope.$$listeners)) counts.scopeListeners += slots.length;
        visit(scope.$$childHead);
      }
    };
    visit(
      (window as unknown as { angular: angular.IAngularStatic }).angular
        .element(document.documentElement)
        .injector()
        .get('$rootScope') as unknown as Scope,
    );
    return counts;
  });
  return { heap: JSHeapUsedSize / 2 ** 20, nodes: Nodes, listeners: JSEventListeners, ...ofScopes };
}

/** Returns the memory that is not released after each round. The first rounds load code and fill caches. */
export async function measureLeaks(subject: Subject, rounds: number, openAndClose: () => Promise<void>) {
  for (let round = 0; round < 2; round += 1) await openAndClose();
  const before = await measureMemory(subject);
  for (let round = 0; round < rounds; round += 1) await openAndClose();
  const after = await measureMemory(subject);
  return (['nodes', 'listeners', 'scopes', 'scopeListeners'] as const).map(
    (name) => [name, (after[name] - before[name]) / rounds] as const,
  );
}
