/*
 * These tests follow a session through signing in, reloading and signing out, and check what
 * happens to unsaved text on the way. Some steps call the client's AngularJS services through
 * `ask`, others use the screens. Tabs of one browser context share cookies and local storage, and
 * several tests build on this: one tab acts, and another is polled until it has followed.
 */
import type { Page } from '@playwright/test';
import { publish } from '../fixtures/forms';
import { expect, test } from '../fixtures/journey';
import { makeEntry, makeField, makeList } from '../fixtures/lists';
import { clientRuns, details, field, openAs, titles } from '../fixtures/screens';
import { logIn, password, signUp } from '../fixtures/service';

/** Calls a method of one of the client's AngularJS services, as the screens do. */
const ask = async <Result>(page: Page, name: string, member: string, ...values: unknown[]): Promise<Result> => {
  // The injector below is only there once the client has started.
  await clientRuns(page);
  return page.evaluate(
    async ([service, call, parameters]) => {
      const injector = (window as any).angular.element(document.documentElement).injector();
      // The method is called on the service itself, so `this` is right inside it. `evaluate` waits
      // for a returned promise and copies the result out of the page, so it must be serializable.
      return injector.get(service)[call](...parameters);
    },
    [name, member, values] as const,
  );
};

test('the page shows the English texts', async ({ page }) => {
  await page.goto('/');
  // `instant` does not wait for the texts. Called too early, it would give back the key
  // "BUTTONS.CANCEL" instead of "Cancel".
  await ask(page, 'TavrinLanguageService', 'isReady');
  expect(await ask(page, '$translate', 'instant', 'BUTTONS.CANCEL')).toBe('Cancel');
  await expect(page.locator('html')).toHaveAttribute('translate', 'no');
});

test('signing in and out in one tab affects every tab, and survives a reload', async ({ page, context, service }) => {
  const { token } = await signUp(service);
  const second = await context.newPage();
  for (const tab of [page, second]) {
    await tab.goto('/');
    expect(await ask(tab, 'AuthenticationService', 'checkAuthenticated')).toBe(false);
  }
  expect(await ask(page, 'AuthenticationService', 'loginWithToken', token)).toMatchObject({ fullname: 'Ada' });
  // Nothing is done in the second tab. It learns of the sign-in by itself a little later, hence
  // the polling.
  await expect.poll(() => ask(second, 'AuthenticationService', 'isAuthenticated')).toBe(true);
  await second.reload();
  expect(await ask(second, 'AuthenticationService', 'checkAuthenticated')).toBe(true);

  await ask(page, 'AuthenticationService', 'logout');
  await expect.poll(() => ask(second, 'AuthenticationService', 'isAuthenticated')).toBe(false);
});

test('the link of a mail leads through the sign-in to the entry, although strangers see a form of the list', async ({ page, service }) => {
  // The time makes the address new in each run, as two accounts can't be told apart by a shared
  // one when signing in.
  const email = `ada.${Date.now()}@example.org`;
  const ada = await signUp(service, 'Ada', { email });
  const list = await makeList(ada);
  const { shortId } = await makeEntry(ada, list, 'Boiler');
  await publish(ada, list);
  // The visitor has no session, and the list now has a published form. The address names list and
  // entry, and must lead to the sign-in instead of that form.
  await page.goto(`/i/${list.shortId}/${shortId}`);
  await page.getByLabel('E-mail or user name').fill(email);
  await page.getByLabel('Password', { exact: true }).fill(password);
  await page.keyboard.press('Enter');
  await expect(details(page)).toContainText('Boiler');
});

test('signing out names what would be lost, and asks nothing if all is saved', async ({ page, service }) => {
  const email = `ada.${Date.now()}@example.org`;
  const ada = await signUp(service, 'Ada', { email });
  const list = await makeList(ada);
  const notes = await makeField(ada, list, 'Notes', 'Textfield');
  const { uuid } = await makeEntry(ada, list, 'Boiler');
  await openAs(page, ada, list.path);
  await titles(page).first().click();
  await details(page).getByText('No text').click();
  await page.keyboard.type('Serviced in May');
  // The draft must be in the local storage before the page closes, or there would be nothing left
  // to ask about.
  await expect.poll(() => page.evaluate(() => JSON.stringify(localStorage))).toContain('Serviced in May');
  // the page ends without a warning, as on phones
  const later = await page.context().newPage();
  await page.close();
  await later.goto('/logout');
  const question = later.getByRole('alertdialog', { name: 'Sign out anyway?' });
  await expect(question).toContainText('Boiler: Serviced in May');
  // Cancelling must keep both the session and the draft: the list still opens, and the text is
  // back in the editor.
  await question.getByRole('button', { name: 'Cancel' }).click();
  await later.goto(list.path);
  await titles(later).first().click();
  await expect(field(later, 'Notes').locator('[contenteditable="true"]')).toContainText('Serviced in May');
  await later.keyboard.press('Control+Enter');
  // The value is read from the server, because the screen would show the unsaved draft just the
  // same.
  const read = async () => (await ada.request('GET', `/api/v1/lists/${list.id}/entries/${uuid}`)).body[`${notes.uuid}_text`];
  await expect.poll(read).toBe('Serviced in May');

  const comment = details(later).getByPlaceholder(/comment/i);
  // A half-written comment is the second kind of draft. This time its tab stays open while another
  // one signs out.
  await comment.click();
  await later.keyboard.type('Half-written');
  await expect.poll(() => later.evaluate(() => JSON.stringify(localStorage))).toContain('Half-written');
  const other = await later.context().newPage();
  await other.goto('/logout');
  const otherQuestion = other.getByRole('alertdialog', { name: 'Sign out anyway?' });
  await expect(otherQuestion).toContainText('Boiler: Half-written');
  await otherQuestion.getByRole('button', { name: 'Sign out' }).click();
  await expect(other).toHaveURL(/login/);
  await other.close();
  const message = later.getByRole('alertdialog', { name: 'You were signed out' });
  await expect(message).toBeVisible();
  // The user has just agreed to lose the comment, so the message in the open tab must not say that
  // it was kept.
  await expect(message).not.toContainText('is kept');

  await openAs(later, await logIn(service, email), list.path);
  await expect(titles(later)).toHaveText(['Boiler']);
  // After the sign-out and a new sign-in no draft is left, so the address must change without
  // anybody answering a question.
  await later.goto('/logout');
  await expect(later).toHaveURL(/login/);
});
