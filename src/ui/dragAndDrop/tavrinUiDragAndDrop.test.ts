/*
 * These tests drag items between two neighbouring lists, left and right, that belong to one group
 * called tasks, using mouse, touch and key input. start draws the page and returns two readers:
 * one for the arrays and one for the paragraphs on the page. A test acts through drag or the
 * device helpers and then waits for the arrays, because they change some time after the pointer is
 * released. The cleanup function of the current page is shared between start and the afterEach
 * hook.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { ObservableValue } from '../../binding/observableValue';
import { finger, mouse, type Point, pointIn, pressKey } from '../../binding/testing/devices';
import { sendEvent } from '../../framework/testing';
import type { DragAndDropConfiguration } from '../contracts';
import { draw, kitInjector } from '../testing/kit';
import './index';

/**
 * Each call of start overwrites this, so the hook cleans up the latest page alone. A test that
 * calls start twice has to release its first page itself.
 */
let release = () => {};
afterEach(() => release());

/**
 * The handle attribute on the paragraphs begins with the group's name, because the directive
 * builds its handle selector from that name. Rows of 40px without margins make a fraction such as
 * 0.9 land predictably in the lower part of a row.
 */
const list = (name: string, attributes = '') => `
  <div style="width: 100px; min-height: 40px" class="${name}" tavrin-ui-drag-and-drop="dnd" dnd-model="${name}$" ${attributes}>
    <p tav-repeat="item$ in ${name}$ track by item$.id" style="margin: 0; height: 40px" id="{{item$.getValue().id}}" tasks-item-handle></p>
  </div>`;
/**
 * Every character becomes one item, so 'abc' gives three items, and an order can be compared as a
 * plain string.
 */
const items = (ids: string) => [...ids].map((id) => ({ id }));

/**
 * The configuration replaces defaults one key at a time without merging deeper. A test that passes
 * options must therefore repeat animationDuration: 0. The extra attributes go to the left list
 * alone.
 */
function start(configuration: DragAndDropConfiguration = {}, { attributes = '', provide = {} } = {}) {
  const injector = kitInjector({ globals: { isMobileApp: false }, mobileAppIsPaused$: ObservableValue(false), ...provide });
  const scope = {
    left$: ObservableValue(items('abc')),
    right$: ObservableValue(items('xy')),
    dnd: {
      name: 'tasks',
      options: { animationDuration: 0 },
      ...configuration,
    } as DragAndDropConfiguration,
  };
  const page = draw(
    injector,
    `<div style="position: fixed; inset: 0; display: flex; background: white">${list('left', attributes)}${list('right')}</div>`,
    scope,
  );
  release = page.release;
  const show = (ids: { id: string }[]) => ids.map(({ id }) => id).join('');
  return {
    ...page,
    injector,
    lists: scope,
    // The arrays and the page are read separately because they differ during a drag: the dragged
    // paragraph changes its place at once, the arrays only after the drop.
    models: () => `${show(scope.left$.getValue())} ${show(scope.right$.getValue())}`,
    shown: () => ['left', 'right'].map((name) => show(page.element.find(`.${name} > p`).toArray())).join(' '),
  };
}

async function drag(id: string, to: Point) {
  await mouse.down(pointIn(id));
  await mouse.move(to);
  await mouse.up(to);
}

test('updates the arrays after a drag, and renders them again', async () => {
  const { lists, models, shown, scope, digest } = start();
  const events: string[] = [];
  // Each entry records the arrays as they are when the event arrives, which reveals the moment of
  // the change.
  for (const name of ['drag', 'drop', 'drop-model', 'dragend']) scope.$on(`tasks.${name}`, () => events.push(`${name}: ${models()}`));
  let last: any;
  scope.$on('tavrin-ui-drag-and-drop.drop-model', (_event, item, target, _source, drop) => {
    last = { id: item[0].id, isLeft: target.is('.left'), ...drop };
  });

  await drag('a', pointIn('c', 0.9));
  await vi.waitFor(() => expect(models()).toBe('bca xy'));
  // The first three events still see the old order. A listener that needs the new one has to use
  // drop-model.
  expect(events).toEqual(['drag: abc xy', 'drop: abc xy', 'dragend: abc xy', 'drop-model: bca xy']);
  // The target index counts positions after the item has been taken out: without a, the list is b,
  // c, so a lands at index 2.
  expect(last).toMatchObject({ id: 'a', isLeft: true, sourceIndex: 0, targetIndex: 2, target: lists.left$.getValue() });

  // A point at 0.2 lies in the upper part of y, so c is inserted before it, at index 1.
  await drag('c', pointIn('y', 0.2));
  await vi.waitFor(() => expect(models()).toBe('ba xcy'));
  expect(last).toMatchObject({ id: 'c', isLeft: false, sourceIndex: 1, targetIndex: 1 });
  expect(shown()).toBe('ba xcy');

  // the owner responds with the new or the old order
  lists.left$.setValue([...lists.left$.getValue()]);
  lists.right$.setValue([...lists.right$.getValue()]);
  digest();
  expect(shown()).toBe('ba xcy');
  // The owner answers this move of x into the left list with arrays that do not contain it. The
  // page must follow the owner and keep no trace of the move.
  await drag('x', pointIn('b', 0.2));
  lists.left$.setValue(items('ab'));
  lists.right$.setValue(items('xcy'));
  digest();
  expect(shown()).toBe('ab xcy');
});

test('supports copying items, and removing them by dropping them outside', async () => {
  const first = start({ options: { copy: true, animationDuration: 0 } });
  const [a] = first.lists.left$.getValue();
  await drag('a', pointIn('x', 0.2));
  await vi.waitFor(() => expect(first.models()).toBe('abc axy'));
  // The copy has the same id but must be another object, otherwise a change to one item would show
  // in both lists.
  expect(first.lists.right$.getValue()[0]).not.toBe(a);
  first.lists.right$.setValue([...first.lists.right$.getValue()]);
  first.digest();
  expect(first.shown()).toBe('abc axy');
  first.release();

  const second = start({ options: { removeOnSpill: true, animationDuration: 0 } });
  // The lists take up the first 200 pixels from the left, so this point is outside both.
  await drag('b', [600, 400]);
  await vi.waitFor(() => expect(second.models()).toBe('ac xy'));
  second.lists.left$.setValue([...second.lists.left$.getValue()]);
  second.digest();
  expect(second.shown()).toBe('ac xy');
});

test('a drag starts only on handles, and only where it is allowed', async () => {
  const moves = vi.fn(() => true);
  const { element, models, shown } = start({ options: { moves, animationDuration: 0 } });
  const [left] = element.find('.left');
  const [a] = element.find('#a');
  const wrapper = document.createElement('div');
  wrapper.className = 'tavrin-ui-swipe-menu-container';
  // Each pair sets up one reason to refuse a drag and takes it away again: a handle set to
  // "false", a disabled container, a refusing moves callback, and an item inside a swipe menu.
  const obstacles: [set: () => void, clear: () => void][] = [
    [() => a.setAttribute('tasks-item-handle', 'false'), () => a.setAttribute('tasks-item-handle', '')],
    [() => left.setAttribute('dnd-disabled', ''), () => left.setAttribute('dnd-disabled', 'false')],
    [() => moves.mockReturnValue(false), () => moves.mockReturnValue(true)],
    [
      () => {
        // The wrapper has to take its place before a moves into it, since afterwards a no longer
        // marks the position in the list.
        a.before(wrapper);
        wrapper.append(a);
      },
      () => wrapper.replaceWith(a),
    ],
  ];
  for (const [set, clear] of obstacles) {
    set();
    await drag('a', pointIn('c', 0.9));
    // While a is wrapped it is no direct child of the list, so 'bc xy' is read instead of 'abc
    // xy'. The limit admits both, and the exact order is compared after clearing.
    expect(shown().length).toBeLessThan(7);
    clear();
    expect(shown()).toBe('abc xy');
  }
  // The same drag now succeeds, which shows that the obstacles were what stopped it.
  await drag('a', pointIn('c', 0.9));
  await vi.waitFor(() => expect(models()).toBe('bca xy'));
});

test('a container can show a part of its array, and get another array later', async () => {
  const { element, scope, lists, digest, injector } = start({}, { attributes: 'dnd-model-offset="offset"' });
  // The offset can be assigned after linking because the directive evaluates its expression when
  // the offset is needed.
  Object.assign(scope, { offset: 3 });
  const all = items('123abc');
  lists.left$.setValue(all);
  digest();
  // With the first three paragraphs gone, a is the first one shown but has index 3 in the array.
  // Moving it behind b must leave 123 untouched.
  element.find('.left > p').slice(0, 3).remove();
  await drag('a', pointIn('b', 0.9));
  await vi.waitFor(() => expect(all.map(({ id }) => id).join('')).toBe('123bac'));

  const bag = injector.get('TavrinUiDragAndDropService').find(scope, 'tasks')!;
  expect(() => injector.get('TavrinUiDragAndDropService').add(scope, 'tasks', bag.drake)).toThrow(
    'A drag-and-drop bag named "tasks" already exists in the same scope.',
  );
  element.find('.right').remove();
  // Removing the element must take out its container and its array together, because the two are
  // matched by index.
  expect([bag.drake.containers.length, bag.drake.models!.length]).toEqual([1, 1]);
});

test('Escape and navigation cancel the drag; other listeners receive no keys during a drag', async () => {
  const { injector, models, shown } = start({ inProgressClass: 'tasks-move' });
  const events = injector.get('TavrinGlobalEventService');
  // The screen holds exclusive key access before the drag starts, so the drag has to take over
  // from an existing holder.
  events.requestExclusiveKeyListenerAccess('screen');
  const heard = vi.fn();
  const listen = (event: KeyboardEvent) => events.hasKeyListenerAccess('screen', event) && heard(event.key);
  window.addEventListener('keydown', listen);

  for (const end of [() => pressKey('Escape', 27), () => sendEvent(injector.get('$rootScope'), '$stateChangeSuccess')]) {
    await mouse.down(pointIn('a'));
    await mouse.move(pointIn('y', 0.9));
    // The paragraph already stands behind y although the button is still down, so cancelling has
    // something to undo.
    await expect.poll(() => [shown(), document.body.classList.contains('tasks-move')]).toEqual(['bc xya', true]);
    await pressKey('z', 90);
    await end();
    await vi.waitFor(() => expect(shown()).toBe('abc xy'));
    // The late release of the button must not count as a drop after the drag was cancelled.
    await mouse.up([600, 400]);
    expect(document.body.classList.contains('tasks-move')).toBe(false);
  }
  await vi.waitFor(() => expect(events.hasKeyListenerAccess('screen')).toBe(true));
  expect(heard).not.toHaveBeenCalled();
  await pressKey('z', 90);
  // Hearing exactly one z proves that the listener works and that the keys pressed during the
  // drags were held back.
  expect(heard.mock.calls).toEqual([['z']]);
  expect(models()).toBe('abc xy');
  window.removeEventListener('keydown', listen);
});

test('touch: a long press starts a drag with haptic feedback, and other gestures are notified', async () => {
  const ticks = vi.fn();
  const { element, models, injector } = start(
    {},
    {
      provide: {
        tavrinIsOnMobile: true,
        tavrinIsOnTouchScreen: true,
        TavrinMobileHapticFeedbackService: { isSupported: () => true, triggerSelection: ticks },
      },
    },
  );
  // The directive leaves context menus on text alone, so this answer makes the event at the end of
  // the test one that it has to prevent.
  injector.get('utils').isTextContextMenuEvent = () => false;
  const told: string[] = [];
  element.on(
    'tavrin-mobile-drag-and-drop:start tavrin-mobile-drag-and-drop:end',
    ({ type, target }) => void told.push(`${type} ${target.id}`),
  );
  await finger.down(pointIn('a'));
  // The finger rests until the start is announced, since the drag begins with a long press.
  await vi.waitFor(() => expect(told).toEqual(['tavrin-mobile-drag-and-drop:start a']));
  await finger.move(pointIn('b', 0.9));
  await finger.move(pointIn('c', 0.9));
  await finger.up();
  await vi.waitFor(() => expect(models()).toBe('bca xy'));
  expect(told[1]).toBe('tavrin-mobile-drag-and-drop:end a');
  expect(ticks).toHaveBeenCalledTimes(2);

  // The event must bubble to reach the listener on the list, and be cancelable for
  // defaultPrevented to become true.
  const menu = new MouseEvent('contextmenu', { bubbles: true, cancelable: true });
  element.find('#b')[0].dispatchEvent(menu);
  expect(menu.defaultPrevented).toBe(true);
});

test('the floating copy keeps the styles that depend on the list', async () => {
  const { element } = start();
  const style = document.createElement('style');
  // The selector matches direct children of the list alone, so a floating copy placed straight in
  // the body would lose these styles.
  style.textContent = '.left > p { background: rgb(1, 2, 3); border-radius: 7px } .left { overflow: hidden }';
  element.append(style);
  await mouse.down(pointIn('a'));
  await mouse.move([300, 300]);
  const mirror = document.querySelector('.gu-mirror')!;
  const { backgroundColor, borderRadius, borderTopWidth } = getComputedStyle(mirror);
  expect([backgroundColor, borderRadius, borderTopWidth]).toEqual(['rgb(1, 2, 3)', '7px', '0px']);
  // The point is outside the list, so finding the copy there shows that the list's hidden overflow
  // does not clip it.
  expect(document.elementFromPoint(300, 300)).toBe(mirror);
  await mouse.up([300, 300]);
});
