/*
 * Checks the shared helpers for lists, colours, roles, value replacement, markdown rows and size
 * estimates against worked examples. The largest part concerns merging: a former state and two
 * versions derived from it, mine and theirs, go in, and one merged result is expected. Several of
 * these tests merge again with the output of reduceSettings and require the same result, so the
 * reducing and the merging functions depend on each other.
 */
import { expect, test } from 'vitest';
import { categoryColors } from '../constants/lists';
import { diffArrayWithObjects, moveInArray, moveObjectInArrayInFrontOfAnchor } from './arrays';
import { getColorBetween, getDarkerColor, getLighterColor, getTextColorOn, getTransparentColor } from './colors';
import { mergeChanges, mergeSettings, reduceSettings } from './entries/mergeChanges';
import { mergeViewSettings } from './entries/mergeViewSettings';
import { splitCellsForMarkdownRow } from './markdownRows';
import { asyncReplaceValuesThatMatchRecursively, replaceValuesThatMatchRecursively } from './replaceValues';
import { sortGroupsByRole, sortUsersByRole } from './roleSorting';
import { sizeOfObjectInBytes } from './sizeOfObjectInBytes';

test('moves elements within their list', () => {
  expect(moveInArray([1, 2, 3, 4], 0, 2)).toEqual([2, 3, 1, 4]);
  expect(moveInArray([1, 2, 3, 4], 3, 1)).toEqual([1, 4, 2, 3]);

  const move = (id: number, anchor: number) => {
    const list = [1, 2, 3, 4].map((uuid) => ({ uuid }));
    moveObjectInArrayInFrontOfAnchor(list, id, anchor, 'uuid');
    return list.map(({ uuid }) => uuid);
  };
  // The element lands directly behind the anchor in both directions, so 1 with anchor 3 gives 2,
  // 3, 1, 4. An anchor that is not in the list puts it first, and an unknown element changes
  // nothing.
  expect([move(1, 3), move(4, 1), move(3, -1), move(3, 99), move(99, 1)]).toEqual([
    [2, 3, 1, 4],
    [1, 4, 2, 3],
    [3, 1, 2, 4],
    [3, 1, 2, 4],
    [1, 2, 3, 4],
  ]);
});

test('merges concurrent changes of two users', () => {
  const item = (uuid: string, text = uuid) => ({ uuid, text });
  // When both sides change the same value, mine wins, as with the record's member a. Its member c
  // stays removed because theirs left it alone, and d arrives from theirs. Added elements of mine
  // come before those of theirs, and a corrected element survives its removal by the other side.
  const cases: [string, former: unknown, mine: unknown, theirs: unknown, merged: unknown][] = [
    ['both add', [1], [1, 2], [1, 3], [1, 2, 3]],
    ['both add the same', null, [1], [1], [1]],
    ['one takes away, one adds', [1, 2], [2], [1, 2, 3], [2, 3]],
    ['one puts in order, one takes away', [1, 2, 3], [3, 2, 1], [1, 3], [3, 1]],
    ['only one has changed anything', [1], [1], [], []],
    ['the same once more', [1], [1, 2], [1, 2, 3], [1, 2, 3]],
    ['both correct', [item('a'), item('b')], [item('a', 'A'), item('b')], [item('a'), item('b', 'B')], [item('a', 'A'), item('b', 'B')]],
    ['what one corrects the other takes away', [item('a')], [item('a', 'A')], [], [item('a', 'A')]],
    ['the same text', 'a', 'b', 'c', 'b'],
    ['members of records', { a: 1, b: 1, c: 1 }, { a: 2, b: 1 }, { a: 3, b: 2, c: 1, d: 1 }, { a: 2, b: 2, d: 1 }],
  ];
  for (const [name, former, mine, theirs, merged] of cases) expect(mergeChanges(former, mine, theirs), name).toEqual(merged);
});

test('merges concurrent changes to the settings of a view, but never the parts of a filter', () => {
  const [bar, pie, note] = ['bar', 'pie', 'note'].map((uuid) => ({ uuid }));
  const former = { filter: ['a'], widgets: [bar], nodePositions: { x: { left: 1 } } };
  const mine = { filter: ['a', 'b'], widgets: [bar, pie], nodePositions: { x: { left: 2 } } };
  const theirs = { filter: ['a', 'c'], widgets: [note, bar], nodePositions: { x: { left: 1 }, y: { left: 5 } } };
  // A filter is taken as a whole, so the 'c' of theirs is lost, while widgets merge by element and
  // node positions by node: x comes from mine and y from theirs.
  expect(mergeSettings(former, mine, theirs)).toEqual({
    filter: ['a', 'b'],
    widgets: [bar, pie, note],
    nodePositions: { x: { left: 2 }, y: { left: 5 } },
  });

  const place = (x: number, y: number) => ({ nodePositions: { node: { x, y } } });
  expect(mergeSettings(place(1, 1), place(2, 1), place(1, 2))).toEqual(place(2, 1));
  const widgets = (...tops: [string, number][]) => ({ widgets: tops.map(([uuid, offsetTop]) => ({ uuid, title: uuid, offsetTop })) });
  // Mine removes a, which lifts b and c by 300, and theirs removes c. A new offsetTop alone does
  // not count as a correction that keeps c alive, so only b remains, at its new offset 0.
  const three = widgets(['a', 0], ['b', 300], ['c', 600]);
  // The other widgets have moved up. This must not restore one that somebody else has removed.
  expect(mergeSettings(three, widgets(['b', 0], ['c', 300]), widgets(['a', 0], ['b', 300]))).toEqual(widgets(['b', 0]));
});

test('merges concurrent changes to a form: changed, moved, added and removed pages and questions', () => {
  const question = (key: string, title = key, more = {}) => ({ key, title, ...more });
  const page = (key: string, ...controls: object[]) => ({ key, title: key, controls });
  // Nobody changes this question, and its title alone has 1000 characters, so the limit of 500
  // below holds only if the reduced former state leaves out unchanged content.
  const long = question('long', 'x'.repeat(1000));
  const former = { pages: [page('1', question('a'), question('b'), long), page('2', question('c'), question('d'))] };
  const mine = { pages: [page('1', question('a', 'A'), question('new'), question('b'), long), page('2', question('c', 'C'))] };
  const theirs = {
    pages: [
      page('2', question('d')),
      page('3'),
      { ...page('1', question('b'), question('a', 'a', { required: true }), long), title: 'One' },
    ],
  };
  // The order follows theirs, which moved pages and questions, and the new question stays behind
  // its neighbour a at a's new place. Question c survives its removal by theirs because mine
  // renamed it, whereas d is gone, since mine removed it and theirs did not change it.
  const merged = {
    pages: [
      page('2', question('c', 'C')),
      page('3'),
      { ...page('1', question('b'), question('a', 'A', { required: true }), question('new'), long), title: 'One' },
    ],
  };
  expect(mergeSettings(former, mine, theirs)).toEqual(merged);
  const reduced = reduceSettings(former, mine);
  expect(mergeSettings(reduced.former, reduced.mine, theirs)).toEqual(merged);
  // the result must fit into a header
  expect(JSON.stringify(reduced.former).length).toBeLessThan(500);
});

test('merges concurrent changes to the rules of a page and to the options of a question one by one', () => {
  const build = (rules: object, options: object) => {
    const toItems = (texts: object) => Object.entries(texts).map(([key, text]) => ({ key, filter: { text } }));
    return { pages: [{ key: 'p', controls: [{ key: 'q', options: toItems(options) }], conditionalLogic: toItems(rules) }] };
  };
  const former = build({ a: 'Red', b: 'Blue' }, { 1: 'Red', 2: 'Blue' });
  const renamed = build({ a: 'Crimson', b: 'Blue' }, { 1: 'Crimson', 2: 'Blue' });
  const added = build({ a: 'Red', b: 'Blue', c: 'Green' }, { 1: 'Red', 2: 'Blue', 3: 'Green' });
  const merged = build({ a: 'Crimson', b: 'Blue', c: 'Green' }, { 1: 'Crimson', 2: 'Blue', 3: 'Green' });
  // Both directions must give the same result, because one side renames and the other only adds.
  // Rules and options pair up by key; taking the lists as a whole would lose either Crimson or
  // Green.
  for (const [mine, theirs] of [
    [renamed, added],
    [added, renamed],
  ]) {
    expect(mergeSettings(former, mine, theirs)).toEqual(merged);
    const reduced = reduceSettings(former, mine);
    expect(mergeSettings(reduced.former, reduced.mine, theirs)).toEqual(merged);
  }
});

test('merges concurrent changes to the texts of a view by their paragraphs', () => {
  const question = (text: string) => ({ key: 'q', type: 'textOutput', text, textType: 'markdown' });
  const other = { key: 'other', text: 'unchanged' };
  const build = (text: string, { title = 'Thanks', textType = 'markdown' } = {}) => ({
    mainTextData: { text, textType },
    successPage: { title, text, textType },
    confirmationEmailTemplate: { title, text, textType },
    pages: [{ key: 'p', title: 'Page', text, controls: [question(text), other] }],
  });
  const former = build('one\ntwo');
  const merge = (mine: ReturnType<typeof build>, theirs: ReturnType<typeof build>) => {
    const reduced = reduceSettings(former, mine);
    const whole = mergeViewSettings(former, mine, theirs);
    expect(mergeViewSettings(reduced.former, reduced.mine, theirs)).toEqual(whole);
    return whole;
  };
  expect(merge(build('one\nTWO'), build('ONE\ntwo', { title: 'Thank you' }))).toEqual({
    settings: { ...build('ONE\nTWO', { title: 'Thank you' }), mainTextData: { text: 'ONE\nTWO', textType: 'markdown' } },
    hasTextsOfBoth: false,
  });
  // Both sides replace the second line, so both versions are kept, theirs first, and the flag
  // reports it.
  expect(merge(build('one\nmine'), build('one\ntheirs'))).toEqual({ settings: build('one\ntheirs\nmine'), hasTextsOfBoth: true });
  // With 'withMine' the collision in the second line goes to mine alone, but the first line, which
  // only theirs changed, still comes from theirs.
  expect(mergeViewSettings(former, build('one\nmine'), build('ONE\ntheirs'), 'withMine').settings).toEqual(build('ONE\nmine'));
});

test('the difference between two lists', () => {
  const [a, b, c, d, none] = [{ id: 'a' }, { id: 'b' }, { id: 'c' }, { id: 'd' }, { id: '' }];
  // The first list is the new one and the second the former, so c moves from index 2 to 0. The
  // element called none is not reported at all.
  expect(diffArrayWithObjects([c, a, d, none], [a, b, c])).toEqual({
    addedArrayElements: [d],
    removedArrayElements: [b],
    changedPositionMap: { a: { fromIndex: 0, toIndex: 1 }, c: { fromIndex: 2, toIndex: 0 } },
  });
});

test('sorts members by role', () => {
  const users = [
    { id: 5, fullname: 'No role' },
    { id: 4, fullname: 'Émile', access: { roleId: 'listUser' as const } },
    { id: 3, fullname: 'zoe', roleId: 'listUser' as const },
    { id: 2, fullname: 'Zoe', access: { roleId: 'listUser' as const } },
    // an access without a role overrides the user's own role
    { id: 1, fullname: 'Lost', access: {}, roleId: 'listOwner' as const },
    { id: 6, access: { roleId: 'listOwner' as const } },
  ];
  // Owners come first and users without a role last. Within a role, names compare by character
  // code, hence Zoe, zoe, Émile: Z is 90, z is 122 and É is 201.
  expect(sortUsersByRole(users).map(({ id }) => id)).toEqual([6, 2, 3, 4, 1, 5]);
  const groups = [
    { id: 1, name: 'Owners', access: { roleId: 'listOwner' as const } },
    { id: 2, name: 'Everybody', isAllUsers: true },
    { id: 3, name: 'Others' },
  ];
  expect(sortGroupsByRole(groups).map(({ id }) => id)).toEqual([2, 1, 3]);
});

test('text is black only on colours that are too light for white', () => {
  const light = ['#c0c0ff', 'ffe680', '#fff', 'rgb(250, 200, 0)'];
  expect(light.map(getTextColorOn)).toEqual(light.map(() => '#000'));
  const dark = [...categoryColors.map(({ colorHex }) => colorHex), 'rgba(181, 81, 31, 1)', '#000', 'red', '', null];
  expect(dark.map(getTextColorOn)).toEqual(dark.map(() => '#fff'));
});

test('lighter and darker colours keep their format', () => {
  // The amount is a share of 255: 0.1 gives 25.5, applied as 26, so 33 (51) becomes 19 (25) or 4d
  // (77). Channels stop at 0 and 255, as 250 + 26 does, and an opacity of 2 becomes 1.
  expect([
    getDarkerColor('#3366cc', 0.1),
    getLighterColor('#3366cc', 0.1),
    getDarkerColor(' #fff ', 0.2),
    getDarkerColor('#000', 0.7),
    getLighterColor('rgb(100, 100, 100)', 0.1),
    getLighterColor('RGBA(10,20,250,.5)', 0.1),
    getTransparentColor('#abc', 0.5),
    getTransparentColor('#abc', 0),
    getTransparentColor('#aabbcc'),
    getTransparentColor('rgb(1, 2, 3)', 2),
    getTransparentColor('red', 0.5),
    getColorBetween({ from: 'rgb(90, 120, 240)', to: 'rgb( 252,171,182 )', percentage: 0.5 }),
  ]).toEqual([
    '#194cb2',
    '#4d80e6',
    '#cccccc',
    '#000000',
    'rgb(126, 126, 126)',
    'rgba(36, 46, 255, .5)',
    '#aabbcc80',
    '#aabbcc00',
    '#aabbccff',
    'rgba(1, 2, 3, 1)',
    'rgba(0, 0, 0, 0.5)',
    'rgb(171, 146, 211)',
  ]);
  expect(() => getColorBetween({ from: 'red', to: 'rgb(1, 2, 3)', percentage: 0 })).toThrow('red');
});

test('replaces matching values in a copy that shares the rest', async () => {
  class File {
    constructor(readonly name: string) {}
  }
  const input = { files: [new File('a'), { nested: new File('b') }], date: new Date(0), untouched: { x: 1 } };
  const condition = (value: unknown) => value instanceof File;
  const expected = { files: ['a!', { nested: 'b!' }], date: new Date(0), untouched: { x: 1 } };

  const copy: any = replaceValuesThatMatchRecursively({ input, condition, replace: ({ name }: any) => `${name}!` });
  expect(copy).toEqual(expected);
  // Branches without a match must be the same object, not an equal copy, so that comparisons by
  // reference see no change there.
  expect(copy.untouched).toBe(input.untouched);
  expect(Object.isFrozen(copy) || Object.isFrozen(copy.untouched)).toBe(false);
  expect(input.files[0]).toBeInstanceOf(File);
  expect(replaceValuesThatMatchRecursively({ input, condition: () => false, replace: () => 1 })).toBe(input);

  // the first response arrives last
  const replace = ({ name }: File) => new Promise((resolve) => setTimeout(() => resolve(`${name}!`), name === 'a' ? 5 : 0));
  await expect(asyncReplaceValuesThatMatchRecursively({ Promise, input, condition, replace })).resolves.toEqual(expected);
  await expect(
    asyncReplaceValuesThatMatchRecursively({ input, condition, replace: () => Promise.reject(new Error('no')) }),
  ).rejects.toThrow('no');
});

test('splits a row of a markdown table into its cells', () => {
  // The count cuts a row or pads it with empty cells. A pipe behind one backslash belongs to the
  // cell, but two backslashes form a pair of their own, so the pipe behind them separates cells
  // and both stay in the text.
  const cases: [string, number | undefined, string[]][] = [
    ['| a | b |', undefined, ['a', 'b']],
    ['a|b', 3, ['a', 'b', '']],
    ['| a | b | c |', 2, ['a', 'b']],
    ['| a \\| b |', undefined, ['a | b']],
    ['| a \\\\| b |', undefined, ['a \\\\', 'b']],
    ['|a||c|', undefined, ['a', '', 'c']],
    ['', 2, ['', '']],
  ];
  for (const [row, count, cells] of cases) expect([row, splitCellsForMarkdownRow(row, count)]).toEqual([row, cells]);
});

test('estimates the size of data', () => {
  // Keys count 2 bytes per character, also the indexes of an array: 2 + 8 for each of the two
  // numbers gives 20. In the third object null and the date add nothing beyond their keys, so it
  // is 2 + 2 + (2 + 2) = 8.
  expect([sizeOfObjectInBytes({ ab: true }), sizeOfObjectInBytes([1, 2]), sizeOfObjectInBytes({ a: null, b: new Date(), c: 'é' })]).toEqual(
    [8, 20, 8],
  );
  let deep: any = {};
  for (let level = 0; level < 100_000; level++) deep = { deep };
  // So many levels exhaust the usual call stack, and the level that catches the error starts again
  // from 0. The levels above it go on adding, and text alone contributes 4 * 2 + 2 * 2 = 12, so
  // the estimate stays positive.
  expect(sizeOfObjectInBytes({ deep, text: 'ab' })).toBeGreaterThan(0);
});
