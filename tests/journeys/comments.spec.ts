/*
 * Drives comments and the activity feed in a real browser and compares the page with what the test
 * service has stored. makeConversation prepares a user, a list and one entry through requests, and
 * the tests then open the entry's URL or the list's path. What is requested before the page opens
 * is there when it loads; what is requested afterwards has to arrive as a live update. The small
 * locator helpers find a comment by its text and work its menu, so that the tests can act in one
 * place and look for the result in another: a second browser, a reloaded page or the service
 * itself.
 */
import { randomUUID } from 'node:crypto';
import type { Browser, Locator, Page } from '@playwright/test';
import { expectAccessible } from '../fixtures/accessibility';
import { topDialog } from '../fixtures/dialogs';
import { expect, test } from '../fixtures/journey';
import { makeEntry, makeField, makeList, shareList } from '../fixtures/lists';
import { startNetwork } from '../fixtures/network';
import { addMicrophone, details, openAs, phone, signIn } from '../fixtures/screens';
import { ask, disturb, meet, signUp, type TestService, type TestUser } from '../fixtures/service';

/**
 * Stored in a user's settings before the page opens. The offline test reads the activities with
 * the same value, filter=1, and expects nothing but comments back.
 */
const commentsOnly = { listEntryActivityFilter: 1 };
const textFile = { name: 'terms.txt', mimeType: 'text/plain', buffer: Buffer.from('Upright, in its own crate.') };

/**
 * Ada owns everything made here, and the filter is set for her alone: a second user needs the same
 * PUT to start with comments only. The requests use the long ids in entryPath, the browser the
 * short ones in url.
 */
async function makeConversation(service: TestService) {
  const ada = await signUp(service, 'Ada');
  const list = await makeList(ada, { name: 'Exhibition' });
  const entry = await makeEntry(ada, list, 'Ask for the loan');
  await ask(ada, 'PUT', 'users/me/settings', commentsOnly);
  const entryPath = `lists/${list.id}/entries/${entry.id}`;
  // Posts in the name of the user passed in, so one helper serves both sides of a conversation. A
  // new uuid per call keeps the comments apart, and more is spread last, so it can add fields such
  // as parentUUID or replace the two set here.
  const comment = (user: TestUser, message: string, more = {}) =>
    ask(user, 'POST', `users/me/${entryPath}/activities`, { uuid: randomUUID(), message, ...more });
  return { ada, list, entry, entryPath, comment, url: `/i/${list.shortId}/${entry.shortId}` };
}

/** Opens the URL in a second browser, with a fake microphone. */
async function openWithMicrophone(browser: Browser, baseURL: string, user: TestUser, url: string) {
  // A context of its own has separate cookies and storage, so two users can be signed in at the
  // same time. The microphone is added before openAs brings up the app. The caller has to close
  // the context, through page.context().
  const page = await (await browser.newContext({ baseURL })).newPage();
  await addMicrophone(page);
  await openAs(page, user, url);
  return page;
}

const input = (page: Page) => page.getByRole('textbox', { name: 'Write a comment' });
/**
 * Looks for the text in the message itself, so an author, a file name or other text elsewhere in
 * the row does not count. The match is by substring: 'No. 5' would also find 'No. 50', hence the
 * tests pick numbers that no other message contains.
 */
const row = (page: Page, text: string) =>
  details(page).locator('.tavrin-chat-row', { has: page.locator('.tavrin-chat-bubble__message', { hasText: text }) });
/**
 * Leaves out a window that carries the leave class. A menu still on its way out would otherwise be
 * a second match, and a click on a locator with two matches fails.
 */
const menu = (page: Page) => page.locator('.tavrin-ui-action-sheet-window:not(.tavrin-ui-dialog-window--leave)');

/**
 * Takes a row of the chat or of the feed. The menu is looked up on the page, not inside the row,
 * and the exact match keeps an action from being confused with a longer one that contains its
 * name.
 */
async function choose(comment: Locator, action: string) {
  await comment.hover();
  await comment.getByTitle('Actions of the comment').click();
  await menu(comment.page()).getByText(action, { exact: true }).click();
}
async function attach(page: Page, kind: string) {
  await page.getByTitle('Attach', { exact: true }).click();
  await menu(page).getByText(kind).click();
}
async function attachFile(page: Page, file = textFile) {
  // The wait starts before the click and is awaited after it. Awaiting it here would block for
  // good, as the click that opens the chooser would not be reached; starting it after the click
  // could miss the event.
  const chooser = page.waitForEvent('filechooser');
  await attach(page, 'Choose a file');
  await (await chooser).setFiles(file);
}

// Ada uses page and Bob uses bobs. Nearly every step acts in one browser and is checked in the
// other without a reload, so a passing check means that the change was delivered live.
test('mentions, replies, reactions, edits and attachments appear live for a second user', async ({ page, browser, service }) => {
  const { ada, list, url } = await makeConversation(service);
  const bob = await signUp(service, 'Bob');
  await shareList(ada, list, bob);
  await ask(bob, 'PUT', 'users/me/settings', commentsOnly);
  const { username } = await ask(bob, 'GET', 'users/me');
  await openAs(page, ada, url);
  const bobs = await openWithMicrophone(browser, service.url, bob, url);
  await expect(input(bobs)).toBeVisible();

  // Typed key by key, as the suggestion for a mention has to open while the text grows. The
  // full-width ＠ must work like @, and the markup and braces must come out as plain characters.
  await input(page).pressSequentially('<b>Sign</b> {{this}} ＠bob');
  await expect(page.getByText(`@${username}`, { exact: true })).toBeVisible();
  // This Enter accepts the suggestion and the next one sends. No space is typed before 'please',
  // yet one is expected in the result, so accepting a mention has to add it.
  await page.keyboard.press('Enter');
  await page.keyboard.type('please');
  await page.keyboard.press('Enter');
  const question = row(bobs, 'please');
  await expect(question).toContainText(`<b>Sign</b> [[this]] @${username} please`);
  // The locator must match a single element, so this also fails if the typed <b> became real
  // markup beside the bold mention.
  await expect(question.locator('b')).toHaveText(`@${username}`);

  // No toast tells of a mention in the conversation that is open.
  await expect(bobs.getByRole('button', { name: 'Notifications' }).first()).toContainText('2');
  // Comes after the count of 2, which shows that the notifications have arrived. Earlier, a count
  // of 0 toasts would pass at once and prove nothing.
  await expect(bobs.locator('.tavrin-ui-toast')).toHaveCount(0);
  await choose(question, '👍');
  await expect(row(page, 'please').locator('.tavrin-chat-reaction')).toHaveText('👍');
  await choose(question, 'Reply');
  await expect(input(bobs)).toBeFocused();
  await bobs.keyboard.type('Signed');
  await attachFile(bobs);
  await bobs.getByTitle('Send').click();
  await expect(row(page, 'Signed').locator('.tavrin-chat-quote')).toContainText('please');
  await expect(row(page, 'Signed')).toContainText('terms.txt');

  await bobs.getByTitle('Record audio').click();
  // Waits for a second of sound, so that the message is not sent with an empty recording.
  await expect(bobs.getByRole('timer')).toContainText('0:01');
  await bobs.getByTitle('Send').click();
  await expect(details(page).locator('.tavrin-chat-voice-message audio')).toHaveCount(1);

  await attach(page, 'Drawing');
  // Dragging the canvas onto itself draws a stroke, from its centre to the point 40, 40.
  await page.locator('canvas.upper-canvas').dragTo(page.locator('canvas.upper-canvas'), { targetPosition: { x: 40, y: 40 } });
  await topDialog(page).locator('.tavrin-ui-dialog__header').getByRole('button').last().click();
  await expect(page.locator('.tavrin-chat-comment-input__enrichments img')).toBeVisible();
  // Builds the paste event by hand, so the system clipboard and its permissions are not involved.
  // It bubbles and can be cancelled like a real one, which lets a handler on a parent element take
  // the link over.
  await input(page).evaluate((field) => {
    const clipboardData = new DataTransfer();
    clipboardData.setData('text/plain', 'https://example.com/');
    field.focus();
    field.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  });
  // Sends the drawing and the pasted link as one comment; that is why both are looked for in the
  // same row.
  await page.getByTitle('Send').click();
  await expect(row(bobs, 'example.com').locator('.tavrin-chat-picture img')).toBeVisible();
  await expect(row(bobs, 'example.com').locator('a.tavrin-chat-attachment')).toHaveAttribute('href', 'https://example.com/');

  await choose(row(page, 'please'), 'Edit');
  // keyboard.type goes to whatever has the focus, so the editor must have it first. The caret has
  // to be at the end: 'please' becomes 'please today'.
  await expect(page.locator('.tavrin-inline-edit-input')).toBeFocused();
  await page.keyboard.type(' today');
  await page.keyboard.press('Enter');
  await expect(question).toContainText('please today');
  await expectAccessible(page);

  // Bob clicks his own reaction again, which takes it back; the next line checks this on Ada's
  // page.
  await question.locator('.tavrin-chat-reaction').click();
  await expect(details(page).locator('.tavrin-chat-reaction')).toHaveCount(0);
  await choose(row(page, 'please'), 'Delete');
  await page.locator('.tavrin-button-danger').click();
  await expect(row(bobs, 'This comment was deleted.')).toBeVisible();
  await bobs.context().close();
});

test('a long comment can be scrolled while it is edited, and does not cover who wrote it', async ({ page, service }) => {
  const { ada, comment, url } = await makeConversation(service);
  // Replaces the filter that makeConversation stored. The comment then stands in a row of the
  // activities, with the header that the last check measures.
  await ask(ada, 'PUT', 'users/me/settings', { listEntryActivityFilter: 0 });
  // Sixty lines make the text higher than the editor, without which there would be nothing to
  // scroll.
  await comment(ada, Array.from({ length: 60 }, (_, number) => `Line ${number}`).join('\n'));
  await openAs(page, ada, url);
  await details(page).getByRole('button', { name: 'Actions of the comment' }).click();
  await menu(page).getByText('Edit', { exact: true }).click();
  const editor = page.locator('.tavrin-inline-edit-input');
  await expect(editor).toBeInViewport({ ratio: 1 });
  const getScrollTop = () => editor.evaluate(({ scrollTop }) => scrollTop);
  // The editor has to open near the end of the text. Turning the wheel back by 600 then gives less
  // than 500 for a start below 1100: from 900, for example, it ends at 300.
  expect(await getScrollTop()).toBeGreaterThan(500);
  await editor.hover();
  await page.mouse.wheel(0, -600);
  await expect.poll(getScrollTop).toBeLessThan(500);
  const header = await details(page).locator('.tavrin-activities__row', { has: editor }).locator('.tavrin-activity-header').boundingBox();
  // Pixels to keep free above the editor's box. With a header that ends at 130, the editor has to
  // start at 136 or lower.
  const frame = 6;
  expect((await editor.boundingBox())!.y - frame).toBeGreaterThanOrEqual(header!.y + header!.height);
});

test('loading older comments neither scrolls the page nor skips a comment, even if new ones arrive meanwhile', async ({
  page,
  service,
}) => {
  const { ada, list, comment, url } = await makeConversation(service);
  const first = await comment(ada, 'No. 0');
  // Awaited one by one, so that the numbers are also the order in which the comments were made.
  // With the reply below there are 206, No. 0 to No. 205.
  for (let number = 1; number < 205; number++) await comment(ada, `No. ${number}`);
  await comment(ada, 'No. 205', { parentUUID: first.uuid });
  await openAs(page, ada, url);
  const messages = details(page).locator('.tavrin-chat-day .tavrin-chat-bubble__message');
  await expect(messages).toHaveCount(100);
  // The first load holds the latest 100, No. 106 to No. 205. The quoted No. 0 is not among them,
  // so the quote has to work without its comment being loaded.
  await expect(row(page, 'No. 205').locator('.tavrin-chat-quote')).toContainText('No. 0');

  // Saves the oldest comment with an unchanged text while the page has not loaded it yet. The
  // update must not put it into the list out of turn.
  await ask(ada, 'PUT', `lists/${list.id}/activities/${first.uuid}`, { message: 'No. 0' });
  // Shifts the count from the end: a second page that merely left out the newest 100 would now
  // start at No. 106 again instead of No. 105.
  await comment(ada, 'No. 206');
  await expect(row(page, 'No. 206')).toHaveCount(1);
  const older = page.getByRole('button', { name: 'Show older comments' });
  await older.scrollIntoViewIfNeeded();
  const getTop = async () => Math.round((await row(page, 'No. 106').boundingBox())?.y ?? 0);
  // Measured after scrolling to the button, so that the comparison covers just what loading does.
  // No. 106 is the first comment below the ones that get inserted, and may move by less than 2
  // pixels.
  const top = await getTop();
  await older.click();
  await expect(row(page, 'No. 50')).toHaveCount(1);
  await expect.poll(async () => Math.abs((await getTop()) - top)).toBeLessThan(2);
  await older.click();
  // Given an array, toHaveText compares the number of elements, their order and the whole text of
  // each, so a gap, a duplicate or a misplaced comment fails.
  await expect(messages).toHaveText(Array.from({ length: 207 }, (_, number) => `No. ${number}`));
});

test('scrolls to new comments only from the end of the list, and shows a comment that was written under Changes', async ({
  page,
  service,
}) => {
  const { ada, list, comment, url } = await makeConversation(service);
  const bob = await signUp(service, 'Bob');
  await shareList(ada, list, bob);
  for (let number = 0; number < 30; number++) await comment(ada, `No. ${number}`);
  await openAs(page, ada, url);
  const toEnd = details(page).getByTitle('Go to the latest comments');
  await toEnd.click();
  // The button hides once the end is reached. Only from there is the next comment expected to
  // scroll into view by itself.
  await expect(toEnd).toBeHidden();
  await comment(bob, 'No. 30');
  await expect(row(page, 'No. 30')).toBeInViewport({ ratio: 1 });

  await row(page, 'No. 0').scrollIntoViewIfNeeded();
  await comment(bob, 'No. 31');
  // The class also tells that No. 31 has arrived. Checked before that, No. 0 would be in view
  // whether or not new comments scroll the list.
  await expect(toEnd).toHaveClass(/tavrin-entry-details__scroll-down--new/);
  await expect(row(page, 'No. 0')).toBeInViewport();

  await page.getByRole('tab', { name: 'Changes' }).click();
  await input(page).fill('Thanks');
  await page.keyboard.press('Enter');
  await expect(details(page).locator('.tavrin-activities__row', { hasText: 'Thanks' })).toBeVisible();
});

test('the feed describes a change, and its details can undo it', async ({ page, service }) => {
  const { ada, list, entryPath, comment } = await makeConversation(service);
  const budgetKey = `${(await makeField(ada, list, 'Budget', 'Number')).uuid}_number`;
  const items = ['Crate', 'Van'].map((text) => ({ uuid: randomUUID(), text, checked: false }));
  const checklist = { uuid: randomUUID(), name: 'Transport', items };
  // The first change sets 5 and the second 77, so undoing the second has a value to return to. The
  // <ship> in the title must appear as text wherever the feed names the entry.
  await ask(ada, 'PUT', entryPath, { [budgetKey]: 5, [list.titleKey]: 'Ask for the <ship> loan' });
  await ask(ada, 'PUT', entryPath, { [budgetKey]: 77 });
  await ask(ada, 'PUT', `${entryPath}/checklists`, { checklists: [checklist] });
  // Checks both items in one request, which the feed has to sum up in a single row about several
  // items.
  await ask(ada, 'PUT', `${entryPath}/checklists`, {
    checklists: [{ ...checklist, items: items.map((item) => ({ ...item, checked: true })) }],
  });
  await comment(ada, 'For the drivers.');
  await openAs(page, ada, list.path);
  await page.locator('.tavrin-collection-view__activities').click();
  const feedRow = (text: string | RegExp) => page.locator('.tavrin-activities .tavrin-activities__row', { hasText: text });
  await expect(feedRow('created the field Budget')).toBeVisible();
  await input(page).fill('On the list');
  await page.keyboard.press('Enter');
  await expect(feedRow('On the list')).toContainText('You');
  await expectAccessible(page);
  await choose(feedRow('On the list'), 'Edit');
  await expect(page.locator('.tavrin-inline-edit-input')).toBeFocused();
  await page.keyboard.type('!');
  await page.keyboard.press('Enter');
  await expect(feedRow('On the list!')).toBeVisible();

  // The pattern stops after 77 and leaves out the closing quote, so decimals or a unit after the
  // number do not matter.
  await feedRow(/changed Budget of Ask for the <ship> loan to “77/)
    .getByTitle('Show details')
    .click();
  await expect(page.locator('.tavrin-activities__row--details')).toContainText(/from “5.*” to “77/);
  await expectAccessible(page);
  await page.getByText('Undo', { exact: true }).click();
  // Asks the service rather than the page, and polls, as the undo is saved some time after the
  // click.
  await expect.poll(async () => (await ask(ada, 'GET', entryPath))[budgetKey]).toBe(5);
  await feedRow('changed several items of the checklist “Transport”').getByTitle('Show details').click();
  await page.getByText('Undo', { exact: true }).click();
  await expect.poll(async () => (await ask(ada, 'GET', entryPath)).checklists[0].items).toMatchObject(items);

  await page.getByRole('tab', { name: 'Comments' }).click();
  // The pattern fits any row with text. The two left are 'For the drivers.' and 'On the list!';
  // the changes and undos must be gone.
  await expect(feedRow(/./)).toHaveCount(2);
  await page.keyboard.press('Escape');
  await page.locator('tavrin-fendra-navigation-sidebar .tvi-activities').click();
  await feedRow('created the field Budget in Exhibition').waitFor();
  await expectAccessible(page);
  await feedRow('For the drivers.').getByRole('link', { name: 'Ask for the <ship> loan' }).click();
  await expect(row(page, 'For the drivers.')).toBeVisible();
});

test('sends a comment with a file, written offline, once after a reload; a refused one can be sent again or discarded', {
  tag: '@offline',
}, async ({ page, service }) => {
  const { ada, list, entry, entryPath, comment, url } = await makeConversation(service);
  const readComments = async () => (await ask(ada, 'GET', `${entryPath}/activities?filter=1`)).activities;
  await comment(ada, 'Earlier');
  const network = await startNetwork(service.url);
  await signIn(page, ada, network.url);
  // The reload without a network depends on an active service worker. Waiting for it here, and
  // loading the page once more afterwards, gives it the chance to serve the app.
  await page.evaluate(() => navigator.serviceWorker.ready);
  await page.goto(network.url + url);
  await expect(row(page, 'Earlier')).toBeVisible();

  // The page was opened through network.url, so this cuts off the browser while the service itself
  // keeps running.
  network.cut();
  await attachFile(page);
  await input(page).fill('From the train');
  await page.keyboard.press('Enter');
  await expect(row(page, 'From the train').locator('.tavrin-chat-message-state--waiting')).toBeVisible();
  // The unsent comment and its file have to survive in the browser's storage, as the page's memory
  // is lost here.
  await page.reload();
  await expect(row(page, 'From the train')).toContainText('Uploading');
  network.mend();
  await expect(row(page, 'From the train')).toContainText('terms.txt', { timeout: 60_000 });
  // The array must have the same length, so a comment sent twice fails. The newest comes first,
  // and {} stands for 'Earlier'.
  await expect.poll(readComments).toMatchObject([{ message: 'From the train', enrichments: [{ file: { fileName: 'terms.txt' } }] }, {}]);

  // Refuses one request, so a second attempt gets through. The path has the entry's uuid, as the
  // page sends it, unlike the id in entryPath.
  const refusal = {
    request: `POST /api/v1/users/me/lists/${list.id}/entries/${entry.uuid}/activities`,
    kind: 'refuse',
    error: 'MISSING_PARAMETERS',
    times: 1,
  };
  for (const [message, button] of [
    ['Dropped', 'Discard'],
    ['Sent again', 'Try again'],
  ]) {
    // Set anew in each round, as the round before has used up its one refusal.
    await disturb(service, [refusal]);
    await input(page).fill(message);
    await page.keyboard.press('Enter');
    await expect(row(page, message).getByRole('alert')).toBeVisible();
    await page.reload();
    await row(page, message).getByRole('button', { name: button }).click();
    await expect(details(page).getByRole('alert')).toHaveCount(0);
  }
  // Newest first: 'Sent again', 'From the train', 'Earlier'. If 'Dropped' had been stored after
  // all, there would be four.
  await expect.poll(readComments).toMatchObject([{ message: 'Sent again' }, {}, {}]);
  await expect(row(page, 'Dropped')).toHaveCount(0);
  network.close();
});

test('a read-only member is offered neither undo nor a reply', async ({ page, service }) => {
  const { ada, list, entryPath, url } = await makeConversation(service);
  const bob = await signUp(service, 'Bob');
  // meet runs first, since its result is the userUUID of the access. Bob's own filter is not set,
  // so the changes are not hidden from him.
  await ask(ada, 'POST', `lists/${list.id}/accesses`, { uuid: randomUUID(), userUUID: await meet(ada, bob), roleId: 'readOnlyListUser' });
  await ask(ada, 'PUT', entryPath, { [list.titleKey]: 'Return the loan' });
  await openAs(page, bob, url);
  await details(page).locator('.tavrin-activities__row', { hasText: 'changed Title' }).getByTitle('Show details').click();
  // Waits until the details are open. Without this, the count of 0 below could pass before any
  // button was drawn.
  await expect(page.getByRole('button', { name: 'Copy', exact: true })).toBeVisible();
  await expectAccessible(page);
  await expect(page.getByRole('button', { name: /^(Undo|Send)$/ })).toHaveCount(0);
});

test('plays a GIF inside its comment, and a video in the preview', async ({ page, service }) => {
  const { ada, url } = await makeConversation(service);
  await openAs(page, ada, url);
  const gif = 'R0lGODlhAQABAIAAAP8AAAAAACH5BAAAAAAALAAAAAABAAEAAAICRAEAOw==';
  // Records a short video in the browser, so no file has to be kept. The canvas has the default
  // width of 300, which the check of videoWidth relies on.
  const video = await page.evaluate(async () => {
    const canvas = document.createElement('canvas');
    const context = canvas.getContext('2d')!;
    const recorder = new MediaRecorder(canvas.captureStream(), { mimeType: 'video/webm' });
    // A captured canvas gives new frames when something is painted, so the painting goes on until
    // the recording has ended.
    const painting = setInterval(() => context.fillRect(Math.random() * 200, 0, 20, 20), 20);
    const chunks: Blob[] = [];
    // A chunk comes about every 200 ms, and push returns the new number of chunks. Recording
    // therefore stops at the fourth at the earliest, and only with more than 2000 bytes; onstop
    // follows the last chunk, so the blob is complete.
    const recorded = new Promise<Blob>((resolve) => {
      // the first chunk may be without a frame
      recorder.ondataavailable = ({ data }) => chunks.push(data) > 3 && new Blob(chunks).size > 2000 && recorder.stop();
      recorder.onstop = () => resolve(new Blob(chunks));
    });
    recorder.start(200);
    const bytes = new Uint8Array(await (await recorded).arrayBuffer());
    clearInterval(painting);
    // evaluate hands back serialized values, so the bytes travel as a plain array and become a
    // Buffer again below.
    return [...bytes];
  });
  for (const file of [
    { name: 'wave.gif', mimeType: 'image/gif', buffer: Buffer.from(gif, 'base64') },
    { name: 'tide.webm', mimeType: 'video/webm', buffer: Buffer.from(video) },
  ]) {
    await attachFile(page, file);
    await page.getByTitle('Send').click();
    await expect(details(page).getByRole('button', { name: file.name })).toBeVisible();
  }
  // Exact, because a loose match ignores case and would also find 'wave.gif'. A naturalWidth of 1
  // then proves that the image was decoded; a broken one has 0.
  await details(page).getByRole('button', { name: 'GIF', exact: true }).click();
  await expect(details(page).getByRole('button', { name: 'wave.gif' }).locator('img')).toHaveJSProperty('naturalWidth', 1);
  await expectAccessible(page);

  await details(page).getByRole('button', { name: 'tide.webm' }).click();
  await expect(topDialog(page).locator('video')).toHaveJSProperty('videoWidth', 300);
  await expectAccessible(page);
});

test.describe('on a phone', () => {
  test.use(phone);

  test('replies to a comment in the feed after a long press, with an emoji and a video', async ({ page, service }) => {
    const { ada, list } = await makeConversation(service);
    const bob = await signUp(service, 'Bob');
    await shareList(ada, list, bob);
    await ask(bob, 'POST', `users/me/lists/${list.id}/activities`, { uuid: randomUUID(), message: 'Is it there?' });
    // delay the view, so that the page completes its URL while the dialog is open
    const feed = page.locator('.tavrin-activities-dialog');
    // Must be registered before the page opens, or the script could load unhindered. It is held
    // back until the feed is there.
    await page.route(/\/list-[^/]*\.js$/, async (route) => {
      await feed.waitFor();
      await route.continue();
    });
    await openAs(page, ada, `${list.path}?a=1`);
    await expect(page).toHaveURL(/[?&]v=/);
    const comments = page.locator('.tavrin-activity-comment');
    // A trial tap does all the checks of a tap without tapping: the comment is scrolled into view
    // and has come to rest, so the box read next is still right when the finger goes down.
    await comments.getByText('Is it there?').tap({ trial: true });
    const { x, y } = (await comments.getByText('Is it there?').boundingBox())!;
    // A normal tap lifts the finger at once. Here the touch is sent through the browser's
    // debugging protocol and ends after the menu has appeared, which makes it a long press.
    const screen = await page.context().newCDPSession(page);
    await screen.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [{ x: x + 100, y: y + 10 }] });
    await expect(menu(page)).toBeVisible();
    await screen.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
    await expectAccessible(page);
    await menu(page).getByText('Reply').tap();

    await expect(input(page)).toBeFocused();
    await page.keyboard.type('Yes');
    await ask(bob, 'POST', `users/me/lists/${list.id}/activities`, { uuid: randomUUID(), message: '@all Well?' });
    await expect(page.locator('.tavrin-ui-toast')).toBeVisible();
    // The trial fails if something else would receive the tap, so it shows that the toast does not
    // cover the button. The toast is then dismissed before the real tap.
    await page.getByTitle('Add an emoji').tap({ trial: true });
    await page.locator('.tavrin-ui-toast button:has(.tvi-check)').tap();
    await page.getByTitle('Add an emoji').tap();
    await expectAccessible(page);
    await page.getByText('😀', { exact: true }).tap();
    await expect(input(page)).toHaveText('Yes😀');
    await expect(input(page)).toBeFocused();
    const video = { name: 'crate.mp4', mimeType: 'video/mp4', buffer: Buffer.from('video') };
    // Fills the file input directly, without a chooser. The content is no real video, which is
    // enough here, as just the name is checked.
    await page.locator('.tavrin-chat-comment-input input[type=file]').setInputFiles(video);
    await page.getByTitle('Send').tap();
    await expect(comments.filter({ hasText: 'Yes😀' }).getByRole('button', { name: /crate.mp4/ })).toBeVisible();
    await expectAccessible(page);
  });
});
