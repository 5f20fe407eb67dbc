/*
 * Tests three pointer widgets with real DOM events and real layout, since drags, sticky edges and
 * hovering depend on measured positions. The injected services are small substitutes that write to
 * the DOM or hold observables. Dragging is checked synchronously, while sticky positions are
 * polled because their styles are written in an animation frame.
 */
import { expect, test, vi } from 'vitest';
import { ObservableValue } from '../../../binding/observableValue';
import { draw, kitInjector } from '../../testing/kit';
import './later';
import './tavrinUiDragScrollable.dialogs';
import './tavrinUiSticky.dialogs';

/**
 * Reads the offset, after writing it if a value is given. Only undefined means reading, so 0 is
 * written too.
 */
const offset = (side: 'scrollTop' | 'scrollLeft') => (element: JQLite, value?: number) => {
  if (value !== undefined) element[0][side] = value;
  return element[0][side];
};

test('an area can be scrolled by dragging with the mouse, and the click after a drag is ignored', () => {
  const injector = kitInjector({
    TavrinGlobalEventService: { isRightClick: (event: any) => event.button === 2 },
    VirtualScroller: { scrollTop: offset('scrollTop'), scrollLeft: offset('scrollLeft') },
    utils: {
      // `names('mousemove')` gives `mousemove.space`. Without names the joined text is empty and
      // `.space` is returned, which makes `off` remove all handlers of the namespace.
      getNamespaceEventsFn:
        (space: string) =>
        (names: string | string[] = []) =>
          [names]
            .flat()
            .map((name) => `${name}.${space}`)
            .join(' ') || `.${space}`,
    },
  });
  const { element, scope, release } = draw(
    injector,
    `<div tavrin-ui-drag-scrollable style="width: 100px; height: 100px; overflow: auto">
      <div style="width: 900px; height: 900px"><b>x</b><input /></div>
    </div>`,
  );
  const send = (target: EventTarget, type: string, x: number, y: number) => {
    const event = new MouseEvent(type, { clientX: x, clientY: y, bubbles: true, cancelable: true });
    target.dispatchEvent(event);
    return event;
  };
  const [ground, word, input] = [element.children()[0], element.find('b')[0], element.find('input')[0]];
  // Each step is a distance to the left from the last position, so a step of 6 should scroll 6 px
  // to the right. The result tells whether the click after the release was cancelled.
  const drag = (target: HTMLElement, steps: number[]) => {
    send(target, 'mousedown', 500, 500);
    let at = 500;
    for (const step of steps) send(document.body, 'mousemove', (at -= step), 500);
    send(target, 'mouseup', at, 500);
    return send(target, 'click', at, 500).defaultPrevented;
  };

  // Three moves of 3 px scroll by 9, but none of them exceeds 5 px, so the click counts as a
  // normal one.
  expect(drag(ground, [3, 3, 3])).toBe(false);
  expect(element[0].scrollLeft).toBe(9);
  expect(drag(ground, [6])).toBe(true);
  // The handler that cancels a click is used up by the click after the drag, so the next one
  // passes.
  expect(send(ground, 'click', 0, 0).defaultPrevented).toBe(false);

  // A press on the focused element starts no drag. `preventScroll` keeps the focus itself from
  // changing the offset that is checked below.
  input.focus({ preventScroll: true });
  drag(input, [50]);
  scope.$broadcast('tavrin-ui-drag-scrollable:ignore-selector', 'b');
  drag(word, [50]);
  // Still 9 + 6: neither the focused input nor the ignored `b` has scrolled the area.
  expect(element[0].scrollLeft).toBe(15);
  scope.$broadcast('tavrin-ui-drag-scrollable:include-selector', 'b');
  drag(word, [50]);
  expect(element[0].scrollLeft).toBe(65);
  release();
});

test('elements stick to their edge, and a section moves its header with it', async () => {
  const error = vi.spyOn(console, 'error').mockImplementation(() => {});
  const section = '<section style="height: 200px"><h3 style="height: 20px; margin: 0; position: relative">x</h3></section>';
  const { element, release } = draw(
    kitInjector(),
    `<div style="position: relative; height: 100px; width: 100px; overflow: auto" tavrin-ui-sticky="{ '.foot': 'bottom: 20', h3: 'top: 0', i: 'top' }"
      sticky-relative-to="{ h3: 'section' }">${section}${section}${section}<p class="foot" style="position: absolute; margin: 0; height: 20px">foot</p></div>`,
  );
  const top = (selector: string, index = 0) =>
    Math.round(element.find(selector)[index].getBoundingClientRect().top - element[0].getBoundingClientRect().top);

  element[0].scrollTop = 50;
  // The foot lies at 100 - 20 = 80 below the visible top, whatever the scroll offset.
  await expect.poll(() => [top('h3'), top('.foot')]).toEqual([0, 80]);
  element[0].scrollTop = 190;
  // The first header stops at 200 - 20 - 5 = 175 within its section, which is 15 px above the
  // visible top at 190. The second header is not moved yet and stands at 200 - 190 = 10.
  await expect.poll(() => [top('h3'), top('h3', 1)]).toEqual([-15, 10]);
  element[0].scrollTop = 230;
  // The second section now starts 30 px above the edge, and its header is moved down by the same
  // 30 px.
  await expect.poll(() => top('h3', 1)).toBe(0);
  // The rule for `i` has no value. It is reported, and the other rules work all the same.
  expect(error).toHaveBeenCalledWith('invalid styles for selector: i', 'top');
  release();
  expect(document.adoptedStyleSheets).toHaveLength(0);
});

test('a custom cursor follows the pointer while it is above the element', async () => {
  const [clientX$, clientY$] = [ObservableValue(30), ObservableValue(20)];
  const injector = kitInjector({ TavrinGlobalEventService: { clientX$, clientY$ } });
  const { element, release } = draw(
    injector,
    '<div style="position: fixed; top: 400px; width: 50px; height: 50px"><tavrin-ui-custom-cursor><b>o</b></tavrin-ui-custom-cursor></div>',
  );
  const cursor = () => document.querySelector<HTMLElement>('body > tavrin-ui-custom-cursor');
  // The pointer is not above the parent at linking, so the cursor is detached from the page.
  expect(document.querySelector('tavrin-ui-custom-cursor')).toBeNull();
  element.trigger('mouseenter');
  clientX$.setValue(31);
  expect([cursor()!.style.left, cursor()!.style.top, cursor()!.textContent]).toEqual(['31px', '20px', 'o']);
  element.trigger('mouseleave');
  expect(cursor()).toBeNull();
  // The page is released while the cursor is shown, because it then hangs in the body, outside the
  // drawn element.
  element.trigger('mouseenter');
  release();
  expect(cursor()).toBeNull();
});
