/*
 * Takes a list or workspace away from people who are using it, and checks what remains on their
 * screen. The owner acts through the service while the page belongs to the person who loses
 * access, so the page has to learn of it by itself. For lists the usual course is to open one,
 * leave something unfinished, end the access, and then look for a message with the name, the
 * return to the home page and any unsaved text. Dialogs that belong to the list must not stay
 * behind, except one that holds typed text.
 */
import { listViewModi } from '../../src/shared/constants/views';
import { expectAccessible } from '../fixtures/accessibility';
import { openDialogs, row, topDialog } from '../fixtures/dialogs';
import { expect, test } from '../fixtures/journey';
import { makeField, makeList, makeView, shareList } from '../fixtures/lists';
import { addLine, details, field, followRefusal, lostTexts, openAs, signIn, titles } from '../fixtures/screens';
import { ask, disturb, meet, signUp } from '../fixtures/service';

test('a user who loses access to a list sees its name, and an open dialog keeps its text', async ({ page, service }) => {
  const [ada, ben] = [await signUp(service), await signUp(service)];
  // The first name contains markup and an ampersand, which the message has to show as they are.
  const [plan, notes] = [await makeList(ada, { name: 'R&D <b>plan</b>', titles: ['Nails'] }), await makeList(ada, { titles: ['Screws'] })];
  await shareList(ada, plan, ben);
  const access = await shareList(ada, notes, ben);
  const own = await makeList(ben, { name: 'Mine', titles: ['Saw'] });
  await signIn(page, ben);
  const toast = (name: string) =>
    page.locator('.tavrin-ui-toast').filter({ hasText: `“${name}” was archived, or you no longer have access` });
  // Taken after the sign-in, since the page has no address of the service before that.
  const home = new URL('/', page.url()).href;

  await page.goto(plan.path);
  await expect(page.getByText('Nails')).toBeVisible();
  await page.keyboard.press('Control+Shift+Space');
  const title = topDialog(page).getByLabel('Title');
  await title.fill('Two days of thoughts');
  // Deleting a list through the service archives it. This happens while the dialog still holds
  // unsaved text.
  await ask(ada, 'DELETE', `lists/${plan.id}`, {});
  await expect(toast('R&D <b>plan</b>')).toBeVisible();
  await expect(title).toHaveValue('Two days of thoughts');
  await expectAccessible(page);
  // The page stays where it is as long as the dialog is open, and goes home once the user has
  // given up the text.
  await page.getByText('Cancel').click();
  await expect(page).toHaveURL(home);

  await page.goto(notes.path);
  // Without Enter the text remains a draft. The reload below shows that it is stored and not just
  // held by the page.
  await addLine(page).fill('Half a thought');
  await addLine(page).blur();
  await page.reload();
  await expect(addLine(page)).toHaveText('Half a thought');
  // The list itself lives on here and Ben alone loses it. The message covers both cases in the
  // same words.
  await ask(ada, 'DELETE', `lists/${notes.id}/accesses/${access.uuid}`, {});
  await expect(toast('Errands')).toBeVisible();
  // The draft belongs to a list that can no longer be opened, so its text has to be shown
  // elsewhere for the user to keep.
  await expect(lostTexts(page)).toContainText('Half a thought');
  await expect(page).toHaveURL(home);

  const crates = await makeList(ada, { name: 'Crates', titles: ['Lemons'] });
  const accessToCrates = await shareList(ada, crates, ben);
  await page.goto(crates.path);
  await page.getByText('Lemons').click({ button: 'right' });
  await expect(page.locator('tavrin-badge-edit-shadow :read-write')).toBeFocused();
  await page.keyboard.type(' and limes');
  // Starts to listen before the access ends, as the refusal could otherwise pass unnoticed. The
  // result is awaited further down.
  const isRefusedAndDropped = followRefusal(page);
  await ask(ada, 'DELETE', `lists/${crates.id}/accesses/${accessToCrates.uuid}`, {});
  await expect(toast('Crates')).toBeVisible();
  // The whole edited title is offered, not just the typed part.
  await expect(lostTexts(page)).toContainText('Lemons and limes');
  await expect(page).toHaveURL(home);
  // the server refuses the edit that was saved when the page closed, but a second message would be superfluous
  expect(await isRefusedAndDropped).toBe(true);
  // Checked after the refusal has been dealt with. Earlier, the absence of a second message would
  // prove nothing.
  await expect(page.getByRole('alertdialog')).toHaveCount(0);

  const wiki = await makeList(ada, { name: 'Handbook' });
  await makeField(ada, wiki, 'Text', 'Textfield');
  await shareList(ada, wiki, ben);
  // `makeView` returns the address of the new view, so the page opens the text directly and not
  // the default view.
  await page.goto(await makeView(ada, wiki, listViewModi.WIKI, 'Wiki', { mainTextData: { text: 'Chapter', textType: 'plain' } }));
  await page.locator('.tavrin-wiki-view__body').getByText('Chapter').click();
  await expect(page.locator('.tavrin-wiki-view__editor').getByRole('textbox')).toBeFocused();
  await page.keyboard.type('First ');
  await ask(ada, 'DELETE', `lists/${wiki.id}`, {});
  await expect(toast('Handbook')).toBeVisible();
  // Looks for the typed word alone, since the click decides where in “Chapter” it lands.
  await expect(lostTexts(page)).toContainText('First');
  await expect(page).toHaveURL(home);
  await expect(openDialogs(page)).toHaveCount(0);

  // Ben archives his own list in the page. He knows what he did, so a plain confirmation replaces
  // the message about lost access.
  await page.goto(own.path);
  await expect(page.getByText('Saw')).toBeVisible();
  await page.getByRole('button', { name: 'List settings' }).click();
  await row(page, 'Archive this list').click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Archive' }).click();
  await expect(page).toHaveURL(home);
  await expect(openDialogs(page)).toHaveCount(0);
  await expect(page.getByText('List archived')).toBeVisible();
  // Comes after the confirmation is visible, so a wrong message would have had its chance to
  // appear.
  await expect(toast('Mine')).toHaveCount(0);
});

test('the address of an archived list tells who can restore it', async ({ page, service }) => {
  const [ada, ben] = [await signUp(service), await signUp(service)];
  const shed = await makeList(ada, { name: 'Shed' });
  // A reader cannot restore the list, so the dialog has to refer Ben to the owner.
  await shareList(ada, shed, ben, 'readOnlyListUser');
  await ask(ada, 'DELETE', `lists/${shed.id}`, {});
  // The first list brings a workspace along, and the second one joins it. Archiving that workspace
  // takes Boxes with it, although Boxes was not archived itself.
  const { workspaceId } = await makeList(ben, { name: 'Loft' });
  const loft = await makeList(ben, { name: 'Boxes', workspaceId });
  await ask(ben, 'DELETE', `workspaces/${workspaceId}`, {});
  // a new device receives the rights of the user after the sign-in
  await disturb(service, [{ request: 'users/me/sync-accesses', kind: 'late', delay: 1000 }]);
  // Ben may restore the workspace, and the dialog must say so even though his rights arrive late.
  await openAs(page, ben, loft.path);
  await expect(page.getByRole('alertdialog', { name: '“Boxes” is archived' })).toContainText('The whole workspace is archived. Restore it');
  await page.goto(shed.path);
  await expect(page.getByRole('alertdialog', { name: '“Shed” is archived' })).toContainText('Its owner can restore it.');
});

test('undocked details of an entry, a menu, a date and the search for a new member close when their list is lost', async ({
  page,
  service,
}) => {
  const [ada, ben] = [await signUp(service), await signUp(service)];
  await signIn(page, ben);
  const home = new URL('/', page.url()).href;
  // Each turn uses a new list, as the former one is gone, and opens a different kind of dialog on
  // it.
  for (const place of ['date', 'menu', 'entry', 'members']) {
    const list = await makeList(ada, { name: place, titles: ['Nails'] });
    await makeField(ada, list, 'When', 'Date');
    await shareList(ada, list, ben);
    await page.goto(list.path);
    if (place === 'date') {
      await titles(page).click();
      await field(page, 'When').locator('.tavrin-ui-list__row').click();
    } else if (place === 'menu') {
      await titles(page).click();
      await details(page).getByTitle('More').first().click();
    } else if (place === 'entry') {
      await titles(page).click();
      await details(page).getByTitle('Undock').click();
    } else {
      await page.getByRole('button', { name: 'Members' }).click();
      await row(page, 'Add somebody').click();
      await expect(topDialog(page).getByPlaceholder('Name or e-mail address')).toBeVisible();
    }
    // Makes sure that something is open. Otherwise the count of 0 below would hold without
    // anything having closed.
    await expect(topDialog(page)).toBeVisible();
    await ask(ada, 'DELETE', `lists/${list.id}`, {});
    await expect(page).toHaveURL(home);
    await expect(openDialogs(page)).toHaveCount(0);
  }
});

test('visitors of a published list, and guests with a password, lose it when their access ends', async ({ page, browser, service }) => {
  const ada = await signUp(service);
  const [open, locked] = [
    await makeList(ada, { name: 'Fair', titles: ['Tents'] }),
    await makeList(ada, { name: 'Safe', titles: ['Gold'] }),
  ];
  await ask(ada, 'PUT', `lists/${open.id}/publish`, {});
  const providerData = { name: 'Press', password: 'sesame', expires_at: null };
  const { access } = await ask(ada, 'POST', `lists/${locked.id}/accesses`, { provider: 'PASSWORD', providerData });
  // A separate context keeps the guest's password session apart from the visitor, who opens the
  // published list without any sign-in.
  const guest = await (await browser.newContext({ baseURL: service.url })).newPage();
  // The clock has to be replaced before the pages load, so that the timers they start run on it.
  for (const visitor of [page, guest]) await visitor.clock.install();

  await page.goto(open.path);
  await expect(page.getByText('Tents')).toBeVisible();
  await guest.goto(`/pw/${access.uuid}`);
  await guest.getByLabel('Password', { exact: true }).fill('sesame');
  await guest.keyboard.press('Enter');
  await guest.getByText('Safe').click();
  await expect(guest.getByText('Gold')).toBeVisible();

  await ask(ada, 'PUT', `lists/${open.id}/unpublish`, {});
  await ask(ada, 'DELETE', `lists/${locked.id}/accesses/${access.uuid}`, {});
  // Lets 31 seconds pass in the pages without waiting for them. Timers due in that time fire, so
  // the pages notice the lost access on their own, without a reload.
  for (const visitor of [page, guest]) await visitor.clock.runFor(31_000);
  await expect(page.getByText('“Fair” was archived, or you no longer have access')).toBeVisible();
  // The message alone is not enough: the entries must disappear from the screen as well.
  await expect(page.getByText('Tents')).toBeHidden();
  await expect(guest.getByText('“Safe” was archived, or you no longer have access')).toBeVisible();
  await expect(guest.getByText('Gold')).toBeHidden();
  await guest.context().close();
});

test('the heading of a workspace follows its name, and loses its controls with the access', async ({ page, service }) => {
  const [ada, ben] = [await signUp(service), await signUp(service)];
  const { workspaceId } = await makeList(ada);
  const path = `workspaces/${workspaceId}`;
  // The access is created for the workspace, not for a single list. Its id is needed to withdraw
  // it later.
  const { access } = await ask(ada, 'POST', `${path}/accesses`, { uuid: crypto.randomUUID(), userUUID: await meet(ada, ben) });
  await openAs(page, ben, `/w/${(await ask(ada, 'GET', path)).shortId}`);
  const bar = page.locator('.tavrin-navigation-bar');
  // The first name is seen before it changes, so the next heading can only come from the update
  // and not from the first load.
  await expect(bar.getByRole('heading', { name: 'Household' })).toBeVisible();
  await ask(ada, 'PUT', path, { name: 'Harbour' });
  await expect(bar.getByRole('heading', { name: 'Harbour' })).toBeVisible();
  // Shows that the control was there. Its absence after the loss of access would mean little
  // without this.
  await expect(bar.getByTitle('Members')).toBeVisible();

  await ask(ada, 'DELETE', `${path}/accesses/${access.id}`);
  await expect(page.getByText('This workspace is no longer available.')).toBeVisible();
  await expect(bar.getByTitle('Members')).toHaveCount(0);
  // The last known name stays as the heading, while the controls that need access are gone.
  await expect(bar.getByRole('heading', { name: 'Harbour' })).toBeVisible();
});
