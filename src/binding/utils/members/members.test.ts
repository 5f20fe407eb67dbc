/*
 * Tests the members of utils through a real injector in which the store, the translations and the
 * globals are replaced by small fakes. The tests cover formulas, markup, dates, sorted positions,
 * pop-ups and the moving box, and several need real DOM elements, frames and timers. Since
 * $translate returns the id it is given, expected messages are translation ids. Elements that a
 * test adds to the page are removed by that test, while spies are restored after each one.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { jQuery } from '../../../framework/jquery';
import { testInjector } from '../../../framework/testing';
import { moment } from '../../../shared/dateTime';
import '../../testing/all';

/**
 * The fields of each far list by list id. The fake store reads them when load() is called, so a
 * test fills them in before it calls utils.
 */
const elementsOf: Record<number, any[]> = {};
const injector = testInjector({
  modules: ['tavgular', 'kelbro.utils'],
  provide: {
    globals: {},
    tavrinIsInsideElectron: false,
    $translate: { instant: (id: string) => id },
    TavrinStore: {
      // Makes an element with elementcategory 9 count as a reference field.
      getEcMap: () => ({ 9: { name: 'References' } }),
      elements: ({ listId }: { listId: number }) => ({ load: () => injector.get('$q').resolve(elementsOf[listId]) }),
    },
  },
});
const utils = injector.get('utils');

afterEach(() => vi.restoreAllMocks());

test('replaces ids in a formula by names', async () => {
  // The fixed 4 and 8 are needed, because the formula code recognises only uuids with this version
  // and variant.
  const id = (digit: number) => `${digit}0000000-0000-4000-8000-000000000000`;
  elementsOf[7] = [{ uuid: id(2), name: 'Hours' }];
  // Project belongs to list 1 but refers to list 7, so the name Hours has to come from
  // elementsOf[7].
  const listElements: any = [
    { uuid: id(1), name: 'Project', elementcategory: 9, listId: 1, elementData: { childList: { id: 7 } } },
    { uuid: id(3), name: 'Rate' },
    { uuid: id(4), name: 'Extra cost' },
  ];
  const sum = `sum(${id(1)}:${id(2)})`;
  // No element has the id of digit 5, so without a typed formula it stays in the result as it is.
  const formulaWithIds = `${sum}*${id(3)}+${id(4)}-${sum}/${id(5)}`;
  expect(await utils.getReadableFormulaString({ formulaWithIds, listElements })).toBe(
    `sum({Project:Hours})*Rate+{Extra cost}-sum({Project:Hours})/${id(5)}`,
  );
  // deleted fields keep the names from the formula as it was entered, and the others have their current names
  const typed = 'SUM({Old project:Hours}) * rate+{Extra} - sum( { Project : Gone hours } ) / {Net: price}';
  // The greedy first group runs up to the last sum, so only its field changes to digit 6. Ids and
  // typed names are paired by position, seven of each here, which gives "Gone hours" for 6 and
  // "Net: price" for 5.
  const withLostFields = formulaWithIds.replace(/(.*)sum\((.*?):.*?\)/, `$1sum($2:${id(6)})`);
  expect(await utils.getReadableFormulaString({ formulaWithIds: withLostFields, formula: typed, listElements })).toBe(
    'sum({Project:Hours})*Rate+{Extra cost}-sum({Project:Gone hours})/{Net: price}',
  );
});

test('HTML and colours', () => {
  // An img has no content, so the text is dropped.
  expect(utils.renderJson({ tag: 'img', classes: ['a', 'b'], attributes: { dataName: 'say "x"' }, text: 'gone' })).toBe(
    `<img class="a b" data-name="say 'x'"/>`,
  );
  // The first entry shows that text wins over html, the second that children are used when both
  // are empty.
  expect(
    utils.renderJson([
      { text: '<', html: '<b></b>' },
      { tag: 'p', style: { fontSize: '2px' }, children: [{ html: '<i></i>' }] },
    ]),
  ).toBe('<div>&lt;</div><p style="font-size:2px;"><div><i></i></div></p>');
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // Covers an alpha above 1, the short form, and a colour of four digits, which is invalid.
  expect([utils.hexToRgba('#FF8000', 2), utils.hexToRgba('#f80', 0.5), utils.hexToRgba('#ff80')]).toEqual([
    'rgba(255,128,0, 1)',
    'rgba(255,136,0, 0.5)',
    'rgba(0,0,0,0)',
  ]);
});

test('extends dates to whole weeks, and includes both ends of a range', () => {
  // 8 May 2024 is a Wednesday and 14 May a Tuesday, so the weeks run from Sunday 5 May to Saturday
  // 18 May.
  const { minimumDate, maximumDate } = utils.calculateMinimumAndMaximumDate({ minimum: '2024-05-08', maximum: '2024-05-14' }, 'week');
  expect([minimumDate.format('MM-DD'), maximumDate.format('MM-DD HH:mm')]).toEqual(['05-05', '05-18 23:59']);
  const [first, last] = [moment('2024-05-08'), moment('2024-05-14')];
  expect([first, last, moment('2024-05-15')].map((date) => utils.isDateBetweenMinMax(date, first, last))).toEqual([true, true, false]);
  expect(utils.isDateBetweenMinMax(last, null, undefined)).toBe(true);
});

test('finds the position of an entry in a sorted list, also after entries that are not loaded', () => {
  const entry = (uuid: string, sortOrder: string, id: number): any => ({ uuid, sortOrder, id });
  const find = (listEntries: any[], listEntry: any, more = {}) =>
    utils.findIndexOfListEntryViaSortOrderAndId({ listEntries, listEntry, ...more });
  const [one, two] = [entry('1', '1', 1), entry('2', '2', 2)];
  expect(find([one, two], entry('x', '1.5', 3))).toBe(1);
  // With equal sort orders the lower id comes first, so the entry goes before two.
  expect(find([one, two], entry('x', '2', 1))).toBe(1);
  // The empty slot sorts together with one, the entry before it, and therefore still counts in the
  // position.
  expect(find([one, undefined, two], entry('x', '1.5', 3))).toBe(2);
  // The id as preSort outranks the sort order: 3 is the highest id, so the entry is last in spite
  // of its sort order 0.
  expect(find([one, two], entry('x', '0', 3), { preSort: [({ id }: any) => id] })).toBe(2);
});

test('a pop-up is centred, and returns only its own first message, from the expected origin', async () => {
  // The window of an iframe can act as the source of a message event, which a plain object cannot.
  const popup = document.createElement('iframe');
  document.body.append(popup);
  const close = vi.fn();
  const shown = popup.contentWindow! as any;
  shown.close = close;
  const open = vi.spyOn(window, 'open').mockReturnValue(shown);
  const wait = (origin: string) => utils.openPostMessagePopup({ url: '/x', popupName: 'x', width: 500, height: 600, origin });
  const say = (source: Window, origin: string, data: string) => window.dispatchEvent(new MessageEvent('message', { source, origin, data }));

  const result = wait('https://a.test');
  const left = innerWidth / 2 - 250 + window.screenLeft;
  const top = innerHeight / 2 - 300 + window.screenTop;
  expect(open).toHaveBeenCalledWith('/x', 'x', `width=500, height=600, top=${top}, left=${left}`);
  say(window, 'https://a.test', 'of somebody else');
  expect(close).not.toHaveBeenCalled();
  say(shown, 'https://a.test', 'token');
  await expect(result).resolves.toBe('token');
  expect(close).toHaveBeenCalledTimes(1);

  const wrong = wait('https://a.test');
  say(shown, 'https://b.test', 'token');
  await expect(wrong).rejects.toThrow('Event origin did not match');

  const alert = vi.spyOn(window, 'alert').mockImplementation(() => {});
  // Without a window the promise is rejected by the periodic check, so this step takes about a
  // second.
  open.mockReturnValue(null);
  await expect(wait('https://a.test')).rejects.toMatchObject({ message: 'Popup has been closed.', isPopupClosed: true });
  expect(alert).toHaveBeenCalledWith('PLEASE_UNBLOCK_POPUPS');
  popup.remove();
});

test('animates a box from one element to another', async () => {
  const place = (left: number) =>
    jQuery(`<i style="position: fixed; top: 10px; left: ${left}px; width: 20px; height: 20px">`).appendTo('body');
  const [fromElement, toElement] = [place(10), place(300)];
  const done = utils.transferElement({ fromElement, toElement, duration: 100, className: 'entry' });
  const box = document.querySelector<HTMLElement>('.tavrin-transfer-element-effect.entry')!;
  expect([box.style.position, box.style.left]).toEqual(['fixed', '10px']);
  await vi.waitFor(() => expect(box.style.left).toBe('300px'));
  await done;
  // The box goes one animation frame after the promise resolves, hence the waiting.
  await vi.waitFor(() => expect(box.isConnected).toBe(false));

  const gone = utils.transferElement({ fromElement, toElement, duration: 20 });
  // Happens before the next animation frame, so the box fades out and the promise still resolves.
  toElement.remove();
  await gone;
  await expect(utils.transferElement({ fromElement, toElement: jQuery() })).rejects.toThrow('required dom elements not found');
  fromElement.remove();
});
