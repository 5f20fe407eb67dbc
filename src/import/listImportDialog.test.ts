/*
 * Checks when the import dialog asks for a workspace, using fake importers and a mocked selection.
 * One test opens the dialog three times, and the call counts add up over these runs, so the steps
 * depend on their order.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { lazyDialogKit } from '../ui/testing/lazyDialogs';
import './listImportDialog.dialogs';

afterEach(() => document.body.replaceChildren());

const workspace = { id: 7, name: 'Museum' } as any;

function start() {
  const opened = vi.fn(async () => {});
  const importer = (id: string, sortOrder: number, more = {}) => {
    // Created outside getDialogFactory, so that repeated calls return the same mock and its calls
    // can be counted.
    const makeDialog = vi.fn(() => ({ open: opened }));
    return { id, name: id, iconClassNames: '', sortOrder, getDialogFactory: () => makeDialog, makeDialog, ...more };
  };
  // CSV stands second but has to be shown first. Trello and Calendar share a sort order and must
  // keep their sequence.
  const importers = [importer('Trello', 2), importer('CSV', 1), importer('Calendar', 2, { skipWorkspaceSelection: true })];
  const choose = vi.fn((_options: object): Promise<unknown> => Promise.resolve(workspace));
  const kit = lazyDialogKit({ TavrinListImporters: importers, SelectWorkspaceDialog: () => ({ open: choose }) });
  return { ...kit, importers, choose, opened };
}

test('an importer asks for the target workspace, unless it is known or not needed', async () => {
  const { get, follow, until, rows, clickRow, settle, closed, importers, choose, opened } = start();
  const [trello, , calendar] = importers;
  const outcome = follow(get('ListImportDialog')().open());
  await until(() => expect(rows()).toEqual(['CSV', 'Trello', 'Calendar']));
  // Cancels only the first selection, with a string instead of an Error. The dialog must stay open
  // without an outcome, so that the second click on Trello works.
  choose.mockRejectedValueOnce('cancelled');
  clickRow('Trello');
  await settle();
  expect([outcome, opened.mock.calls.length]).toEqual([{}, 0]);
  clickRow('Trello');
  await until(() => expect(opened).toHaveBeenCalledOnce());
  expect([choose.mock.calls.length, trello.makeDialog.mock.calls]).toEqual([2, [[{ workspace }]]]);
  await until(() => expect(outcome).toHaveProperty('result'));
  await closed();

  follow(get('ListImportDialog')().open());
  await until(() => expect(rows().length).toBe(3));
  clickRow('Calendar');
  await until(() => expect(calendar.makeDialog).toHaveBeenCalledWith({ workspace: undefined }));
  await closed();
  follow(get('ListImportDialog')({ workspace }).open());
  await until(() => expect(rows().length).toBe(3));
  clickRow('Trello');
  await until(() => expect(trello.makeDialog).toHaveBeenCalledTimes(2));
  // Both calls date from the first run: neither Calendar nor the given workspace led to another
  // selection.
  expect(choose).toHaveBeenCalledTimes(2);
});
