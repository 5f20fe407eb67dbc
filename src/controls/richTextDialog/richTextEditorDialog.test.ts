import { beforeEach, expect, test, vi } from 'vitest';
import { reasonsToCloseDialog } from '../../shared/constants/dialogs';
import '../../ui/dialogs';
import '../../ui/shortcuts';
import { dialogKit } from '../../ui/testing/dialogs';
import '../../ui/testing/allWidgets';
import './richTextEditorDialog.dialogs';

let kit: ReturnType<typeof dialogKit>;
const confirmUnsavedChanges = vi.fn();
const load = vi.fn(async () => ({}));

beforeEach(() => {
  confirmUnsavedChanges.mockReset();
  kit = dialogKit({ TavrinConfirmService: { confirmUnsavedChanges }, tavrinLazyLoad: { load } });
  (kit.injector as any).loadNewModules(['kelbro.ui.controls', 'tavrin.dialogs']);
});

async function open(text: string | null = 'one', more = {}) {
  const dialog = kit.injector.get('RichTextEditorDialog')({ title: 'Notes', text, defaultTextType: 'html', ...more });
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

test.each<[name: string, reason: string | null, answer: () => Promise<unknown>, expected: object]>([
  ['a submit', null, async () => {}, { result: edited }],
  ['a click outside', clickOutside, async () => {}, { result: edited }],
  ['Cancel', cancelButtonClicked, async () => {}, { reason: cancelButtonClicked }],
  ['Escape and Save', escKeyPress, async () => true, { result: edited }],
  ['Escape and Discard', escKeyPress, () => Promise.reject(cancelButtonClicked), { reason: escKeyPress }],
  ['Escape, twice', escKeyPress, () => Promise.reject(escKeyPress), {}],
])('closing with a changed text: %s', async (_name, reason, choose, expected) => {
  const { dialog, outcome, textApi } = await open();
  expect(load).toHaveBeenCalledWith('tavrin.controls.richTextEditor');
  confirmUnsavedChanges.mockImplementation(choose);
  textApi.setText('two');
  if (reason) dialog.cancel(reason);
  else dialog.submit();
  await kit.settle();
  expect(outcome).toEqual(expected);
  expect(confirmUnsavedChanges).toHaveBeenCalledTimes(reason === escKeyPress ? 1 : 0);
  dialog.submit();
  await kit.closed();
});

test('without a change, Escape closes the dialog; leaving the page returns the text', async () => {
  const untouched = await open(null);
  expect(untouched.textApi.getText()).toBe('');
  untouched.dialog.cancel(escKeyPress);
  await kit.closed();
  expect([untouched.outcome, confirmUnsavedChanges.mock.calls.length]).toEqual([{ reason: escKeyPress }, 0]);
  const left = await open();
  left.textApi.setText('two');
  window.dispatchEvent(new Event('beforeunload'));
  await kit.closed();
  expect(left.outcome).toEqual({ result: edited });
});

test('a stored text is saved by the dialog, which stays open if that is not possible', async () => {
  const edit = { getText: () => edited, setText: vi.fn(), isChanged: () => true, end: vi.fn(async () => false), discard: vi.fn() };
  let show: (text: object) => void = () => {};
  const startEdit = (_scope: unknown, showMerged: typeof show) => {
    show = showMerged;
    return edit;
  };
  const { dialog, outcome, textApi } = await open(null, { startEdit });
  const showInEditor = vi.fn();
  textApi.onMerged(showInEditor);
  show(edited);
  expect(showInEditor).toHaveBeenCalledWith(edited);
  dialog.submit();
  await kit.settle();
  expect([edit.end.mock.calls.length, outcome]).toEqual([1, {}]);
  edit.end.mockResolvedValue(true);
  dialog.submit();
  await kit.closed();
  expect(outcome).toEqual({ result: edited });

  const discarded = await open(null, { startEdit });
  discarded.dialog.cancel(cancelButtonClicked);
  await kit.closed();
  expect(edit.discard).toHaveBeenCalledOnce();
});
