import type { Page } from '@playwright/test';
import { listViewModi } from '../../src/shared/constants/views';
import { expectAccessible } from '../fixtures/accessibility';
import { openDialogs } from '../fixtures/dialogs';
import { inEdition } from '../fixtures/editions';
import { expect, test } from '../fixtures/journey';
import { makeList, shareList } from '../fixtures/lists';
import { goOffline, startNetwork } from '../fixtures/network';
import { addField, confirmOnPage, openAs, phone, signUpOnPage, titles } from '../fixtures/screens';
import { ask, logIn, mailedLink, signUp, type TestUser } from '../fixtures/service';

const dialog = (page: Page, name: string) => page.getByRole('dialog', { name });
const click = (page: Page, title: string, name: string) => dialog(page, title).getByRole('button', { name, exact: true }).click();
const [NAME, ENTRIES, FIELDS] = ['Name your first list', 'What goes into it?', 'What do you want to track?'];
const [VIEW, PEOPLE] = ['How would you like to see it?', 'Who works with you?'];
const firstTitles = ['Draw the <b>floor</b> plan', 'R&D', 'Order cases'];

function followEvents(page: Page) {
  const events: string[] = [];
  page.on('request', (request) => request.url().endsWith('/onboarding/events') && events.push(request.postDataJSON().event.name));
  return events;
}

async function arrive(page: Page, user: TestUser, url = '') {
  const events = followEvents(page);
  await page.goto(`${url}/login?token=${user.token}`);
  return events;
}

async function nameAndFill(page: Page, kind: string) {
  await page.getByLabel('List name').fill(' Exhibition plan ');
  await page.keyboard.press('Enter');
  await page.getByRole('radio', { name: kind }).check();
  for (const [index, title] of firstTitles.entries()) await page.getByLabel(`Entry ${index + 1}`).fill(title);
}

async function readFirstList(user: TestUser) {
  const [{ lists }] = await ask(user, 'GET', 'users/me/workspacesWithLists');
  const elements: { name: string; elementData?: object }[] = await ask(user, 'GET', `lists/${lists[0].id}/elements`);
  return { ...lists[0], fields: elements.map(({ name }) => name).join() };
}

/** Clicks through the coach marks. Fails if one does not open, or if its frame does not surround the anchor. */
async function followCoachMarks(page: Page, steps: [title: string, anchor: string][]) {
  for (const [title, anchor] of steps) {
    await expect(dialog(page, title)).toBeInViewport({ ratio: 0.99 });
    const [original, frame] = [page.locator(anchor).first(), page.locator('.tavrin-onboarding-flow--highlighted')];
    await expect(async () => {
      const [expected, actual] = [(await original.boundingBox())!, (await frame.boundingBox())!];
      for (const side of ['x', 'y', 'width', 'height'] as const) expect(actual[side]).toBeCloseTo(expected[side], -0.5);
    }).toPass({ timeout: 15_000 });
    await expect(frame).toBeInViewport();
    await click(page, title, 'Next');
  }
}
const anchor = (id: string) => `[data-onboarding-anchor-id$=":${id}"]`;

test('a new user signs up, sets up a task board, invites a colleague, takes the whole tour and is greeted no more', async ({
  page,
  service,
}) => {
  test.slow();
  const events = followEvents(page);
  const address = await signUpOnPage(page);
  const user = await logIn(service, address);
  await confirmOnPage(page, address);
  await expect(page.getByLabel('List name')).toBeFocused();
  await page.keyboard.type('  \n');
  await page.keyboard.press('Escape');
  await expect(dialog(page, NAME).getByRole('button', { name: 'Continue' })).toBeDisabled();
  await expectAccessible(page);
  await nameAndFill(page, 'Tasks');
  await expectAccessible(page);
  await click(page, ENTRIES, 'Continue');
  await click(page, FIELDS, 'Back');
  await expect(page.getByLabel('Entry 2')).toHaveValue('R&D');
  await click(page, ENTRIES, 'Continue');

  for (const name of ['Deadline', 'Assignee', 'Priority', 'Deadline'])
    await dialog(page, FIELDS).locator('label', { hasText: name }).click();
  await page.getByLabel('Add your own field').press(' ');
  await click(page, FIELDS, 'Continue');
  await expect(page.getByText('Give your field a name.')).toBeVisible();
  await page.getByLabel('Name of your field').fill('Cost');
  await page.getByTitle('Kind of field').click();
  await page.getByText('Number', { exact: true }).click();
  await expect(page.getByLabel('Name of your field')).toHaveAttribute('placeholder', 'e.g. Cost');
  await expectAccessible(page);
  await click(page, FIELDS, 'Continue');
  await page.getByRole('radio', { name: 'Board' }).check();
  const preview = page.locator('.tavrin-pre-app-setup-preview__board > div');
  await expect(preview).toContainText(['No Stage', 'To do', 'In progress', 'Done']);
  await expect(preview.first()).toContainText('R&D');
  await click(page, VIEW, 'Continue');

  const colleague = `ines.${Date.now()}@example.org`;
  await page.getByLabel('Address 1').fill(colleague);
  await page.getByLabel('Address 2').fill('tomas@');
  await click(page, PEOPLE, 'Done');
  await expect(page.getByText('This is not a valid e-mail address.')).toBeVisible();
  await expectAccessible(page);
  await page.getByLabel('Address 2').fill('');
  await click(page, PEOPLE, 'Done');

  await expect(titles(page)).toHaveText(firstTitles);
  const list = await readFirstList(user);
  expect(list).toMatchObject({ name: 'Exhibition plan', itemName: null, defaultViewModus: listViewModi.KANBAN });
  expect(list.fields).toContain('Title,Stage,Assignee,Priority,Cost');
  expect(await ask(user, 'GET', `lists/${list.id}/users`)).toHaveLength(2);
  await mailedLink(service, colleague);
  expect(await ask(user, 'GET', `users/me/subscriptions/lists/${list.id}`)).toBeTruthy();

  await expectAccessible(page);
  await click(page, 'Welcome, Mara', 'Continue');
  await expect(dialog(page, 'Add tasks')).toBeVisible();
  await page.keyboard.press('Escape');
  await expectAccessible(page);
  await page.locator('.tavrin-add-item-control .tavrin-ui-dynamic-input').first().click();
  await page.keyboard.type('Hang the posters\n');
  await expect(titles(page)).toHaveCount(4);
  await followCoachMarks(page, [
    ['Add tasks', '.tavrin-add-item-control'],
    ['Drag your tasks into place', '.tavrin-badge'],
    ['Add your own fields', anchor('add-elements')],
    ['Every task has details', '.tavrin-badge'],
    ['See it another way', anchor('list-views')],
    ['Work together', anchor('list-users')],
    ['Start from a template', anchor('templates')],
    ['Take it with you', anchor('apps')],
  ]);
  await expect(page.locator('.tavrin-onboarding-confetti')).toBeVisible();
  await expect(page.locator('.tavrin-onboarding-checklist__item--done')).toHaveCount(5);
  await expect(page.locator('.tavrin-onboarding-confetti'), 'the confetti falls once').toHaveCount(0, { timeout: 10_000 });
  await click(page, 'Well done', 'Done');
  await expect(page.locator('[class*="tavrin-onboarding-"]')).toHaveCount(0);
  await expect
    .poll(() => events)
    .toEqual(expect.arrayContaining(['pre-app-add-elements-back', 'in-app-native-apps-completed', 'in-app-finished']));

  expect(await ask(user, 'GET', 'release-notes/latest')).toBeNull();
  await page.reload();
  await expect(titles(page)).toHaveText([...firstTitles, 'Hang the posters']);
  await expect(openDialogs(page)).toHaveCount(0);
});

test.describe('in the dark theme', () => {
  test.use({ colorScheme: 'dark' });

  test('the setup waits for the connection, and a skipped tour can be started from the help menu', { tag: '@offline' }, async ({
    page,
    service,
  }) => {
    const user = await signUp(service, 'Mara', { skipsFirstRun: false });
    const network = await startNetwork(service.url);
    const events = await arrive(page, user, network.url);
    await nameAndFill(page, 'Something else');
    await page.getByLabel('One', { exact: true }).fill('Job');
    await expect(dialog(page, ENTRIES).getByRole('button', { name: 'Continue' })).toBeDisabled();
    await page.getByLabel('Several').fill('Jobs');
    await click(page, ENTRIES, 'Continue');
    await dialog(page, FIELDS).locator('label', { hasText: 'Notes' }).click();
    await click(page, FIELDS, 'Continue');
    await click(page, VIEW, 'Continue');
    await goOffline(page, network);
    await click(page, PEOPLE, 'Skip');
    await expect(page.getByText('Creating your list')).toBeVisible();
    network.mend();

    await expect(page.locator('tavrin-table-view').getByText('Order cases')).toBeVisible();
    expect(await readFirstList(user)).toMatchObject({ itemName: 'Job', itemNamePlural: 'Jobs' });
    await click(page, 'Welcome, Mara', 'Continue');
    await followCoachMarks(page, [['Add Jobs', anchor('add-entry')]]);
    await expect(dialog(page, 'Add your own fields')).toBeVisible();
    // the new field moves the line that the coach mark explains
    await addField(page, 'Number', 'Cost');
    await expect(async () => {
      const [mark, line] = [
        await dialog(page, 'Add your own fields').boundingBox(),
        await page.locator(anchor('add-elements')).boundingBox(),
      ];
      expect(Math.max(mark!.y - line!.y - line!.height, line!.y - mark!.y - mark!.height), 'distance of the coach mark').toBeCloseTo(
        15,
        -0.5,
      );
    }).toPass({ timeout: 15_000 });
    await page.getByRole('button', { name: 'Skip the tour' }).click();
    await expect(page.locator('[class*="tavrin-onboarding-"]')).toHaveCount(0);
    await expect.poll(() => events.at(-1)).toBe('in-app-add-elements-aborted');

    await page.goto(network.url);
    await page.getByTitle('Help').click();
    await expect(page.getByText('API documentation')).toBeVisible();
    await expectAccessible(page);
    await page.getByText('Take the tour').click();
    await expect(page.locator('tavrin-table-view').getByText('Order cases')).toBeVisible();
    await click(page, 'Welcome, Mara', 'Continue');
    await click(page, 'Add Jobs', 'Next');
    await click(page, 'Add your own fields', 'Next');
    await followCoachMarks(page, [['Every Job has details', '.virtual-scroller-sticky-columns-canvas .tavrin-collection-row-container']]);
    network.close();
  });
});

test('a template that was chosen before signing up is the first list', async ({ page }) => {
  await page.goto('/templates');
  await page.getByRole('button', { name: 'Party' }).first().click();
  await page.getByRole('button', { name: 'Use this template' }).click();
  await expect(page).toHaveURL(/register/);
  await confirmOnPage(page, await signUpOnPage(page));
  await click(page, 'Welcome, Mara', 'Continue');
  await expect(page).toHaveURL(/guests/);
});

test('an invited user also starts with the template that was chosen before signing in', async ({ page, service }) => {
  const [owner, member] = [await signUp(service), await signUp(service, 'Ines', { skipsFirstRun: false })];
  await shareList(owner, await makeList(owner), member, 'readOnlyListUser');
  await page.goto('/templates');
  await page.getByRole('button', { name: 'Packing list' }).first().click();
  await page.getByRole('button', { name: 'Use this template' }).click();
  await expect(page).toHaveURL(/register/);
  await arrive(page, member);
  await click(page, 'Welcome, Ines', 'Continue');
  await expect(page).toHaveURL(/packing-list/);
});

test('an invited user sees no setup, and the tour also works in an empty list', async ({ page, service }) => {
  const [owner, member] = [await signUp(service), await signUp(service, 'Ines', { skipsFirstRun: false })];
  await shareList(owner, await makeList(owner), member);
  const events = await arrive(page, member);
  await expect(page.locator('.tavrin-add-item-control')).toBeVisible();
  await click(page, 'Welcome, Ines', 'Continue');
  await followCoachMarks(page, [['Add entries', '.tavrin-add-item-control']]);
  for (const title of ['See it another way', 'Work together', 'Start from a template']) await click(page, title, 'Next');
  await expect(dialog(page, 'Take it with you')).toBeVisible();
  await page.getByText('Take the tour').click();
  await click(page, 'Welcome, Ines', 'Continue');
  await expect(page.locator('.tavrin-onboarding-flow--highlighted')).toHaveCount(1);
  for (const title of ['Add entries', 'See it another way', 'Work together', 'Start from a template', 'Take it with you'])
    await click(page, title, 'Next');
  await click(page, 'Well done', 'Take the tour again');
  await expect(dialog(page, 'Welcome, Ines')).toBeVisible();
  expect(events).not.toContain('pre-app-started');
});

test.describe('on a phone', () => {
  test.use(phone);

  test('the setup creates the columns of a board, and opens the list without a tour', async ({ page, service }) => {
    const user = await signUp(service, 'Mara', { skipsFirstRun: false });
    const events = await arrive(page, user);
    await nameAndFill(page, 'Destinations');
    await click(page, ENTRIES, 'Continue');
    await dialog(page, FIELDS).locator('label', { hasText: 'Country' }).tap();
    await click(page, FIELDS, 'Continue');
    await page.getByRole('radio', { name: 'Board' }).check();
    await click(page, VIEW, 'Continue');
    await click(page, PEOPLE, 'Skip');
    await expect(titles(page)).toHaveText(firstTitles);
    const list = await readFirstList(user);
    expect(list).toMatchObject({ itemName: 'destination', itemNamePlural: 'destinations' });
    expect(list.fields).toContain('Location,Country,Stage');
    expect(events).not.toContain('in-app-started');
    await page.goBack();
    // the home screen is there twice during its animation
    await expect(page.getByPlaceholder('Find a list').last()).toBeVisible();
  });
});

test('a task list of another edition opens after it has been connected, and stays a task list', async ({ page, service }) => {
  const user = await signUp(service);
  const list = await makeList(inEdition(user, 'pemmo'), { titles: ['Water the roses'] });
  await openAs(page, user, list.path);
  await click(page, 'Connect to Tavrin Fendra', 'Cancel');
  await expect(page.locator('body')).toHaveClass(/tavrin-is-on-homescreen/);
  await page.goto(list.path);
  await click(page, 'Connect to Tavrin Fendra', 'Connect');
  await expect(page.locator('.tavrin-badge').getByRole('checkbox')).toHaveCount(1);
});
