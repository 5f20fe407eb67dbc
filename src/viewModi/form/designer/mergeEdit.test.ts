/*
 * Runs mergeEdit against a mocked dialog: `makeVersions` records the two versions offered and
 * `open` plays the user's answer, so each step can tell a silent merge from one that asked. The
 * steps share both mocks and depend on their order.
 */
import { expect, test, vi } from 'vitest';
import type { Injector } from '../../../framework/injectables';
import { reasonsToCloseDialog } from '../../../shared/constants/dialogs';
import { mergeEdit } from './mergeEdit';

test('changes by others during the edit of a question are kept, and the user chooses between texts that both have changed', async () => {
  // Resolving to false means that the user takes the version of the others.
  const open = vi.fn(async () => false);
  const makeVersions = vi.fn(() => ({ open }));
  // Any name yields the same object, so mergeEdit gets `makeVersions` whatever it asks for.
  const $injector = { get: () => ({ makeDialog: () => makeVersions }) } as unknown as Injector;
  const former = { key: 'a', title: 'Name', placeholder: '' };
  const present = { ...former, required: true };
  // the dialog has added a blank value
  const completed = { ...former, title: 'Full name', required: false };
  expect(await mergeEdit($injector, former, completed, present)).toEqual({ ...present, title: 'Full name' });
  expect(open).not.toHaveBeenCalled();

  // Both have changed the title, but only the own edit has changed the placeholder, which
  // therefore merges without a question.
  const others = { ...present, title: 'Your name' };
  const edited = { ...former, title: 'Full name', placeholder: 'Ada' };
  expect(await mergeEdit($injector, former, edited, others)).toEqual({ ...others, placeholder: 'Ada' });
  expect(makeVersions).toHaveBeenCalledWith({
    own: { text: 'Full name', textType: 'plain' },
    present: { text: 'Your name', textType: 'plain' },
  });
  // a question that is closed without an answer is asked again
  open.mockRejectedValueOnce(reasonsToCloseDialog.escKeyPress).mockResolvedValue(true);
  expect(await mergeEdit($injector, former, edited, others)).toEqual({ ...edited, required: true });

  // Forgets the calls so far but keeps the answer true, so the last conflict below ends with the
  // own text.
  open.mockClear();
  const write = (text: string) => ({ key: 'a', text, textType: 'markdown' });
  expect(await mergeEdit($injector, write('one\ntwo'), write('one\nmine'), write('ONE\ntwo'))).toEqual(write('ONE\nmine'));
  expect(open).not.toHaveBeenCalled();
  // the versions differ only in the paragraph that both have changed
  expect(await mergeEdit($injector, write('one\ntwo'), write('one\nmine'), write('ONE\ntheirs'))).toEqual(write('ONE\nmine'));
  expect(makeVersions).toHaveBeenLastCalledWith({
    own: { text: 'ONE\nmine', textType: 'markdown' },
    present: { text: 'ONE\ntheirs', textType: 'markdown' },
  });
});
