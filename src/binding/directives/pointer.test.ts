import { afterEach, describe, expect, test, vi } from 'vitest';
import { draw, testInjector } from '../../framework/testing';
import '..';
import { ObservableValue } from '../observableValue';
import { finger, mouse, type Point } from '../testing/devices';

const wait = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds));

const make = (provide: object = {}) =>
  testInjector({
    modules: ['tavgular', 'kelbro.utils'],
    provide: { globals: { isMobileApp: false }, mobileAppIsPaused$: ObservableValue(false), tavrinIsOnMobile: false, ...provide },
  });

let release = () => {};
afterEach(() => release());

describe('one element with every gesture', () => {
  const place: Point = [150, 80];
  const steps: Record<string, (device: typeof finger | typeof mouse) => Promise<unknown>> = {
    down: ({ down }) => down(place),
    up: ({ up }) => up(place),
    tremble: ({ move }) => move([152, 81]),
    move: ({ move }) => move([180, 80]),
    pause: () => wait(260),
    hold: () => wait(560),
    controlDown: () => mouse.down(place, { modifiers: 2 }),
    controlUp: () => mouse.up(place, { modifiers: 2 }),
    rightDown: () => mouse.down(place, { button: 'right' }),
    rightUp: () => mouse.up(place, { button: 'right' }),
  };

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
    for (const step of gesture.split(' ')) await steps[step](device === 'finger' ? finger : mouse);
    await wait(350);
    expect(seen.join(' ')).toBe(expected);
  });
});

describe('links', () => {
  const openInNewTab = vi.fn();
  const normalizeUrl = (url: string) => url;

  test('an element that navigates by script is a link for whoever wants one', () => {
    const url = vi.fn();
    const injector = make({ TavrinUrlService: { openInNewTab, normalizeUrl }, $location: { url } });
    const page = draw(injector, `<a tavrin-href="address" tavrin-href-disabled="isDisabled" go-to-href-on="tavrin-click"><b>x</b></a>`, {
      address: '/c/abc?x=1',
      isDisabled: false,
    });
    release = page.release;
    const other = vi.fn();
    page.element.on('click', other);
    const fire = (type: string, options: MouseEventInit = {}) => {
      const event = new MouseEvent(type, { bubbles: true, cancelable: true, ...options });
      page.element[0].dispatchEvent(event);
      return event.defaultPrevented;
    };

    fire('mouseover');
    expect(page.element.attr('href')).toBe('/c/abc?x=1');
    expect(fire('click', { ctrlKey: true })).toBe(true);
    expect([openInNewTab.mock.calls, other.mock.calls.length]).toEqual([[['/c/abc?x=1']], 0]);
    page.element.trigger('tavrin-click');
    expect(url).toHaveBeenCalledWith('/c/abc?x=1');

    page.scope.isDisabled = true;
    fire('mouseover');
    fire('click', { ctrlKey: true });
    page.element.trigger('tavrin-click');
    expect([page.element.attr('href'), openInNewTab.mock.calls.length, url.mock.calls.length]).toEqual([undefined, 1, 1]);
  });

  test.each(['javascript:alert(1)', 'JavaScript://x.com/%0aalert(1)', ' java\nscript:alert(1)', 'vbscript:x', 'data:text/html,x', ''])(
    'nobody follows %j',
    (address) => {
      openInNewTab.mockClear();
      const page = draw(make({ TavrinUrlService: { openInNewTab, normalizeUrl } }), '<a tavrin-href="address" href="/old">x</a>', {
        address,
      });
      release = page.release;
      for (const type of ['mouseover', 'contextmenu', 'click']) {
        const event = new MouseEvent(type, { bubbles: true, cancelable: true, ctrlKey: true });
        // the old address must not be followed by the test either
        page.element.one(type, () => event.preventDefault());
        page.element[0].dispatchEvent(event);
        expect(page.element.attr('href')).toBeUndefined();
      }
      expect(openInNewTab).not.toHaveBeenCalled();
    },
  );
});

test('a user is dragged onto whoever takes one, and Escape takes it back', async () => {
  const handlers: Record<string, (...values: any[]) => void> = {};
  let options: any;
  const drake: any = {
    on(name: string, handler: () => void) {
      handlers[name] = handler;
      return drake;
    },
    cancel: vi.fn(),
    destroy: vi.fn(),
  };
  const load = vi.fn(async () => ({ id: 7, username: 'ada' }));
  const assigned = vi.fn();
  const injector = make({
    makeDrake: (_containers: unknown, given: unknown) => {
      options = given;
      return drake;
    },
    TavrinStore: { user: ({ id }: any) => ({ load: () => load().then((user) => ({ ...user, id })) }) },
  });
  const page = draw(
    injector,
    `<main tavrin-user-dnd><p><i class="picture" tavrin-user-dnd-source="7"></i><i></i></p><section tavrin-user-dnd-target="assigned(user)"></section></main>`,
    { assigned },
  );
  release = page.release;
  const [people, target] = [page.element.find('p')[0], page.element.find('section')[0]];
  const picture = people.children[0];
  const containers = () => [people, target].filter((element) => options.isContainer(element));
  expect([containers(), [...people.children].map((item) => options.moves(item))]).toEqual([[people], [true, false]]);

  handlers.drag(picture, people);
  await wait(5);
  expect(containers()).toEqual([target]);
  page.element.trigger(Object.assign(new (page.element as any).constructor.Event('keydown'), { keyCode: 27 }));
  expect(drake.cancel).toHaveBeenCalledWith(true);

  handlers.over(picture, target, people);
  expect([target.className, target.children.length]).toEqual(['tavrin-user-dnd-target tavrin-user-dnd-over', 1]);
  handlers.out();
  expect([target.className, target.children.length]).toEqual(['tavrin-user-dnd-target', 0]);

  const copy = picture.cloneNode() as Element;
  target.append(copy);
  handlers.drop(copy, target, people);
  handlers.dragend();
  await wait(5);
  expect([assigned.mock.calls, target.children.length]).toEqual([[[{ id: 7, username: 'ada' }]], 0]);
  expect(injector.get('TavrinGlobalEventService').isExclusiveKeyListenerAccessRequested()).toBe(false);
});
