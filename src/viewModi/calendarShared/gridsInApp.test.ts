/*
 * Runs the calendar grids in a real browser against one started app that the tests share. Most
 * tests create lists through `makeSource`, and `drawGrid` connects the calendar's data logic to a
 * grid element, whose cards are then looked up in the DOM. Data and scrolling settle
 * asynchronously, so expectations are polled first, and values read directly afterwards rely on
 * that wait. Since lists stay in the shared app, a drawn grid is given just the sources of its own
 * test. A few tests skip the grid and call the date selection or the text helpers, or open a saved
 * calendar view.
 */
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { startApp } from '../../../tests/fixtures/app';
import { makeEntry, makeField, makeList, makeView } from '../../../tests/fixtures/lists';
import { ObservableValue } from '../../binding/observableValue';
import { listViewModi } from '../../shared/constants/views';
import { moment } from '../../shared/dateTime';
import type { ListElement } from '../../shared/records';
import { toEntryValues } from '../../shared/utils/entries/entryValue';
import type { CalendarSource, ExternalCalendar } from './contracts';
import { makeDateSelection } from './dateSelection';

const app = await startApp();
// Awaited at the top level so that no test asks the app for a calendar service before this module
// has loaded.
await app.get('tavrinLazyLoad').load('tavrin.viewModi.calendarShared');

/**
 * The colour is written the way `getComputedStyle` reports it, which lets the tests compare plain
 * strings.
 */
const feeds: ExternalCalendar[] = ['town', 'holidays'].map((name) => ({
  uuid: name,
  name,
  url: `https://calendars.example.com/${name}.ics`,
  color: 'rgb(1, 2, 3)',
}));
const findDay = (day: string) => document.querySelector(`[tavrin-calendar-view-date="${day}"]`);
/**
 * Matches part of the text, so "Talk 1" also finds "Talk 10". Titles that must be told apart need
 * an ending of their own.
 */
const findCards = (title: string) =>
  [...document.querySelectorAll('.tavrin-calendar-event .tavrin-badge')].filter((card) => card.textContent?.includes(title));

/** Creates a list whose entries all lie on one day. */
async function makeSource(titles: string[], date: string, color?: string) {
  const list = await makeList(app.user);
  const field = await makeField(app.user, list, 'When', 'Date');
  for (const title of titles) await makeEntry(app.user, list, title, toEntryValues(field, { date }));
  // The field travels with the source because `drawGrid` needs it for the list's fields; it is
  // removed again before the source reaches the grid.
  return { listId: list.id, dateElementId: field.id, color, field: field as ListElement };
}

/** Draws a grid outside of any list page, as the calendar across lists does. */
async function drawGrid(
  tag: string,
  date: string,
  sources: (CalendarSource & { field: ListElement })[],
  calendars: ExternalCalendar[] = [],
) {
  const inputs = {
    sources$: ObservableValue(sources.map(({ field: _, ...source }) => source)),
    externalCalendars$: ObservableValue(calendars),
    listElementsByListId$: ObservableValue(Object.fromEntries(sources.map(({ listId, field }) => [listId, [field]]))),
    filtersByListId$: ObservableValue(undefined),
  };
  // The data logic receives the same streams as the grid, and its range, events and aggregations
  // become the remaining inputs.
  const engine = app.get('CalendarDataLogic')(inputs);
  const selectedDate$ = ObservableValue(moment(date));
  const gridInputs = {
    ...inputs,
    selectedDate$,
    currentRange$: engine.range$,
    calendarEvents$: engine.calendarEvents$,
    aggregations$: engine.aggregations$,
    dateElementsByListId$: ObservableValue(undefined),
    badgeConfig$: ObservableValue(undefined),
  };
  const { scope } = await app.draw(`<div style="display: flex"><${tag} inputs="gridInputs"></${tag}></div>`, { gridInputs });
  // The data logic is created outside the drawn scope, so its end has to be tied to that scope by
  // hand.
  scope.$on('$destroy', engine.destroy);
  // Handed back so that a test can move the grid to another date and read which day scrolling has
  // selected.
  return { selectedDate$ };
}

test.each(['tavrin-calendar-week-planner', 'tavrin-calendar-month', 'tavrin-calendar-time-grid'])(
  '%s shows two lists and external calendars in their colours',
  async (tag) => {
    // The second list has no colour, so its card is merely counted below.
    const sources = [await makeSource(['Loan'], '2030-01-02', 'rgb(9, 8, 7)'), await makeSource(['Crate'], '2030-01-03')];
    await drawGrid(tag, '2030-01-02', sources, feeds);
    // The tag name is part of the result: cards of entries are links, those of external events are
    // buttons. Comparing the whole array also proves that there is exactly one such card.
    const edgeOf = (title: string) => findCards(title).map((card) => `${card.tagName} ${getComputedStyle(card).borderLeftColor}`);
    await expect.poll(() => edgeOf('Loan')).toEqual(['A rgb(9, 8, 7)']);
    await expect.poll(() => edgeOf("New Year's Day")).toEqual(['BUTTON rgb(1, 2, 3)']);
    expect([findCards('Crate').length, findCards('Harbour market').length > 0]).toEqual([1, true]);
    // `closest` checks the card and all its ancestors, so an external event must not sit inside
    // anything that can be dragged to another date.
    expect(findCards("New Year's Day")[0].closest('[data-drag-mode="move"], [data-drag-mode="0"]')).toBeNull();

    (findCards("New Year's Day")[0] as HTMLElement).click();
    // On the first of January the text is the same whether the day or the month is written first.
    await expect.element(page.getByRole('dialog').getByText('01/01/2030')).toBeVisible();
    await page.getByRole('dialog').getByTitle('Close').click();
    // Waits until the dialog is gone, so that the next grid's run does not find this one.
    await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  },
);

test('the week planner shows 20 entries of a day until the user asks for more, and again in the next week', async () => {
  const titles = Array.from({ length: 22 }, (_, index) => `Talk ${index}`);
  const { selectedDate$ } = await drawGrid('tavrin-calendar-week-planner', '2030-01-02', [await makeSource(titles, '2030-01-02')]);
  await expect.poll(() => findCards('Talk')).toHaveLength(20);
  await page.getByText('2 more').click();
  await expect.poll(() => findCards('Talk')).toHaveLength(22);
  // Leaves the week and returns without waiting in between. The list that was expanded to 22 must
  // be back at 20, so the expansion must not outlive a change of week.
  for (const date of ['2030-01-09', '2030-01-02']) selectedDate$.setValue(moment(date));
  await expect.poll(() => findCards('Talk')).toHaveLength(20);
});

test('the month grid keeps the selected week in place while a week above it grows, and re-centres on a distant date', async () => {
  const titles = Array.from({ length: 10 }, (_, index) => `Talk ${index}`);
  const { selectedDate$ } = await drawGrid('tavrin-calendar-month', '2030-01-16', [await makeSource(titles, '2030-01-09')]);
  // A missing element gives NaN, which equals no expected distance, so the poll goes on until both
  // elements exist.
  const distanceFromTop = (day: string) =>
    Number(findDay(day)?.getBoundingClientRect().top) -
    Number(document.querySelector('.tavrin-calendar-month__scroll-container')?.getBoundingClientRect().top);
  // Waits until the ten entries have stretched the week above; checking the position earlier would
  // prove nothing about the growth.
  await expect.poll(() => findDay('2030-01-09')?.clientHeight).toBeGreaterThan(300);
  await expect.poll(() => distanceFromTop('2030-01-16')).toBe(0);
  // The shift caused by the growing week must not be mistaken for a user who scrolls to another
  // day.
  expect(selectedDate$.getValue().format('YYYY-MM-DD')).toBe('2030-01-16');

  selectedDate$.setValue(moment('2040-06-13'));
  await expect.poll(() => distanceFromTop('2040-06-13')).toBe(0);

  // while the grid is still scrolling
  (document.querySelector('.tavrin-calendar-month__scroll-container') as HTMLElement).scrollTop += 3000;
  // Once scrolling has selected another day, setting 13 June again is a real change, and the grid
  // has to return to it.
  await expect.poll(() => selectedDate$.getValue().format('YYYY-MM-DD')).not.toBe('2040-06-13');
  selectedDate$.setValue(moment('2040-06-13'));
  await expect.poll(() => distanceFromTop('2040-06-13')).toBe(0);
});

test('"Today" also returns to today if the scrolled grid has not selected another day yet', () => {
  const { selectedDate$, setSelectedDayToToday } = makeDateSelection(() => app.get('CalendarViewUtils').getViewModes().WEEK);
  const followed = vi.fn();
  // Registered before the call, so the single expected notification covers both the registration
  // and the return to today.
  selectedDate$.onChange(followed);
  setSelectedDayToToday();
  expect(followed).toHaveBeenCalledOnce();
});

test('the month grid draws only the entries near the viewport of a week with many, each in its place', async () => {
  // The full stop keeps titles distinct for `findCards`: "Talk 1." is not part of "Talk 11.".
  const titles = Array.from({ length: 120 }, (_, index) => `Talk ${index}.`);
  await drawGrid('tavrin-calendar-month', '2030-01-09', [await makeSource(titles, '2030-01-09')]);
  const container = document.querySelector('.tavrin-calendar-month__scroll-container') as HTMLElement;
  // Measured from the top of the day's cell, so the result does not depend on the scroll position.
  // It is undefined while the card is not drawn.
  const findTop = (title: string) => {
    const [card] = findCards(title);
    return card && Math.round(card.getBoundingClientRect().top - Number(findDay('2030-01-09')?.getBoundingClientRect().top));
  };
  // The lower bound rules out an empty grid, the upper one a grid that draws all 120 cards.
  await expect.poll(() => [findCards('Talk').length > 10, findCards('Talk').length < 80]).toEqual([true, true]);
  // the days of the week may still be loading
  await expect.poll(() => findTop(titles[0])).toBeGreaterThan(0);
  const firstTop = findTop(titles[0]);
  // Goes down, close to the end, and back to the top, so that cards are also checked after they
  // were removed and drawn again.
  for (const row of [60, 110, 0]) {
    // Brings the row about 100 pixels below the top of the window. For row 60 the cell's top ends
    // up at 100 - 1800 = -1700, and the card, 1800 pixels below the first one, lands just under
    // the 100 pixel mark.
    container.scrollTop = Number(container.scrollTop) + Number(findDay('2030-01-09')?.getBoundingClientRect().top) + row * 30 - 100;
    await expect.poll(() => findTop(titles[row])).toBe(firstTop + row * 30);
    expect(findCards('Talk').length).toBeLessThan(80);
  }
});

test('the card of an all-day entry shows a time once its entry gets one', async () => {
  const source = await makeSource(['Loan'], '2030-01-02');
  await drawGrid('tavrin-calendar-month', '2030-01-02', [source]);
  // Looks for the link, since that is the form an entry's card takes.
  const findLink = () => findCards('Loan').find(({ tagName }) => tagName === 'A');
  await expect.poll(findLink).toBeDefined();
  const [{ uuid }] = await app.get('TavrinStore').entries({ listId: source.listId }).load();
  const values = toEntryValues(source.field, { date: '2030-01-02T09:30:00.000Z', hasTime: true });
  await app.get('TavrinStore').dispatch(app.get('TavrinStore').entry({ listId: source.listId, uuid }).update(values));
  // Checks just the minutes and a digit before them, because the hour depends on the time zone and
  // the time format.
  await expect.poll(() => findLink()?.querySelector('.tavrin-calendar-time')?.textContent).toMatch(/\d:30/);
  // The changed card must replace the former one, not appear beside it.
  expect(findCards('Loan')).toHaveLength(1);
});

test('the time grid snaps to a column, selects that day, and jumps to a distant date', async () => {
  const { selectedDate$ } = await drawGrid('tavrin-calendar-time-grid', '2030-01-02', []);
  const getContainer = () => document.querySelector('.tavrin-calendar-time-grid__horizontal-scroll') as HTMLElement;
  const distanceFromLeft = (day: string) =>
    Number(findDay(day)?.getBoundingClientRect().left) - Number(getContainer()?.getBoundingClientRect().left);
  // A scroll position above zero shows that the grid has placed itself, with earlier days to its
  // left.
  await expect.poll(() => getContainer()?.scrollLeft).toBeGreaterThan(0);
  selectedDate$.setValue(moment('2033-05-05'));
  // columns may be fractions of a pixel wide, and the browser scrolls to whole pixels
  await expect.poll(() => distanceFromLeft('2033-05-05')).toBeCloseTo(0, 0);

  // A dispatched wheel event does not scroll by itself; the next line does the moving.
  getContainer().dispatchEvent(new WheelEvent('wheel'));
  // 1.7 columns lie nearer to two than to one, so the grid has to settle on 7 May, two days after
  // 5 May.
  getContainer().scrollLeft += Number(findDay('2033-05-05')?.clientWidth) * 1.7;
  await expect.poll(() => distanceFromLeft('2033-05-07')).toBeCloseTo(0, 0);
  expect(selectedDate$.getValue().format('YYYY-MM-DD')).toBe('2033-05-07');
});

test('CalendarViewUtils returns texts for the calendar week and the number of entries on a day', () => {
  const { getViewModes, getCalendarWeekText, getAggregationString } = app.get('CalendarViewUtils');
  const { WEEK, WEEK_PLANNER, MONTH } = getViewModes();
  const first = moment('2026-03-11').startOf('week');
  const second = first.clone().add(1, 'day');
  const texts = (
    [
      [first, WEEK],
      [second, WEEK],
      [second, WEEK_PLANNER],
    ] as const
  ).map(([date, viewMode]) => getCalendarWeekText({ date, viewMode }));
  // Seven days from the first day of a week stay within week 11, and from the second day they
  // reach into week 12. The week planner shows whole weeks, so the same date gives one number
  // there.
  expect(texts).toEqual(['Week 11', 'Weeks 11–12', 'Week 11']);
  // The last days of December 2025 already belong to week 1 of the next year, so the second number
  // is the smaller one.
  expect(getCalendarWeekText({ date: moment('2025-12-10'), viewMode: MONTH })).toBe('Weeks 49–1');

  const day = { date: moment('2026-03-11'), aggregations: { '2026-03-11': { total: 3 } } };
  // Without a filter the result is the number 3 itself, not a text. With an active filter, a day
  // that has no filtered count reads as 0 of 3.
  expect([false, true].map((filterIsActive) => getAggregationString({ ...day, filterIsActive }))).toEqual([3, '0/3']);
});

test('an open calendar begins its weeks anew when the user chooses another first weekday', async () => {
  const list = await makeList(app.user);
  await makeField(app.user, list, 'When', 'Date');
  await app.open(await makeView(app.user, list, listViewModi.CALENDAR, 'Calendar', { view: 'weekPlanner' }));
  const firstWeekday = () => moment(document.querySelector('[tavrin-calendar-view-date]')?.getAttribute('tavrin-calendar-view-date')).day();
  // Whatever the setting was before, at least one of the two steps changes it while the view stays
  // open.
  for (const [startOfTheWeek, day] of [
    ['sunday', 0],
    ['monday', 1],
  ] as const) {
    await app.get('AuthenticationService').updateUserSettings({ startOfTheWeek });
    await expect.poll(firstWeekday).toBe(day);
  }
});
