import type { Page } from '@playwright/test';
import moment from 'moment-timezone';
import { expectAccessible } from '../fixtures/accessibility';
import { calendarDay, calendarEvent, type DateValue, drag, makeCalendar, pointOf } from '../fixtures/calendar';
import { topDialog } from '../fixtures/dialogs';
import { expect, test } from '../fixtures/journey';
import { makeField } from '../fixtures/lists';
import { details, openAs, phone, tablet } from '../fixtures/screens';
import { ask, disturb, signUp } from '../fixtures/service';

const panel = (page: Page) => page.locator('.tavrin-calendar-view-entries-dialog__content');
const panelCard = (page: Page, title: string) => panel(page).locator('.tavrin-badge', { hasText: title });
const handle = (page: Page, title: string, side: string) => calendarEvent(page, title).locator(`.tavrin-calendar-event__handle--${side}`);
const heading = (page: Page) => page.locator('.tavrin-calendar-view__date');

async function openCalendar(page: Page, service: { url: string }, now: string, mode: string, entries: Record<string, DateValue>) {
  const user = await signUp(service);
  const calendar = await makeCalendar(user, mode, entries);
  await ask(user, 'PUT', 'users/me/settings', { language: 'en', startOfTheWeek: 'monday' });
  await page.clock.setSystemTime(now);
  await openAs(page, user, calendar.path);
  return { ...calendar, user };
}

async function addEntry(page: Page, title: string) {
  const dialog = page.locator('.tavrin-global-add-entry-dialog');
  await dialog.getByRole('textbox').fill(title);
  await page.keyboard.press('Enter');
  await expect(dialog).toHaveCount(0);
}

test.use({ viewport: { width: 1760, height: 1000 } });

// the clocks change on the Sunday of each of these weeks
for (const [timezoneId, monday] of [
  ['America/New_York', '2026-03-02'],
  ['Europe/Berlin', '2026-03-23'],
]) {
  const day = (index: number) => moment.utc(monday).add(index, 'days').format('YYYY-MM-DD');
  const at = (index: number, time: string) => moment.tz(`${day(index)} ${time}`, timezoneId).toISOString();
  const timed = (index: number, from: string, to: string) => ({ date: at(index, from), endDate: at(index, to), hasTime: true });
  const now = at(2, '13:10');

  test.describe(timezoneId, () => {
    test.use({ timezoneId });

    for (const mode of ['weekPlanner', 'month']) {
      test(`${mode}: entries are moved, resized, created, scheduled and unscheduled by dragging`, async ({ page, service }) => {
        const { expectDate } = await openCalendar(page, service, now, mode, {
          Meeting: timed(1, '14:30', '15:30'),
          Fair: { date: day(2), duration: '2 day' },
          Deadline: { date: day(0) },
          Piano: { endDate: '2020-01-01' },
        });
        const inDay = (index: number) => pointOf(calendarDay(page, day(index)), { y: -12 });
        const settled = () => expect(page.locator('[data-is-overlay]')).toHaveCount(0);
        await expect(panelCard(page, 'Piano')).toBeVisible();

        await drag(page, await pointOf(calendarEvent(page, 'Meeting')), await inDay(6));
        await expectDate('Meeting', timed(6, '14:30', '15:30'));
        await settled();
        await drag(page, await pointOf(handle(page, 'Fair', 'right')), await inDay(6));
        await expectDate('Fair', { date: day(2), endDate: day(6) });
        await settled();
        await drag(page, await pointOf(handle(page, 'Fair', 'left')), await inDay(4));
        await expectDate('Fair', { date: day(4), endDate: day(6) });
        await settled();

        await drag(page, await pointOf(panelCard(page, 'Piano')), await inDay(3));
        await expectDate('Piano', { date: day(3) });
        await expect(calendarEvent(page, 'Piano')).toBeVisible();
        await expect(panel(page).getByText('No entries')).toBeVisible();
        await drag(page, await pointOf(calendarEvent(page, 'Deadline')), await pointOf(panel(page)));
        await expectDate('Deadline', {});
        await expect(panelCard(page, 'Deadline')).toBeVisible();

        await drag(page, await inDay(0), await inDay(1));
        await addEntry(page, 'R&D <b>days</b>');
        await expectDate('R&D <b>days</b>', { date: day(0), endDate: day(1) });
        await expectAccessible(page);
        await calendarEvent(page, 'R&D <b>days</b>').click();
        await expect(details(page)).toBeVisible();
      });
    }

    test('week: entries are moved, resized, drawn and scheduled on the time axis', async ({ page, service }) => {
      const { expectDate } = await openCalendar(page, service, now, 'week', {
        Call: timed(1, '10:07', '10:17'),
        Tour: { date: at(3, '09:00'), duration: '1 hour', hasTime: true },
        Fair: { date: day(0), endDate: day(1) },
        Piano: {},
      });
      const atTime = (index: number, hours: number) => pointOf(calendarDay(page, day(index)).last(), { y: hours * 60 + 3 });
      const allDay = (index: number) => pointOf(calendarDay(page, day(index)).first());
      const settled = () => expect(page.locator('[data-is-overlay]')).toHaveCount(0);
      await expect(panelCard(page, 'Piano')).toBeVisible();
      await expect(calendarEvent(page, 'Call')).toBeInViewport();

      await drag(page, await atTime(1, 10.25), await atTime(6, 11));
      await expectDate('Call', timed(6, '10:52', '11:02'));
      await settled();
      await drag(page, await pointOf(handle(page, 'Tour', 'bottom')), await atTime(3, 12));
      await expectDate('Tour', timed(3, '09:00', '12:00'));
      await settled();
      await drag(page, await pointOf(handle(page, 'Fair', 'right')), await allDay(6));
      await expectDate('Fair', { date: day(0), endDate: day(6) });
      await settled();
      await drag(page, await allDay(2), await atTime(2, 14));
      await expectDate('Fair', timed(2, '14:00', '15:00'));
      await settled();

      await drag(page, await pointOf(panelCard(page, 'Piano')), await atTime(6, 15));
      await expectDate('Piano', { date: at(6, '15:03'), hasTime: true });
      await drag(page, await atTime(6, 9), await atTime(6, 10));
      await addEntry(page, 'Breakfast');
      await expectDate('Breakfast', timed(6, '09:00', '10:00'));
      const { x, y } = await atTime(4, 10.1);
      await page.mouse.dblclick(x, y);
      await addEntry(page, 'Coffee');
      await expectDate('Coffee', { date: at(4, '10:00'), hasTime: true });
      await expectAccessible(page);

      await calendarEvent(page, 'Tour').hover();
      await calendarEvent(page, 'Tour').getByTitle('Remove the date').click();
      await expectDate('Tour', {});
    });
  });
}

test('the header changes the period in every mode, with recurring entries, changes by others and failed requests', async ({
  page,
  service,
}) => {
  const { user, list, field, findEntry, toValues } = await openCalendar(page, service, '2031-10-15T12:00:00Z', 'weekPlanner', {
    Rehearsal: { date: '2031-10-15' },
    Opening: { date: '2031-10-16' },
  });
  await expect(calendarEvent(page, 'Rehearsal')).toHaveCount(1);
  const [rehearsal, opening] = [await findEntry('Rehearsal'), await findEntry('Opening')];
  const rule = { type: 'auto', frequency: 'weekly', interval: 1, dateTimeStart: '2031-10-15T00:00:00Z', timezone: 'UTC' };
  await ask(user, 'POST', `lists/${list.id}/elements/${field.id}/entries/${rehearsal?.id}/recurrence/rules`, rule);
  await ask(user, 'PUT', `lists/${list.id}/entries/${opening?.id}`, toValues({ date: '2031-10-23' }));
  await expect(calendarEvent(page, 'Opening')).toHaveCount(0);

  await page.getByTitle('Next week').click();
  await expect(calendarDay(page, '2031-10-22')).toContainText('Rehearsal');
  await expect(calendarDay(page, '2031-10-23')).toContainText('Opening');

  await page.getByRole('tab', { name: 'Day', exact: true }).click();
  await expect(heading(page)).toContainText('20. October 2031');
  for (let click = 0; click < 3; click += 1) await page.getByTitle('Next day').click();
  await expect(calendarEvent(page, 'Opening')).toBeInViewport({ ratio: 1 });
  await expect(heading(page)).toContainText('23. October 2031');

  await page.getByRole('tab', { name: 'Month' }).click();
  const coming = calendarDay(page, '2031-11-05').locator('.tavrin-badge-virtual-occurrence');
  await expect(coming).toContainText('Rehearsal');
  for (const title of ['Concert', 'Rehearsal']) {
    await ask(user, 'PUT', `lists/${list.id}/entries/${rehearsal?.id}`, { [list.titleKey]: title });
    await expect(coming).toContainText(title);
  }
  await disturb(service, [{ request: 'entries/calendar', kind: 'refuse' }]);
  await calendarDay(page, '2031-11-05').hover();
  await page.mouse.wheel(0, 3000);
  // a busy browser may only scroll at the next wheel event
  await expect(async () => {
    await page.mouse.wheel(0, 1);
    await expect(heading(page)).toContainText('March 2032', { timeout: 1000 });
  }).toPass();
  await expect(page.getByText('Some entries could not be loaded')).toBeVisible();
  await disturb(service, []);
  await page.locator('.tavrin-calendar-view').getByRole('button', { name: 'Try again' }).click();
  await expect(calendarDay(page, '2032-03-24')).toContainText('Rehearsal');

  await heading(page).click();
  await page.locator('.tavrin-calendar-view-date-picker-dialog').getByText('Jun', { exact: true }).click();
  await expect(calendarDay(page, '2032-06-01')).toBeInViewport();
  await page.keyboard.press('Escape');
  await page.getByRole('button', { name: 'Today' }).click();
  await expect(calendarDay(page, '2031-10-15')).toBeInViewport();

  await panel(page).getByRole('tab', { name: 'Dated' }).click();
  await panel(page).getByRole('searchbox').fill('open');
  await expect(panel(page).locator('.tavrin-badge-heading')).toHaveText(['Opening']);
  await page.reload();
  await expect(page.getByRole('tab', { name: 'Month' })).toHaveAttribute('aria-selected', 'true');
});

for (const [mode, evening, morning, title] of [
  ['day', '2026-03-04', '2026-03-05', '05. March'],
  // Sunday and Monday
  ['week', '2026-03-08', '2026-03-09', 'Week 11'],
]) {
  test(`a ${mode} calendar that stays open overnight shows the next ${mode}`, async ({ page, service }) => {
    await openCalendar(page, service, `${evening}T12:00:00`, mode, { Fair: { date: morning } });
    await expect(calendarEvent(page, 'Fair')).not.toBeInViewport();
    await page.clock.setSystemTime(`${morning}T08:00:00`);
    await expect(heading(page)).toContainText(title);
    await expect(calendarEvent(page, 'Fair')).toBeInViewport();
  });
}

test('the week of New Year is headed by the current month', async ({ page, service }) => {
  await openCalendar(page, service, '2027-01-01T12:00:00', 'week', { Fair: { date: '2026-12-28' } });
  await expect(calendarEvent(page, 'Fair')).toBeInViewport();
  // once the grid is at rest, it has selected Monday
  await expect(heading(page)).toHaveText('January 2027 Week 53');
});

test('a title that is typed in the panel is kept while a colleague archives an entry further down', async ({ page, service }) => {
  const jobs = Array.from({ length: 60 }, (_, index): [string, DateValue] => [`Job ${index + 1}`, {}]);
  const { user, list, findEntry } = await openCalendar(page, service, '2031-10-15T12:00:00Z', 'month', Object.fromEntries(jobs));
  const search = panel(page).getByRole('searchbox');
  // it gets the focus soon after the panel has opened
  await expect(search).toBeFocused();
  const card = panelCard(page, 'Job 2').first();
  await card.hover();
  await card.locator('[tavrin-inline-edit-trigger]').click();
  await page.keyboard.press('End');
  await page.keyboard.type(': paint');
  await ask(user, 'DELETE', `lists/${list.id}/entries/${(await findEntry('Job 60'))?.id}`, {});
  await expect(search).toHaveAttribute('placeholder', /59 entries/);
  await page.keyboard.type(' the wall\n');
  await expect.poll(() => findEntry('Job 2: paint the wall')).toBeTruthy();
});

test('in the dark theme: every dialog, the colours of the add-on, a filter, and scrolling during a drag', async ({ page, service }) => {
  await page.emulateMedia({ colorScheme: 'dark' });
  const { user, list, findEntry, expectDate } = await openCalendar(page, service, '2031-10-15T12:00:00Z', 'month', {
    Fair: { date: '2031-10-17', endDate: '2031-10-21' },
    [`Tour ${'of the whole house '.repeat(9)}`]: { date: '2031-10-17T10:00:00Z', duration: '2 hour', hasTime: true },
    Piano: {},
  });
  const dialogs = page.locator('.tavrin-ui-dialog-window').filter({ hasNot: panel(page) });
  const fair = calendarEvent(page, 'Fair');
  await expect(fair).toHaveCount(2);
  for (const title of ['Go to a date', 'Date field', 'Add on October 22, 2031', 'View options']) {
    await page.getByTitle(title).click();
    await expect(dialogs).toHaveCount(1);
    await expectAccessible(page);
    await page.keyboard.press('Escape');
    await expect(dialogs).toHaveCount(0);
  }

  const predefinedCategories = [{ uuid: crypto.randomUUID(), name: 'Loans', colorHex: '#3a6ea5' }];
  const area = await makeField(user, list, 'Area', 'Categories', { predefinedCategories });
  const [{ id }] = Reflect.get(area, 'elementData').predefinedCategories;
  await ask(user, 'PUT', `lists/${list.id}/entries/${(await findEntry('Fair'))?.id}`, { [`${area.uuid}_categories`]: [id] });
  await ask(user, 'PUT', `lists/${list.id}`, { settings: { colorfulEntries: { categoriesElementUuid: area.uuid } } });
  const tail = fair.last().locator('.tavrin-badge');
  await expect(tail).toHaveCSS('background-color', 'rgb(39, 91, 146)');
  await fair.first().hover();
  await expect(tail).toHaveCSS('background-color', 'rgb(20, 72, 127)');

  const from = await pointOf(fair.first());
  await drag(page, from, { x: from.x, y: 20 }, async () => {
    await expect(page.locator('[data-is-overlay] .tavrin-badge')).toHaveCSS('background-color', /rgb\((39, 91, 146|20, 72, 127)\)/);
    await expect(calendarDay(page, '2031-09-17')).toBeAttached();
    await expect(heading(page)).not.toContainText('October');
  });
  await page.getByRole('button', { name: 'Today' }).click();
  await expect(fair.first()).toBeInViewport();
  // The grid ends at the bottom edge of the window.
  await drag(page, await pointOf(fair.first()), { x: from.x, y: 998 }, async () => {
    await expect(heading(page)).toContainText('November');
    await page.keyboard.press('Escape');
    await expect(page.locator('[data-is-overlay]')).toHaveCount(0);
  });
  await page.getByRole('button', { name: 'Today' }).click();
  await expect(fair).toHaveCount(2);
  await expectDate('Fair', { date: '2031-10-17', endDate: '2031-10-21' });

  await page.locator('tavrin-list-filter-toggle').getByRole('button').first().click();
  await page.locator('tavrin-filter-terms input').first().fill('Tour');
  await expect(calendarDay(page, '2031-10-17').locator('.tavrin-calendar-month__day-count')).toHaveText('1/2');
  await expect(fair).toHaveCount(0);
  await expect(panelCard(page, 'Piano')).toHaveCount(0);
  await page.keyboard.press('Escape');
  for (const name of ['Planner', 'Week', 'Day']) {
    await page.getByRole('tab', { name, exact: true }).click();
    await expect(page.getByRole('tab', { name, exact: true })).toHaveAttribute('aria-selected', 'true');
    await expectAccessible(page);
  }
});

test('a visitor sees the calendar only if its list is published, and cannot change it', async ({ page, service }) => {
  const user = await signUp(service);
  const { list, field, path } = await makeCalendar(user, 'weekPlanner', { Opening: { date: moment().format('YYYY-MM-DD') } });
  const data = {
    sources: [{ listId: list.id, dateElementId: field.id }],
    dateFrom: '2026-01-01T00:00:00Z',
    dateTo: '2026-02-01T00:00:00Z',
  };
  expect((await page.request.post('/api/v1/users/me/entries/calendar', { data })).status()).toBe(404);

  await ask(user, 'PUT', `lists/${list.id}/publish`, {});
  await page.goto(path);
  await expect(calendarEvent(page, 'Opening').getByRole('link')).toBeVisible();
  await expect(calendarEvent(page, 'Opening')).toHaveAttribute('data-is-draggable', 'false');
  await expect(page.locator('.tavrin-calendar-add-button')).toHaveCount(0);
  await page.getByRole('tab', { name: 'Month' }).click();
  await expect(page.locator('.tavrin-calendar-month').getByText('Opening')).toBeVisible();
});

test.describe('on a phone', () => {
  test.use(phone);

  test('the month shows today, and the entries that started before it', async ({ page, service }) => {
    await openCalendar(page, service, '2026-10-17T08:00:00Z', 'month', {
      Opening: { date: '2026-10-17' },
      'Open week': { date: '2026-10-12', endDate: '2026-10-18' },
    });
    for (const title of ['Opening', 'Open week'])
      await expect(calendarEvent(page, title).locator('.tavrin-badge-heading')).toBeInViewport({ ratio: 1 });
  });
});

for (const [name, device] of Object.entries({ phone, tablet })) {
  test.describe(`on a ${name}`, () => {
    test.use(device);

    test('a long press selects an entry, and a second touch moves it', async ({ page, service }) => {
      const { expectDate } = await openCalendar(page, service, '2026-10-12T08:00:00Z', 'weekPlanner', {
        Meeting: { date: '2026-10-12T10:00:00.000Z', endDate: '2026-10-12T11:00:00.000Z', hasTime: true },
      });
      const session = await page.context().newCDPSession(page);
      const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...touchPoints: { x: number; y: number }[]) =>
        session.send('Input.dispatchTouchEvent', { type, touchPoints });
      async function selectAndMove(x: number, y: number) {
        const from = await pointOf(calendarEvent(page, 'Meeting'));
        await touch('touchStart', from);
        await expect(page.locator('[data-is-overlay]')).toBeVisible();
        await touch('touchEnd');
        await touch('touchStart', from);
        for (const share of [0.5, 1]) await touch('touchMove', { x: from.x + x * share, y: from.y + y * share });
        await touch('touchEnd');
        await expect(page.locator('[data-is-overlay]')).toHaveCount(0);
      }

      await selectAndMove(110, 0);
      await expectDate('Meeting', { date: '2026-10-13T10:00:00.000Z', endDate: '2026-10-13T11:00:00.000Z', hasTime: true });

      await page.getByTitle('Calendar mode').tap();
      await topDialog(page).getByText('Week', { exact: true }).tap();
      await expect(page.locator('.tavrin-calendar-time-grid .tavrin-calendar-event')).toBeInViewport();
      await expect(page.getByRole('dialog')).toHaveCount(0);
      await selectAndMove(0, 60);
      await expectDate('Meeting', { date: '2026-10-13T11:00:00.000Z', endDate: '2026-10-13T12:00:00.000Z', hasTime: true });
    });
  });
}
