/*
 * These tests drive the search, the quick entry and other dialogs in a real browser. They make a
 * user and lists through the service, sign in in the page, and then act by keyboard, by mouse or
 * through the client's global objects. Several of them type without waiting for a dialog, since
 * keystrokes made before an input exists are what they check. Others hold back scripts or delay
 * messages to stretch that moment. The test that stops its server starts one of its own instead of
 * taking the `service` fixture.
 */
import type { Page } from '@playwright/test';
import { front, topDialog } from '../fixtures/dialogs';
import { expect, test } from '../fixtures/journey';
import { makeField, makeList } from '../fixtures/lists';
import { details, field, openAs, signIn, titles } from '../fixtures/screens';
import { signUp, startBuiltService } from '../fixtures/service';

/** Opens a dialog by name. The buttons for these dialogs only appear after half a minute, or during a long synchronization. */
const openDialog = (page: Page, name: string) =>
  page.evaluate(async (dialogName) => {
    // The injector exists only once AngularJS runs on the html element, so callers sign in before
    // they use this.
    const injector = (window as any).angular.element(document.documentElement).injector();
    // `makeDialog` returns a function, and calling that one gives a promise of the dialog, hence
    // the second pair of parentheses.
    const dialog = await injector.get('tavrinLazyLoad').makeDialog('tavrin.dialogs', dialogName)();
    // The promise of `open()` is not awaited, so the test can go on while the dialog is open. The
    // empty catch keeps a rejection from surfacing as an unhandled one in the page.
    dialog.open().catch(() => {});
  }, name);

test('opens the search by keyboard, finds lists and entries, and remembers earlier searches', async ({ page, service }) => {
  const user = await signUp(service, 'Ada');
  // The query "winter" matches the name of the list and the second entry but not "Lighthouses", so
  // a single search shows a list, an entry and a miss.
  const list = await makeList(user, { name: 'Winter lectures', titles: ['Lighthouses', 'Opening hours in winter'] });
  await signIn(page, user);

  await page.keyboard.press('Control+f');
  const search = page.getByRole('dialog', { name: 'Search' });
  // `keyboard.type` sends its keys to whatever has the focus, so the focus must be in the input
  // before the typing.
  await expect(search.getByRole('searchbox')).toBeFocused();
  await page.keyboard.type('winter');
  await expect(search.getByText('Opening hours in winter')).toBeVisible();
  await expect(search.getByText('Lighthouses')).toBeHidden();
  // the first press focuses the first result
  await page.keyboard.press('Enter');
  // The next Enter follows the focused link, so the test must not press it before the focus has
  // moved here.
  await expect(search.getByRole('link', { name: 'Winter lectures' })).toBeFocused();
  await page.keyboard.press('Enter');
  // The pattern is open at its end, because the list page still adds to its URL after this point.
  await expect(page).toHaveURL(new RegExp(`/c/${list.shortId}`));
  await expect(search).toBeHidden();
  // wait until the list page has completed its URL, which closes open dialogs
  await expect(titles(page).first()).toBeVisible();

  await page.keyboard.press('Control+f');
  // The exact match picks the earlier search "winter" and leaves out the results "Winter lectures"
  // and "Opening hours in winter".
  await search.getByText('winter', { exact: true }).click();
  await search.getByRole('link', { name: 'Winter lectures' }).click();
  await expect(search, 'the list is already open').toBeHidden();
  await page.keyboard.press('Control+f');
  await search.getByText('winter', { exact: true }).click();
  await expect(search.getByText('Opening hours in winter')).toBeVisible();
  // This puts the focus into the input, so that the Escape below is pressed there.
  await search.getByRole('searchbox').click();
  // the first press clears the input
  await page.keyboard.press('Escape');
  await expect(search.getByRole('searchbox')).toHaveValue('');
  const recent = search.getByRole('group', { name: 'winter', exact: true });
  await recent.hover();
  // The button is looked up in the whole dialog and a click needs exactly one match, so this
  // relies on a single Delete button being there.
  await search.getByRole('button', { name: 'Delete' }).click();
  await expect(recent).toBeHidden();
  // Deleting an earlier search must not run it as well, which would fill the input. The input must
  // also be empty for the next Escape to close the dialog instead of clearing the text.
  await expect(search.getByRole('searchbox')).toHaveValue('');
  await page.keyboard.press('Escape');
  await expect(search).toBeHidden();

  await page.keyboard.press('Control+k');
  const shortcuts = page.getByRole('dialog', { name: 'Keyboard shortcuts' });
  await expect(shortcuts.locator('input')).toBeFocused();
  await page.keyboard.type('search every');
  // The typed words must filter the shortcuts: the one for the search stays and Undo goes.
  await expect(shortcuts.getByText('CtrlF')).toBeVisible();
  await expect(shortcuts.getByText('Undo')).toBeHidden();
});

test('text typed while the search or the quick entry opens goes into its input', async ({ page, service }) => {
  const user = await signUp(service, 'Ada');
  const list = await makeList(user, { titles: ['Lighthouses'] });
  await openAs(page, user, list.path);
  await expect(titles(page)).toHaveText(['Lighthouses']);

  await page.keyboard.press('Control+f');
  // There is deliberately no wait after the shortcut. The complete "light" must arrive although
  // the dialog may still be opening.
  await page.keyboard.type('light');
  const search = page.getByRole('dialog', { name: 'Search' });
  await expect(search.getByRole('searchbox')).toHaveValue('light');
  await expect(search.getByText('Lighthouses')).toBeVisible();
  await search.getByRole('button', { name: 'Close' }).click();
  // A count of zero waits until the dialog has left the document, not just until it is invisible,
  // so the quick entry below opens without it.
  await expect(search).toHaveCount(0);

  await page.keyboard.press('Control+Shift+Space');
  await page.keyboard.type('Piers');
  const title = topDialog(page).getByRole('textbox', { name: 'Title' });
  await expect(title).toHaveValue('Piers');
  // the dialog is already open
  await page.keyboard.press('Control+Shift+Space');
  await page.keyboard.type(' and docks');
  // A second press of the shortcut must neither empty the title nor take the focus away: "Piers"
  // and " and docks" end up in the same input.
  await expect(title).toHaveValue('Piers and docks');
});

test('text typed while the quick entry loads goes into its input, also if the user clicks meanwhile', async ({ page, service }) => {
  const user = await signUp(service, 'Ada');
  const list = await makeList(user, { titles: ['Lighthouses'] });
  await openAs(page, user, list.path);
  await expect(titles(page)).toHaveText(['Lighthouses']);
  let load = () => {};
  // The executor runs at once, so `load` is already the real resolve function when the promise has
  // been created. The empty function above only gives the variable an initial value.
  const loading = new Promise<void>((resolve) => {
    load = resolve;
  });
  // Scripts requested from now on wait for `load()`. The route is set after the list page has
  // opened, so it holds back what the quick entry still has to load and not the page itself.
  await page.route(/\.js$/, (route) => loading.then(() => route.continue()));
  await page.keyboard.press('Control+Shift+Space');
  await page.keyboard.type('Piers');
  // The click lands on the page while the dialog is still loading. The letters typed before it
  // must survive it.
  await page.mouse.click(500, 600);
  load();
  await expect(topDialog(page).getByRole('textbox', { name: 'Title' })).toHaveValue('Piers');
});

test('text typed while the search loads does not go into an entry that the user opens instead', async ({ page, service }) => {
  const user = await signUp(service, 'Ada');
  const list = await makeList(user, { titles: ['Lighthouses', 'Piers'] });
  await makeField(user, list, 'Notes', 'Textfield');
  await openAs(page, user, list.path);
  const notes = field(page, 'Notes').getByRole('textbox');
  async function editNotes(entry: string) {
    await titles(page).getByText(entry).click();
    // The heading shows that the details have changed to the clicked entry. Without this wait, the
    // click below could still hit the notes of the previous one.
    await expect(details(page).getByRole('heading')).toHaveText(entry);
    await field(page, 'Notes').locator('.tavrin-control').click();
    await expect(notes).toBeFocused();
  }
  // loads the editor
  await editNotes('Lighthouses');
  await page.keyboard.press('Escape');
  // A handler that neither continues nor answers a request leaves it pending for good, so the
  // search can't finish loading any script it still needs. The editor needs its own scripts too,
  // which is why it was used once before this line.
  await page.route(/\.js$/, () => {});
  await page.keyboard.press('Control+f');
  await page.keyboard.type('light');
  await editNotes('Piers');
  await page.keyboard.type('Repaired');
  // The whole text is compared, so a "light" left over from the search would fail here.
  await expect(notes).toHaveText('Repaired');
});

test('text typed right after opening a dialog goes into its input, also on a slow device', async ({ page, service }) => {
  const user = await signUp(service, 'Ada');
  const list = await makeList(user, { titles: ['Lighthouses'] });
  // Init scripts run before the page's own scripts on every navigation, so the client already
  // finds the changed method when it registers its listeners.
  await page.addInitScript(() => {
    const listen = MessagePort.prototype.addEventListener as (type: string, listener: (event: Event) => void) => void;
    // The assignment puts a method on `MessagePort.prototype` that hides the one inherited from
    // `EventTarget`, so other event targets keep their normal speed.
    MessagePort.prototype.addEventListener = function (this: MessagePort, type: string, listener: any) {
      // Each event reaches its listener 300 ms late. Since the delay is the same for all, messages
      // keep their order.
      listen.call(this, type, (event) => void setTimeout(listener, 300, event));
    };
  });
  await signIn(page, user);
  const home = new URL(page.url()).pathname;
  // Each row holds a path and the buttons to press there one after the other. The last button
  // opens the dialog that has to receive the text, and "Household" needs two steps before it.
  for (const [path, ...buttons] of [
    [home, 'New workspace'],
    [home, 'New list', 'Start with an empty list'],
    [home, 'Household', /^Members/, 'Add a group'],
    [list.path, 'Search'],
    [list.path, 'View options'],
  ] as [string, ...(string | RegExp)[]][]) {
    await page.goto(path);
    for (const name of buttons) {
      // A name can match several buttons, and pressing needs exactly one, hence `last()`.
      const button = front(page).getByRole('button', { name }).last();
      // The keyboard opens these dialogs faster than each one can focus its input.
      await (buttons.length > 1 ? button.press('Enter') : button.click());
    }
    await page.keyboard.type('Piers');
    // Only the end is fixed, so an input that already held text may keep it in front. Losing the
    // first letter still fails: "iers" does not match. The message names the row that failed.
    await expect(topDialog(page).locator('input:focus'), `${buttons}`).toHaveValue(/Piers$/);
  }
});

test('changes that the server has not received yet are listed, and can be discarded', async ({ page }) => {
  // This test closes the server halfway, so it runs one of its own and passes that address to
  // `signIn`.
  const service = await startBuiltService();
  const user = await signUp(service, 'Ada');
  const list = await makeList(user, { name: 'Winter lectures' });
  await signIn(page, user, service.url);
  await expect(page.getByText('Winter lectures').first()).toBeVisible();
  // The dialog is opened while the server still runs, as its code is loaded on demand.
  await openDialog(page, 'QueueDialog');
  const queue = page.getByRole('dialog', { name: 'Changes not on the server yet' });
  await expect(queue.getByText('Done')).toBeVisible();

  await service.close();
  // The change goes through the client's own store, as there is no server to take it. The braces
  // keep its result from being returned, so `evaluate` does not wait for a change that can't be
  // delivered.
  await page.evaluate((id) => {
    const store = (window as any).tavrin;
    store.dispatch(store.list({ id }).update({ name: 'Winter talks' }));
  }, list.id);
  await expect(queue.getByText('Change a list')).toBeVisible();
  await expect(queue.getByText('Waiting')).toBeVisible();
  // The new name shows at once, although the change is still waiting.
  await expect(page.getByText('Winter talks').first()).toBeVisible();
  // Delete only asks. The change leaves the queue with Discard in the dialog that opens on top.
  await queue.getByRole('button', { name: 'Delete' }).click();
  await expect(topDialog(page)).toContainText('Change a list: Winter talks');
  await topDialog(page).getByRole('button', { name: 'Discard' }).click();
  await expect(queue.getByText('Done')).toBeVisible();
  // Discarding brings back the old name, and the server is still down, so the client must do this
  // by itself.
  await expect(page.getByText('Winter lectures').first()).toBeVisible();
});

test('the synchronization status lists the lists that were copied for offline use', async ({ page, service }) => {
  const user = await signUp(service, 'Ada');
  const list = await makeList(user, { name: 'Winter lectures', titles: ['Lighthouses'] });
  await signIn(page, user);
  await openDialog(page, 'SynchronizationStatusDialog');
  const status = page.getByRole('dialog', { name: 'Synchronization' });
  await expect(status.getByText('Everything is up to date')).toBeVisible();
  // The user never opened this list in the page, so its copy is started directly through the
  // client's global object.
  await page.evaluate((listId) => (window as any).tavrin.triggerListSynchronization({ listId }), list.id);
  await expect(status.getByText('Winter lectures')).toBeVisible();
  // The same text was there before the copy began. Seeing it again after the list has appeared
  // shows that the status returns to rest.
  await expect(status.getByText('Everything is up to date')).toBeVisible();
});
