/*
 * Drives makeDrake with mouse, touch and pen input, and checks the order of the items, the emitted
 * events and the clicks that get through. The hooks build two fresh lists before a test and
 * destroy the drake afterwards, so a test has to call `start`, which creates the drake and records
 * its events as strings in `log`. Rows are 40px high at known places, so the tests can aim just
 * above or below the middle of a row, where the drop position changes.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { isPressClaimed } from '../../binding/directives/press';
import { finger, mouse, type Point, pointIn } from '../../binding/testing/devices';
import '../../framework/styleSheets';
import type { DragEventName, DragOptions, Drake } from '../contracts';
import { wait } from '../testing/kit';
import { makeDrake } from './makeDrake';

let drake: Drake;
let log: string[];
const page = document.createElement('div');

beforeEach(() => {
  // The lists start at the corner of the viewport: the first spans x 0 to 100, the second 120 to
  // 220, and b and y both lie at 40 to 80. Literal points such as [50, 50] rely on this.
  page.style.cssText = 'position: fixed; inset: 0; display: flex; gap: 20px; align-items: flex-start; background: white';
  page.innerHTML = ['abcd', 'xyz']
    .map((names) => {
      const items = [...names].map((name) => `<p id="${name}" style="margin: 0; height: 40px"><b>${name}</b></p>`);
      return `<div class="list" id="list-${names[0]}" style="width: 100px; padding-bottom: 40px">${items.join('')}</div>`;
    })
    .join('');
  document.body.append(page);
});
afterEach(() => {
  vi.useRealTimers();
  drake.destroy();
  page.remove();
});

const order = () => [...page.children].map((list) => [...list.children].map(({ id }) => id).join('')).join(' ');
const mirror = () => document.querySelector<HTMLElement>('.gu-mirror');
/**
 * The mirror has no id, so it is logged by its classes. A missing sibling is logged as 'null'.
 */
const nameOf = (value: any) => (value instanceof Element ? value.id || value.className : String(value));

function start(options: DragOptions = {}, names: DragEventName[] = ['drag', 'drop', 'cancel', 'remove', 'dragend']) {
  log = [];
  // Without animation, rows can be measured right after a move. The options come last, so that a
  // test can replace these defaults, even isContainer.
  drake = makeDrake([], { isContainer: (element) => element.matches('.list'), animationDuration: 0, ...options });
  for (const name of names) drake.on(name, (...values) => log.push([name, ...values.map(nameOf)].join(' ')));
}

describe('with a mouse', () => {
  test('shows where the item would be dropped, and emits all events', async () => {
    start({}, ['drag', 'cloned', 'over', 'out', 'shadow', 'drop', 'cancel', 'dragend']);
    const clicked = vi.fn();
    page.addEventListener('click', clicked);
    await mouse.down(pointIn('b'));
    await mouse.move([pointIn('b')[0] + 3, pointIn('b')[1]]);
    expect(drake.dragging).toBe(false);

    // The point is at 80 + 28 = 108, below the middle of c (100) and above that of d (140), so b
    // goes before d. The pointer is then 48px below its start at 60, which takes the mirror from
    // top 40 to 88.
    await mouse.move(pointIn('c', 0.7));
    expect(order()).toBe('acbd xyz');
    const copy = mirror()!.getBoundingClientRect();
    expect([copy.width, copy.height, Math.round(copy.top)]).toEqual([100, 40, 88]);
    await mouse.move(pointIn('y', 0.2));
    expect(order()).toBe('acd xbyz');
    await mouse.up(pointIn('y', 0.2));

    expect(log).toEqual([
      'drag b list-a',
      expect.stringMatching(/^cloned .*gu-mirror.* b mirror$/),
      'over b list-a list-a',
      'shadow b list-a list-a',
      'out b list-a list-a',
      'over b list-x list-a',
      'shadow b list-x list-a',
      'out b list-x list-a',
      'drop b list-x list-a y',
      'dragend b',
    ]);
    expect([mirror(), document.body.className, drake.dragging]).toEqual([null, '', false]);
    // swallowClick has stopped the click at the window. The next pointerdown removes that handler,
    // so the plain press on a counts again.
    expect(clicked).not.toHaveBeenCalled();

    await mouse.down(pointIn('a'));
    await mouse.up(pointIn('a'));
    expect(clicked).toHaveBeenCalledTimes(1);
    page.removeEventListener('click', clicked);
  });

  test('the callbacks receive the item, its list, the clicked element and the next sibling', async () => {
    const moves = vi.fn((item: Element) => item.id !== 'a');
    const accepts = vi.fn((_item, target: Element, _source, sibling: Element | null) => target.id === 'list-a' || sibling !== null);
    start({ moves, accepts, invalid: (_item, handle) => handle.matches('#d b') });
    for (const id of ['a', 'd']) {
      await mouse.down(pointIn(id));
      // release over the text, not over the row
      if (id === 'd') await mouse.up(pointIn(id));
      else {
        await mouse.move(pointIn('c'));
        await mouse.up(pointIn('c'));
      }
    }
    expect(moves.mock.calls[0].map(nameOf)).toEqual(['a', 'list-a', 'a', 'b']);
    expect(log).toEqual([]);

    await mouse.down(pointIn('b'));
    await mouse.move(pointIn('y', 0.2));
    expect(accepts.mock.lastCall!.map(nameOf)).toEqual(['b', 'list-x', 'list-a', 'y']);
    // Below the last middle the sibling is null, which `accepts` refuses. findPlace then returns
    // the container without a sibling, so look leaves b where it was last accepted.
    await mouse.move(pointIn('z', 0.9));
    expect(order()).toBe('acd xbyz');
    await mouse.up(pointIn('z', 0.9));
    expect(log).toEqual(['drag b list-a', 'drop b list-x list-a y', 'dragend b']);
  });

  // In each case b first goes before y, then the pointer moves to `to`. In the last case c has
  // moved up to 40 to 80, so y 50 is above its middle and b lands between a and c again. As
  // home.isLeft is then false, the drag ends with 'cancel' instead of 'drop'.
  test.each<[name: string, options: DragOptions, to: Point, order: string, end: string]>([
    ['outside it stays where it was shown last', {}, [600, 400], 'acd xbyz', 'drop b list-x list-a y'],
    ['or goes back', { revertOnSpill: true }, [600, 400], 'abcd xyz', 'cancel b list-a list-a'],
    ['or leaves', { removeOnSpill: true }, [600, 400], 'acd xyz', 'remove b list-a list-a'],
    ['a copy is dropped as one', { copy: true }, [170, 55], 'abcd xbyz', 'drop b list-x list-a y'],
    ['a copy outside is none', { copy: true }, [600, 400], 'abcd xyz', 'cancel b list-a list-a'],
    ['back at its place nothing has happened', {}, [50, 50], 'abcd xyz', 'cancel b list-a list-a'],
  ])('%s', async (_name, options, to, expected, end) => {
    start(options);
    await mouse.down(pointIn('b'));
    await mouse.move(pointIn('y', 0.2));
    await mouse.move(to);
    await mouse.up(to);
    expect(order()).toBe(expected);
    expect(log).toEqual(['drag b list-a', end, 'dragend b']);
  });

  test('can be cancelled by code, even if the neighbours have changed, and releasing the button causes no click', async () => {
    start();
    const clicked = vi.fn();
    page.addEventListener('click', clicked);
    await mouse.down(pointIn('b'));
    await mouse.move(pointIn('y', 0.2));
    // c was next to b when the drag began. bringBack skips nodes that have left the list, so b is
    // put before d.
    document.getElementById('c')!.remove();
    drake.cancel(true);
    expect(order()).toBe('abd xyz');
    expect(log).toEqual(['drag b list-a', 'cancel b list-a list-a', 'dragend b']);
    // The cancel has also ended the press, so this movement has no effect, and letGo has already
    // arranged for the coming click to be swallowed.
    await mouse.move(pointIn('z'));
    await mouse.up(pointIn('b'));
    expect(order()).toBe('abd xyz');
    expect(clicked).not.toHaveBeenCalled();
    page.removeEventListener('click', clicked);
  });

  test('moves only along a locked axis', async () => {
    start({ axis: 'y' });
    await mouse.down(pointIn('b'));
    // The pointer is over the second list, but the drag keeps its initial x and still searches
    // list-a. At 120 + 36 = 156 it is below the last middle, so b goes to the end.
    await mouse.move([pointIn('y')[0], pointIn('d', 0.9)[1]]);
    expect(order()).toBe('acdb xyz');
    expect(mirror()!.getBoundingClientRect().left).toBe(document.getElementById('a')!.getBoundingClientRect().left);
    await mouse.up(pointIn('y'));
    expect(log[1]).toBe('drop b list-a list-a null');
  });

  test('animates the other items, and a moving neighbour does not cause flickering', async () => {
    start({ animationDuration: 60_000 }, ['shadow']);
    await mouse.down(pointIn('a'));
    await mouse.move(pointIn('b', 0.6));
    const top = () => document.getElementById('b')!.getBoundingClientRect().top;
    // b already belongs at 0, but a one-minute animation has barely moved it from 40. With reduced
    // motion preferred, makeRoom would not animate and this would fail.
    expect(top()).toBeGreaterThan(0);
    await mouse.move(pointIn('a', 0.61));
    for (const animation of document.getAnimations()) animation.finish();
    expect(top()).toBe(0);
    // Longer than the 100 ms interval in makeDrake, so look runs again while the pointer rests. A
    // further 'shadow' would mean that the item had moved again.
    await wait(150);
    expect(log).toEqual(['shadow a list-a list-a']);
    await mouse.up([0, 0]);
  });

  test('handles a list that moves below the pointer, and an item that is removed', async () => {
    start();
    await mouse.down(pointIn('b'));
    await mouse.move(pointIn('c', 0.7));
    // No pointer event follows, so the interval has to notice this. The middle of d is now at 100,
    // above the pointer at 108, so b goes to the end.
    page.querySelector<HTMLElement>('.list')!.style.marginTop = '-40px';
    await vi.waitFor(() => expect(order()).toBe('acdb xyz'));
    document.getElementById('b')!.remove();
    await vi.waitFor(() => expect(log.at(-1)).toBe('dragend b'));
    expect(order()).toBe('acd xyz');
    await mouse.up([0, 0]);
  });
});

test('with nested lists, drags the inner item', async () => {
  // The lists themselves are items here, while x is an item of `other`. Both drakes find an item
  // for the press, and onPress takes the inner one.
  start({ isContainer: (element) => element === page });
  const outer = log;
  const other = makeDrake([document.getElementById('list-x')!], { animationDuration: 0 });
  await mouse.down(pointIn('x'));
  await mouse.move(pointIn('y', 0.9));
  expect([other.dragging, drake.dragging]).toEqual([true, false]);
  await mouse.up(pointIn('y', 0.9));
  expect([order(), outer]).toEqual(['abcd yxz', []]);
  // afterEach destroys only `drake`, so this one would stay registered for presses.
  other.destroy();
});

test('on touch screens, an item is dragged after a long press; an immediate movement scrolls', async () => {
  start();
  page.style.cssText += '; overflow: auto; height: 130px';
  // use fake timers, so that the speed of the machine does not matter
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  await finger.down(pointIn('b'));
  // 20px exceeds the finger tolerance of 8px, so the press ends and its 300 ms hold timer is
  // cleared. Advancing the clock by 350 ms then starts no drag.
  await finger.move([50, 40]);
  await finger.move([50, 20]);
  vi.advanceTimersByTime(350);
  vi.useRealTimers();
  // pause before releasing, so that the page does not continue to scroll
  await wait(350);
  expect(log).toEqual([]);
  await finger.up();
  await vi.waitFor(() => expect(page.scrollTop).toBeGreaterThan(0));
  page.scrollTop = 0;

  await finger.down(pointIn('b'));
  await vi.waitFor(() => expect(drake.dragging).toBe(true));
  await finger.move([50, 70]);
  await finger.move([50, 110]);
  expect(order()).toBe('acbd xyz');
  expect(page.scrollTop).toBe(0);
  await finger.move(pointIn('y', 0.2));
  await finger.up();
  expect(log).toEqual(['drag b list-a', 'drop b list-x list-a y', 'dragend b']);
});

test('on touch screens, a slow tap is a click', async () => {
  start({}, ['drag', 'drop']);
  const clicked: boolean[] = [];
  page.addEventListener('click', ({ target }) => clicked.push(isPressClaimed(target)));
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  await finger.down(pointIn('b'));
  vi.advanceTimersByTime(350);
  vi.useRealTimers();
  expect(drake.dragging).toBe(true);
  // The finger has not moved, so onRelease releases the claim on the press and aborts the drag. It
  // ends the press first, so letGo finds none and does not swallow the click.
  await finger.up();
  await vi.waitFor(() => expect(clicked).toEqual([false]));
  expect(log).toEqual(['drag b list-a']);
  expect(order()).toBe('abcd xyz');
});

test('a slow tap with a pen is a click, too', async () => {
  start();
  const item = document.elementFromPoint(...pointIn('b'))!;
  const send = (type: string) => {
    const [clientX, clientY] = pointIn('b');
    // onRelease ignores a pointerId other than that of the press. `detail` is 1 because
    // swallowClick lets clicks with 0 through, and a cancelable click makes dispatchEvent return
    // false if it is swallowed.
    const event = { pointerType: 'pen', pointerId: 7, isPrimary: true, detail: 1, clientX, clientY, bubbles: true, cancelable: true };
    return item.dispatchEvent(new PointerEvent(type, event));
  };
  send('pointerdown');
  await vi.waitFor(() => expect(drake.dragging).toBe(true));
  send('pointerup');
  expect(send('click')).toBe(true);
  expect(order()).toBe('abcd xyz');
});
