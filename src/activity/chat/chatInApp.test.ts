import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { ask, signUp } from '../../../tests/fixtures/api';
import { startApp } from '../../../tests/fixtures/app';
import { makeEntry, makeList, shareList } from '../../../tests/fixtures/lists';
import { ObservableValue } from '../../binding/observableValue';
import { activityModes, activityTypes } from '../../shared/constants/activities';
import type { List, ListEntry } from '../../shared/records';
import type { PendingEnrichment } from '../contracts';

const app = await startApp();

const find = (selector: string) => document.querySelector<HTMLElement>(selector);
const messages = () => [...document.querySelectorAll('.tavrin-chat-day .tavrin-chat-bubble__message')];
const topOf = (text: string) =>
  messages()
    .find(({ textContent }) => textContent === text)
    ?.getBoundingClientRect().top;
const turnWheel = (deltaY: number) =>
  find('.tavrin-chat__scroll-container')?.dispatchEvent(new WheelEvent('wheel', { deltaY, cancelable: true }));

async function drawChat(place: object) {
  await app.get('tavrinLazyLoad').load('tavrin.dialogs', ['ChatInputLogic']);
  return app.draw('<div style="width: 400px; height: 400px"><tavrin-chat list="list" workspace="workspace"></tavrin-chat></div>', place);
}

test("the chat keeps its scroll position when an older page loads, and scrolls to the end for the user's own comment", async () => {
  // comments of a list that is shared later are not pushed one by one, which would add them to the first page
  const grace = await signUp(app.server, 'Grace');
  const list = await makeList(grace);
  const { id, path } = list;
  const comment = (message: string) => ask(grace, 'POST', `users/me/lists/${id}/activities`, { uuid: crypto.randomUUID(), message });
  await Promise.all(Array.from({ length: 110 }, (_, number) => comment(`No. ${number}`)));
  await shareList(grace, list, app.user);
  await app.open(path);
  const model = app.get('TavrinStore').list({ id });
  await expect
    .poll(async () => (await model.loadActivities({ skip: 0, limit: 200, filter: activityTypes.FILTER.COMMENTS })).activities.length)
    .toBe(110);
  await drawChat({ list: await model.load() });
  await expect.poll(() => messages().length).toBe(100);

  const topOfContainer = find('.tavrin-chat__scroll-container')?.getBoundingClientRect().top ?? -1;
  const topOfCanvas = () => find('.tavrin-chat__canvas')?.getBoundingClientRect().top;
  const scrollToTop = () =>
    expect
      .poll(() => {
        turnWheel(-100_000);
        return topOfCanvas();
      })
      .toBeCloseTo(topOfContainer, 0);
  await scrollToTop();
  expect(find('.tavrin-chat__scroll-down-button--visible')).not.toBeNull();
  const oldest = messages()[0].textContent;
  const top = topOf(oldest);
  find('.tavrin-chat-content__load-more')?.click();
  await expect.poll(() => messages().length).toBe(110);
  expect(topOf(oldest)).toBe(top);

  // new comments by others do not move it either
  await comment('Hello');
  await expect.poll(() => messages().at(-1)?.textContent).toBe('Hello');
  await expect.element(page.getByTitle('Go to the latest comments')).toHaveClass('tavrin-chat__scroll-down-button--new-activities');
  // the chat moves its canvas before the next frame is painted
  await expect.poll(() => topOf(oldest)).toBe(top);

  // a comment that becomes shorter leaves no gap at the top
  const edited = messages()[0].closest('.tavrin-chat-row')?.getAttribute('activity-uuid');
  for (const message of ['One\nTwo\nThree', 'One']) {
    await ask(grace, 'PUT', `lists/${id}/activities/${edited}`, { message });
    await expect.poll(() => messages()[0].textContent).toBe(message);
    if (message === 'One') await expect.poll(topOfCanvas).toBeCloseTo(topOfContainer, 0);
    else await scrollToTop();
  }

  await page.getByRole('textbox', { name: 'Write a comment' }).fill('The last word');
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => messages().at(-1)?.textContent).toBe('The last word');
  await expect.poll(() => find('.tavrin-chat__scroll-down-button--visible')).toBeNull();
});

test('a workspace chat names the entry of a nested comment, and sends a pasted entry link as a card with an emoji', async () => {
  const list = await makeList(app.user);
  const entry = await makeEntry(app.user, list, 'Roses');
  await ask(app.user, 'POST', `users/me/lists/${list.id}/entries/${entry.id}/activities`, {
    uuid: crypto.randomUUID(),
    message: 'Red\nones',
  });
  await app.open(list.path);
  // the view requests the focus when it has loaded
  await expect.element(page.getByRole('link', { name: 'Roses' })).toBeVisible();
  const workspace = app.get('TavrinStore').workspace({ id: list.workspaceId });
  // the list is new to the client, which downloads its comments in the background
  await expect
    .poll(
      async () =>
        (await workspace.loadActivities({ skip: 0, limit: 1, filter: activityTypes.FILTER.COMMENTS })).activities[0]
          ?.listEntryDisplayString,
    )
    .toBe('Roses');
  await drawChat({ workspace: await workspace.load() });
  await expect.element(page.getByRole('button', { name: '#Roses' })).toBeVisible();
  expect(messages()[0].textContent).toBe('Red ones');

  const field = page.getByRole('textbox', { name: 'Write a comment' });
  await field.click();
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/plain', `${app.get('globals').serverUrl}/i/${list.shortId}/${entry.shortId}`);
  field.element().dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  await expect.poll(() => find('.tavrin-chat-attachment__title')?.textContent).toBe('Roses');

  await field.fill('ab');
  await userEvent.keyboard('{ArrowLeft}');
  await page.getByTitle('Add an emoji').click();
  await page.getByText('😀', { exact: true }).click();
  await expect.element(field).toHaveTextContent('a😀b');
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  await expect.element(field).toHaveFocus();
  await userEvent.keyboard('c{Enter}');
  await expect.poll(() => messages().at(-1)?.textContent).toBe('a😀cb');
  await expect.poll(() => find('tavrin-chat-enrichment .tavrin-badge-heading')?.textContent).toContain('Roses');
});

test('attachments that were not sent wait for their user, and not for the next one in the same tab', async () => {
  await app.open('/');
  await app.get('tavrinLazyLoad').load('tavrin.dialogs', ['ChatInputLogic']);
  const place = { list$: ObservableValue({ id: 1 } as List) };
  const AuthenticationService = app.get('AuthenticationService');
  const { getCurrentUserId } = AuthenticationService;
  const readAttachments = () => app.get('ChatInputLogic')(place).enrichments$.getValue();
  const files: PendingEnrichment[] = [{ type: 'FILE', data: { fileId: 1 } } as never];
  app.get('ChatInputLogic')(place).enrichments$.setValue(files);
  AuthenticationService.getCurrentUserId = () => -1;
  expect(readAttachments()).toEqual([]);
  AuthenticationService.getCurrentUserId = getCurrentUserId;
  expect(readAttachments()).toBe(files);
});

test('comments that are sent while the earlier ones load are sent one by one', async () => {
  const list = await makeList(app.user);
  await app.open(list.path);
  const store = app.get('TavrinStore');
  const model = store.list({ id: list.id });
  const record = await model.load();
  let release = () => {};
  const earlierOnes = new Promise<void>((resolve) => {
    release = resolve;
  });
  const { loadActivities } = model;
  model.loadActivities = async (range) => {
    await earlierOnes;
    return loadActivities(range);
  };
  const original = store.list;
  store.list = () => model;
  await drawChat({ list: record });

  await page.getByRole('textbox', { name: 'Write a comment' }).click();
  await userEvent.keyboard('Welcome{Enter}{Enter}to all{Enter}');
  const readSaved = async () => (await ask(app.user, 'GET', `lists/${list.id}/activities?filter=1`)).activities;
  await expect.poll(readSaved).toMatchObject([{ message: 'to all' }, { message: 'Welcome' }]);
  release();
  store.list = original;
  await expect.poll(() => find('.tavrin-activity-status')).toBeNull();
  expect(messages().map(({ textContent }) => textContent)).toEqual(['Welcome', 'to all']);
});

test('offline, the activity of an entry is not available, while a new entry has none yet', async () => {
  const store = app.get('TavrinStore');
  const { entry, isOnline } = store;
  store.isOnline = () => false;
  store.entry = () => ({ loadActivities: async () => ({ activities: [], thereAreMoreResults: false }) }) as never;
  const drawActivities = (listEntry: Partial<ListEntry>) => {
    const place = { modus: activityModes.LIST_ENTRY, listEntry$: ObservableValue(listEntry), list$: ObservableValue({ id: 1 }) };
    const values = { place: { ...place, workspace$: ObservableValue(undefined) } };
    return app.draw('<tavrin-activities chat-input-logic="place"></tavrin-activities>', values, ['tavrin.dialogs']);
  };
  const { element } = await drawActivities({ listId: 1, uuid: 'new' });
  await expect.poll(() => element.find('.tavrin-activities').length).toBe(1);
  await expect.poll(() => element.find('.tavrin-activity-status').length).toBe(0);
  await drawActivities({ id: 2, listId: 1, uuid: 'old' });
  await expect.element(page.getByText('This is not available offline.')).toBeVisible();
  Object.assign(store, { entry, isOnline });
});
