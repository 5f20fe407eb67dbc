import { afterEach, expect, test, vi } from 'vitest';
import { draw, testInjector } from '../../framework/testing';
import { wait } from '../../shared/utils/wait';
import '../testing/all';
import '../../ui/shortcuts';
import { ObservableValue } from '../observableValue';

const make = (provide: object = {}) =>
  testInjector({
    modules: ['tavgular', 'kelbro.utils', 'tavrin.shortcut'],
    provide: { globals: { isMobileApp: false }, mobileAppIsPaused$: ObservableValue(false), tavrinIsOnMobile: false, ...provide },
  });
const injector = make();

let release = () => {};
afterEach(() => release());

const fire = (target: Element | Window, type: string, values: object = {}) => {
  const event = Object.assign(new Event(type, { bubbles: true, cancelable: true }), values);
  target.dispatchEvent(event);
  return event.defaultPrevented;
};

test('simple directives', () => {
  const did = vi.fn();
  const page = draw(
    injector,
    `<div>
      <a href="/x" tavrin-click="did($event.type)" tavrin-transform-click></a>
      <b tavrin-lazy-title="title"></b>
      <img tavrin-img-on-load="did('load')" tavrin-img-on-error="did($event.type)">
      <button keep-current-focus></button>
      <a class="dragged" tavrin-prevent-native-link-drag><i></i></a>
      <p ng-repeat="row in rows" tavrin-emit-on-last-repeat-element-rendered></p>
    </div>`,
    { did, title: 'first', rows: [] },
  );
  release = page.release;
  const find = (selector: string) => page.element.find(selector)[0];

  expect([fire(find('a'), 'click'), did.mock.lastCall]).toEqual([true, ['click']]);
  page.scope.title = 'second';
  fire(find('b'), 'mouseover');
  expect(find('b').title).toBe('second');
  for (const type of ['load', 'error']) {
    find('img').dispatchEvent(new Event(type));
    expect(did.mock.lastCall).toEqual([type]);
  }
  expect([find('button'), find('.dragged i'), find('b')].map((element) => fire(element, 'mousedown'))).toEqual([true, true, false]);

  const rendered = vi.fn();
  page.scope.$on('tavrin-repeat-rendered', rendered);
  page.scope.rows = [1, 2, 3];
  page.digest();
  expect(rendered).toHaveBeenCalledTimes(1);
});

test('the submit shortcut of a dialog clicks its enabled buttons', () => {
  const did = vi.fn();
  const page = draw(
    injector,
    `<form on-modal-submit-shortcut="did('form')">
      <button modal-submit-button ng-click="did('on')"></button><button modal-submit-button disabled ng-click="did('off')"></button></form>`,
    { did },
  );
  release = page.release;
  page.scope.$broadcast('tavrin-modal-submit-shortcut');
  expect(did.mock.calls.flat().sort()).toEqual(['form', 'on']);
});

test('the view that was opened last receives the keys that it supports', async () => {
  const [enter, letter] = [{ keyCode: 13 }, { keyCode: 65 }];
  const shortcut = (keyCode: number) => ({ shortcuts: [{ action: `KEY_${keyCode}`, variants: [{ keyCode, direction: 1 }] }] });
  const withShortcuts = make({
    ShortcutService: {
      shortcutsByView: { below: { shortcuts: [...shortcut(13).shortcuts, ...shortcut(65).shortcuts] }, above: shortcut(13) },
      eventMatchesShortcutVariant: (event: any, variant: any) => event.keyCode === variant.keyCode,
    },
  });
  const did = vi.fn();
  const open = (name: string) =>
    draw(
      withShortcuts,
      `<div tavrin-shortcuts get-shortcut-scope="name" should-propagate-events-further="passesOn" on-shortcut="did(name, shortcutAction.type, event.keyCode)"></div>`,
      { name, did },
    );
  const press = async () => {
    await wait();
    did.mockClear();
    for (const key of [enter, letter]) fire(window, 'keydown', key);
    return did.mock.calls;
  };

  const below = open('below');
  const above = open('above');
  expect(await press()).toEqual([
    ['above', 'KEY_13', 13],
    ['below', 'KEY_65', 65],
  ]);
  above.scope.passesOn = false;
  expect(await press()).toEqual([
    ['above', 'KEY_13', 13],
    ['above', 'DEFAULT', 65],
  ]);
  above.release();
  expect(await press()).toEqual([
    ['below', 'KEY_13', 13],
    ['below', 'KEY_65', 65],
  ]);
  below.release();
  expect(await press()).toEqual([]);
});
