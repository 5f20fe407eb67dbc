/*
 * Drives the checklist options dialog through its rows and its text field, with the confirmation
 * and both callbacks replaced by functions that record into `done`. The order in that array
 * therefore shows whether the question came before the deletion, and an empty array shows that
 * nothing was saved. Both variables are set anew before each test, because the recording functions
 * read them at the time of the call.
 */
import { beforeEach, expect, test } from 'vitest';
import type { Checklist } from '../../shared/records';
import { lazyDialogKit } from '../../ui/testing/lazyDialogs';
import './checklistOptionsDialog.dialogs';

let done: unknown[] = [];
let isConfirmed = true;
const kit = lazyDialogKit({
  TavrinConfirmService: {
    confirmAsBoolean: async ({ title }: { title: string }) => {
      done.push(title);
      return isConfirmed;
    },
  },
  TavrinStore: {},
});
beforeEach(() => {
  done = [];
  isConfirmed = true;
});

async function open(values: Partial<Checklist> = {}) {
  const checklist: Checklist = {
    uuid: 'c',
    name: 'Before',
    items: [{ text: 'a', checked: true }],
    shouldCheckedItemsBeHidden: false,
    ...values,
  };
  const dialog = kit.get('ChecklistOptionsDialog')({
    checklist,
    list: {} as never,
    listEntry: {} as never,
    // The dialog gets a checklist whose items have gone in the meantime, so a result with the old
    // item "a" would mean that it had saved its own outdated copy.
    updateChecklist: async (modify) => done.push(modify({ ...checklist, items: [] })),
    deleteChecklist: async () => done.push('deleted'),
  });
  const outcome = kit.follow(dialog.open());
  await kit.until(() => expect(kit.rows().length).toBeGreaterThan(2));
  return { dialog, outcome };
}
const row = (name: string) => kit.rows().find((text) => text.includes(name))!;

test('a checklist keeps the changes made in the meantime, and is saved only if something is different', async () => {
  const unchanged = await open();
  unchanged.dialog.submit();
  await kit.closed();
  expect([unchanged.outcome, done]).toEqual([{ result: undefined }, []]);

  const changed = await open();
  kit.type('After');
  kit.clickRow(row('HIDE_CHECKED_ITEMS'));
  changed.dialog.submit();
  await kit.closed();
  expect(done).toEqual([{ uuid: 'c', name: 'After', items: [], shouldCheckedItemsBeHidden: true }]);

  const given = await open();
  kit.type('Nothing');
  given.dialog.cancel();
  await kit.closed();
  expect(done).toHaveLength(1);
  // Cancelling rejects, and the typed name is dropped: `done` still has only the entry from the
  // submit above.
  expect(given.outcome).toHaveProperty('reason');
});

test('only a checklist with items is deleted after a confirmation', async () => {
  isConfirmed = false;
  const kept = await open();
  kit.clickRow(row('BUTTONS.DELETE'));
  await kit.settle();
  // A declined question leaves the dialog open, so the same row can be clicked again below.
  expect([done, kept.outcome]).toEqual([['CHECKLIST_DELETE_CONFIRMATION.TITLE'], {}]);
  isConfirmed = true;
  kit.clickRow(row('BUTTONS.DELETE'));
  await kit.closed();
  expect(done.slice(1)).toEqual(['CHECKLIST_DELETE_CONFIRMATION.TITLE', 'deleted']);

  await open({ items: [] });
  kit.clickRow(row('BUTTONS.DELETE'));
  await kit.closed();
  // The first three records belong to the steps above. Without items, no title is recorded before
  // the deletion.
  expect(done.slice(3)).toEqual(['deleted']);
});
