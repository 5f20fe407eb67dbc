/*
 * Checks that repeated rows follow their collection while elements, scopes and focus survive as
 * far as possible. Most tests draw a list, keep references to its elements, replace the collection
 * and run a digest, then compare both the texts and the identity of the elements. Mutation
 * observers show which nodes really moved, which the final texts cannot tell. The injector is
 * shared by all tests, so each page is released at the end of its test.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { jQuery } from '../../framework/jquery';
import { draw, testInjector } from '../../framework/testing';
import '../testing/all';
import { ObservableValue } from '../observableValue';
import { keepRowsInOrder } from './lateOrder';
import { findStaying } from './repeatBlocks';
import { parseRepeatExpression } from './repeatExpression';

/**
 * Transitions count as finished at once, so animated lists do not wait for the browser.
 */
const injector = testInjector({
  modules: ['tavgular'],
  provide: { $log: { error: () => {}, warn: () => {} }, TavrinGlobalEventService: { awaitTransitionEnd: () => Promise.resolve() } },
});
let logged: ReturnType<typeof vi.spyOn>;
// A new spy for each test, so that the first recorded call is an error of that test. The returned
// function is the cleanup.
beforeEach(() => {
  logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  return () => logged.mockRestore();
});

/**
 * Creates new objects on every call, so rows with the same id can only be matched by `track by`,
 * not by identity.
 */
const rows = (ids: (string | number)[]) => ids.map((id) => ({ id, title: `Row ${id}` }));
const textsOf = (element: JQuery) =>
  element
    .find('li')
    .get()
    .map((row) => row.textContent);

test.each(['tav-repeat', 'tav-repeat-v2'])(
  '%s over 5,000 rows keeps unchanged elements, typed text and the focus, and moves as few elements as possible',
  (name) => {
    const ids = Array.from({ length: 5000 }, (_, index) => index);
    const rows$ = ObservableValue(rows(ids));
    const page = draw(injector, `<ul><li ${name}="row$ in rows$ track by row$.id"><input tav-attr="{title: row$.title}"></li></ul>`, {
      rows$,
    });
    const inputs = page.element.find('input').get() as HTMLInputElement[];
    const scopes = inputs.map((input) => (jQuery(input) as any).scope());
    inputs[3000].value = 'typed';
    inputs[3000].focus();
    const changed: Node[] = [];
    const observer = new MutationObserver((records) => {
      for (const { addedNodes, removedNodes } of records) changed.push(...addedNodes, ...removedNodes);
    });
    observer.observe(page.element[0], { childList: true });

    // move the first row to the end and the focused one up by three, remove a row and add one
    const next = ids.slice(1).filter((id) => id !== 4000 && id !== 3000);
    // The order becomes 2996, 3000, 2997, 2998, 2999, 3001. Moving row 3000 alone would be the
    // shortest way but would lose its focus, so its three neighbours have to move behind it.
    next.splice(next.indexOf(2997), 0, 3000);
    next.push(0, 5000);
    rows$.setValue(rows(next));
    page.digest();

    const after = page.element.find('input').get() as HTMLInputElement[];
    expect(after.map((input) => input.title)).toEqual(next.map((id) => `Row ${id}`));
    // The last id, 5000, is left out because it has no earlier element. Ids equal the old indexes,
    // so `inputs[id]` is the element that the row had at first.
    expect(next.slice(0, -1).every((id, index) => after[index] === inputs[id])).toBe(true);
    expect(next.slice(0, -1).every((id, index) => (jQuery(after[index]) as any).scope() === scopes[id])).toBe(true);
    expect(document.activeElement).toBe(inputs[3000]);
    expect(inputs[3000].value).toBe('typed');
    // three neighbours of the focused row and the first row were moved, with their end markers; one row was added, and one removed
    for (const record of observer.takeRecords()) changed.push(...record.addedNodes, ...record.removedNodes);
    // A move is recorded as one removal and one addition, so four moved rows give 8, and the new
    // and the removed row add one each. End markers are not HTML elements and are filtered out.
    expect(changed.filter((node) => node instanceof HTMLElement)).toHaveLength(4 * 2 + 2);
    page.release();
  },
);

test.each([
  ['tav-repeat', 'by a list of equal numbers', [1, 2], [1, 1]],
  ['tav-repeat-v2', 'by a list of equal numbers', [1, 2], [1, 1]],
])('%s does not change the page if there are duplicate keys', (name, _case, before, after) => {
  const list$ = ObservableValue(before);
  const page = draw(injector, `<ul><li ${name}="item$ in list$" tav-bind="item$"></li></ul>`, { list$ });
  const elements = page.element.find('li').get();
  list$.setValue(after);
  page.digest();
  // The rejected update leaves the earlier rows as they were, instead of showing a part of the new
  // list.
  expect(textsOf(page.element)).toEqual(['1', '2']);
  expect(String(logged.mock.calls[0])).toContain('Duplicates in a repeater are not allowed.');
  // and continues from there
  list$.setValue([2, 1]);
  page.digest();
  // The same two elements in reverse order show that the failed update did not damage the record
  // of existing rows.
  expect(page.element.find('li').get()).toEqual(elements.toReversed());
  page.release();
});

test('rows have their index, and their scopes are destroyed with them', () => {
  const rows$ = ObservableValue(rows(['A', 'B', 'C']));
  const ended: string[] = [];
  const page = draw(
    injector,
    `<ul><li tav-repeat="(key$, row$) in rows$ as all track by row$.id" ng-init="follow(this)"
      tav-bind="[key$, row$.id, index$, first$, middle$, last$].join(' ')"></li></ul>`,
    {
      rows$,
      // The item must still be readable while the scope is being destroyed.
      follow: (scope: any) => scope.$on('$destroy', () => ended.push(scope.row$.getValue().id)),
    },
  );
  expect(textsOf(page.element)).toEqual(['0 A 0 true false false', '1 B 1 false true false', '2 C 2 false false true']);
  rows$.setValue(rows(['C', 'A']));
  page.digest();
  // Row C moves from index 2 to 0, so a row that is kept must also get new values for `first$` and
  // `last$`.
  expect(textsOf(page.element)).toEqual(['0 C 0 true false false', '1 A 1 false false true']);
  expect(ended).toEqual(['B']);
  expect(page.scope.all).toHaveLength(2);
  // A missing collection counts as an empty one and removes all rows.
  rows$.setValue(null as any);
  page.digest();
  expect(textsOf(page.element)).toEqual([]);
  page.release();
});

test('iterates over the keys of an object; only the first version skips names that begin with $', () => {
  const record$ = ObservableValue({ a: 1, $b: 2 });
  for (const [name, expected] of [
    ['tav-repeat', ['a=1']],
    ['tav-repeat-v2', ['a=1', '$b=2']],
  ] as const) {
    const page = draw(injector, `<ul><li ${name}="(key$, value$) in record$" tav-bind="key$ + '=' + value$"></li></ul>`, { record$ });
    expect(textsOf(page.element)).toEqual(expected);
    page.release();
  }
});

// While its condition is false, row A has no `li`, but its place before B must be remembered.
// After the swap, the element created by the condition has to move along with its row.
test('a row with its own condition stays in its place', () => {
  const rows$ = ObservableValue(rows(['A', 'B']));
  const shown$ = ObservableValue(false);
  const markup = `<ul><li tav-repeat="row$ in rows$ track by row$.id" tav-if="shown$ || row$.id !== 'A'" tav-bind="row$.id"></li></ul>`;
  const page = draw(injector, markup, { rows$, shown$ });
  expect(textsOf(page.element)).toEqual(['B']);
  shown$.setValue(true);
  page.digest();
  expect(textsOf(page.element)).toEqual(['A', 'B']);
  rows$.setValue(rows(['B', 'A']));
  page.digest();
  expect(textsOf(page.element)).toEqual(['B', 'A']);
  page.release();
});

test('a recycled row reuses the element and the scope', () => {
  const rows$ = ObservableValue(rows(['A', 'B']));
  const page = draw(injector, `<ul><li tav-repeat-v2="row$ in rows$ track by row$.id" tav-repeat-recycle tav-bind="row$.id"></li></ul>`, {
    rows$,
  });
  const [, second] = page.element.find('li').get();
  rows$.setValue(rows(['A', 'C']));
  page.digest();
  expect(textsOf(page.element)).toEqual(['A', 'C']);
  // C is a new key, but it takes over the element of B, whose key has disappeared.
  expect(page.element.find('li').get(1)).toBe(second);

  // all rows change, as after scrolling far, and no element has to move
  const before = page.element.find('li').get();
  rows$.setValue(rows(['X', 'Y']));
  page.digest();
  expect(textsOf(page.element)).toEqual(['X', 'Y']);
  expect(page.element.find('li').get()).toEqual(before);
  page.release();
});

test('rows recycled by scrolling are positioned immediately, and reordered in the DOM when scrolling ends or a drag starts', async () => {
  const rows$ = ObservableValue(rows([...'ABCDE']));
  const markup = `<ul style="display: flex; flex-direction: column"><li tav-repeat-v2="row$ in rows$ track by row$.id" tav-repeat-recycle tav-bind="row$.id"></li></ul>`;
  const page = draw(injector, markup, { rows$ });
  const moved: Node[] = [];
  const observer = new MutationObserver((records) => moved.push(...records.flatMap(({ addedNodes }) => [...addedNodes])));
  const scrollTo = (ids: string) => {
    observer.takeRecords();
    observer.observe(page.element.find('li')[0].parentNode!, { childList: true });
    rows$.setValue(rows([...ids]));
    page.digest();
    // Records are taken before the observer could deliver them, so an empty list proves that the
    // digest moved no node. The new order can only come from the styles.
    expect(observer.takeRecords()).toEqual([]);
    observer.disconnect();
    const shown = page.element
      .find('li')
      .get()
      .toSorted((one, other) => one.offsetTop - other.offsetTop);
    expect(shown.map((row) => row.textContent).join('')).toBe(ids);
  };
  scrollTo('CDEFG');
  scrollTo('FGHIJ');
  scrollTo('BCDEF');
  // The DOM follows only after a rest of 200 ms and a few rows at a time, so it has to be polled.
  // The `order` styles are cleared once the last row is in place.
  await expect.poll(() => textsOf(page.element).join('')).toBe('BCDEF');
  expect(
    page.element
      .find('li')
      .get()
      .map(({ style }) => style.order),
  ).toEqual(['', '', '', '', '']);

  scrollTo('DEFGH');
  // Starting a drag sorts all waiting rows at once, without the limit per frame, so the next line
  // needs no waiting.
  const release = keepRowsInOrder(page.element.find('li')[0]);
  expect(textsOf(page.element).join('')).toBe('DEFGH');
  rows$.setValue(rows([...'FGHIJ']));
  page.digest();
  // During the drag, an update moves the nodes within the digest instead of postponing it.
  expect(textsOf(page.element).join('')).toBe('FGHIJ');
  // Drags are counted for the whole module, so without this call later lists could not postpone
  // their moves.
  release();
  page.release();
});

test('changes during an animation cause one more animation, with the latest collection', async () => {
  const rows$ = ObservableValue(rows(['A', 'B', 'C']));
  const page = draw(injector, `<ul><li tav-repeat-v2="row$ in rows$ track by row$.id" tav-repeat-animate tav-bind="row$.id"></li></ul>`, {
    rows$,
  });
  const orders = new Set<string>();
  const observer = new MutationObserver(() => orders.add(textsOf(page.element).join('')));
  observer.observe(page.element[0], { childList: true });
  // The first change starts an animation, and the other three arrive before it ends. CBA and ACB
  // are therefore never shown.
  for (const order of ['BAC', 'CBA', 'ACB', 'CAB']) rows$.setValue(rows([...order]));
  await vi.waitFor(() => expect(textsOf(page.element).join('')).toBe('CAB'));
  expect([...orders]).toEqual(['BAC', 'CAB']);
  page.release();
});

test('moves as few blocks as possible', () => {
  // An entry of `oldPositions` is the earlier index of the block that is now at this place, or -1
  // for a new one. Blocks can stay if their old positions increase: in 3, 0, 1, 2 the last three
  // do. If index 0 is fixed, nothing after the 3 is larger, so it stays alone.
  const cases: [oldPositions: number[], fixed: number | undefined, staying: number[]][] = [
    [[1, 2, 3, 0], undefined, [0, 1, 2]],
    [[3, 0, 1, 2], undefined, [1, 2, 3]],
    [[3, 0, 1, 2], 0, [0]],
    [[1, -1, 0, 2], 2, [2, 3]],
    [[], undefined, []],
  ];
  for (const [oldPositions, fixed, staying] of cases) expect([...findStaying(oldPositions, fixed)].sort()).toEqual(staying);
});

test('rejects invalid expressions', () => {
  expect(parseRepeatExpression('(key, item$) in list$ | limitTo: 3 as shown track by item$.id')).toEqual({
    key: 'key',
    item: 'item$',
    collection: 'list$ | limitTo: 3',
    alias: 'shown',
    trackBy: 'item$.id',
  });
  // These lack `in`, have two names without parentheses, use the reserved name `index$` as alias,
  // and use a path as alias.
  for (const text of ['items$', 'a b in items$', 'a in items$ as index$', 'a in items$ as a.b']) {
    expect(() => parseRepeatExpression(text), text).toThrow('tavRepeat Error');
  }
});
