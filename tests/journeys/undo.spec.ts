/*
 * Presses Control+z and Control+y in a real page and compares the result on the screen with the
 * entries that the service returns. Lists are prepared, and other users or devices imitated, by
 * direct requests to the service, so these changes are not steps of the page itself. A table of
 * ways to create three entries yields one test for each way, and all of them share the code that
 * uses two of the entries, undoes the creation and checks what stays. Further tests cover a bulk
 * change, a slow undo, a pasted file and references that were removed by archiving.
 */
import type { Page } from '@playwright/test';
import { topDialog } from '../fixtures/dialogs';
import { expect, test } from '../fixtures/journey';
import { makeEntry, makeField, makeList, shareList, type TestList } from '../fixtures/lists';
import { addLine, details, openAs, pasteLines, titles, typeEntries } from '../fixtures/screens';
import { ask, disturb, signUp, type TestUser } from '../fixtures/service';

/** Undo takes back what its user has done in one step, and nothing that anybody has done since. */

const readEntries = (user: TestUser, { id }: Pick<TestList, 'id'>): Promise<Record<string, unknown>[]> =>
  ask(user, 'POST', `lists/${id}/entries/filter`, { filter: null });
/**
 * This is the container and not a single message, so an assertion on it looks at the text of all
 * messages it holds.
 */
const messages = (page: Page) => page.locator('.tavrin-ui-toasts-container');

/**
 * Changes one field of all entries in the open list by way of the selection menu. The field picker
 * and the confirmation open above the dialog, which is why the dialog is held by its name while
 * topDialog is looked up anew for each step.
 */
async function setForAll(page: Page, field: string, value: string) {
  await page.keyboard.press('Control+a');
  await page.getByRole('button', { name: 'selected' }).click();
  await topDialog(page).locator('.tvi-bulk').click();
  const dialog = page.getByRole('dialog', { name: 'Change a field' });
  await dialog.getByRole('button', { name: /^Field/ }).click();
  await topDialog(page).getByRole('button', { name: field, exact: true }).click();
  await dialog.getByRole('textbox').fill(value);
  await topDialog(page).getByRole('button', { name: 'Change', exact: true }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Change' }).click();
  // The dialog must be gone before the caller goes on, because a shortcut pressed too early would
  // go to the dialog and not to the list.
  await expect(dialog).toHaveCount(0);
}

test('a value that was set for many goes back where the field still holds it, and the message says how many stay', async ({
  page,
  service,
}) => {
  const [ada, ben] = [await signUp(service, 'Ada'), await signUp(service, 'Ben')];
  const list = await makeList(ada, { name: 'Fair' });
  await shareList(ada, list, ben);
  const { uuid: field } = await makeField(ada, list, 'Hours', 'Number');
  // An entry keeps the value of a field under the uuid of the field plus a suffix for its type,
  // here _number.
  const key = `${field}_number`;
  // The starting values differ from each other and from the 8 set later, so a restored value can
  // be told from one that was left alone.
  const [stand, posters] = [await makeEntry(ada, list, 'Stand', { [key]: 3 }), await makeEntry(ada, list, 'Posters', { [key]: 4 })];
  await openAs(page, ada, list.path);
  await expect(titles(page)).toHaveCount(2);
  await setForAll(page, 'Hours', '8');
  const readHours = async () => (await readEntries(ada, list)).map((entry) => entry[key]);
  await expect.poll(readHours).toEqual([8, 8]);
  await expect.poll(async () => (await readEntries(ada, list)).map((entry) => entry[key])).toEqual([8, 8]);
  // Ben changes the hours of Stand but only the title of Posters. So Stand no longer holds the 8
  // and keeps Ben's 9, while Posters still holds it and goes back to 4 without losing the title
  // Banners.
  await ask(ben, 'PUT', `lists/${list.id}/entries/${stand.uuid}`, { [key]: 9 });
  await ask(ben, 'PUT', `lists/${list.id}/entries/${posters.uuid}`, { [list.titleKey]: 'Banners' });
  await page.keyboard.press('Control+z');
  await expect(messages(page)).toContainText('1 entry in “Fair” has changed since. It stays as it is.');
  expect((await readEntries(ada, list)).map((entry) => [entry.displayString, entry[key]])).toEqual([
    ['Stand', 9],
    ['Banners', 4],
  ]);
});

interface Place {
  from: TestList;
  to: TestList;
}

/**
 * Acts on everything in the open list, so the caller has to make sure that the list holds just the
 * entries it means.
 */
async function chooseForAll(page: Page, name: string | RegExp) {
  await page.keyboard.press('Control+a');
  await page.getByRole('button', { name: 'selected' }).click();
  await topDialog(page).getByRole('button', { name }).click();
}

/** Each step leaves the tasks Stand, Posters and Lights in a list, and returns how often undo has to be pressed. */
const steps: Record<string, { titles?: string[]; target?: 'to'; run: (page: Page, place: Place) => Promise<void>; undoCount?: number }> = {
  added: {
    undoCount: 3,
    // Typing makes one step per entry, hence three undos, while the other ways take the default of
    // one. The entries are typed in reverse because a new one goes on top, and Escape leaves the
    // input so that later shortcuts are not typed into it.
    async run(page) {
      await addLine(page).click();
      await typeEntries(page, ['Lights', 'Posters', 'Stand']);
      await page.keyboard.press('Escape');
    },
  },
  pasted: {
    async run(page) {
      await addLine(page).click();
      await pasteLines(page, '- Stand\n- Posters\n- Lights');
      await page.getByRole('button', { name: 'Create 3' }).click();
      await page.keyboard.press('Escape');
    },
  },
  imported: {
    async run(page) {
      await page.getByRole('button', { name: 'List settings' }).click();
      await page
        .locator('.tavrin-hub')
        .getByRole('button', { name: /^(Settings|General)/ })
        .first()
        .click();
      await page.getByRole('button', { name: /Import .*CSV/ }).click();
      // The file exists only in memory. Its first row names the column, so three entries come out
      // of four rows.
      const file = { name: 'fair.csv', mimeType: 'text/plain', buffer: Buffer.from('title\nStand\nPosters\nLights') };
      await topDialog(page).locator('input[type=file]').last().setInputFiles(file);
      await topDialog(page)
        .getByRole('button', { name: /^Import$/ })
        .click();
      await expect(page.getByRole('dialog', { name: 'Import from CSV' })).toHaveCount(0);
    },
  },
  duplicated: {
    titles: ['Stand', 'Posters', 'Lights'],
    // The copies land beside their originals with the same titles, so the test has to tell them
    // apart by uuid.
    async run(page) {
      await chooseForAll(page, /Duplicate/);
      await page.getByRole('alertdialog').getByRole('button', { name: 'Duplicate' }).click();
    },
  },
  'copied to another list': {
    titles: ['Stand', 'Posters', 'Lights'],
    target: 'to',
    async run(page) {
      await chooseForAll(page, /Copy .*to another list/);
      await topDialog(page).getByRole('button', { name: 'Copy', exact: true }).click();
    },
  },
  'moved to another list': {
    titles: ['Stand', 'Posters', 'Lights'],
    target: 'to',
    async run(page) {
      await chooseForAll(page, /Move .*to another list/);
      await topDialog(page).getByRole('button', { name: 'Move', exact: true }).click();
    },
  },
};

// Ways without titles start from an empty list. Those with a target put their entries into Autumn,
// the others into Fair, and list below is the one that receives them.
for (const [name, { titles: given = [], target, run, undoCount = 1 }] of Object.entries(steps)) {
  test(`entries that were ${name} stay if somebody has used them since, also on another device`, async ({ page, service }) => {
    const [ada, ben] = [await signUp(service, 'Ada'), await signUp(service, 'Ben')];
    const place = { from: await makeList(ada, { name: 'Fair', titles: given }), to: await makeList(ada, { name: 'Autumn' }) };
    const list = place[target ?? 'from'];
    const cost = `${(await makeField(ada, list, 'Cost', 'Number')).uuid}_number`;
    const [files, below] = [await makeField(ada, list, 'Files', 'Files'), await makeField(ada, list, 'Below', 'Subentries')];
    await shareList(ada, list, ben);
    await openAs(page, ada, place.from.path);
    await expect(titles(page)).toHaveCount(given.length);
    // Remembers what the receiving list held before the step, so that anything with another uuid
    // counts as new. When duplicating, these are the three originals; in the other cases the set
    // is empty.
    const before = new Set((await readEntries(ada, list)).map(({ uuid }) => uuid));
    const readNew = async () => (await readEntries(ada, list)).filter(({ uuid }) => !before.has(uuid));
    await run(page, place);
    await expect.poll(readNew).toHaveLength(3);

    /** The entry with everything that was put into it. */
    const contentOf = async (title: string) => {
      // The title alone would also match the original of a duplicate, so the uuid is checked too.
      // If the entry is gone the result is undefined, which fails the comparison with the earlier
      // content.
      const entry = (await readEntries(ada, list)).find(({ uuid, displayString }) => !before.has(uuid) && displayString === title);
      return entry && [entry[cost], entry.comment_count, entry[`${below.uuid}_references`], entry[`${files.uuid}_files`]];
    };
    // Ben stands for another user, and Ada's direct requests stand for her second device. Posters
    // is left unused on purpose, as the one entry that undo should still remove.
    for (const [user, title] of [
      [ben, 'Stand'],
      [ada, 'Lights'],
    ] as const) {
      const entry = (await readNew()).find(({ displayString }) => displayString === title)!;
      const path = `lists/${list.id}/entries/${entry.uuid}`;
      await ask(user, 'PUT', path, { [cost]: 80 });
      await ask(user, 'POST', `users/me/${path}/activities`, { uuid: crypto.randomUUID(), message: 'Ready' });
      const subentry = { uuid: crypto.randomUUID(), [list.titleKey]: `Below ${title}` };
      await ask(user, 'POST', `${path}/elements/${below.uuid}/subentries`, subentry);
      const form = new FormData();
      form.append('file', new File(['The plan'], 'plan.txt', { type: 'text/plain' }));
      const url = `${service.url}/api/v1/lists/${list.id}/elements/${files.uuid}/entries/${entry.uuid}/files`;
      // The form is sent without a content type, because fetch sets it itself together with the
      // boundary between the parts.
      expect((await fetch(url, { method: 'POST', body: form, headers: { authorization: `Bearer ${user.token}` } })).ok).toBe(true);
    }
    const used = [await contentOf('Stand'), await contentOf('Lights')];
    // Makes sure that the value, comment, subentry and file have all arrived. Otherwise the
    // comparison after the undo could succeed on entries that were never used.
    expect(used).toEqual([0, 1].map(() => [80, 1, [expect.any(String)], [expect.any(Number)]]));

    for (let count = 0; count < undoCount; count++) await page.keyboard.press('Control+z');
    await expect(messages(page)).toContainText(`2 entries in “${target ? 'Autumn' : 'Fair'}” have changed since. They stay as they are.`);
    // Posters is missing here, as intended. The subentries are stored in the same list, so they
    // count as new too, and sorting makes the order irrelevant.
    await expect
      .poll(async () => (await readNew()).map(({ displayString }) => displayString).sort())
      .toEqual(['Below Lights', 'Below Stand', 'Lights', 'Stand']);
    expect([await contentOf('Stand'), await contentOf('Lights')]).toEqual(used);
    // With a target, the entries are not in the list on the screen. After duplicating there are
    // two entries called Stand, so last() avoids an ambiguous match.
    if (!target) await expect(titles(page).getByText('Stand', { exact: true }).last()).toBeVisible();
  });
}

test('an undo that waits for the server says so, and further presses undo nothing more until it has responded', async ({
  page,
  service,
}) => {
  const ada = await signUp(service, 'Ada');
  const from = await makeList(ada, { name: 'Fair', titles: ['Stand', 'Posters'] });
  const to = await makeList(ada, { name: 'Autumn' });
  await openAs(page, ada, from.path);
  // Each move is a step of its own, so there are two to undo. The count left in the list is 1
  // after the first move and 0 after the second.
  for (const [index, title] of ['Stand', 'Posters'].entries()) {
    await titles(page).getByText(title).click({ button: 'right' });
    await page.locator('.tavrin-badge-edit-shadow__controls-list').getByText(/^Move/).click();
    await topDialog(page).getByRole('button', { name: 'Move', exact: true }).click();
    await expect(titles(page)).toHaveCount(1 - index);
  }
  // Only the first undo request is held back for three seconds. The undo at the end of the test
  // gets its answer without this delay.
  await disturb(service, [{ request: 'undo-step', kind: 'late', delay: 3000, times: 1 }]);
  for (let count = 0; count < 3; count++) await page.keyboard.press('Control+z');
  await expect(messages(page)).toContainText('Undoing the last change');
  await page.keyboard.press('Control+z');
  await expect(messages(page)).not.toContainText('Undo');
  // Four presses have brought back a single entry, so each list holds one. Had the presses been
  // queued, the counts would be 2 and 0.
  expect([(await readEntries(ada, from)).length, (await readEntries(ada, to)).length]).toEqual([1, 1]);
  await page.keyboard.press('Control+z');
  await expect(titles(page)).toHaveText(['Stand', 'Posters']);
});

test('one undo takes back an entry that was made for a file, together with the file', async ({ page, service }) => {
  const ada = await signUp(service, 'Ada');
  const list = await makeList(ada, { name: 'Fair', titles: ['Stand'] });
  await openAs(page, ada, list.path);
  await addLine(page).click();
  // The event is built inside the page, where DataTransfer and ClipboardEvent exist. It bubbles,
  // so that handlers further up can receive it, and it can be cancelled like a real paste.
  await addLine(page).evaluate((element) => {
    const clipboardData = new DataTransfer();
    clipboardData.items.add(new File(['The plan'], 'plan.txt', { type: 'text/plain' }));
    element.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  });
  await expect(titles(page)).toHaveCount(2);
  // The test does not know the uuid of the field for files, so it looks for any key with the
  // suffix _files that holds exactly one file.
  const hasFile = (entry: object) => Object.entries(entry).some(([key, value]) => key.endsWith('_files') && value.length === 1);
  // Waits until the file is stored with its entry, so that the undo has both to take back.
  await expect.poll(async () => (await readEntries(ada, list)).filter(hasFile)).toHaveLength(1);
  await page.keyboard.press('Escape');
  await page.keyboard.press('Control+z');
  await expect.poll(async () => (await readEntries(ada, list)).length).toBe(1);
  await expect(titles(page)).toHaveText(['Stand']);
});

test('entries that were archived without their references get them back, and lose them again with a redo', async ({ page, service }) => {
  const ada = await signUp(service);
  const [customers, orders] = [await makeList(ada, { name: 'Customers' }), await makeList(ada, { name: 'Orders' })];
  const { uuid: childListUUID } = await ask(ada, 'GET', `lists/${customers.id}`);
  const customer = await makeField(ada, orders, 'Customer', 'References', { childListUUID, multiple: true, hasMirror: true });
  const key = `${customer.uuid}_references`;
  const both = [(await makeEntry(ada, customers, 'Acme')).uuid, (await makeEntry(ada, customers, 'Zenith')).uuid];
  const desk = await makeEntry(ada, orders, 'Desk', { [key]: both });
  await makeEntry(ada, orders, 'Lamp', { [key]: both });
  // Gives the number of customers for each order that is returned, so [2, 2] shows that both
  // orders are there and that their links are complete.
  const readLinks = async () => (await readEntries(ada, orders)).map((entry) => (entry[key] as string[]).length);

  await openAs(page, ada, `/i/${orders.shortId}/${desk.shortId}`);
  await details(page).getByRole('button', { name: 'More' }).first().click();
  await page.getByRole('button', { name: 'Archive' }).click();
  await page.getByRole('button', { name: 'Remove references' }).click();
  await expect(titles(page)).toHaveText(['Lamp']);
  await page.keyboard.press('Control+z');
  // undo can open the details again, which show the customers
  await expect(titles(page).filter({ hasText: 'Desk' })).toHaveCount(1);
  await expect.poll(readLinks).toEqual([2, 2]);

  await page.goto(customers.path);
  await expect(titles(page)).toHaveCount(2);
  await chooseForAll(page, /^Archive/);
  await page.getByRole('alertdialog').getByRole('button', { name: 'Archive' }).click();
  await page.getByRole('button', { name: 'Remove references' }).click();
  await expect.poll(readLinks).toEqual([0, 0]);
  // Each row gives the key, the links expected per order and the customers on the screen. Undo
  // restores both customers and all four links, redo removes them, and a second undo shows that
  // the step can still be taken back after a redo.
  for (const [pressed, links, count] of [
    ['z', 2, 2],
    ['y', 0, 0],
    ['z', 2, 2],
  ] as const) {
    await page.keyboard.press(`Control+${pressed}`);
    await expect.poll(readLinks).toEqual([links, links]);
    await expect(titles(page)).toHaveCount(count);
  }
});
