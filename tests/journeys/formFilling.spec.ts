import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { FrameLocator, Page } from '@playwright/test';
import { expectAccessible } from '../fixtures/accessibility';
import { topDialog } from '../fixtures/dialogs';
import { urlOf } from '../fixtures/editions';
import { control, makeForm, makeLoanForm, primaryField, publish, readCaptcha, readEntries } from '../fixtures/forms';
import { expect, test } from '../fixtures/journey';
import { makeEntry, makeField, makeList, makeView } from '../fixtures/lists';
import { startNetwork } from '../fixtures/network';
import { openAs, phone, signIn } from '../fixtures/screens';
import { ask, disturb, request, signUp } from '../fixtures/service';

/** The topmost page, without pages below it and pages that are closing. */
const sheet = (page: Page | FrameLocator) =>
  page
    .locator(
      '.tavrin-ui-dialog-window:not(.tavrin-ui-dialog-window--leave) .tavrin-ui-dialog__page:not([inert], .tavrin-ui-dialog__page--leaving) .tavrin-form-page',
    )
    .last();
const title = (page: Page | FrameLocator) => sheet(page).getByRole('heading', { level: 1 });
const button = (page: Page | FrameLocator, name: string) => sheet(page).getByRole('button', { name, exact: true });
const input = (page: Page | FrameLocator, name: string) => sheet(page).getByRole('textbox', { name });
const question = (page: Page, name: string) => sheet(page).getByRole('group', { name, exact: true });
const solveCaptcha = async (page: Page | FrameLocator) =>
  input(page, 'Your answer').fill(await readCaptcha(sheet(page).locator('.tavrin-form-captcha')));

async function addVessel(page: Page, name: string) {
  await button(page, 'Add a vessel').click();
  await input(page, 'Name of the vessel').fill(name);
  await expect(sheet(page).locator('.tavrin-form-captcha')).toHaveCount(0);
  await button(page, 'Submit').click();
  await expect(question(page, 'From which vessel?')).toContainText(name);
}

test.describe('on a phone', () => {
  test.use(phone);

  test('in a published list, the first tap on "Next" counts although the keyboard closes with it', async ({ page, service }) => {
    const ada = await signUp(service);
    const list = await makeList(ada, { name: 'Loans' });
    const text = Array.from({ length: 40 }, (_, index) => `Line ${index}`).join('\n\n');
    const controls = [control('textInput', 'Object', await primaryField(ada, list))];
    const pages = [
      { key: 'object', title: 'Object', text, controls },
      { key: 'end', title: 'The end', controls },
    ];
    const { path } = await makeForm(ada, list, { pages });
    await publish(ada, list);
    await page.goto(urlOf(service, 'public') + path);
    await page.getByRole('textbox', { name: 'Object' }).tap();
    await page.keyboard.type('Compass');
    await expect(page.locator('body')).toHaveClass(/tavrin-has-accessory-bar/);
    const next = page.getByRole('button', { name: 'Next', exact: true });
    await next.scrollIntoViewIfNeeded();
    const box = await next.boundingBox();
    if (!box) throw new Error('The button is hidden.');
    // Unlike `tap`, this does not wait for the page to rest.
    await page.touchscreen.tap(box.x + box.width / 2, box.y + box.height / 2);
    await expect(page.getByRole('heading', { name: 'The end' })).toBeVisible();
  });

  test('a visitor fills in three pages and a subform, and going back or reloading keeps all input', async ({ page, service }) => {
    const ada = await signUp(service);
    const { list, vessels, fields, form } = await makeLoanForm(ada);
    await page.goto(urlOf(service, 'public') + form.publicPath);
    await expect(question(page, 'What is it?')).toContainText('<b>One</b> object');
    await button(page, 'Next').tap();
    await expect(sheet(page).getByRole('alert')).toHaveCount(3);
    await expectAccessible(page);

    await input(page, 'What is it?').fill('Brass compass');
    await input(page, 'Your address').fill('astrid@harbour.example');
    await expect(question(page, 'How far away?')).toHaveCount(0);
    await sheet(page).getByRole('checkbox', { name: 'Collect it' }).tap();
    await sheet(page).getByRole('checkbox', { name: 'I bring it' }).tap();
    const distance = sheet(page).locator('input[inputmode="decimal"]');
    await distance.pressSequentially('1,234');
    await distance.blur();
    await expect(distance).toHaveValue('1234');
    await distance.fill('12,7');
    await distance.blur();
    await expect(distance).toHaveValue('12');
    await button(page, 'Next').tap();
    await expect(title(page)).toHaveText('About the object');
    await sheet(page).locator('.cm-content').fill('It is **old**.');
    await addVessel(page, 'Lost by the reload');

    await page.reload();
    await expect(input(page, 'What is it?')).toHaveValue('Brass compass');
    await expect(sheet(page).getByRole('checkbox', { checked: true })).toHaveCount(2);
    await button(page, 'Next').tap();
    await expect(question(page, 'Its story')).toContainText('10 / 600');
    await expect(sheet(page).locator('.tavrin-form-text-output strong')).toHaveText('insured');
    await addVessel(page, 'Astrid');
    await addVessel(page, 'Removed again');
    await button(page, 'Remove Removed again').tap();
    await button(page, 'Back').tap();
    await expect(title(page)).toHaveText('Lend an object');
    await button(page, 'Next').tap();
    await expect(question(page, 'From which vessel?')).toHaveText(/vessel\?\s*Astrid\s*Add a vessel/);

    await question(page, 'What kind?').getByRole('button').tap();
    await page.getByText('Tools').tap();
    await page
      .getByRole('button', { name: /Done|Close/ })
      .last()
      .tap();
    await sheet(page).getByRole('slider').tap();
    await button(page, 'Choose a date').tap();
    await page
      .getByRole('button', { name: /Done|Save/ })
      .last()
      .tap();
    await expect(button(page, 'Choose a date')).toHaveCount(0);
    await button(page, 'Add a file').tap();
    await page.locator('input[type=file]').setInputFiles({ name: 'compass.txt', mimeType: 'text/plain', buffer: Buffer.from('north') });
    await expect(question(page, 'Photographs')).toContainText('compass.txt');
    await expectAccessible(page);
    await button(page, 'Back').tap();
    await expect(title(page)).toHaveText('Lend an object');
    await button(page, 'Next').tap();
    await expect(question(page, 'Photographs')).toContainText('compass.txt');
    await button(page, 'Next').tap();

    const canvas = sheet(page).locator('canvas').last();
    await expect(sheet(page).locator('canvas')).toHaveCount(2);
    // people turn their phone to sign, and back afterwards
    await page.setViewportSize({ width: phone.viewport.height, height: phone.viewport.width });
    await expect.poll(async () => (await canvas.boundingBox())?.width).toBeGreaterThan(500);
    await canvas.dragTo(canvas, { sourcePosition: { x: 30, y: 40 }, targetPosition: { x: 490, y: 90 }, steps: 5 });
    await page.setViewportSize(phone.viewport);
    await button(page, 'Back').tap();
    await button(page, 'Next').tap();
    await expect.poll(() => canvas.evaluate((element) => Number.parseFloat(element.style.width))).toBeGreaterThan(490);
    expect((await canvas.boundingBox())?.width).toBeLessThan(phone.viewport.width);
    await sheet(page).getByRole('switch').tap();
    await input(page, 'Your answer').fill('wrong');
    await button(page, 'Submit').tap();
    await expect(sheet(page).getByRole('alert')).toHaveText('The captcha is not solved.');
    await expectAccessible(page);
    // Japanese keyboards write digits in full width
    const solution = await readCaptcha(sheet(page).locator('.tavrin-form-captcha'));
    await input(page, 'Your answer').fill(solution.replace(/\d/g, (digit) => '０１２３４５６７８９'[Number(digit)]));
    await button(page, 'Submit').tap();
    await expect(title(page)).toHaveText('Thank you');

    const madeVessels = await readEntries(ada, vessels.list);
    expect(madeVessels.map(({ displayString }: { displayString: string }) => displayString).sort()).toEqual(['Astrid', 'Solveig']);
    expect(await readEntries(ada, list)).toMatchObject([
      {
        displayString: 'Brass compass',
        [`${fields.travel.uuid}_text`]: 'Collect it, I bring it',
        [`${fields.distance.uuid}_number`]: 12,
        [`${fields.story.uuid}_text`]: 'It is **old**.',
        [`${fields.story.uuid}_textType`]: 'markdown',
        [`${fields.kind.uuid}_categories_sort`]: [{ name: 'Tools' }],
        [`${fields.condition.uuid}_number`]: expect.any(Number),
        [`${fields.date.uuid}_date`]: expect.any(String),
        [`${fields.files.uuid}_filesData`]: [{ fileName: 'compass.txt' }, { fileName: 'Drawing.png' }],
        [`${fields.vessel.uuid}_references_sort`]: [{ displayString: 'Astrid' }],
        [`${fields.consent.uuid}_checked`]: true,
      },
    ]);
    expect((await request(service.url, 'GET', '/mails?to=astrid@harbour.example')).body).toContain('Brass compass');
    await button(page, 'Fill in the form again').tap();
    await expect(input(page, 'What is it?')).toHaveValue('');
  });
});

test('a visitor submits by keyboard only, starts again after a refused request, and retries after a lost response', async ({
  page,
  service,
}) => {
  const ada = await signUp(service);
  const { list, form } = await makeLoanForm(ada);
  const disturbSubmission = (kind: string) => disturb(service, [{ request: 'POST /api/v1/actions', kind, error: 'BAD_REQUEST', times: 1 }]);
  async function press(...keys: string[]) {
    for (const key of keys) await page.keyboard.press(key);
  }
  async function tabTo(target: ReturnType<typeof input>) {
    await expect(target).toBeVisible();
    for (let stop = 0; stop < 30 && !(await target.evaluate((element) => element === document.activeElement)); stop++) await press('Tab');
    await expect(target).toBeFocused();
  }
  async function submitLastPage() {
    await tabTo(input(page, 'Your answer'));
    await page.keyboard.type(await readCaptcha(sheet(page).locator('.tavrin-form-captcha')));
    await press('Enter', 'Enter');
  }

  await page.goto(urlOf(service, 'public') + form.publicPath);
  await tabTo(input(page, 'What is it?'));
  await page.keyboard.type('nothing + more');
  await press('Enter');
  await page.keyboard.type('astrid@harbour.example');
  await press('Enter', 'Space');
  await tabTo(button(page, 'Next'));
  await press('Enter');
  // a rule skips the second page
  await expect(title(page)).toHaveText('Nearly done');
  await tabTo(sheet(page).getByRole('switch'));
  await press('Space');
  await disturbSubmission('refuse');
  await submitLastPage();
  await tabTo(page.getByRole('button', { name: 'Discard' }));
  await press('Enter');
  await expect(button(page, 'Submit')).toBeDisabled();
  await tabTo(button(page, 'Start again'));
  await press('Enter');

  await expect(input(page, 'What is it?')).toHaveValue('nothing + more');
  await tabTo(button(page, 'Next'));
  await press('Enter');
  await expect(sheet(page).getByRole('switch')).toBeChecked();
  await disturbSubmission('cut');
  await submitLastPage();
  await expect(title(page)).toHaveText('Thank you');
  await expectAccessible(page);
  expect(await readEntries(ada, list)).toMatchObject([{ displayString: 'nothing + more' }]);
});

test('answers that a later answer skips or hides are not sent, and neither are the entries that were created there', async ({
  page,
  service,
}) => {
  const ada = await signUp(service);
  const { list, vessels, fields, form } = await makeLoanForm(ada, { settings: { captcha: 'none' } });
  await page.goto(urlOf(service, 'public') + form.publicPath);
  await input(page, 'What is it?').fill('Compass');
  await input(page, 'Your address').fill('astrid@harbour.example');
  await sheet(page).getByRole('checkbox', { name: 'I bring it' }).click();
  await sheet(page).getByRole('checkbox', { name: 'Collect it' }).click();
  await sheet(page).locator('input[inputmode="decimal"]').fill('12');
  await sheet(page).getByRole('checkbox', { name: 'Collect it' }).click();
  await button(page, 'Next').click();
  await sheet(page).locator('.cm-content').fill('It is old.');
  await addVessel(page, 'Astrid');
  await button(page, 'Back').click();
  await input(page, 'What is it?').fill('nothing');
  await button(page, 'Next').click();
  await sheet(page).getByRole('switch').click();
  await solveCaptcha(page);
  await button(page, 'Submit').click();
  await expect(title(page)).toHaveText('Thank you');
  const [entry] = await readEntries(ada, list);
  const { story, email, distance } = fields;
  expect([entry.displayString, entry[`${story.uuid}_text`], entry[`${email.uuid}_text`], entry[`${distance.uuid}_number`]]).toEqual([
    'nothing',
    null,
    'astrid@harbour.example',
    null,
  ]);
  expect(await readEntries(ada, vessels.list)).toHaveLength(1);
});

test('a question that depends on a hidden one is neither shown nor required', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeList(ada);
  const [kind, drone, area] = [
    await primaryField(ada, list),
    await makeField(ada, list, 'Drone', 'Checkbox'),
    await makeField(ada, list, 'Area', 'Textfield'),
  ];
  const options = ['Film', 'Print, no film'].map((name) => ({ key: name, title: name, value: name }));
  const show = (targetControlKey: string, term: object) => ({
    key: targetControlKey,
    filter: { AND: { TERMS: [term] } },
    action: { type: 'showControl', targetControlKey },
  });
  const controls = [
    control('multipleChoiceTextInput', 'Kind', kind, { options }),
    control('checkboxInput', 'With a drone?', drone),
    control('textInput', 'Flight area', area, { required: true }),
  ];
  const conditionalLogic = [
    show('With a drone?', { elementId: kind.id, modus: 'contains', text: 'Film' }),
    show('Flight area', { elementId: drone.id, modus: 'equals', checked: 'selected' }),
  ];
  const form = await makeForm(ada, list, { captcha: 'none', pages: [{ key: 'one', title: 'Order', controls, conditionalLogic }] });
  await publish(ada, list);
  await page.goto(urlOf(service, 'public') + form.publicPath);
  await sheet(page).getByRole('checkbox', { name: 'Film', exact: true }).click();
  await sheet(page).getByRole('switch').click();
  await expect(input(page, 'Flight area')).toBeVisible();
  await sheet(page).getByRole('checkbox', { name: 'Print, no film' }).click();
  await expect(input(page, 'Flight area')).toHaveCount(0);
  await button(page, 'Submit').click();
  await expect(title(page)).toHaveText('Thank you');
});

test('a submission that waits for the connection is sent once after a reload, and a refused one can be edited again', {
  tag: '@offline',
}, async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeList(ada);
  const form = await makeForm(ada, list, { captcha: 'none', successPage: { offerToRestartForm: true } });
  await publish(ada, list);
  const network = await startNetwork(service.url);
  const url = urlOf(network, 'public') + form.publicPath;
  async function submitOfflineAndLeave(answer: string) {
    await input(page, 'Title').fill(answer);
    network.cut();
    await button(page, 'Submit').click();
    await page.waitForFunction(() => Object.keys(sessionStorage).some((key) => key.endsWith('--submitted')));
    await page.goto('about:blank');
    network.mend();
  }

  try {
    await page.goto(url);
    await submitOfflineAndLeave('Milk');
    await page.goto(url);
    await expect(title(page)).toHaveText('Thank you');
    expect(await readEntries(ada, list)).toHaveLength(1);
    await button(page, 'Fill in the form again').click();
    await expect(input(page, 'Title')).toHaveValue('');

    await submitOfflineAndLeave('Bread');
    await disturb(service, [{ request: 'POST /api/v1/actions', kind: 'refuse', error: 'BAD_REQUEST', times: 1 }]);
    await page.goto(url);
    await expect(page.getByText('Your answers are still being sent')).toBeVisible();
    await expectAccessible(page);
    await page.getByRole('button', { name: 'Discard' }).click();
    await expect(input(page, 'Title')).toHaveValue('Bread');
    await button(page, 'Submit').click();
    await expect(title(page)).toHaveText('Thank you');
    expect(await readEntries(ada, list)).toHaveLength(2);
  } finally {
    network.close();
  }
});

test('several refused files give one message, and the form can be submitted again', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeList(ada);
  const photos = control('fileInput', 'Photographs', await makeField(ada, list, 'Photos', 'Files'), { multiple: true });
  const controls = [control('textInput', 'Guest', await primaryField(ada, list)), photos];
  const form = await makeForm(ada, list, { captcha: 'none', pages: [{ key: 'one', title: 'Dinner', controls }] });
  await publish(ada, list);
  await page.goto(urlOf(service, 'public') + form.publicPath);
  await input(page, 'Guest').fill('Astrid');
  await button(page, 'Add a file').click();
  const files = ['a.txt', 'b.txt', 'c.txt'].map((name) => ({ name, mimeType: 'text/plain', buffer: Buffer.from(name) }));
  await page.locator('input[type=file]').setInputFiles(files);
  await disturb(service, [{ request: 'POST /api/v1/lists', kind: 'refuse', error: 'API_LIMIT_EXCEEDED', times: 3 }]);
  await button(page, 'Submit').click();
  await expect(page.getByText('Not everything was added')).toHaveCount(1);
  await expect(page.getByRole('button', { name: 'Discard' })).toHaveCount(0);
  await button(page, 'Submit').click();
  await expect(title(page)).toHaveText('Thank you');
  expect(await readEntries(ada, list)).toMatchObject([{ displayString: 'Astrid' }]);
});

test('if a question was added meanwhile, "Start again" asks it too and keeps the answers', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeList(ada);
  const controls = [control('textInput', 'Guest', await primaryField(ada, list))];
  const settings = { captcha: 'none', pages: [{ key: 'one', title: 'Dinner', controls }] };
  const form = await makeForm(ada, list, settings);
  await publish(ada, list);
  await page.goto(urlOf(service, 'public') + form.publicPath);
  await input(page, 'Guest').fill('Astrid');

  controls.push(control('textInput', 'Diet', await makeField(ada, list, 'Diet', 'Textfield'), { required: true }));
  await ask(ada, 'PUT', `lists/${list.id}/views/${form.uuid}`, { settings });
  await button(page, 'Submit').click();
  await topDialog(page).getByRole('button', { name: 'Discard' }).click();
  await button(page, 'Start again').click();
  await expect(input(page, 'Guest')).toHaveValue('Astrid');
  await input(page, 'Diet').fill('No nuts');
  await button(page, 'Submit').click();
  await expect(title(page)).toHaveText('Thank you');
  expect(await readEntries(ada, list)).toMatchObject([{ displayString: 'Astrid' }]);
});

test('the captcha loads again when the connection is back, and is replaced with the reason when it expires', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeList(ada);
  const form = await makeForm(ada, list);
  await publish(ada, list);
  const network = await startNetwork(service.url);
  const picture = sheet(page).getByRole('img', { name: 'Digits to type' });
  try {
    await page.clock.install();
    await page.goto(urlOf(network, 'public') + form.publicPath);
    await input(page, 'Title').fill('Milk');
    await expect(picture).toBeVisible();
    network.cut();
    await button(page, 'Show other digits').click();
    const failure = sheet(page).getByText('The picture could not be loaded.');
    await expect(failure).toBeVisible();
    network.mend();
    await expect(failure).toHaveCount(0);

    await solveCaptcha(page);
    const former = await picture.innerHTML();
    await page.clock.fastForward('31:00');
    await expect(sheet(page).getByText('The captcha was renewed because it is only valid for 30 minutes.')).toBeVisible();
    await expect(input(page, 'Your answer')).toHaveValue('');
    await expect.poll(() => picture.innerHTML()).not.toBe(former);
    await solveCaptcha(page);
    await button(page, 'Submit').click();
    await expect(title(page)).toHaveText('Thank you');
  } finally {
    network.close();
  }
});

test('a form whose captcha could not be checked without a connection can be submitted later', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeList(ada);
  const form = await makeForm(ada, list);
  await publish(ada, list);
  const network = await startNetwork(service.url);
  try {
    await page.goto(urlOf(network, 'public') + form.publicPath);
    await input(page, 'Title').fill('Milk');
    await solveCaptcha(page);
    network.cut();
    await button(page, 'Submit').click();
    const message = sheet(page).getByText('This works again as soon as you are online.');
    await expect(message).toBeVisible();
    network.mend();
    await button(page, 'Submit').click();
    await expect(title(page)).toHaveText('Thank you');
    await expect(message).toHaveCount(0);
    expect(await readEntries(ada, list)).toMatchObject([{ displayString: 'Milk' }]);
  } finally {
    network.close();
  }
});

test('a form in a frame of another origin notifies the page around it, and downloads neither the designer nor its libraries', async ({
  page,
  service,
}) => {
  const ada = await signUp(service);
  const list = await makeList(ada);
  const form = await makeForm(ada, list);
  await publish(ada, list);
  const source = `${urlOf(service, 'public')}${form.publicPath}&entryDefaults=${encodeURIComponent(JSON.stringify({ [list.titleKey]: '<i>Milk</i>' }))}`;
  const host = createServer((_request, response) =>
    response
      .setHeader('content-type', 'text/html')
      .end(
        `<iframe src="${source}" width="700" height="700"></iframe><p style="height: 900px"></p><script>onmessage = ({ data }) => data.entry && (document.title = data.type)</script>`,
      ),
  );
  await new Promise<void>((resolve) => host.listen(0, '127.0.0.1', resolve));
  const scripts: Promise<string>[] = [];
  page.on('response', (response) => response.url().endsWith('.js') && scripts.push(response.text().catch(() => '')));

  try {
    await page.goto(`http://127.0.0.1:${(host.address() as AddressInfo).port}`);
    const frame = page.frameLocator('iframe');
    await expect(input(frame, 'Title')).toHaveValue('<i>Milk</i>');
    await solveCaptcha(frame);
    const downloaded = (await Promise.all(scripts)).join();
    expect(downloaded.includes('tavrin-form-view-captcha-control')).toBe(true);
    // from the form designer, the settings of the controls, the drawing library and the Markdown editor
    expect(
      ['tavrin-form-view-abstract-control', 'tavrin-form-switch-row', 'upper-canvas', 'cm-scroller'].filter((mark) =>
        downloaded.includes(mark),
      ),
    ).toEqual([]);
    await page.mouse.move(300, 300);
    await page.mouse.wheel(0, 200);
    await expect.poll(() => page.evaluate(() => scrollY)).toBeGreaterThan(0);
    await frame.getByRole('button', { name: 'Powered by' }).click();
    await expect(frame.getByText('Report abuse')).toBeVisible();
    await page.keyboard.press('Escape');
    await button(frame, 'Submit').click();
    await expect(title(frame)).toHaveText('Thank you');
    // the top of the frame is in view again
    await expect.poll(() => page.evaluate(() => scrollY)).toBeLessThan(20);
    await expect(page).toHaveTitle('tavrin-form-submit');
    expect(await readEntries(ada, list)).toHaveLength(1);
  } finally {
    host.close();
    host.closeAllConnections();
  }
});

test('answers from before the page was closed do not replace what another link fills in', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeList(ada);
  const customer = await makeField(ada, list, 'Customer', 'Textfield');
  const urgent = await makeField(ada, list, 'Urgent', 'Checkbox');
  const controls = [
    control('textInput', 'Task', await primaryField(ada, list)),
    control('textInput', 'Customer', customer),
    control('checkboxInput', 'Urgent', urgent, { defaultValue: true }),
  ];
  const form = await makeForm(ada, list, { pages: [{ key: 'one', title: 'New task', controls }] });
  const pathFor = (name: string) =>
    `${form.publicPath}&entryDefaults=${encodeURIComponent(JSON.stringify({ [`${customer.uuid}_text`]: name, [`${urgent.uuid}_checked`]: false }))}`;
  await openAs(page, ada, pathFor('Harbour'));
  await sheet(page).getByRole('switch').click();
  await input(page, 'Task').fill('Paint the doors');
  await expect.poll(() => page.evaluate(() => JSON.stringify(localStorage))).toContain('Paint the doors');
  await page.close();
  const later = await page.context().newPage();
  await later.goto(pathFor('Museum'));
  await expect(input(later, 'Task')).toHaveValue('Paint the doors');
  await expect(input(later, 'Customer')).toHaveValue('Museum');
  await expect(sheet(later).getByRole('switch')).not.toBeChecked();
});

test('a member adds entries through a form, with references, people, new labels and duplicates, and can cancel', async ({
  page,
  service,
}) => {
  const ada = await signUp(service, 'Ada');
  const { list, vessels, fields } = await makeLoanForm(ada);
  await ask(ada, 'POST', `lists/${list.id}/entries`, { uuid: crypto.randomUUID(), [list.titleKey]: 'Brass compass' });
  const [harbour, price] = await Promise.all(['Harbour', 'Price'].map((name) => makeField(ada, vessels.list, name, 'Textfield')));
  const [solveig] = await readEntries(ada, vessels.list);
  const values = { [`${harbour.uuid}_text`]: 'Bergen', [`${price.uuid}_text`]: 'Too much' };
  await ask(ada, 'PUT', `lists/${vessels.list.id}/entries/${solveig.uuid}`, values);
  const controls = [
    control('textInput', 'Object', fields.name),
    control('referencesInput', 'From which vessel?', fields.vessel, {
      allowSearch: true,
      hiddenListElementUuids: [price.uuid],
      formViewUUID: vessels.form.uuid,
      multiple: true,
      placeholder: 'Add a vessel',
    }),
    control('personsInput', 'Contact', fields.contact, { required: true }),
    control('categoriesInput', 'Kind', fields.kind, { allowCreation: true }),
    control('checkboxInput', 'Consent', fields.consent, { defaultValue: true }),
  ];
  const form = await makeForm(ada, list, {
    pages: [{ key: 'one', title: 'New loan', controls }],
    findDuplicates: true,
    elementIdsForDuplicateCheck: [fields.name.id],
  });
  await ask(ada, 'PUT', `lists/${list.id}`, { settings: { createEntriesUsingFormViewUUID: form.uuid } });
  await openAs(page, ada, await makeView(ada, list, 5, 'All'));
  const open = () => page.locator('[class*="floating-plus"]').first().click();

  await open();
  await input(page, 'Object').fill('Thrown away');
  await button(page, 'Add a vessel').click();
  await page.getByPlaceholder('Search').fill('Never made');
  await page.getByText(/Never made/).click();
  await expect(input(page, 'Name of the vessel')).toHaveValue('Never made');
  await button(page, 'Submit').click();
  await expect(question(page, 'From which vessel?')).toContainText('Never made');
  await button(page, 'Cancel').click();

  await open();
  await expect(input(page, 'Object')).toHaveValue('');
  await input(page, 'Object').fill('compass');
  await expect(sheet(page).locator('.tavrin-form-duplicates')).toContainText('Brass compass');
  await sheet(page).getByRole('switch').click();
  await page.reload();
  await open();
  await expect(sheet(page).getByRole('switch')).not.toBeChecked();
  await button(page, 'Add a vessel').click();
  await page.getByText('Solveig').click();
  await expect(question(page, 'From which vessel?')).toContainText('Harbour: Bergen');
  await expect(question(page, 'From which vessel?')).not.toContainText('Price');
  await button(page, 'Add a person').click();
  await topDialog(page).getByText('Ada').first().click();
  await question(page, 'Kind').getByRole('button').click();
  await page.getByRole('button', { name: 'Create' }).click();
  await page.getByPlaceholder('Name of the label').fill('Pictures');
  await page.keyboard.press('Enter');
  await expect(question(page, 'Kind')).toContainText('Pictures');
  await expectAccessible(page);
  await button(page, 'Submit').click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Submit' }).click();

  await expect
    .poll(async () => (await readEntries(ada, list)).find(({ displayString }: { displayString: string }) => displayString === 'compass'))
    .toMatchObject({
      [`${fields.vessel.uuid}_references_sort`]: [{ displayString: 'Solveig' }],
      [`${fields.contact.uuid}_persons`]: [expect.any(Number)],
      [`${fields.kind.uuid}_categories_sort`]: [{ name: 'Pictures' }],
      [`${fields.consent.uuid}_checked`]: false,
    });
  expect(await readEntries(ada, vessels.list)).toHaveLength(1);
});

test('a visitor fills in HTML, a hidden label, a filtered reference and a file, and solves the captcha of a subform', async ({
  page,
  service,
}) => {
  const ada = await signUp(service);
  const { list, vessels, fields } = await makeLoanForm(ada, { roleId: 'listUser' });
  await makeEntry(ada, vessels.list, 'Astrid');
  const term = { elementId: (await primaryField(ada, vessels.list)).id, modus: 'contains', negated: false, text: 'Sol' };
  const filter = await ask(ada, 'POST', `users/me/lists/${vessels.list.id}/filters`, {
    name: 'Sol',
    isPublic: true,
    filterTree: { AND: { TERMS: [term] } },
  });
  const elements = await ask(ada, 'GET', `lists/${list.id}/elements`);
  const { elementData } = elements.find(({ id }: { id: number }) => id === fields.kind.id);
  await ask(ada, 'PUT', `lists/${list.id}/elements/${fields.kind.uuid}`, { elementData: { ...elementData, multiple: false } });
  const bothKinds = elementData.predefinedCategories.map(({ uuid }: { uuid: string }) => uuid);
  const controls = [
    control('fileInput', 'Photographs', fields.files, { required: true }),
    control('textInput', 'Story', fields.story, { multiline: true, textType: 'html', maxLength: 5 }),
    control('categoriesInput', 'Kind', fields.kind, { visibility: 'hidden', required: true, defaultValue: bothKinds }),
    control('referencesInput', 'From which vessel?', fields.vessel, {
      allowSearch: true,
      filterUUID: filter.uuid,
      formViewUUID: vessels.form.uuid,
      placeholder: 'Add a vessel',
    }),
  ];
  const form = await makeForm(ada, list, { pages: [{ key: 'one', title: 'Loan', controls }], captcha: 'none', showProgress: true });
  const entry = { [`${fields.story.uuid}_text`]: '<b>Old</b><img alt="" src=x onerror="throw 1">' };
  await page.emulateMedia({ colorScheme: 'dark' });
  await page.goto(`${urlOf(service, 'public')}${form.publicPath}&entry=${encodeURIComponent(JSON.stringify(entry))}`);

  await expect(question(page, 'Story')).toContainText('3 / 5');
  await expect(question(page, 'Kind')).toBeHidden();
  await question(page, 'Story').locator('[contenteditable="true"]').click();
  await page.keyboard.press('Home');
  await page.keyboard.type('So');
  await expect(question(page, 'Story')).toContainText('5 / 5');
  const progress = sheet(page).locator('.tavrin-form-page__header').getByRole('progressbar');
  const before = await progress.getAttribute('aria-valuenow');
  await button(page, 'Add a file').click();
  await page.locator('input[type=file]').setInputFiles({ name: 'compass.txt', mimeType: 'text/plain', buffer: Buffer.from('north') });
  await expect(progress).not.toHaveAttribute('aria-valuenow', String(before));

  await button(page, 'Add a vessel').click();
  await expect(page.getByText('Solveig')).toBeVisible();
  await expect(page.getByText('Astrid')).toHaveCount(0);
  await expectAccessible(page);
  await page.getByPlaceholder('Search').fill('Solvind');
  await page.getByText(/Solvind/).click();
  await expect(title(page)).toHaveText('New vessel');
  await expectAccessible(page);
  await button(page, 'Submit').click();
  await expect(title(page)).toHaveText('Loan');
  await solveCaptcha(page);
  await expectAccessible(page);
  await button(page, 'Submit').click();
  await expect(title(page)).toHaveText('Thank you');
  expect(await readEntries(ada, list)).toMatchObject([
    {
      [`${fields.story.uuid}_text`]: expect.not.stringContaining('onerror'),
      [`${fields.story.uuid}_textType`]: 'html',
      [`${fields.kind.uuid}_categories_sort`]: [{ name: 'Tools' }],
      [`${fields.files.uuid}_filesData`]: [{ fileName: 'compass.txt' }],
      [`${fields.vessel.uuid}_references_sort`]: [{ displayString: expect.stringContaining('Sol') }],
    },
  ]);
});

test('the form goes on and is sent with what is chosen in an open date or list of labels', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeList(ada, { name: 'Loans' });
  const date = await makeField(ada, list, 'Arrives', 'Date');
  const kind = await makeField(ada, list, 'Kind', 'Categories', {
    predefinedCategories: [{ uuid: crypto.randomUUID(), name: 'Tools', colorHex: '#3a6ea5' }],
  });
  const { path } = await makeForm(ada, list, {
    pages: [
      { key: 'when', title: 'When', controls: [control('dateInput', 'When?', date, { required: true, showHasTime: true })] },
      { key: 'what', title: 'What', controls: [control('categoriesInput', 'What kind?', kind, { multiple: true })] },
    ],
  });
  await publish(ada, list);
  await page.goto(urlOf(service, 'public') + path);
  await question(page, 'When?').getByRole('button').click();
  const typed = page.locator('[data-field="startDate"]');
  await expect(typed).toBeFocused();
  await typed.fill('soon');
  await button(page, 'Next').click();
  await expect(typed).toHaveAttribute('aria-invalid', 'true');
  await expect(title(page)).toHaveText('When');
  await typed.fill('2037-12-24 14:30');
  await button(page, 'Next').click();
  await expect(title(page)).toHaveText('What');
  await solveCaptcha(page);
  await question(page, 'What kind?').getByRole('button').click();
  await topDialog(page).getByText('Tools').click();
  await button(page, 'Submit').click();
  await expect(page.getByRole('heading', { name: 'Thank you' })).toBeVisible();
  const [entry] = await readEntries(ada, list);
  expect(entry).toMatchObject({
    [`${date.uuid}_date`]: expect.stringMatching(/^2037-12-24T/),
    [`${kind.uuid}_categories`]: [expect.any(Number)],
  });
});

test('Tab leads from one formatted text to the next question, and Shift+Tab to the buttons of the text', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeList(ada);
  const name = await primaryField(ada, list);
  const [html, markdown, phoneNumber] = [
    await makeField(ada, list, 'Allergies', 'Textfield'),
    await makeField(ada, list, 'Remarks', 'Textfield'),
    await makeField(ada, list, 'Phone', 'Textfield'),
  ];
  const controls = [
    control('textInput', 'Child', name),
    control('textInput', 'Allergies', html, { multiline: true, textType: 'html' }),
    control('textInput', 'Remarks', markdown, { multiline: true, textType: 'markdown' }),
    control('textInput', 'Phone', phoneNumber),
  ];
  const form = await makeForm(ada, list, { pages: [{ key: 'one', title: 'Trip', controls }], captcha: 'none' });
  await publish(ada, list);
  await page.goto(urlOf(service, 'public') + form.publicPath);
  await expect(sheet(page).locator('[contenteditable="true"]')).toHaveCount(2);
  await input(page, 'Child').click();
  await page.keyboard.type('Kim');
  for (const answer of ['No nuts', 'Swims well', '555 0100']) {
    await page.keyboard.press('Tab');
    await page.keyboard.type(answer);
  }
  await page.keyboard.press('Shift+Tab');
  await page.keyboard.press('Shift+Tab');
  await expect(question(page, 'Remarks').locator('.tavrin-rich-text-editor__buttons button').last()).toBeFocused();
  await button(page, 'Submit').click();
  await expect(title(page)).toHaveText('Thank you');
  expect(await readEntries(ada, list)).toMatchObject([
    {
      displayString: 'Kim',
      [`${html.uuid}_text`]: expect.stringContaining('No nuts'),
      [`${markdown.uuid}_text`]: 'Swims well',
      [`${phoneNumber.uuid}_text`]: '555 0100',
    },
  ]);
});

test('an entry that was archived after a visitor had chosen it stays the answer when the page of the form is shown again', async ({
  page,
  service,
}) => {
  const ada = await signUp(service);
  const { list, vessels, fields } = await makeLoanForm(ada, { roleId: 'listUser' });
  const pages = [
    { key: 'vessel', title: 'Vessel', controls: [control('referencesInput', 'Which vessel?', fields.vessel, { allowSearch: true })] },
    { key: 'object', title: 'Object', controls: [control('textInput', 'What is it?', fields.name)] },
  ];
  const form = await makeForm(ada, list, { pages, captcha: 'none' });
  await page.goto(urlOf(service, 'public') + form.publicPath);
  await question(page, 'Which vessel?').getByRole('button').click();
  await page.getByText('Solveig').click();
  await expect(question(page, 'Which vessel?')).toContainText('Solveig');
  const [{ uuid }] = await readEntries(ada, vessels.list);
  await ask(ada, 'DELETE', `lists/${vessels.list.id}/entries/${uuid}`);
  await button(page, 'Next').click();
  await expect(title(page)).toHaveText('Object');
  await page.reload();
  await expect(question(page, 'Which vessel?')).toContainText('Solveig');
  await button(page, 'Next').click();
  await input(page, 'What is it?').fill('Compass');
  await button(page, 'Submit').click();
  await expect(title(page)).toHaveText('Thank you');
  expect(await readEntries(ada, list)).toMatchObject([{ [`${fields.vessel.uuid}_references_sort`]: [{ displayString: 'Solveig' }] }]);
});

test('a visitor sees the form on the list page, and a message if a form is closed or invalid', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeList(ada);
  const number = await makeField(ada, list, 'Count', 'Number');
  const pagesOf = (field: typeof number) => [{ key: 'one', title: 'Count', controls: [control('textInput', 'Name', field)] }];
  const form = await makeForm(ada, list, { pages: pagesOf(await primaryField(ada, list)), captcha: 'none' });
  const broken = await makeForm(ada, list, { pages: pagesOf({ ...number, id: 0 }) });
  await publish(ada, list);
  const host = urlOf(service, 'public');

  await page.goto(host + form.path);
  await input(page, 'Name').fill('Milk');
  await button(page, 'Submit').click();
  await expect(title(page)).toHaveText('Thank you');
  expect(await readEntries(ada, list)).toHaveLength(1);

  await page.goto(host + broken.publicPath);
  await expect(title(page)).toHaveText('Invalid Form');
  await expectAccessible(page);

  await ask(ada, 'PUT', `lists/${list.id}/unpublish`);
  await publish(ada, list, 'readOnlyListUser');
  await page.goto(host + form.publicPath);
  await expect(sheet(page).getByRole('alert')).toContainText('You cannot fill in this form.');
  await expect(button(page, 'Submit')).toBeDisabled();
});

test('leaving the public page closes a form that cannot be cancelled', async ({ page, service }) => {
  const ada = await signUp(service);
  const form = await makeForm(ada, await makeList(ada));
  await signIn(page, ada);
  await page.evaluate((path) => {
    history.pushState(null, '', path);
    dispatchEvent(new PopStateEvent('popstate'));
  }, form.publicPath);
  await input(page, 'Title').fill('Milk');
  await page.keyboard.press('Escape');
  await expect(input(page, 'Title')).toHaveValue('Milk');
  await expect(sheet(page).locator('.tavrin-form-captcha')).toHaveCount(0);
  await page.goBack();
  await expect(page.locator('.tavrin-form-dialog')).toHaveCount(0);
  await expect(page.locator('body')).not.toHaveClass(/tavrin-show-form-in-fullscreen/);
  await page.goForward();
  await expect(input(page, 'Title')).toHaveValue('Milk');
});

for (const place of ['publicPath', 'path'] as const)
  test(`on desktops, Back leads to the previous page of a form, and leaves from the first one: ${place}`, async ({ page, service }) => {
    const ada = await signUp(service);
    const list = await makeList(ada);
    const photo = await makeField(ada, list, 'Photo', 'Files');
    const controls = [
      control('textInput', 'Name', await primaryField(ada, list)),
      control('fileInput', 'Photo', photo),
      control('textInput', 'Remark', await makeField(ada, list, 'Remark', 'Textfield')),
    ];
    const pages = controls.map((own) => ({ key: own.title, title: own.title, controls: [own] }));
    const form = await makeForm(ada, list, { pages, captcha: 'none' });
    await publish(ada, list);
    await page.goto(urlOf(service, 'public') + form[place]);
    await input(page, 'Name').fill('Kim');
    await button(page, 'Next').click();
    await button(page, 'Add a file').click();
    await page.locator('input[type=file]').setInputFiles({ name: 'kim.txt', mimeType: 'text/plain', buffer: Buffer.from('Kim') });
    await button(page, 'Next').click();
    await input(page, 'Remark').fill('Hello');
    await page.goBack();
    await expect(question(page, 'Photo')).toContainText('kim.txt');
    await page.goBack();
    await expect(input(page, 'Name')).toHaveValue('Kim');
    await button(page, 'Next').click();
    await expect(question(page, 'Photo')).toContainText('kim.txt');
    await button(page, 'Next').click();
    await expect(input(page, 'Remark')).toHaveValue('Hello');
    await button(page, 'Submit').click();
    await expect(title(page)).toHaveText('Thank you');
    expect(await readEntries(ada, list)).toMatchObject([{ displayString: 'Kim', [`${photo.uuid}_filesData`]: [{ fileName: 'kim.txt' }] }]);

    await page.goBack();
    await expect(page).toHaveURL('about:blank');
    await page.goto(urlOf(service, 'public') + form[place]);
    await button(page, 'Next').click();
    await button(page, 'Back').click();
    await expect(input(page, 'Name')).toBeVisible();
    await page.goBack();
    await expect(page).toHaveURL('about:blank');
  });
