/*
 * Runs the import dialogs, the progress toast, the To Do sign-in and the calendar wizard inside
 * one started app with its server. Some tests click through the page like a user, others emit
 * events or hold back answers to control the order in which things arrive. Because the app and its
 * toasts are shared, mocks, stubbed globals and toasts are cleared after each test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { ask, disturb } from '../../tests/fixtures/api';
import { startApp } from '../../tests/fixtures/app';
import { makeList } from '../../tests/fixtures/lists';
import { nextFrame } from '../framework/testing';
import { CODES, type List } from '../shared/records';
import type { PhoneShell } from '../shell/contracts/phoneShell';

const app = await startApp();
const lazyLoad = app.get('tavrinLazyLoad');
const toasts = () => app.get('ToastService').toasts$.getValue();

afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
  // A toast that is left over would change the counts that the next test expects.
  for (const toast of toasts()) toast.dismiss();
});

/** Responds to the next pop-up with the token that the button "Allow" on its page contains. */
function allowNextPopup() {
  // Replaces a single call. Instead of opening a window, it fetches the same path from the server
  // as the signed-in user and reads the value of the button. If the page has no such button, the
  // match is null and the promise rejects.
  vi.spyOn(app.get('utils'), 'openPostMessagePopup').mockImplementationOnce(({ url }) => {
    const { pathname } = new URL(url);
    const html = fetch(app.server.url + pathname, { headers: { authorization: `Bearer ${app.user.token}` } }).then((response) =>
      response.text(),
    );
    return app.get('$q').when(html.then((text) => /<button[^>]* value="([^"]+)"/.exec(text)![1]));
  });
}

test('the progress toast counts each list once, even if it was finished before the response arrived', async () => {
  const built = await makeList(app.user);
  await app.open('/');
  const cached = () =>
    app
      .get('WorkspacesAndListsLiveCache')
      .lists$.getValue()
      .find(({ id }) => id === built.id);
  // The list has to be in the cache before the toast starts, because it plays the one that was
  // finished early.
  await expect.poll(cached).toBeDefined();
  const { showSpinnerForListImport } = await lazyLoad.load('tavrin.dialogs', ['showSpinnerForListImport']);
  // The cached list counts at once. The other two uuids belong to no real list, so only the events
  // emitted below can settle them.
  showSpinnerForListImport({ title: 'Trello', uuidsToWaitFor: [cached()!.uuid, 'second', 'third'] });
  const emit = (change: 'added' | 'changed' | 'removed', uuid: string, isBuilding = false) =>
    app.get('$rootScope').$emit(`tavrin-list-${change}`, { list: { uuid, isBuilding } as List });

  // A list that is still building does not count yet, so the 1 in the message is the cached list.
  emit('added', 'second', true);
  expect(toasts()).toMatchObject([{ message: 'Imported: 1 / 3', showSpinner: true }]);
  emit('changed', 'second');
  // Removing a list that was already counted must neither lower the number nor report a failure.
  emit('removed', 'second');
  expect(toasts()).toMatchObject([{ message: 'Imported: 2 / 3', showSpinner: true }]);
  // This list disappears without having been finished, so it counts as failed. Nothing is left to
  // wait for, and the spinner gives way to an error.
  emit('removed', 'third');
  expect(toasts()).toMatchObject([{ message: 'Imported: 2 / 3 (1 failed import)', type: 'error', showOkayButton: true }]);
});

test('closing the pop-up of a service ends the import without an error', async () => {
  await app.open('/');
  const popup = vi.spyOn(app.get('utils'), 'openPostMessagePopup');
  const { id } = await makeList(app.user);
  const workspace = await ask(app.user, 'GET', `workspaces/${(await ask(app.user, 'GET', `lists/${id}`)).workspaceId}`);
  // Pairs the rejection of the pop-up with the number of toasts it should leave: none if the user
  // closed it, one for a real error.
  const endings = [
    [Object.assign(new Error('Popup has been closed.'), { isPopupClosed: true }), 0],
    [new Error('Event origin did not match'), 1],
  ] as const;
  for (const name of ['CreateListFromTrelloDialog', 'CreateListFromAsanaDialog', 'MSTodoImportDialog'] as const) {
    for (const [error, messages] of endings) {
      popup.mockImplementationOnce(() => app.get('$q').reject(error));
      const dialog = await lazyLoad.makeDialog('tavrin.dialogs', name)({ workspace });
      // Both endings reject with undefined, so only the toasts tell them apart.
      await expect(Promise.resolve(dialog!.open()), name).rejects.toBeUndefined();
      expect(toasts(), name).toHaveLength(messages);
    }
    // Clears the toast of the second ending before the next dialog starts counting. Within a
    // service the silent ending has to come first for the same reason.
    for (const toast of toasts()) toast.dismiss();
  }
});

test('without a workspace, each To Do group with a selected folder becomes a workspace', async () => {
  allowNextPopup();
  // Not awaited here, because the dialog only gives its result after the clicks below.
  const result = (await lazyLoad.makeDialog('tavrin.dialogs', 'MSTodoImportDialog')({}))!.open();
  await page.getByRole('checkbox', { name: 'Repairs' }).click();
  await page.getByRole('button', { name: 'Import' }).click();
  expect(await result).toMatchObject([{ name: 'Home', lists: [{ name: 'Repairs' }] }]);
});

test('the preview of a CSV file follows what the user chooses while it is loading', async () => {
  const model = app.get('ListModelService');
  // Taken before the spy is installed, so that the delayed call can still reach the real method.
  const { previewCsv } = model;
  let answerFirst = () => {};
  const first = app.get('$q')<void>((resolve) => {
    answerFirst = resolve;
  });
  // Holds back the first preview until answerFirst is called. Later calls run the real method at
  // once, so the second preview overtakes the first.
  const preview = vi.spyOn(model, 'previewCsv').mockImplementationOnce((...parameters) => first.then(() => previewCsv(...parameters)));
  const csvImport = { previewName: 'shop.csv', csvString: 'Poster;12\nSoap;6' };
  const dialog = await lazyLoad.makeDialog('tavrin.dialogs', 'CSVImportPreviewDialog')({ csvImport, workspace: {} as never });
  const closed = Promise.resolve(dialog!.open()).catch(() => {});
  await page.getByText('First row holds the names').click();
  const poster = page.getByRole('cell', { name: 'Poster' });
  await expect.element(poster).toBeVisible();
  // Now the outdated answer arrives last. It must not replace the table in which "Poster" is an
  // ordinary cell.
  answerFirst();
  await preview.mock.results[0].value;
  // an outdated table would be drawn in the next frame
  await nextFrame();
  expect(poster.query()).not.toBeNull();
  dialog!.cancel();
  await closed;
});

test('in the phone app the To Do sign-in takes one incoming URL, and passes on one that is not its own', async () => {
  const previous = vi.fn();
  const shell: PhoneShell = { handleOpenUrl: previous };
  vi.stubGlobal('tavrinPhone', shell);
  vi.spyOn(app.get('globals'), 'isMobileApp', 'get').mockReturnValue(true);
  const mobile = app.get('TavrinMobileService');
  vi.spyOn(mobile, 'openBrowserTab').mockImplementation(() => {});
  const { MSTodoService } = await lazyLoad.load('tavrin.dialogs', ['MSTodoService']);
  // The token is requested before the URL is delivered, because the service has to put its own
  // handler into the shell first. The URL then goes to whatever handler is installed at that
  // moment.
  const signInThrough = (path: string) => {
    const token = MSTodoService.getAccessToken();
    shell.handleOpenUrl!(`${mobile.getCustomUrlScheme()}://${path}`);
    return Promise.resolve(token);
  };

  // The token arrives encoded in the query, so "a%2Fb" has to come out as "a/b".
  expect(await signInThrough('/integrations/mstodo?token=a%2Fb&state=1')).toBe('a/b');
  await expect(signInThrough('/c/errands')).rejects.toThrow('another URL');
  // Afterwards the earlier handler is back in place, has received only the foreign URL, and the
  // failed sign-in has left one toast.
  expect([shell.handleOpenUrl, previous.mock.calls.length, toasts().length]).toEqual([previous, 1, 1]);
});

test('the calendar wizard creates a plain calendar list, or one that is connected to an unused calendar', async () => {
  const { id } = await makeList(app.user);
  const workspace = await ask(app.user, 'GET', `workspaces/${(await ask(app.user, 'GET', `lists/${id}`)).workspaceId}`);
  await app.open('/');
  const [onCreationComplete, onCancel] = [vi.fn(), vi.fn()];
  async function open(name: string) {
    // Waits until the previous dialog is gone, since the label "Name" could otherwise match in two
    // dialogs.
    await expect.poll(() => document.querySelector('.tavrin-ui-dialog')).toBeNull();
    const dialog = await lazyLoad.makeDialog(
      'tavrin.dialogs',
      'CreateListFromCalendarSyncDialog',
    )({ workspace, onCreationComplete, onCancel });
    dialog!.open();
    await page.getByLabelText('Name', { exact: true }).fill(name);
  }
  const create = page.getByRole('button', { name: 'Create', exact: true });
  // Reads the latest call anew at each poll, and gives undefined as long as there was none.
  const created = () => onCreationComplete.mock.lastCall?.[0].list;

  await open('Plain');
  // The refusal lasts until the empty list replaces it. The first click therefore fails and the
  // second one succeeds in the same dialog, which shows that a failure does not block another
  // attempt.
  await disturb(app.server, [{ request: `POST /api/v1/workspaces/${workspace.id}/lists`, kind: 'refuse' }]);
  await create.click();
  const failure = page.getByText('The list could not be created');
  await expect.element(failure).toBeVisible();
  await disturb(app.server, []);
  await create.click();
  await expect.poll(created).toMatchObject({ name: 'Plain', defaultViewModus: CODES.viewTypes.CALENDAR });
  await expect.poll(() => failure.query()).toBeNull();

  await open('Singing');
  allowNextPopup();
  await page.getByRole('button', { name: 'Google Calendar' }).click();
  // "Office" cannot be chosen, and with the calendar service connected the list cannot be created
  // until a calendar is selected.
  await expect.element(page.getByRole('button', { name: /^Office/ })).toHaveAttribute('aria-disabled', 'true');
  await expect.element(create).toBeDisabled();
  await page.getByRole('button', { name: 'Choir' }).click();
  await create.click();
  await expect.poll(created).toMatchObject({ name: 'Singing', settings: { calendarSync: { calendarName: 'Choir' } } });
  expect(onCancel).not.toHaveBeenCalled();
});
