/*
 * Tests the template directives by their effect on the DOM. Each test draws a small template over
 * observables, changes their values, runs a digest where one is needed and reads the elements.
 * Most tests share one injector and its root scope, so each releases its pages before it ends. The
 * test of the date words builds its own injector, with stubs for the translations and the user's
 * settings, and replaces the clock.
 */
import { expect, test, vi } from 'vitest';
import { jQuery } from '../../framework/jquery';
import { draw, testInjector } from '../../framework/testing';
import '../testing/all';
import { ObservableValue } from '../observableValue';

const injector = testInjector({ modules: ['tavgular'] });
const $rootScope = injector.get('$rootScope') as any;

test('templates update with their observables, without watchers', () => {
  // Returns its argument, so the page shows the name while the calls record which names were read.
  const read = vi.fn((name) => name);
  const user$ = ObservableValue<any>({ name: 'Ada', isHere: true });
  const page = draw(
    injector,
    `<section><b tav-if="user$.isHere" tav-bind="read(user$.name)" tav-class="{here: user$.isHere}" tav-style="{width: 5}"></b>
      <i tav-repeat="letter$ in user$.name.split('') track by index$" tav-bind="letter$"></i></section>`,
    { user$, read },
  );
  const text = () => page.element.text().replace(/\s/g, '');
  // The name appears twice: whole in the first element, then letter by letter from the repeat.
  expect(text()).toBe('AdaAda');
  user$.modify((user) => {
    user.name = 'Bo';
  });
  page.digest();
  expect(text()).toBe('BoBo');
  // The root's count includes the watchers of all scopes below it, so it has to be read while the
  // page is still bound.
  expect($rootScope.$$watchersCount).toBe(0);
  page.release();
  // A binding that survived the release would pass this name to the spy.
  user$.setValue({ name: 'Cy' });
  expect(read).not.toHaveBeenCalledWith('Cy');
});

test('the effect of each value on its element', () => {
  // The values of a case are set one after the other on the same element, and each result is
  // compared with the expected one at the same position. This also shows that the previous value
  // leaves nothing behind: class `a` disappears when its flag turns from 1 to 0.
  const cases: [attribute: string, values: unknown[], read: (element: HTMLElement) => unknown, expected: unknown[]][] = [
    [
      'tav-class="v$"',
      [{ a: 1, b: true, c: 0 }, { a: 0, b: 1 }, ['x', { y: 1 }], false],
      (e) => e.className.replace(/ng-\w+ ?/g, '').trim(),
      ['a b', 'b', 'x y', ''],
    ],
    ['tav-bind="v$"', [null, 0, 'a<b'], (e) => e.textContent, ['', '0', 'a<b']],
    [
      'tav-style="v$"',
      [{ width: 10, height: '5px' }, { width: 7 }, null],
      (e) => e.style.cssText,
      ['width: 10px; height: 5px;', 'width: 7px;', ''],
    ],
    [
      'tav-attr="v$"',
      [{ listId: 5, title: 'T' }, { title: false }, { title: null }],
      (e) => [e.getAttribute('list-id'), e.title],
      [
        ['5', 'T'],
        [null, 'false'],
        [null, ''],
      ],
    ],
    [
      'tav-attr="v$"',
      [{ href: 'https://a.b' }, { href: 'java\nscript:alert(1)' }, { href: 'mailto:a@b.c' }],
      (e) => e.getAttribute('href'),
      ['https://a.b', null, 'mailto:a@b.c'],
    ],
    ['tav-disabled="v$"', [true, false], (e) => e.getAttribute('disabled'), ['disabled', null]],
    ['tav-show="v$"', [true, false], (e) => e.classList.contains('ng-hide'), [false, true]],
    ['tav-hide="v$"', [true, false], (e) => e.classList.contains('ng-hide'), [true, false]],
  ];
  for (const [attribute, values, read, expected] of cases) {
    const v$ = ObservableValue<any>(values[0]);
    const page = draw(injector, `<a ${attribute}></a>`, { v$ });
    const seen = values.map((value) => {
      v$.setValue(value);
      page.digest();
      return read(page.element[0]);
    });
    // The attribute serves as the message, to tell which case has failed.
    expect(seen, attribute).toEqual(expected);
    page.release();
  }
});

test('a condition recreates its block when it becomes true again; a switch shows all matching cases', () => {
  const value$ = ObservableValue<any>(true);
  const ended = vi.fn();
  const condition = draw(injector, `<p><b tav-if="value$" ng-init="follow(this)">here</b></p>`, {
    value$,
    // `this` in the template is the scope of the copy, so `ended` counts how many copies have been
    // destroyed.
    follow: (scope: any) => scope.$on('$destroy', ended),
  });
  const first = condition.element.find('b')[0];
  value$.setValue(1);
  condition.digest();
  // `true` and 1 are equally true, so the node must be the same one and not a new copy.
  expect(condition.element.find('b')[0]).toBe(first);
  value$.setValue(0);
  condition.digest();
  expect([condition.element.text(), ended.mock.calls.length]).toEqual(['', 1]);
  value$.setValue(2);
  condition.digest();
  // A new copy is made from the template; the removed node does not come back.
  expect(condition.element.find('b')[0]).not.toBe(first);
  condition.release();

  const choice = draw(
    injector,
    `<p tav-switch="value$"><b tav-switch-when="a|b" tav-switch-when-separator="|">ab</b><b tav-switch-when="2">two</b><b tav-switch-when="a">a</b><b tav-switch-default>none</b></p>`,
    { value$ },
  );
  const texts = ['a', 'b', 2, null].map((value) => {
    value$.setValue(value);
    choice.digest();
    return choice.element.text();
  });
  // The value "a" matches both "a|b" and "a", which gives "ab" and "a" in template order. The
  // number 2 matches the text "2", and null has no case of its own, so the default appears.
  expect(texts).toEqual(['aba', 'ab', 'two', 'none']);
  choice.release();
});

test('an asynchronous text ignores outdated results', () => {
  const $q = injector.get('$q');
  const slow = $q.defer<string>();
  const value$ = ObservableValue<any>(slow.promise);
  const page = draw(injector, '<p tav-bind-async="value$"></p>', { value$ });
  value$.setValue($q.resolve('new'));
  page.digest();
  // The first promise resolves last, when the observable already holds another one.
  slow.resolve('old');
  page.digest();
  expect(page.element.text()).toBe('new');
  value$.setValue(null);
  page.digest();
  expect(page.element.text()).toBe('');
  page.release();
});

test('binds fields and observables in both directions', () => {
  const text$ = ObservableValue('a');
  const ticked$ = ObservableValue<boolean | undefined>(false);
  const told = vi.fn();
  text$.onChange(told);
  const page = draw(injector, '<p><input tav-model="text$"><input type="checkbox" tav-model="ticked$"></p>', { text$, ticked$ });
  const [field, box] = page.element.find('input').get() as HTMLInputElement[];
  text$.setValue('b');
  // No digest has run here: the field must follow the observable immediately.
  expect(field.value).toBe('b');
  field.value = 'typed';
  jQuery(field).trigger('input');
  // One call comes from setting "b" and one from typing, so the typed text must not be reported
  // twice.
  expect([text$.getValue(), told.mock.calls.length]).toEqual(['typed', 2]);
  box.click();
  expect(ticked$.getValue()).toBe(true);
  ticked$.setValue(undefined);
  // A missing value shows as an unticked box.
  expect(box.checked).toBe(false);
  page.release();
});

test('elements can have data and be referenced by observables', () => {
  const row$ = ObservableValue({ id: 1 });
  const element$ = ObservableValue<any>();
  const page = draw(injector, '<p tav-data="{row: row$, fixed: 2}" tav-ref="element$"></p>', { row$, element$ });
  expect(element$.getValue()[0]).toBe(page.element[0]);
  // The path leads through the observable into its value, without a call of `getValue`.
  expect(page.element.tavData('row.id')).toBe(1);
  row$.setValue({ id: 3 });
  // The data is current without a digest, and plain values stay next to those from observables.
  expect(page.element.tavData()).toEqual({ row: { id: 3 }, fixed: 2 });
  expect(jQuery('<p>').tavData('row')).toBe(undefined);
  page.scope.$destroy();
  // The reference is cleared with the scope, so that nobody keeps using an element that has gone.
  expect(element$.getValue()).toBe(null);
  page.release();
});

test('words for near days follow midnight while the screen is open', () => {
  // The stub returns the translation key itself, so the expected texts below are keys.
  const withDates = testInjector({
    modules: ['tavgular', 'kelbro.utils'],
    provide: {
      $translate: { instant: (id: string) => id },
      AuthenticationService: { getUserSettings: () => ({ dateFormat: 'DD.MM.YYYY', timeFormat: 'HH:mm' }) },
    },
  });
  // Months count from zero, so this is 15 May at ten o'clock. The fake clock must be in place
  // before the page is drawn, or the interval would be started on the real one.
  vi.useFakeTimers({ now: new Date(2024, 4, 15, 10), toFake: ['Date', 'setInterval', 'clearInterval'] });
  const { element, digest, release } = draw(withDates, '<i tav-bind="date$ | dateLocaleHumanized:false"></i>', {
    date$: ObservableValue(new Date()),
  });
  expect(element.text()).toBe('DATE_AND_TIME.TODAY');
  // Moving the system time fires no timers. The step of ten seconds that follows equals the
  // interval at which the day is checked, so the new date is noticed then.
  vi.setSystemTime(new Date(2024, 4, 16, 0, 1));
  vi.advanceTimersByTime(10_000);
  digest();
  expect(element.text()).toBe('DATE_AND_TIME.YESTERDAY');
  // The page goes while the timers are still fake, so an interval is cleared by the clock that
  // started it.
  release();
  vi.useRealTimers();
});
