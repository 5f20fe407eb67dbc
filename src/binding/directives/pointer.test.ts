/*
 * Checks how presses of a mouse or finger become clicks, double clicks, long clicks, outside
 * clicks, link openings and drops of a user. The tests draw a small page, send input to fixed
 * screen positions and compare what the directives reported. They share `release`, which a test
 * sets after drawing, so that the page is removed even if an assertion fails. Where nothing should
 * happen, a test first waits for a moment or for another visible effect, because an immediate
 * check would pass too early.
 */
import { afterEach, describe, expect, test, vi } from 'vitest';
import { draw, testInjector } from '../../framework/testing';
import { wait } from '../../shared/utils/wait';
import '../testing/all';
import '../../ui/dragAndDrop';
import { ObservableValue } from '../observableValue';
import { finger, mouse, type Point, pressKey } from '../testing/devices';

/**
 * `provide` is spread last, so a test can replace a default, as the gesture test does with
 * `tavrinIsOnMobile`.
 */
const make = (provide: object = {}) =>
  testInjector({
    modules: ['tavgular', 'kelbro.utils'],
    provide: { globals: { isMobileApp: false }, mobileAppIsPaused$: ObservableValue(false), tavrinIsOnMobile: false, ...provide },
  });

let release = () => {};
// The real clock is restored here too, because a gesture test that fails halfway leaves the fake
// one installed.
afterEach(() => {
  vi.useRealTimers();
  release();
});

describe('one element with every gesture', () => {
  const place: Point = [150, 80];
  // The words of a gesture are looked up here. `pause` and `hold` only advance the fake clock, so
  // they need it to be installed. The steps for the control key and the right button ignore the
  // device and use the mouse.
  const steps: Record<string, (device: typeof finger | typeof mouse) => Promise<unknown>> = {
    down: ({ down }) => down(place),
    up: ({ up }) => up(place),
    tremble: ({ move }) => move([152, 81]),
    move: ({ move }) => move([180, 80]),
    pause: async () => vi.advanceTimersByTime(260),
    hold: async () => vi.advanceTimersByTime(560),
    controlDown: () => mouse.down(place, { modifiers: 2 }),
    controlUp: () => mouse.up(place, { modifiers: 2 }),
    rightDown: () => mouse.down(place, { button: 'right' }),
    rightUp: () => mouse.up(place, { button: 'right' }),
  };

  // The last column is the list of events in order, and an empty one means that none may occur. In
  // "down hold up down up", the first release must not add a click to the long press, while the
  // next press counts anew. A hold during the second press of a double click does not make it a
  // long one.
  test.each<[device: string, gesture: string, expected: string]>([
    ['mouse', 'down up', 'click'],
    ['mouse', 'down up down up', 'double'],
    ['mouse', 'down up pause down up', 'click click'],
    ['mouse', 'down tremble hold up', 'long'],
    ['mouse', 'down hold up down up', 'long click'],
    ['mouse', 'down move hold up', ''],
    ['mouse', 'controlDown controlUp', ''],
    ['mouse', 'rightDown hold rightUp', ''],
    ['finger', 'down up', 'click'],
    ['finger', 'down up down up', 'double'],
    ['finger', 'down up down hold up', 'double'],
    ['finger', 'down hold up', 'long'],
    ['finger', 'down move hold up', ''],
  ])('%s: %s', async (device, gesture, expected) => {
    const seen: string[] = [];
    const page = draw(
      make({ tavrinIsOnMobile: device === 'finger' }),
      `<div style="position: fixed; left: 100px; top: 50px; width: 100px; height: 100px"
        tavrin-click="see('click')" tavrin-double-click="see('double')" tavrin-long-click></div>`,
      { see: (name: string) => seen.push(name) },
    );
    page.element.on('tavrin-long-click', () => void seen.push('long'));
    release = page.release;
    // use a fake clock, because a busy machine would turn a double click into two clicks
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
    for (const step of gesture.split(' ')) await steps[step](device === 'finger' ? finger : mouse);
    // The fake clock stands still by itself, so each attempt advances it by 50 ms until delayed
    // events have fired.
    await expect
      .poll(() => {
        vi.advanceTimersByTime(50);
        return seen.join(' ');
      })
      .toBe(expected);
    // and no other events
    vi.useRealTimers();
    // A case without events passes the poll at its first attempt, so this gives a late browser
    // event time to appear.
    await wait(100);
    expect(seen.join(' ')).toBe(expected);
  });
});

describe('links', () => {
  const openInNewTab = vi.fn();
  const normalizeUrl = (url: string) => url;

  test('an element that navigates by script has an href and can be opened in a new tab', () => {
    const url = vi.fn();
    const injector = make({ TavrinUrlService: { openInNewTab, normalizeUrl }, $location: { url } });
    const page = draw(injector, `<a tavrin-href="link" tavrin-href-disabled="isDisabled" go-to-href-on="tavrin-click"><b>x</b></a>`, {
      link: '/c/abc?x=1',
      isDisabled: false,
    });
    release = page.release;
    const other = vi.fn();
    page.element.on('click', other);
    // Returns whether a handler prevented the default action. This only works because the event is
    // cancelable; otherwise `defaultPrevented` would stay false.
    const fire = (type: string, options: MouseEventInit = {}) => {
      const event = new MouseEvent(type, { bubbles: true, cancelable: true, ...options });
      page.element[0].dispatchEvent(event);
      return event.defaultPrevented;
    };

    fire('mouseover');
    expect(page.element.attr('href')).toBe('/c/abc?x=1');
    // The click with the control key is handled entirely by the directive: the browser does not
    // follow the link, and `other` on the same element is not reached.
    expect(fire('click', { ctrlKey: true })).toBe(true);
    expect([openInNewTab.mock.calls, other.mock.calls.length]).toEqual([[['/c/abc?x=1']], 0]);
    page.element.trigger('tavrin-click');
    expect(url).toHaveBeenCalledWith('/c/abc?x=1');

    page.scope.isDisabled = true;
    fire('mouseover');
    fire('click', { ctrlKey: true });
    page.element.trigger('tavrin-click');
    // Both counts are still 1 from the first half, so the disabled link added no call. The hover
    // has also removed the `href` that was set before.
    expect([page.element.attr('href'), openInNewTab.mock.calls.length, url.mock.calls.length]).toEqual([undefined, 1, 1]);
  });

  // Browsers ignore case, leading spaces and line breaks in the scheme of a URL, so comparing the
  // plain text would miss some of these.
  test.each(['javascript:alert(1)', 'JavaScript://x.com/%0aalert(1)', ' java\nscript:alert(1)', 'vbscript:x', 'data:text/html,x', ''])(
    'never opens %j',
    (link) => {
      openInNewTab.mockClear();
      const page = draw(make({ TavrinUrlService: { openInNewTab, normalizeUrl } }), '<a tavrin-href="link" href="/old">x</a>', {
        link,
      });
      release = page.release;
      // The old `href` must be gone after each of these events, since the browser itself could
      // otherwise open it, for example from the context menu.
      for (const type of ['mouseover', 'contextmenu', 'click']) {
        const event = new MouseEvent(type, { bubbles: true, cancelable: true, ctrlKey: true });
        // the test must not follow the previous URL either
        page.element.one(type, () => event.preventDefault());
        page.element[0].dispatchEvent(event);
        expect(page.element.attr('href')).toBeUndefined();
      }
      expect(openInNewTab).not.toHaveBeenCalled();
    },
  );
});

test('only a complete click outside of an element counts, also if a button triggers it', async () => {
  const seen: string[] = [];
  const box = (left: number) => `style="position: fixed; left: ${left}px; top: 50px; width: 40px; height: 40px"`;
  // The boxes are 40 pixels wide, so the clicks below hit the paragraph at 70, `beside` at 120,
  // the menu at 170 and the button at 220.
  const page = draw(
    make(),
    `<div><p ${box(50)} tavrin-on-click-outside="see($event.target.id)" assume-inside=".menu"></p>
      <i id="beside" ${box(100)}></i><i class="menu" ${box(150)}></i><button id="opens" ${box(200)} ng-click="open()"></button><b id="opened"></b></div>`,
    { see: (id: string) => seen.push(id), open: () => page.element.find('#opened')[0].click() },
  );
  release = page.release;
  const click = async (from: number, to = from) => {
    await mouse.move([from, 70]);
    await mouse.down([from, 70]);
    if (to !== from) await mouse.move([to, 70]);
    await mouse.up([to, 70]);
  };
  await click(70);
  await click(170);
  // Pressed inside and released outside, as when selecting text, so it does not count.
  await click(70, 120);
  await click(120);
  // The button clicks `opened` by script within its own click. Only the inner target is reported,
  // not `opens` as well.
  await click(220);
  await expect.poll(() => seen).toEqual(['beside', 'opened']);
});

test('a click that removes an element is not a click outside of it', async () => {
  const seen: string[] = [];
  const page = draw(
    make(),
    `<div><p tavrin-on-click-outside="isClosed = true"></p><p ng-if="!isClosed" tavrin-on-click-outside="see('gone')"></p></div>`,
    { see: (what: string) => seen.push(what) },
  );
  release = page.release;
  await mouse.move([150, 70]);
  await mouse.down([150, 70]);
  await mouse.up([150, 70]);
  // Waiting for the removal proves that the first paragraph has handled the click. Only then does
  // the empty list mean something.
  await expect.poll(() => page.element.find('p').length).toBe(1);
  expect(seen).toEqual([]);
});

describe('dragging users', () => {
  const assigned = vi.fn();
  const load = vi.fn();
  // The source covers 50 to 110 and the target 200 to 260, so a drag from 80 enters the target at
  // 220.
  const place = (left: number) => `style="position: fixed; margin: 0; left: ${left}px; top: 50px; width: 60px; height: 60px"`;
  const open = () => {
    const injector = testInjector({
      modules: ['tavgular', 'kelbro.utils', 'tavrin.ui'],
      provide: {
        globals: { isMobileApp: false },
        mobileAppIsPaused$: ObservableValue(false),
        tavrinIsOnMobile: false,
        TavrinStore: { user: ({ id }: any) => ({ load: () => load(id) }) },
      },
    });
    const page = draw(
      injector,
      `<main tavrin-user-dnd tabindex="-1"><p ${place(50)}><i class="picture" style="display: block; height: 60px" tavrin-user-dnd-source="7">AL</i></p>
        <section ${place(200)} tavrin-user-dnd-target="assigned(user)"></section></main>`,
      { assigned },
    );
    release = page.release;
    // it is a child of the body, so it receives every key
    page.element[0].focus();
    const target = page.element.find('section')[0];
    // Leaves the button pressed, so that a test can look at the page or change something before it
    // releases the mouse.
    const drag = async (...places: number[]) => {
      await mouse.down([80, 80]);
      for (const left of places) await mouse.move([left, 80]);
    };
    // Whether the target is highlighted, and how many pictures exist. A count of 1 means that the
    // source is there and no copy is left.
    return { injector, target, drag, look: () => [target.classList.contains('tavrin-user-dnd-over'), page.element.find('i').length] };
  };

  test('drops a copy of the user on the target, and the source stays in its place', async () => {
    load.mockImplementation(async (id) => ({ id, username: 'ada' }));
    const { injector, target, drag, look } = open();
    await drag(100, 220, 230);
    expect([look()[0], target.querySelectorAll('.tavrin-user-dnd-shadow').length]).toEqual([true, 1]);
    await mouse.up([230, 80]);
    await vi.waitFor(() => expect(assigned.mock.calls).toEqual([[{ id: 7, username: 'ada' }]]));
    expect([look(), target.children.length]).toEqual([[false, 1], 0]);
    // The keyboard is given back shortly after the drop; if it were not, other key listeners would
    // stay blocked.
    await wait(5);
    expect(injector.get('TavrinGlobalEventService').isExclusiveKeyListenerAccessRequested()).toBe(false);
  });

  // After Escape the mouse is still released over the target, so only the cancellation can prevent
  // the assignment. The failing load is set up after hovering, so it affects a load that starts
  // with the drop.
  test.each([
    ['after Escape', async () => pressKey('Escape', 27), 230],
    ['beside every target', async () => mouse.move([400, 80]), 400],
    ['when they cannot be loaded', async () => void load.mockRejectedValue(new Error('offline')), 230],
  ])('does not assign the user %s', async (_name, change, end) => {
    assigned.mockClear();
    const { drag, look } = open();
    await drag(100, 220, 230);
    await wait(5);
    await change();
    await mouse.up([end, 80]);
    await wait(20);
    expect([assigned.mock.calls, look()]).toEqual([[], [false, 1]]);
  });
});
