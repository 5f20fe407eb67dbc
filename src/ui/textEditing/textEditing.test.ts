import { beforeEach, expect, test, vi } from 'vitest';
import '../../binding/testing/all';
import { ObservableValue } from '../../binding/observableValue';
import { makeStorage } from '../../binding/storage';
import { editName } from '../../binding/texts/recordText';
import { testInjector } from '../../framework/testing';
import { reasonsToCloseDialog } from '../../shared/constants/dialogs';
import type { TextValue } from '../../shared/utils/texts/mergeTexts';
import type { ToastRow } from '../contracts';
import '../textDrafts';
import './later';

let userId: number | undefined;
const askToSave = vi.fn();
const chooseVersion = vi.fn();
const showToast = vi.fn();
const offered = () => showToast.mock.calls.flatMap(([{ rows }]) => rows.map(({ text }: ToastRow) => text));

/** A new page, after the former one was hidden. */
function openPage() {
  dispatchEvent(new Event('pagehide'));
  return testInjector({
    provide: {
      AuthenticationService: { getCurrentUserId: () => userId, isAuthenticated: () => true, isAuthenticated$: ObservableValue(true) },
      ShortcutService: { isUndo: ({ key, ctrlKey }: KeyboardEvent) => ctrlKey && key === 'z' },
      LocalStorageService: makeStorage(() => localStorage, 'probe'),
      SessionStorageService: makeStorage(() => sessionStorage, 'probe'),
      TavrinConfirmService: { askToSave },
      TextfieldControlService: {},
      ToastService: { toasts$: ObservableValue([]), create: showToast },
      tavrinLazyLoad: { makeDialog: () => async (parameters: object) => ({ open: () => chooseVersion(parameters) }) },
    },
  });
}

const plain = (text: string): TextValue => ({ text, textType: 'plain' });

function edit(stored: string, { isOneLine = false, injector = openPage() } = {}) {
  const stored$ = ObservableValue(plain(stored));
  const [save, show, reopen] = [vi.fn(), vi.fn(), vi.fn()];
  const scope = injector.get('$rootScope').$new();
  const textEdit = injector.get('TextEditing').start(scope, { key: 'place', stored$, isOneLine, save, show, reopen });
  return { ...textEdit, injector, stored$, save, show, reopen, type: (text: string) => textEdit.setText({ text }) };
}

/** The name of a record in a field that is always there. */
function editNameOf(name: string) {
  const injector = openPage();
  const record$ = ObservableValue({ uuid: 'record', name });
  const rename = vi.fn((_changes: { name: string }): Promise<unknown> => Promise.resolve());
  const scope = injector.get('$rootScope').$new();
  return {
    ...editName(scope, injector, record$, rename),
    record$,
    rename,
    scope,
    store: (stored: string) => record$.setValue({ uuid: 'record', name: stored }),
  };
}

beforeEach(() => {
  localStorage.clear();
  sessionStorage.clear();
  vi.resetAllMocks();
  userId = 1;
});

test('an untouched editor follows others and saves nothing, and changes of different lines are merged', async () => {
  const untouched = edit('a\nb');
  untouched.stored$.setValue(plain('a\nB'));
  expect(untouched.show).toHaveBeenLastCalledWith(plain('a\nB'));
  expect([await untouched.end(), untouched.save.mock.calls]).toEqual([true, []]);

  const typed = edit('a\nb');
  typed.type('a!\nb');
  typed.stored$.setValue(plain('a\nB'));
  await vi.waitFor(() => expect(typed.show.mock.calls).toEqual([[plain('a!\nB')]]));
  expect([await typed.end(), typed.save.mock.calls]).toEqual([true, [[plain('a!\nB'), plain('a\nB')]]]);
});

test('the question about versions is asked again if a change of the page has closed it', async () => {
  const { stored$, save, type, end } = edit('a');
  type('mine');
  stored$.setValue(plain('theirs'));
  chooseVersion.mockRejectedValueOnce(reasonsToCloseDialog.stateChange).mockResolvedValueOnce(true);
  expect([await end(), save.mock.calls]).toEqual([true, [[plain('mine'), plain('theirs')]]]);
});

test('the user chooses a version of a line that both have changed, or continues to write', async () => {
  const both = edit('a\nb');
  both.type('mine\nb!');
  both.stored$.setValue(plain('theirs\nb'));
  expect(both.show).not.toHaveBeenCalled();
  chooseVersion.mockRejectedValueOnce('closed').mockResolvedValueOnce(false);
  expect([await both.end(), both.save.mock.calls]).toEqual([false, []]);
  expect(chooseVersion).toHaveBeenCalledWith({ own: plain('mine\nb!'), present: plain('theirs\nb!') });
  expect([await both.end(), both.save.mock.calls]).toEqual([true, [[plain('theirs\nb!'), plain('theirs\nb')]]]);
});

test('a text that could not be saved stays in the editor', async () => {
  const failing = edit('a');
  failing.type('b');
  failing.save.mockRejectedValueOnce(new Error('refused'));
  expect([await failing.end(), failing.isChanged(), await failing.end(), failing.isChanged()]).toEqual([false, true, true, false]);
});

test('what is typed while the text is being saved is saved after it', async () => {
  const text = edit('a\nb');
  text.type('a!\nb');
  text.save.mockImplementationOnce(async () => text.type('a!\nb!'));
  expect([await text.end(), text.save.mock.calls]).toEqual([
    true,
    [
      [plain('a!\nb'), plain('a\nb')],
      [plain('a!\nb!'), plain('a!\nb')],
    ],
  ]);
});

test('a text that is saved so far is edited further, and merged with later changes of others', async () => {
  const text = edit('a\nb');
  // the store shows the text before it responds
  text.save.mockImplementation(async (saved: TextValue) => text.stored$.setValue(saved));
  text.type('a!\nb');
  text.saveSoFar();
  await vi.waitFor(() => expect(text.isChanged()).toBe(false));
  text.stored$.setValue(plain('a!\nB'));
  expect(text.show).toHaveBeenLastCalledWith(plain('a!\nB'));

  text.type('a!!\nB');
  text.stored$.setValue(plain('theirs\nB'));
  text.saveSoFar();
  expect([text.save.mock.calls.length, chooseVersion.mock.calls]).toEqual([1, []]);
  text.stored$.setValue(plain('a!\nB'));

  text.saveSoFar();
  text.type('a!!!\nB');
  expect([await text.end(), text.save.mock.calls.slice(1)]).toEqual([
    true,
    [
      [plain('a!!\nB'), plain('a!\nB')],
      [plain('a!!!\nB'), plain('a!!\nB')],
    ],
  ]);
  text.type('after the end');
  expect(text.isChanged()).toBe(false);
});

test('a text that is stored without its blanks while it is being saved is not merged with itself', async () => {
  await import('../../shared/utils/texts/mergeTexts');
  const { stored$, save, type, end } = edit('');
  save.mockImplementation(({ text }) => stored$.setValue(plain(text.trim())));
  type('\ntable\n');
  expect([await end(), save.mock.calls]).toEqual([true, [[plain('\ntable\n'), plain('')]]]);
});

test('closing the page needs a confirmation only if the typed text has no draft', () => {
  const isAsking = () => !window.dispatchEvent(new Event('beforeunload', { cancelable: true }));
  const ofUser = edit('a');
  ofUser.type('b');
  expect(isAsking()).toBe(false);
  ofUser.discard();
  userId = undefined;
  const ofVisitor = edit('a');
  expect(isAsking()).toBe(false);
  ofVisitor.type('b');
  expect(isAsking()).toBe(true);
  ofVisitor.discard();
  expect(isAsking()).toBe(false);
});

test('Escape asks whether to save, and continues if the question is closed', async () => {
  const text = edit('a');
  text.type('b');
  askToSave.mockResolvedValueOnce('stay').mockResolvedValueOnce('discard');
  expect([await text.escape(), text.isChanged()]).toEqual([false, true]);
  expect([await text.escape(), text.save.mock.calls]).toEqual([true, []]);
  expect(edit('a').getText()).toEqual(plain('a'));
});

test('what the user answers to that question holds, also if another entry is opened meanwhile', async () => {
  const text = edit('a');
  text.type('b');
  let answer = (_answer: string) => {};
  askToSave.mockReturnValueOnce(
    new Promise((resolve) => {
      answer = resolve;
    }),
  );
  const endings = [text.escape(), text.end()];
  answer('discard');
  expect([await Promise.all(endings), text.save.mock.calls]).toEqual([[true, true], []]);
});

test('a value of one line: the later change wins, Escape restores the stored value, and Ctrl+Z the typed one', async () => {
  const later = edit('a', { isOneLine: true });
  later.type('mine');
  later.stored$.setValue(plain('theirs'));
  expect([await later.end(), later.save.mock.calls]).toEqual([true, [[plain('mine'), plain('theirs')]]]);

  const press = (key: string, ctrlKey = false) =>
    document.body.dispatchEvent(new KeyboardEvent('keydown', { key, ctrlKey, bubbles: true }));
  for (const hasTypedSince of [true, false]) {
    const title = edit('a', { isOneLine: true });
    title.type('typed');
    expect([await title.escape(), title.save.mock.calls]).toEqual([true, []]);
    if (hasTypedSince) press('x');
    press('z', true);
    expect(title.reopen).toHaveBeenCalledTimes(hasTypedSince ? 0 : 1);
    expect(edit('a', { isOneLine: true }).getText()).toEqual(plain(hasTypedSince ? 'a' : 'typed'));
  }
});

test('a value of one line from an earlier page does not replace a newer one, but can be copied', async () => {
  edit('a', { isOneLine: true }).type('old');
  const resumed = edit('a', { isOneLine: true });
  expect(resumed.getText()).toEqual(plain('old'));
  resumed.stored$.setValue(plain('newer'));
  expect([await resumed.end(), resumed.getText(), resumed.save.mock.calls]).toEqual([true, plain('newer'), []]);
  expect(offered()).toEqual(['old']);

  const { injector, getText } = edit('newer', { isOneLine: true });
  expect([getText(), offered()]).toEqual([plain('newer'), ['old']]);
  const openEditor = vi.fn();
  injector.get('TextEditing').resume('place', 'newer', openEditor, true);
  await new Promise((resolve) => setTimeout(resolve));
  expect(openEditor).not.toHaveBeenCalled();
});

test('a single draft from before 2027 is restored', () => {
  localStorage.setItem(
    'tavrin-text-draft:1:place',
    JSON.stringify({ ...plain('typed'), former: plain('a'), at: Date.now(), tab: 'closed' }),
  );
  expect(edit('a').getText()).toEqual(plain('typed'));
});

test('a text that was being saved when the page ended is not in the way of later changes', async () => {
  for (const isOneLine of [true, false]) {
    const { type, save, end } = edit('a', { isOneLine });
    type('saved');
    save.mockReturnValue(new Promise(() => {}));
    void end();
    await vi.waitFor(() => expect(save).toHaveBeenCalled());
    const later = edit('newer', { isOneLine });
    expect([later.getText(), offered(), later.injector.get('TextDrafts').getKeys()]).toEqual([plain('newer'), [], []]);
  }
  // the change has not arrived
  const refused = edit('a', { isOneLine: true });
  refused.type('refused');
  refused.save.mockRejectedValue(new Error('refused'));
  await refused.end();
  edit('newer', { isOneLine: true });
  expect(offered()).toEqual(['refused']);
});

test('a typed text is there again in a new page, merged with the changes of others, but only for the same user', async () => {
  edit('a\nb').type('a!\nb');
  userId = 2;
  expect(edit('a\nb').getText()).toEqual(plain('a\nb'));
  userId = undefined;
  edit('a\nb').type('visitor');
  expect(edit('a\nb').getText()).toEqual(plain('a\nb'));
  userId = 1;
  const injector = openPage();
  const openEditor = vi.fn();
  // only one editor can have the focus
  for (let count = 0; count < 2; count++) injector.get('TextEditing').resume('place', 'a\nB', openEditor);
  injector.get('TextEditing').resume('elsewhere', 'a\nB', openEditor);
  await vi.waitFor(() => expect(openEditor).toHaveBeenCalledOnce());
  const resumed = edit('a\nB', { injector });
  expect(resumed.getText()).toEqual(plain('a!\nB'));
  await resumed.end();
  expect(resumed.save).toHaveBeenCalledWith(plain('a!\nB'), plain('a\nB'));
  expect(edit('a\nB').injector.get('TextDrafts').getKeys()).toEqual([]);
});

test('a name: neither a late response nor another user replaces what was typed since', async () => {
  const { text$, end, rename, store } = editNameOf('A');
  const responses: (() => void)[] = [];
  rename.mockImplementation(() => new Promise<void>((resolve) => responses.push(resolve)));
  for (const name of ['B', 'C ']) {
    text$.setValue(name);
    await end();
  }
  text$.setValue('C and mo');
  for (const name of ['B', 'C']) {
    store(name);
    responses.shift()?.();
    await Promise.resolve();
  }
  expect(text$.getValue()).toBe('C and mo');
  await end();
  expect(rename.mock.calls).toEqual([[{ name: 'B' }], [{ name: 'C' }], [{ name: 'C and mo' }]]);
  store('By Bob');
  expect(text$.getValue()).toBe('By Bob');
});

test('a name: the stored one returns if the new one is empty or the former one, or if it is refused, and can then be copied', async () => {
  const { text$, end, rename, store } = editNameOf('Docks');
  text$.setValue('Docks 2');
  store('Quay');
  for (const text of ['Docks', ' ', 'Quay ']) {
    text$.setValue(text);
    await end();
    expect(text$.getValue()).toBe('Quay');
  }
  expect(rename).not.toHaveBeenCalled();
  for (const typedSince of ['', ' and more']) {
    let refuse = () => {};
    rename.mockReturnValue(new Promise((_resolve, reject) => (refuse = () => reject(new Error('refused')))));
    text$.setValue('Pier');
    await end();
    text$.setValue(`Pier${typedSince}`);
    refuse();
    await new Promise((resolve) => setTimeout(resolve));
    expect(text$.getValue()).toBe(typedSince ? 'Pier and more' : 'Quay');
    expect(offered()).toContain('Pier');
  }
});

test('a name is saved when its dialog or the page ends', async () => {
  const { text$, rename, scope } = editNameOf('A');
  const ends = [() => window.dispatchEvent(new Event('beforeunload')), () => scope.$destroy()];
  for (const [index, end] of ends.entries()) {
    text$.setValue(`B${index}`);
    end();
    expect(rename).toHaveBeenLastCalledWith({ name: `B${index}` });
    await new Promise((resolve) => setTimeout(resolve));
  }
});

test('a name that was typed before a crash can be copied, but is not saved by closing the next dialog', async () => {
  editNameOf('Docks').text$.setValue('Pi');
  const { text$, end, rename } = editNameOf('Docks');
  expect([text$.getValue(), offered()]).toEqual(['Docks', ['Pi']]);
  await end();
  expect(rename).not.toHaveBeenCalled();
  expect(editNameOf('Docks').text$.getValue()).toBe('Docks');
  expect(offered()).toEqual(['Pi']);
});

test('what a visitor has typed into an input is kept for the tab, and not shown to users', () => {
  userId = undefined;
  openPage().get('TextDrafts').set('comment', { text: 'half' });
  expect([openPage().get('TextDrafts').get('comment')?.text, localStorage.length]).toEqual(['half', 0]);
  userId = 1;
  expect(openPage().get('TextDrafts').get('comment')).toBeNull();
  userId = undefined;
  openPage().get('TextDrafts').set('comment', { text: '' });
  expect(sessionStorage).toHaveLength(0);
});

test('drafts end after 30 days, and a full storage is no error', () => {
  edit('a').type('b');
  vi.useFakeTimers({ now: Date.now() + 31 * 24 * 60 * 60 * 1000, toFake: ['Date'] });
  expect(edit('a').getText()).toEqual(plain('a'));
  vi.useRealTimers();

  vi.spyOn(console, 'warn').mockReturnValue();
  const full = edit('a');
  full.type('x'.repeat(6_000_000));
  expect(openPage().get('TextDrafts').getKeys()).toEqual([]);
});
