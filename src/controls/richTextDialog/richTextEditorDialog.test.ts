import { beforeEach, expect, test, vi } from 'vitest';
import { reasonsToCloseDialog } from '../../shared/constants/dialogs';
import '../../ui/dialogs';
import '../../ui/shortcuts';
import type { TextEdit } from '../../ui/contracts';
import { dialogKit } from '../../ui/testing/dialogs';
import '../../ui/testing/allWidgets';
import type { RichTextParameters, TextValue } from '../contracts';
import './richTextEditorDialog.dialogs';

let kit: ReturnType<typeof dialogKit>;
const askToSave = vi.fn();
const load = vi.fn(async () => ({}));
const onUndo = vi.fn();

beforeEach(() => {
  askToSave.mockReset();
  onUndo.mockReset();
  kit = dialogKit({ TavrinConfirmService: { askToSave }, tavrinLazyLoad: { load }, TextEditing: { onUndo } });
  (kit.injector as any).loadNewModules(['kelbro.ui.controls', 'tavrin.dialogs']);
});

/** The text "one", whose conflict with the stored text is set by `hasConflict`. */
function makeEdit({ hasConflict = false } = {}) {
  let current: TextValue = { text: 'one', textType: 'plain' };
  return {
    getText: () => current,
    getFormer: () => current,
    setText(change: Partial<TextValue>) {
      current = { ...current, ...change };
    },
    isChanged: () => current.text !== 'one',
    hasConflict: () => hasConflict,
    saveSoFar: vi.fn(),
    end: vi.fn(async () => true),
    escape: vi.fn(async () => true),
    discard: vi.fn(),
  };
}

async function open({ edit = makeEdit(), ...more }: { edit?: TextEdit } & Partial<Pick<RichTextParameters, 'reopen' | 'startEdit'>> = {}) {
  const dialog = kit.injector.get('RichTextEditorDialog')({ title: 'Notes', defaultTextType: 'html', startEdit: () => edit, ...more });
  const outcome: { result?: unknown; reason?: unknown } = {};
  dialog.open().then(
    (result) => Object.assign(outcome, { result }),
    (reason) => Object.assign(outcome, { reason }),
  );
  await vi.waitFor(() => {
    kit.digest();
    expect(kit.boxes().find('rich-text-editor').length).toBe(1);
  });
  const { textApi } = kit.boxes().find('rich-text-editor').scope() as any;
  return { dialog, outcome, textApi };
}

const { escKeyPress, clickOutside, cancelButtonClicked } = reasonsToCloseDialog;
const edited = { text: 'two', textType: 'plain', defaultTextType: 'html' };

test.each<[name: string, reason: string | null, answer: string, expected: object]>([
  ['a submit', null, '', { result: edited }],
  ['a click outside', clickOutside, '', { result: edited }],
  ['Cancel', cancelButtonClicked, '', { reason: cancelButtonClicked }],
  ['Escape and Save', escKeyPress, 'save', { result: edited }],
  ['Escape and Discard', escKeyPress, 'discard', { reason: escKeyPress }],
  ['Escape, twice', escKeyPress, 'stay', {}],
])('closing with a changed text: %s', async (_name, reason, answer, expected) => {
  const { dialog, outcome, textApi } = await open();
  expect(load).toHaveBeenCalledWith('tavrin.controls.richTextEditor');
  askToSave.mockResolvedValue(answer);
  textApi.setText('two');
  if (reason) dialog.cancel(reason);
  else dialog.submit();
  await kit.settle();
  expect(outcome).toEqual(expected);
  expect(askToSave).toHaveBeenCalledTimes(reason === escKeyPress ? 1 : 0);
  dialog.submit();
  await kit.closed();
});

test('an undo after Cancel, by key or in the message, opens the dialog again with the discarded text', async () => {
  const reopen = vi.fn();
  const { dialog, textApi } = await open({ reopen });
  textApi.setText('two');
  dialog.cancel(cancelButtonClicked);
  await kit.closed();
  const [toast] = kit.injector.get('ToastService').toasts$.getValue();
  for (const undo of [onUndo.mock.calls[0][0], () => toast.onCustomButtonClicked?.(new Event('click'), toast)]) {
    reopen.mockClear();
    undo();
    expect(reopen).toHaveBeenCalledWith(expect.objectContaining({ text: 'two', textType: 'plain' }));
  }
});

test('without a change, Escape closes the dialog', async () => {
  const { dialog, outcome, textApi } = await open();
  expect(textApi.getText()).toBe('one');
  dialog.cancel(escKeyPress);
  await kit.closed();
  expect([outcome, askToSave.mock.calls.length]).toEqual([{ reason: escKeyPress }, 0]);
});

test('the dialog saves the text, and stays open with the focus in it if that is not possible', async () => {
  const edit = makeEdit({ hasConflict: true });
  let show: (text: TextValue) => void = () => {};
  const startEdit = (_scope: unknown, showMerged: typeof show) => {
    show = showMerged;
    return edit;
  };
  const { dialog, outcome, textApi } = await open({ startEdit });
  const showInEditor = vi.fn();
  textApi.onMerged(showInEditor);
  show({ text: 'two', textType: 'plain' });
  expect(showInEditor).toHaveBeenCalledWith({ text: 'two', textType: 'plain' });

  textApi.setText('two');
  const text = document.createElement('div');
  text.contentEditable = 'true';
  kit.boxes().find('rich-text-editor').append(text);
  edit.end.mockResolvedValue(false);
  dialog.submit();
  await kit.settle();
  expect([edit.end.mock.calls.length, outcome, document.activeElement]).toEqual([1, {}, text]);
  edit.end.mockResolvedValue(true);
  dialog.submit();
  await kit.closed();
  expect(outcome).toEqual({ result: edited });

  const discarded = await open({ edit });
  discarded.dialog.cancel(cancelButtonClicked);
  await kit.closed();
  expect(edit.discard).toHaveBeenCalledOnce();
});
