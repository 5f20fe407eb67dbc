import { expect, test, vi } from 'vitest';
import { ObservableValue } from '../../../binding/observableValue';
import { dialogKit } from '../../testing/dialogs';
import '../../shortcuts';
import '../../testing/allWidgets';
import '../index';
import { findUnsavedTexts } from './unsavedTexts';

test.each(['tavrinIsOnMobilePhone', 'tavrinIsOnTablet'])('offers the texts of an ended page before a dialog opens: %s', async (device) => {
  const create = vi.fn();
  dialogKit({
    tavrinIsOnMobile: true,
    [device]: true,
    AuthenticationService: { isAuthenticated$: ObservableValue(true), isRegistered$: ObservableValue(true) },
    TextDrafts: { whenTabsAreKnown: Promise.resolve(), get: () => ({ text: 'Typed' }) },
    ToastService: { toasts$: ObservableValue([]), create },
  });
  await vi.waitFor(() => expect(create).toHaveBeenCalledWith(expect.objectContaining({ message: 'Typed' })));
});

test('a text with quotation marks is found in the draft of a form', () => {
  const text = JSON.stringify({ a_text: 'A 12" pipe\nand a valve' });
  const TextDrafts = { getKeys: () => ['form'], get: () => ({ text }) };
  const getTypedTexts = () => ['A 12" pipe\nand a valve', 'A 14" pipe'];
  const controller = { isLeaving: () => false, submitInProgressDialogIds$: ObservableValue([]), getTypedTexts };
  const unsaved = findUnsavedTexts({ get: () => TextDrafts } as any, ObservableValue([{ controller }]) as any);
  expect(unsaved).toEqual(['A 14" pipe']);
});
