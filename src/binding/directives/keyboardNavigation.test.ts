import { afterEach, describe, expect, test, vi } from 'vitest';
import { draw, testInjector } from '../../framework/testing';
import { wait } from '../../shared/utils/wait';
import '../testing/all';
import { ObservableValue } from '../observableValue';
import { pressKey } from '../testing/devices';

const injector = testInjector({
  modules: ['tavgular', 'kelbro.utils'],
  provide: { globals: { isMobileApp: false }, mobileAppIsPaused$: ObservableValue(false), tavrinIsOnMobile: false },
});

let release = () => {};
afterEach(() => release());

const keyCodes: Record<string, number> = { Tab: 9, Enter: 13, ' ': 32, ArrowLeft: 37, ArrowUp: 38, ArrowRight: 39, ArrowDown: 40 };
async function press(keys: string) {
  for (const key of keys.split(' ')) {
    const parts = key.split('+');
    const name = parts.pop()!.replace('Space', ' ');
    await pressKey(name, keyCodes[name] ?? name.toUpperCase().charCodeAt(0), Object.fromEntries(parts.map((modifier) => [modifier, true])));
  }
}
const focused = () => document.activeElement?.id;

describe('in a list of rows', () => {
  const rows = `<div tavrin-keyboard-navigation="{ autofocus: false }">
    <section tvn-group><a id="a1" tvn-item>A1</a><a id="a2" tvn-item>A2</a></section>
    <section tvn-group></section>
    <section tvn-group>
      <p tvn-item tvn-delegate-focus><input id="text" type="text" value="abc" /></p>
      <p tvn-item tvn-delegate-focus><input id="number" type="number" value="5" /></p>
      <p tvn-item tvn-delegate-focus="focusNote()"><i id="note" contenteditable="true">hi<br></i></p>
      <p tvn-item tvn-delegate-focus tvn-focus-next-on-enter><input id="next" type="text" /></p>
      <p tvn-item tvn-delegate-focus></p>
    </section>
    <a id="last" tvn-group tvn-item>last</a>
  </div>`;

  test.each<[from: string, caret: number | null, keys: string, to: string]>([
    ['a1', null, 'ArrowDown', 'a2'],
    ['a1', null, 'ArrowUp', 'last'],
    ['last', null, 'ArrowRight', 'a1'],
    ['a2', null, 'ArrowLeft', 'a1'],
    ['a2', null, 'Tab', 'text'],
    ['a2', null, 'Tab Tab Tab', 'a1'],
    ['a1', null, 'shift+Tab', 'last'],
    ['a1', null, 'ctrl+ArrowDown', 'a1'],
    ['a1', null, 'meta+ArrowDown', 'a1'],
    ['text', 1, 'ArrowUp', 'text'],
    ['text', 0, 'ArrowUp', 'a2'],
    ['text', 2, 'ArrowRight', 'text'],
    ['text', 3, 'ArrowRight', 'number'],
    ['number', null, 'ArrowUp ArrowDown ArrowLeft ArrowRight', 'number'],
    ['note', 1, 'ArrowDown', 'note'],
    ['note', 2, 'ArrowDown', 'next'],
    ['note', 0, 'ArrowUp', 'number'],
    ['text', 3, 'Enter', 'text'],
    ['note', 0, 'Tab', 'last'],
  ])('from %s (caret %s) %s leads to %s', async (from, caret, keys, to) => {
    const page = draw(injector, rows, { focusNote: () => document.getElementById('note')!.focus() });
    release = page.release;
    const element = document.getElementById(from) as HTMLInputElement;
    element.focus();
    if (caret !== null && element.setSelectionRange) element.setSelectionRange(caret, caret);
    else if (caret !== null) document.getSelection()!.collapse(element.firstChild, caret);
    await press(keys);
    expect(focused()).toBe(to);
  });

  test('Enter moves to the next row, also if that has no field', async () => {
    release = draw(injector, rows).release;
    document.getElementById('next')!.focus();
    await press('Enter');
    expect(focused()).toBe('next');
    await press('ArrowDown');
    expect(focused()).toBe('last');
  });
});

test('Enter and Space run the action of the row, or type in fields', async () => {
  const did = vi.fn();
  const page = draw(
    injector,
    `<div tavrin-keyboard-navigation><div tvn-group>
      <a id="plain" tvn-item ng-click="did('click')">x</a>
      <a id="own" tvn-item tvn-action="did('action')" ng-click="did('wrong')">x</a>
      <p tvn-item tvn-delegate-focus ng-click="did('row')"><button id="button" ng-click="did('button')">x</button></p>
      <p tvn-item tvn-delegate-focus><input id="field" type="text" /></p>
    </div></div>`,
    { did },
  );
  release = page.release;
  for (const id of ['plain', 'own', 'button', 'field']) {
    document.getElementById(id)!.focus();
    await press('Enter Space');
  }
  document.getElementById('plain')!.focus();
  await press('ctrl+Enter shift+Space');
  expect(did.mock.calls.flat()).toEqual(['click', 'click', 'action', 'action', 'button', 'row', 'button', 'row']);
  expect(document.querySelector<HTMLInputElement>('#field')!.value).toBe(' ');
});

test('without wrapping, Tab also reaches elements outside of groups, and leaves the container at its ends', async () => {
  release = draw(
    injector,
    `<div><button id="before">x</button>
      <div tavrin-keyboard-navigation="{ wraps: false, autofocus: false }">
        <p tvn-group><a id="a1" tvn-item>1<button id="a1menu">x</button></a><a id="a2" tvn-item>2<button>x</button></a></p>
        <div id="own" contenteditable="true">A text of several lines with a <a href="/">link</a></div>
        <p tvn-group><a id="b1" tvn-item>1</a><a id="b2" tvn-item>2</a><span id="b3" tabindex="-1">3</span></p>
      </div>
    <button id="after">x</button></div>`,
  ).release;
  document.getElementById('before')!.focus();
  const visited = [];
  for (const key of ['Tab', 'Tab', 'Tab', 'Tab', 'Tab', 'shift+Tab', 'shift+Tab', 'shift+Tab', 'shift+Tab']) {
    await press(key);
    visited.push(focused());
  }
  expect(visited).toEqual(['a1', 'a1menu', 'own', 'b1', 'after', 'b2', 'own', 'a1', 'before']);
  for (const [key, next] of [
    ['Tab', 'after'],
    ['shift+Tab', 'own'],
  ]) {
    document.getElementById('b3')!.focus();
    await press(key);
    expect(focused()).toBe(next);
  }
});

test('with nested containers, only the innermost one moves the focus', async () => {
  release = draw(
    injector,
    `<div tavrin-keyboard-navigation="{ autofocus: false }"><div tvn-group>
      <a id="outer1" tvn-item>1</a>
      <div tavrin-keyboard-navigation="{ autofocus: false }"><p tvn-group><a id="inner1" tvn-item>1</a><a id="inner2" tvn-item>2</a></p></div>
      <a id="outer2" tvn-item>2</a>
    </div></div>`,
  ).release;
  document.getElementById('inner2')!.focus();
  await press('ArrowDown');
  expect(focused()).toBe('inner1');
  document.getElementById('outer2')!.focus();
  await press('ArrowDown');
  expect(focused()).toBe('outer1');
});

test.each<[configuration: string, steps: (string | null)[]]>([
  ['', ['second', null]],
  ['{ continuousAutofocus: true }', ['second', 'late']],
  ['{ autofocus: false }', [null, null]],
])('the first rendered item receives the focus: %s', async (configuration, steps) => {
  const page = draw(
    injector,
    `<div tavrin-keyboard-navigation="${configuration}" tvn-group>
      <a id="late" ng-if="step > 2" tvn-item>x</a><a ng-if="step > 0" tvn-item tvn-autofocus="false">x</a>
      <a id="second" ng-if="step > 1" tvn-item>x</a><a id="third" ng-if="step > 0" tvn-item>x</a></div>`,
    { step: 0 },
  );
  release = page.release;
  const drawStep = async (step: number, milliseconds: number) => {
    page.scope.step = step;
    page.digest();
    await wait(milliseconds);
  };
  await drawStep(1, 50);
  await drawStep(2, 130);
  const seen = [focused() || null];
  (document.activeElement as HTMLElement).blur();
  await drawStep(3, 130);
  expect([...seen, focused() || null]).toEqual(steps);
});

test('the first item does not take the focus while a form that the user has just filled in is sent', async () => {
  release = draw(injector, `<div tavrin-keyboard-navigation><input id="password"><a tvn-group tvn-item>English</a></div>`).release;
  const field = document.getElementById('password')!;
  field.focus();
  field.blur();
  await wait(130);
  expect(document.activeElement).toBe(document.body);
});

test.each([
  ['tavrin-ui-dialog-window--modal', 'slider'],
  ['tavrin-ui-dialog-window--dropdown', 'row'],
])('in %s, the down arrow on a control that is no item leads to the %s', async (mode, next) => {
  release = draw(
    injector,
    `<div class="${mode}"><div tavrin-keyboard-navigation="{ wraps: false }">
      <b id="slider" tvn-group tvn-item></b><button id="row">x</button></div></div>`,
  ).release;
  document.getElementById('row')!.focus();
  await press('ArrowDown');
  // a dropdown moves on from here
  expect(focused()).toBe(next);
});
