/*
 * Drives the app in a real browser and checks what happens to unfinished input when the user
 * leaves a dialog with Back, Escape or a click outside. Each test builds its own users and lists
 * through the fixtures, opens the page with openAs and then works in the front dialog. Where
 * writes must not happen, followWrites is started before the page opens and its array is compared
 * with an empty one at the end. The loop over desktop and phone runs one group of tests under two
 * sets of options, with branches where the screens differ.
 */
import type { Locator, Page } from '@playwright/test';
import { listViewModi } from '../../src/shared/constants/views';
import { expectAccessible } from '../fixtures/accessibility';
import { calendarDay, calendarEvent, makeCalendar } from '../fixtures/calendar';
import { front, openDialogs, row, topDialog } from '../fixtures/dialogs';
import { control, makeForm, primaryField } from '../fixtures/forms';
import { expect, test } from '../fixtures/journey';
import { makeEntry, makeField, makeList, makeView, shareList } from '../fixtures/lists';
import { withoutSharedWorker } from '../fixtures/network';
import { details, openAs, phone, press, titles } from '../fixtures/screens';
import { ask, signUp, type TestService } from '../fixtures/service';

/**
 * The exact name keeps "Copy" from also matching "Copy entries to another list". If several
 * visible buttons share the name, the last one in the document is taken, so duplicates do not make
 * the locator ambiguous.
 */
const button = (page: Page, name: string) => front(page).getByRole('button', { name, exact: true }).filter({ visible: true }).last();

/** Collects all requests that change data on the server, except those for the state of the user's screens. */
async function followWrites(page: Page) {
  // The array is returned while still empty and filled by the listener below, so callers must keep
  // this reference and compare it only after their last step.
  const writes: string[] = [];
  // Requests sent by a shared worker do not raise the request event of the page, so they would be
  // absent from the array.
  await withoutSharedWorker(page);
  page.on('request', (request) => {
    const { pathname } = new URL(request.url());
    const isWrite = request.method() !== 'GET' && /^\/api\/v1\/(lists|workspaces)\//.test(pathname);
    // Some reads are sent as POST and must not count: POST /api/v1/lists/7/entries/filter is left
    // out, while POST /api/v1/lists/7/entries is recorded.
    if (isWrite && !/lists\/\d+\/(entries\/)?filter|sync|count|sort-orders$/.test(pathname)) writes.push(`${request.method()} ${pathname}`);
  });
  return writes;
}

/** Opens the home screen from a new list with one entry, so that Back returns to the list. */
async function openHomeAfterList(page: Page, service: TestService) {
  const ada = await signUp(service, 'Ada');
  const list = await makeList(ada, { titles: ['Boiler'] });
  await openAs(page, ada, list.path);
  await expect(titles(page)).toHaveText('Boiler');
  // pushState changes the URL without a popstate event, so the app does not notice it. Going back
  // and forward then raises that event for "/", and the list stays one step behind in the history
  // of the same document.
  await page.evaluate(() => history.pushState(null, '', '/'));
  await page.goBack();
  await page.goForward();
  return list;
}

test('going back from a page with an action button changes nothing', async ({ page, service }) => {
  const [ada, zoe] = [await signUp(service, 'Ada'), await signUp(service, 'Zoe')];
  const list = await makeList(ada, { titles: ['Boiler', 'Pump'] });
  const target = await makeList(ada, { name: 'Archive of 2025' });
  await shareList(ada, list, zoe, 'listUser');
  const writes = await followWrites(page);
  await openAs(page, ada, list.path);
  await button(page, 'List settings').click();

  await row(page, 'Copy entries to another list').click();
  // Waiting for the enabled button shows that the copy could have been carried out at this moment,
  // so going back is what prevents it.
  await expect(button(page, 'Copy')).toBeEnabled();
  await button(page, 'Back').click();
  await expect(row(page, 'Copy entries to another list')).toBeVisible();

  await row(page, /^Members/).click();
  await row(page, 'Zoe').click();
  await row(page, 'Viewer').click();
  await button(page, 'Back').click();
  // Zoe was given the role listUser, which is displayed as Editor. The tap on Viewer must be
  // forgotten because the page was left by Back.
  await expect(row(page, 'Zoe')).toContainText('Editor');

  await row(page, 'Add a link with a password').click();
  // The page is left once untouched and once with a name and password filled in; neither visit may
  // create a link.
  await button(page, 'Back').click();
  await row(page, 'Add a link with a password').click();
  await topDialog(page).locator('.tavrin-ui-list__row').getByRole('textbox').first().fill('For the auditors');
  await topDialog(page).locator('input[type="password"]').fill('engine1843');
  await button(page, 'Back').click();
  await expect(row(page, 'Add a link with a password')).toBeVisible();
  await expect(row(page, 'For the auditors')).toHaveCount(0);

  expect(writes).toEqual([]);
  // Asks the server itself, so the result does not depend on which requests followWrites counts.
  // The source has two entries, so a limit of 10 would show any copy.
  expect(await ask(ada, 'POST', `lists/${target.id}/entries/filter`, { filter: null, limit: 10 })).toEqual([]);
});

test('an add-on is only enabled by its button', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeList(ada);
  await makeField(ada, list, 'Stage', 'Categories');
  const writes = await followWrites(page);
  await openAs(page, ada, list.path);
  // The values are functions, so that each way out runs only when its step calls it.
  const leave = { Escape: () => page.keyboard.press('Escape'), 'Back of the browser': () => page.goBack() };
  for (const name of ['Email to list', 'Colourful entries'])
    for (const [way, go] of Object.entries(leave))
      await test.step(`${name}, ${way}`, async () => {
        // Leaving may close one dialog or all of them. The way to the add-ons is walked again only
        // when none is left, which is also the case in the first step; otherwise the next step
        // continues in the open dialog.
        if ((await openDialogs(page).count()) === 0) {
          await page.goto('/');
          await page.goto(list.path);
          await button(page, 'List settings').click();
          await row(page, 'Add-ons').click();
        }
        await page.locator('.tavrin-addons .tavrin-ui-list__row', { hasText: name }).getByRole('button', { name: 'Add' }).click();
        await expect(button(page, 'Enable')).toBeEnabled();
        const before = await openDialogs(page).count();
        await go();
        // Compares with the count taken just before leaving, because the number of dialogs that
        // close at once may differ between Escape and Back.
        await expect.poll(() => openDialogs(page).count()).toBeLessThan(before);
      });
  expect(writes).toEqual([]);
});

test('a field is only cleared in many entries if the user has chosen that', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeList(ada, { titles: ['Boiler', 'Pump'] });
  const notes = await makeField(ada, list, 'Notes', 'Textfield');
  await makeEntry(ada, list, 'Valve', { [`${notes.uuid}_text`]: 'Leaks' });
  await openAs(page, ada, list.path);
  await button(page, 'List settings').click();
  await row(page, 'Set a value in all shown entries').click();
  await expect(row(page, /^Field/)).toContainText('Title');
  // Title is preselected, but Change stays disabled until a field and an action are chosen, so a
  // hasty click cannot clear the titles.
  await expect(button(page, 'Change')).toBeDisabled();

  await row(page, /^Field/).click();
  await button(page, 'Notes').click();
  await row(page, /^Action/).click();
  await button(page, 'Empty').click();
  await expectAccessible(page);
  await button(page, 'Change').click();
  // Only Valve has a note, yet the question says 3, because it counts the entries shown and not
  // the values that will be lost.
  await page.getByRole('alertdialog', { name: 'Empty “Notes” in 3 entries?' }).getByRole('button', { name: 'Empty' }).click();
  // Polls because the change may reach the server after the click. A missing and an empty text
  // both become null, and arrayContaining ignores the order of the entries.
  await expect
    .poll(async () =>
      (await ask(ada, 'POST', `lists/${list.id}/entries/filter`, { filter: null, limit: 10 })).map((entry: Record<string, unknown>) => [
        entry[list.titleKey],
        entry[`${notes.uuid}_text`] || null,
      ]),
    )
    .toEqual(expect.arrayContaining(['Boiler', 'Pump', 'Valve'].map((title) => [title, null])));
});

test('the menu of a column filters only if a condition was set', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeList(ada, { titles: ['Boiler'] });
  const ready = await makeField(ada, list, 'Ready', 'Checkbox');
  await makeEntry(ada, list, 'Pump', { [`${ready.uuid}_checked`]: true });
  await openAs(page, ada, await makeView(ada, list, listViewModi.TABLE, 'Table'));
  // Matches the counter with and without a filter, such as "2 entries" and "1 of 2 entries", so
  // the same locator works throughout the test.
  const count = page.getByRole('button', { name: /^(\d+ of )?\d+ (entries|entry)/ });
  const header = page.getByRole('columnheader', { name: 'Ready' });
  await header.hover();
  await header.getByRole('button', { name: 'Options for Ready' }).click();
  await expect(button(page, 'is checked')).toBeVisible();
  // Opening the menu must not filter yet. Only Pump is checked, so the first click gives 1 of 2,
  // and a second click on the same condition removes it again.
  await expect(count).toHaveText('2 entries');
  await button(page, 'is checked').click();
  await expect(count).toContainText('1 of 2');
  await expectAccessible(page);
  await button(page, 'is checked').click();
  await expect(count).toHaveText('2 entries');
});

test('Back asks before it discards the title of a new entry, while Ctrl+Z undoes a click outside', async ({ page, service }) => {
  const list = await openHomeAfterList(page, service);
  await page.keyboard.press('Control+Shift+Space');
  const title = topDialog(page).getByRole('textbox').first();
  await expect(title).toBeFocused();
  await page.keyboard.type('Dentist');
  const question = page.getByRole('alertdialog');
  await page.goBack();
  await question.getByRole('button', { name: 'Cancel' }).click();
  await expect(title).toHaveValue('Dentist');
  // Repeats the click until the title is gone. The short timeout of 500 ms lets a click without
  // effect be followed quickly by the next one.
  await expect(async () => {
    await page.mouse.click(5, 5);
    await expect(title).toHaveCount(0, { timeout: 500 });
  }).toPass();
  await page.keyboard.press('Control+z');
  await expect(title).toHaveValue('Dentist');
  // Moves the caret behind the restored "Dentist", so the following text is appended rather than
  // inserted elsewhere.
  await page.keyboard.press('End');
  await page.keyboard.type(' at noon');
  await page.goBack();
  await question.getByRole('button', { name: 'Discard' }).click();
  await expect(page).toHaveURL(new RegExp(list.path));
});

for (const [device, options] of Object.entries({ desktop: {}, phone }))
  test.describe(device, () => {
    test.use(options);

    test("the browser's Back button asks before it discards a half-filled form", async ({ page, service }) => {
      const list = await openHomeAfterList(page, service);
      const home = page.url();
      if (device === 'phone') {
        await expect(page.locator('.tavrin-floating-plus-button')).toHaveCount(0);
        await page.getByRole('button', { name: 'Add', exact: true }).tap();
        await topDialog(page).getByText('Add an entry').tap();
      } else {
        await page.getByRole('button', { name: 'New list' }).click();
        await topDialog(page).getByText('Start with an empty list').click();
      }
      const name = page.getByRole('textbox', { name: device === 'phone' ? 'Title' : 'Name' });
      await name.fill('Autumn exhibition');
      const question = page.getByRole('alertdialog');
      // The order matters: Cancel must keep the form and its text, so that the second round can go
      // back again and discard it. Each round waits until the question is gone before the next
      // Back.
      for (const answer of ['Cancel', 'Discard']) {
        await page.goBack();
        await expect(question).toContainText('Discard what you have written');
        await expect(name).toHaveValue('Autumn exhibition');
        await press(question.getByRole('button', { name: answer }));
        await expect(question).toHaveCount(0);
      }
      await expect(name).toHaveCount(0);
      // On phones, Back only closes the form and the home screen remains. On desktops, the
      // confirmed Back goes on to the list that openHomeAfterList put before it.
      if (device === 'phone') expect(page.url()).toBe(home);
      else await expect(page).toHaveURL(new RegExp(list.path));
    });

    test('a description has several lines, and Back on the question whether to save them continues the edit', async ({ page, service }) => {
      const ada = await signUp(service, 'Ada');
      const list = await makeList(ada, { titles: ['Boiler'] });
      await openAs(page, ada, '/');
      await press(page.getByText('Errands').last());
      await expect(titles(page)).toHaveText('Boiler');
      const settings = page.getByRole('button', { name: 'List settings' });
      // on phones, the home screen slides out first
      await expect(settings).toHaveCount(1);
      await press(settings);
      if (device === 'phone') await press(row(page, 'Settings'));
      const description = topDialog(page).getByLabel('Description');
      await press(description);
      await page.keyboard.type('one');
      await page.keyboard.press(device === 'phone' ? 'Enter' : 'Shift+Enter');
      await page.keyboard.type('two');
      // a keyboard that is connected to a phone has this key
      await page.keyboard.press('Escape');
      const question = page.getByRole('alertdialog', { name: 'Save your changes?' });
      await expect(question).toBeVisible();
      // Back answers the question with neither yes nor no: it closes only the question, and the
      // focus, both lines and the URL must remain.
      await page.goBack();
      await expect(question).toHaveCount(0);
      await expect(description).toBeFocused();
      // innerText includes line breaks that come from the layout, which textContent would leave
      // out if the lines are separate elements.
      await expect(description).toHaveText('one\ntwo', { useInnerText: true });
      await expect(page).toHaveURL(new RegExp(list.path));
    });

    test('a pasted text of several lines is only discarded after one question', async ({ page, service }) => {
      await openHomeAfterList(page, service);
      await press(button(page, 'New list'));
      await press(topDialog(page).getByText('Bring in a list'));
      await press(button(page, 'CSV'));
      const text = topDialog(page).getByRole('textbox');
      await text.fill('Title,Price\nBoat,3');
      await press(button(page, 'Preview'));
      await expect(page.getByRole('cell', { name: 'Boat' })).toBeVisible();
      const question = page.getByRole('alertdialog');
      const escape = () => (device === 'phone' ? page.goBack() : page.keyboard.press('Escape'));

      // the text is still there on the previous page
      await escape();
      // Leaving the preview asks nothing, since the text survives. Only the second escape, from
      // the page with the text, brings up the question.
      await expect(text).toHaveValue('Title,Price\nBoat,3');
      await escape();
      // Back is pressed while the question disappears, which ends before the browser has returned to the page
      await question.getByRole('button', { name: 'Cancel' }).evaluate(async (cancel: HTMLElement) => {
        const go = history.go.bind(history);
        // Delays only calls of history.go by 500 ms. history.back() below is not replaced, so it
        // overtakes any go that the click on Cancel causes.
        history.go = (steps) => void setTimeout(go, 500, steps);
        cancel.click();
        history.back();
        // Waits frame by frame until the question has left the document, and only then restores
        // go. Calls already delayed still run, because the timer holds the bound original.
        while (cancel.isConnected) await new Promise(requestAnimationFrame);
        history.go = go;
      });
      // The overtaking Back has raised the question anew, so it needs a second Cancel, after which
      // the text must still be complete.
      await press(question.getByRole('button', { name: 'Cancel' }));
      await expect(text).toHaveValue('Title,Price\nBoat,3');

      // The listener has to exist before the reload, because the browser's question blocks the
      // page until it is answered. Dismissing it means staying on the page.
      const browserQuestion = new Promise((resolve) => {
        page.once('dialog', (asked) => asked.dismiss().then(() => resolve(asked.type())));
      });
      // Reloads from within the page, as page.reload() would wait for a navigation that the
      // dismissed question prevents.
      await page.evaluate(() => location.reload());
      expect(await browserQuestion).toBe('beforeunload');
      await expect(text).toHaveValue('Title,Price\nBoat,3');

      // On desktops, Back is tried from the preview, one page deeper. On phones it would merely
      // return to the text, as above, so the test stays there.
      if (device === 'desktop') await press(button(page, 'Preview'));
      await page.goBack();
      await press(question.getByRole('button', { name: 'Discard' }));
      await expect(openDialogs(page)).toHaveCount(0);
    });

    test('a new question of a form is saved if the user leaves its dialog and answers "Save"', async ({ page, service }) => {
      const ada = await signUp(service, 'Ada');
      const form = await makeForm(ada, await makeList(ada));
      await openAs(page, ada, '/');
      // Makes the home screen the previous page within the same document, in the same way as
      // openHomeAfterList.
      await page.evaluate((path) => history.pushState(null, '', path), form.path);
      await page.goBack();
      await page.goForward();
      const leave = {
        Weight: () => page.goBack(),
        // there is no Escape key on phones
        Height: () => (device === 'phone' ? button(page, 'Back').tap() : page.keyboard.press('Escape')),
      };
      const question = page.getByRole('alertdialog', { name: 'Save your changes?' });
      for (const [title, go] of Object.entries(leave)) {
        await press(button(page, 'Add a question or a text'));
        await press(topDialog(page).getByText('Number', { exact: true }));
        const name = page.getByRole('dialog', { name: 'Number' }).getByRole('textbox', { name: 'Title' });
        await name.fill(title);
        await go();
        await expect(question).toBeVisible();
        await expect(name).toHaveValue(title);
        await press(question.getByRole('button', { name: 'Save' }));
        await expect(openDialogs(page)).toHaveCount(0);
        // on desktops, Back continues to the previous page
        if (title === 'Weight' && device === 'desktop') {
          // The part of the path after "=" identifies the form, so the URL must no longer contain
          // it. Going forward then returns to the form for the second question.
          await expect(page).not.toHaveURL(new RegExp(form.path.split('=')[1]));
          await page.goForward();
        }
        await expect(page.getByRole('button', { name: `Edit: ${title}` })).toBeVisible();
      }
      // Reads the stored form, not the screen. The pages may be absent until something is saved,
      // and the new questions must follow Title in the order in which they were added.
      await expect
        .poll(async () => (await form.readSettings()).pages?.[0].controls.map((control: { title: string }) => control.title))
        .toEqual(['Title', 'Weight', 'Height']);
    });
  });

test('a button beside the docked details of an entry opens its dialog', async ({ page, service }) => {
  const ada = await signUp(service, 'Ada');
  // The same ten characters, such as 2025-03-09, date the event and select the day cell, so both
  // refer to one day.
  const today = new Date().toISOString().slice(0, 10);
  const calendar = await makeCalendar(ada, 'month', { Tour: { date: today } });
  const question = control('textInput', 'What?', await primaryField(ada, calendar.list));
  const form = await makeForm(ada, calendar.list, { pages: [{ key: 'first', title: 'Start', controls: [question] }] });
  /** The click closes the details too, which changes the URL while the dialog is loading. */
  async function pressBeside(target: Locator) {
    // Without open details the click would not cause the change of URL that this test is about.
    await expect(details(page)).toBeVisible();
    await target.click();
    await expect(topDialog(page)).toBeVisible();
  }
  await openAs(page, ada, calendar.list.path);
  await titles(page).first().click();
  await pressBeside(page.locator('.tavrin-navigation-sidebar__button').and(page.getByTitle('Ada')));
  await page.goto(calendar.path);
  await calendarEvent(page, 'Tour').click();
  await calendarDay(page, today).hover();
  await pressBeside(calendarDay(page, today).locator('.tavrin-calendar-add-button'));
  await page.goto(form.path);
  await page.getByRole('tab', { name: 'Results' }).click();
  // The form belongs to the list of the calendar, so the event Tour appears among its results.
  await page.getByRole('row', { name: 'Tour' }).click();
  await pressBeside(page.getByRole('button', { name: 'Preview' }));
});
