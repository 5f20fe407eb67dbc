import type { Locator, Page } from '@playwright/test';
import { expectAccessible } from '../fixtures/accessibility';
import { openDialogs, topDialog } from '../fixtures/dialogs';
import { urlOf } from '../fixtures/editions';
import { makeForm, makeLoanForm, makeVessels, readCaptcha, readEntries } from '../fixtures/forms';
import { expect, test } from '../fixtures/journey';
import { makeField, makeList, shareList } from '../fixtures/lists';
import { lostText, openAs } from '../fixtures/screens';
import { ask, signUp } from '../fixtures/service';

const top = (page: Page) => topDialog(page).locator('.tavrin-ui-dialog__page:not([inert])');
const row = (page: Page, text: string | RegExp) => top(page).locator('.tavrin-ui-list__row', { hasText: text }).first();
const column = (page: Page, number: number) => page.getByRole('group', { name: `Page ${number}`, exact: true });
const titlesIn = (page: Page, number: number) => column(page, number).locator('.tavrin-form-view-control-header__title');
const button = (within: Page | Locator, name: string) => within.getByRole('button', { name, exact: true });

/** Opens a dropdown and selects an option. */
async function choose(page: Page, toggle: Locator, option: string) {
  const open = await openDialogs(page).count();
  await toggle.click();
  await expect(openDialogs(page)).toHaveCount(open + 1);
  await top(page).getByText(option, { exact: true }).click();
  await expect(openDialogs(page)).toHaveCount(open);
}

async function type(page: Page, name: string, ...lines: string[]) {
  for (const line of lines) {
    await top(page).getByRole('textbox', { name }).fill(line);
    await page.keyboard.press('Enter');
  }
}

async function done(page: Page) {
  await button(topDialog(page), 'Done').click();
  await expect(openDialogs(page)).toHaveCount(0);
}

async function addControl(page: Page, number: number, kind: string, title: string | null, setUp = async () => {}) {
  await button(column(page, number), 'Add a question or a text').click();
  await top(page).getByText(kind, { exact: true }).click();
  await expect(row(page, /^\s*Kind/)).toContainText(kind);
  await setUp();
  if (title) await top(page).getByRole('textbox', { name: 'Title' }).fill(title);
  await done(page);
}

/** Fills in the designed form as a visitor, by keyboard only. The drawing stays empty, because it needs a pointer. */
async function fillInByKeyboard(page: Page) {
  const question = (name: string) => top(page).getByRole('group', { name, exact: true });
  async function press(target: Locator, ...keys: string[]) {
    await expect(target).toBeVisible();
    const hasFocus = () => target.evaluate((element) => element.contains(document.activeElement));
    for (let stop = 0; stop < 40 && !(await hasFocus()); stop++) await page.keyboard.press('Tab');
    expect(await hasFocus(), `Tab reaches ${target}`).toBe(true);
    for (const key of keys) await page.keyboard.press(key);
  }
  await press(top(page).getByRole('textbox', { name: 'Object' }), ...'Compass');
  await press(top(page).getByRole('textbox', { name: 'Address' }), ...'a@harbour.example');
  await press(top(page).getByText('Collect').locator('xpath=ancestor::*[@role][1]'), 'Space');
  await press(top(page).getByRole('slider'), 'ArrowUp', 'ArrowUp');
  await press(button(top(page), 'Next'), 'Enter');

  await press(button(top(page), 'Choose a date'), 'Enter');
  await expect(openDialogs(page)).toHaveCount(2);
  await press(topDialog(page).getByRole('button', { name: /Done|Save/ }), 'Enter');
  await expect(openDialogs(page)).toHaveCount(1);
  const chooser = page.waitForEvent('filechooser');
  await press(button(top(page), 'Add a file'), 'Enter');
  await press(row(page, 'Choose a file'), 'Enter');
  await (await chooser).setFiles({ name: 'compass.txt', mimeType: 'text/plain', buffer: Buffer.from('north') });
  await expect(openDialogs(page)).toHaveCount(1);
  await press(question('Kind').getByRole('button'), 'Enter');
  await expect(openDialogs(page)).toHaveCount(2);
  await expect(async () => {
    await page.keyboard.press('ArrowDown');
    await expect(row(page, 'Tools')).toHaveClass(/row--focused/, { timeout: 500 });
  }).toPass({ timeout: 15_000 });
  await page.keyboard.press('Enter');
  await press(topDialog(page).getByRole('button', { name: /Done|Close/ }), 'Enter');
  await expect(openDialogs(page)).toHaveCount(1);
  await press(question('Vessel').getByRole('button'), 'Enter');
  await press(top(page).getByRole('textbox', { name: 'Name of the vessel' }), ...'Astrid');
  await press(button(top(page), 'Submit'), 'Enter');
  await expect(question('Vessel')).toContainText('Astrid');
  await press(button(top(page), 'Next'), 'Enter');

  await press(top(page).getByRole('switch'), 'Space');
  await press(top(page).getByRole('textbox', { name: 'Your answer' }), ...(await readCaptcha(top(page).locator('.tavrin-form-captcha'))));
  await press(button(top(page), 'Submit'), 'Enter');
  await expect(top(page)).toContainText('Thank you');
}

test('designs and publishes a form with three pages, every control, rules and a subform by clicks', async ({ page, service }) => {
  test.slow();
  const ada = await signUp(service);
  const list = await makeList(ada, { name: 'Object loans' });
  const vessels = await makeVessels(ada, list);
  const form = await makeForm(ada, list);
  await openAs(page, ada, form.path);

  await button(page, 'Edit: Title').click();
  await top(page).getByRole('textbox', { name: 'Title' }).fill('Object');
  await top(page).getByRole('textbox', { name: 'Expected format' }).fill('(');
  await expect(top(page).getByRole('alert')).toContainText('no valid regular expression');
  await expectAccessible(page);
  await top(page).getByRole('textbox', { name: 'Expected format' }).fill('');
  await button(topDialog(page), 'Done').click();
  await button(page, 'Yes').click();
  await expect(titlesIn(page, 1)).toHaveText(['Object *']);
  await button(column(page, 1), 'Add a page after this one').click();
  await button(column(page, 2), 'Add a page after this one').click();
  await button(column(page, 2), 'New page 2').click();
  await page.keyboard.press('ControlOrMeta+A');
  await page.keyboard.type('Details <b>\n');

  await addControl(page, 1, 'E-mail address', 'Address', async () => {
    await row(page, 'Send a confirmation mail').click();
    await type(page, 'example.org', 'Harbour.example ');
  });
  await addControl(page, 1, 'Multiple choice', 'Travel', async () => {
    await button(topDialog(page), 'Done').click();
    await expect(top(page).getByRole('alert')).toHaveText('Please provide at least one option.');
    await type(page, 'Add an option', 'Bring', 'Collect');
    await expectAccessible(page);
  });
  await addControl(page, 1, 'Number', 'Distance', async () => {
    await choose(page, row(page, /^\s*Type/), 'Slider');
    await top(page).getByLabel('Minimum').fill('1');
    await top(page).getByLabel('Maximum').fill('10');
  });
  await addControl(page, 2, 'Paragraph', null, () => top(page).locator('.cm-content').fill('Every loan is **insured**.'));
  await addControl(page, 2, 'Date', 'Arrives', () => row(page, 'End date').click());
  await addControl(page, 2, 'Attachments', 'Photographs', async () => {
    await button(top(page), '2 MB').click();
    await page.keyboard.press('ControlOrMeta+A');
    await page.keyboard.type('512 kb\n');
  });
  await addControl(page, 2, 'Labels', 'Kind', async () => {
    await type(page, 'Add a label', 'Instruments');
    // without pressing Enter
    await top(page).getByRole('textbox', { name: 'Add a label' }).fill('Tools');
    await row(page, 'Allow several').click();
  });
  await addControl(page, 2, 'References', 'Vessel', async () => {
    await choose(page, row(page, /^\s*List/), 'Vessels');
    await row(page, 'Anybody with the link').click();
    await page.getByText('Submitter').click();
    await button(topDialog(page), 'Publish').click();
    await expect(row(page, 'Anybody with the link')).toContainText('Submitter');
    await row(page, 'Allow creating').click();
    await expect(row(page, 'Subform')).toContainText('Form');
    await row(page, 'Allow choosing').click();
    await row(page, 'Visible columns').click();
    await expect(top(page).getByRole('switch').first()).toBeDisabled();
    await page.keyboard.press('Escape');
    await expectAccessible(page);
    // visitors who may only add entries cannot choose existing ones
    await row(page, 'Allow choosing').click();
  });
  await addControl(page, 3, 'Text', 'Contact', () => choose(page, row(page, /^\s*Kind/), 'People'));
  await addControl(page, 3, 'Drawing', 'Signature');
  await addControl(page, 3, 'Checkbox', 'Consent');

  await button(column(page, 1), 'Page settings').click();
  await row(page, 'Add a rule').click();
  await choose(page, button(top(page), 'Object'), 'Travel');
  await choose(page, button(top(page), 'Choose'), 'Collect');
  await choose(page, button(top(page), 'Go to page'), 'Show');
  await choose(page, button(top(page), 'Choose a question'), 'Distance');
  await row(page, 'Add a rule').click();
  await button(topDialog(page), 'Done').click();
  await expect(top(page).getByText('Give the condition a value, or remove it.')).toHaveCount(1);
  await choose(page, button(top(page), 'Object'), 'Distance');
  await top(page).getByLabel('Value').fill('4,5');
  await choose(page, button(top(page), 'is at most'), 'is at least');
  await choose(page, button(top(page), 'Choose a page'), 'New page 3');
  await top(page).getByText('Add a condition').last().click();
  await choose(page, button(top(page), 'All apply').last(), 'One applies');
  await button(top(page), 'Remove the condition').last().click();
  await expectAccessible(page);
  await done(page);

  await button(column(page, 3), 'Page settings').click();
  await row(page, 'Delete the page').click();
  await expect(topDialog(page)).toContainText('These pages lead to it: Object loans');
  await button(topDialog(page), 'OK').click();
  await button(topDialog(page), 'Cancel').click();
  await button(page, 'Edit: Travel').click();
  await expect(row(page, 'Delete')).toContainText('A rule of this page depends');
  await top(page).getByText('Collect', { exact: true }).click();
  await page.keyboard.press('ControlOrMeta+A');
  await page.keyboard.type('Collect it\n');
  await done(page);

  await button(page, 'Publish').click();
  await expect(topDialog(page)).toContainText('Only members read the answers.');
  await button(topDialog(page), 'Publish').click();
  await expect.poll(async () => (await ask(ada, 'GET', `lists/${list.id}`)).publicAccess?.roleId).toBe('writeOnlyListUser');
  await page.reload();
  await expect(button(page, 'Copy the public link')).toBeVisible();
  await expect(page.locator('.tavrin-form-view-abstract-control__error')).toHaveCount(0);
  await expectAccessible(page);

  const { pages } = await form.readSettings();
  const elements: { id: number; uuid: string; name: string }[] = await ask(ada, 'GET', `lists/${list.id}/elements`);
  const idOf = (name: string) => elements.find((element) => element.name === name)?.id ?? name;
  const bound = (type: string, title: string, settings = {}) => ({ type, title, elementId: idOf(title), ...settings });
  expect(JSON.stringify(pages)).not.toContain('"element"');
  expect(pages).toMatchObject([
    {
      controls: [
        bound('textInput', 'Object'),
        bound('emailInput', 'Address', { sendConfirmationEmail: true, validEmailDomains: ['harbour.example'] }),
        bound('multipleChoiceTextInput', 'Travel', { options: [{ value: 'Bring' }, { value: 'Collect it' }] }),
        bound('numberInput', 'Distance', { uiType: 'range', min: 1, max: 10 }),
      ],
      conditionalLogic: [
        {
          filter: { AND: { TERMS: [{ elementId: idOf('Travel'), text: 'Collect it' }] } },
          action: { type: 'showControl', targetControlKey: pages[0].controls[3].key },
        },
        {
          filter: { OR: { TERMS: [{ elementId: idOf('Distance'), numberFrom: 4.5, numberTo: null }] } },
          action: { targetPageKey: pages[2].key },
        },
      ],
    },
    {
      title: 'Details <b>',
      controls: [
        { type: 'textOutput', text: 'Every loan is **insured**.' },
        bound('dateInput', 'Arrives', { showEndDate: true }),
        bound('fileInput', 'Photographs', { maxFileSize: 512 * 1024 }),
        bound('categoriesInput', 'Kind', { multiple: true }),
        bound('referencesInput', 'Vessel', { formViewUUID: vessels.form.uuid }),
      ],
    },
    { controls: [bound('personsInput', 'Contact'), bound('drawingInput', 'Signature'), bound('checkboxInput', 'Consent')] },
  ]);

  await page.goto(urlOf(service, 'public') + form.publicPath);
  await fillInByKeyboard(page);
  expect(await readEntries(ada, list)).toHaveLength(1);
  const [entry] = await readEntries(ada, list);
  const answer = (name: string, suffix: string) => entry[`${elements.find((element) => element.name === name)?.uuid}_${suffix}`];
  expect([answer('Distance', 'number'), answer('Arrives', 'date'), answer('Consent', 'checked')]).toEqual([2, expect.any(String), true]);
  expect([answer('Kind', 'categories_sort'), answer('Photographs', 'filesData'), answer('Vessel', 'references_sort')]).toMatchObject([
    [{ name: 'Tools' }],
    [{ fileName: 'compass.txt' }],
    [{ displayString: 'Astrid' }],
  ]);
});

async function drag(page: Page, handle: Locator, target: Locator, offset: { x: number; y: number }) {
  await handle.hover();
  await page.mouse.down();
  const { x, y } = (await target.boundingBox()) ?? offset;
  await page.mouse.move(x + offset.x, y + offset.y, { steps: 12 });
  await page.mouse.up();
}

test('drags and deletes controls and pages, and shows an entry from the preview in the results', async ({ page, service }) => {
  const ada = await signUp(service);
  const { list, form } = await makeLoanForm(ada, { settings: { showNumberingForControls: false } });
  const readKeys = async () =>
    (await form.readSettings()).pages.map(({ key, controls }: { key: string; controls: unknown[] }) => `${key} ${controls.length}`);
  await openAs(page, ada, form.path);

  await button(page, 'Edit: How would it travel?').click();
  await expectAccessible(page);
  await row(page, 'Collect it').hover();
  await drag(page, row(page, 'Collect it').locator('[tavrin-form-options-dnd-item-handle]'), row(page, 'I bring it'), { x: 100, y: 2 });
  await expect(row(page, /I bring it|Collect it/)).toContainText('Collect it');
  await done(page);
  await expect.poll(async () => (await form.readSettings()).pages[0].controls[2].options[0].value).toBe('Collect it');

  await drag(
    page,
    column(page, 1).locator('.tavrin-form-view-abstract-control__handle').nth(3),
    column(page, 2).locator('.tavrin-form-view-abstract-control').first(),
    { x: 100, y: 5 },
  );
  await expect(titlesIn(page, 2).first()).toHaveText('How far away?');
  await expect.poll(readKeys).toEqual(['you 3', 'object 9', 'end 2']);
  await expect(titlesIn(page, 1)).toHaveCount(3);
  await drag(page, column(page, 2).getByRole('heading', { name: 'Page 2' }), column(page, 1), { x: 20, y: 20 });
  await expect.poll(readKeys).toEqual(['object 9', 'you 3', 'end 2']);
  await button(page, 'Edit: Your contact').click();
  await row(page, 'Delete').click();
  await button(page.getByRole('alertdialog'), 'Delete').click();
  await expect.poll(readKeys).toEqual(['object 8', 'you 3', 'end 2']);
  await button(column(page, 1), 'Page settings').click();
  await row(page, 'Delete the page').click();
  await button(page.getByRole('alertdialog'), 'Delete').click();
  await expect.poll(readKeys).toEqual(['you 3', 'end 2']);
  await expect(openDialogs(page)).toHaveCount(0);

  await button(page, 'Cover picture').click();
  await page.locator('input[type=file]').setInputFiles('public/images/list-views/dark/forms-view.png');
  await expect(column(page, 1).locator('.tavrin-form-page__cover')).toBeVisible();
  await page.getByRole('tab', { name: 'Results' }).click();
  await expect(page.getByText('No answers yet.')).toBeVisible();
  await button(page, 'Preview').click();
  await top(page).getByRole('textbox', { name: 'What is it?' }).fill('Brass compass');
  await top(page).getByRole('textbox', { name: 'Your address' }).fill('ada@harbour.example');
  await top(page).getByText('I bring it').click();
  await button(top(page), 'Next').click();
  await top(page).getByRole('switch').click();
  await button(top(page), 'Submit').click();
  await expect(top(page)).toContainText('Thank you');
  await button(page, 'Back to the designer').click();
  await expect(page.getByRole('row').nth(1)).toContainText('Brass compass');
  await expect.poll(() => readEntries(ada, list)).toHaveLength(1);
  await expectAccessible(page);
  await page.getByRole('row').nth(1).click();
  await expect(page.locator('.tavrin-entry-detail-popup')).toContainText('Brass compass');

  // visitors who may only add entries also see the cover image
  await page.goto(urlOf(service, 'public') + form.publicPath);
  await expect(top(page).locator('.tavrin-form-page__cover')).toBeVisible();
});

test('the results render only visible rows', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeList(ada, { titles: Array.from({ length: 1000 }, (_, index) => `Answer ${index + 1}`) });
  const form = await makeForm(ada, list, { pages: [{ key: 'one', title: 'One', controls: [{ key: 'old', type: 'fromTheFuture' }] }] });
  await openAs(page, ada, form.path);
  await expect(column(page, 1)).toContainText('Unknown Control Type');
  await page.getByRole('tab', { name: 'Results' }).click();
  await expect(page.getByRole('row').nth(1)).toHaveText('Answer 1');
  await page.locator('.tavrin-form-view__results').evaluate((grid) => grid.scrollTo(0, grid.scrollHeight));
  await expect(page.getByText('Answer 1000')).toBeInViewport();
  expect(await page.getByRole('row').count()).toBeLessThan(80);
});

test('the options of a form view save every change immediately', async ({ page, service }) => {
  const ada = await signUp(service);
  const confirmationEmailTemplate = {
    title: 'About ${What is it?} and ${Gone}',
    text: '<a href="${x}" onclick="throw 1">${FormSummary}</a>',
    textType: 'html',
  };
  const { form } = await makeLoanForm(ada, { settings: { confirmationEmail: 'ines@museum.example', confirmationEmailTemplate } });
  await ask(ada, 'PUT', 'users/me/settings', { inAppOnboardingCompleted: false });
  await openAs(page, ada, form.path);
  await button(page, 'Got it').click();
  await button(page, 'View options').click();
  await expect(row(page, 'Subject').locator('.tavrin-color-dangerzone')).toHaveText('Gone');
  await expect(top(page).locator('[onclick]')).toHaveCount(0);
  await row(page, 'Hide the branding').click();
  await row(page, 'Look for duplicates').click();
  await expectAccessible(page);
  await row(page, 'Compare').click();
  await row(page, 'Travel').click();
  await topDialog(page)
    .getByRole('button', { name: /Done|Back/ })
    .first()
    .click();
  await row(page, 'Captcha').click();
  await expect(row(page, 'None')).toBeVisible();
  await expect(top(page)).not.toContainText('reCAPTCHA');
  await row(page, 'None').click();
  await type(page, 'Add an e-mail address', 'nils@museum.example', 'nils@museum.example', 'nobody');
  await button(top(page), 'Remove ines@museum.example').click();
  await button(top(page), 'Thank you').click();
  await page.keyboard.press('ControlOrMeta+A');
  await page.keyboard.type('Tack\n');
  await row(page, 'Your answers have arrived.').click();
  await topDialog(page).locator('.cm-content').fill('See **you**');
  await topDialog(page)
    .getByRole('button', { name: /Done|Save/ })
    .click();
  await expect.poll(form.readSettings).toMatchObject({
    hideBranding: true,
    findDuplicates: true,
    elementIdsForDuplicateCheck: [expect.any(Number)],
    captcha: 'none',
    confirmationEmail: ['nils@museum.example'],
    successPage: { title: 'Tack', text: 'See **you**' },
  });

  await row(page, 'Preview the success page').click();
  await expect(top(page).getByRole('heading')).toHaveText('Tack');
  await button(page, 'Back to the designer').click();
  await row(page, 'Duplicate the form').click();
  await button(topDialog(page), 'Duplicate').click();
  await expect(page).not.toHaveURL(new RegExp(form.path.split('=')[1]));
  await expect(page.getByText('Form (copy)').first()).toBeVisible();
  await expect(titlesIn(page, 1)).toHaveCount(4);
});

test('a long text of a form can be copied if the right to change it ends during the edit', async ({ page, service }) => {
  const [ada, ben] = [await signUp(service, 'Ada'), await signUp(service, 'Ben')];
  const list = await makeList(ada);
  const access = await shareList(ada, list, ben);
  const form = await makeForm(ada, list, { pages: [{ key: 'first', title: 'Start', controls: [] }] });
  await openAs(page, ben, form.path);
  await column(page, 1).locator('.tavrin-form-editable-text').first().click();
  await page.keyboard.press('End');
  const typed = ' of your visit to the harbour'.repeat(4);
  await page.keyboard.type(typed);
  await ask(ada, 'PUT', `lists/${list.id}/accesses/${access.uuid}`, { roleId: 'readOnlyListUser' });
  await expect(lostText(page, `Start${typed}`)).toHaveCount(1);
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
  expect((await form.readSettings()).pages[0].title).toBe('Start');
});

test('who sees only a part of a list is not offered to make, change or remove its forms', async ({ page, service }) => {
  const [ada, ben] = [await signUp(service, 'Ada'), await signUp(service, 'Ben')];
  const list = await makeList(ada);
  const wage = await makeField(ada, list, 'Wage', 'Number');
  const access = await shareList(ada, list, ben, 'listContributor');
  const form = await makeForm(ada, list, { pages: [{ key: 'first', title: 'Start', controls: [] }] });
  await openAs(page, ben, form.path);
  const settings = topDialog(page).getByRole('button', { name: 'Delete' });
  const openSettings = () => page.getByRole('button', { name: 'Form', exact: true }).click();
  await expect(page.getByRole('tab', { name: 'Questions' })).toBeVisible();
  await openSettings();
  await expect(settings).toBeVisible();

  const elementRestrictions = { mode: 'DENY_LIST', elementIds: [wage.id] };
  await ask(ada, 'PUT', `lists/${list.id}/accesses/${access.uuid}`, { elementRestrictions });
  await expect(page.getByRole('tab', { name: 'Questions' })).toBeHidden();
  await expect(page.getByRole('tab', { name: 'Results' })).toBeVisible();
  await expect(settings).toBeHidden();
  await page.keyboard.press('Escape');
  await page.getByTitle('New view').click();
  await expect(topDialog(page).getByText('Board', { exact: true })).toBeVisible();
  await expect(topDialog(page).getByText('Form', { exact: true })).toBeHidden();

  // they cannot answer a question about a hidden field, and read what others have answered
  const controls = [{ key: 'wage', type: 'numberInput', title: 'Wage', elementId: wage.id }];
  const asking = await makeForm(ada, list, { pages: [{ key: 'first', title: 'Start', controls }] });
  await page.goto(asking.path);
  await expect(page.getByRole('columnheader', { name: 'Title' })).toBeVisible();
  await expect(page.getByText('Invalid Form')).toBeHidden();
});
