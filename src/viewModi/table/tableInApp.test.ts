import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { ask, signUp } from '../../../tests/fixtures/api';
import { startApp } from '../../../tests/fixtures/app';
import { makeEntry, makeField, makeList, makeView, shareList } from '../../../tests/fixtures/lists';
import { listViewModi } from '../../shared/constants/views';

const app = await startApp();
afterEach(() => vi.restoreAllMocks());

test('reloading rows waits until an edit that has started meanwhile has ended, or a new row is stored', async () => {
  const list = await makeList(app.user, { titles: Array.from({ length: 300 }, (_, index) => `Row ${index + 1}`) });
  const hours = await makeField(app.user, list, 'Hours', 'Number');
  const path = await makeView(app.user, list, listViewModi.TABLE, 'Table');
  const entries = await ask(app.user, 'POST', `lists/${list.id}/entries/filter`, { filter: null, limit: 300 });

  const TavrinStore = app.get('TavrinStore');
  const makeModel = TavrinStore.entries;
  let response = Promise.resolve();
  const loads: PromiseLike<unknown>[] = [];
  vi.spyOn(TavrinStore, 'entries').mockImplementation((identifiers) => {
    const model = makeModel(identifiers);
    const load: typeof model.load = (parameters) => {
      const loaded = response.then(() => model.load(parameters));
      loads.push(loaded);
      return loaded as ReturnType<typeof model.load>;
    };
    return { ...model, load };
  });
  await app.open(path);
  const cell = page.getByRole('gridcell', { name: 'Row 2', exact: true });
  await expect.element(cell).toBeVisible();

  let respond = () => {};
  response = new Promise((resolve) => (respond = resolve));
  loads.length = 0;
  // change an entry whose row is not loaded
  await ask(app.user, 'PUT', `lists/${list.id}/entries/${entries[290].id}`, { [list.titleKey]: 'Changed' });
  await expect.poll(() => loads.length).not.toBe(0);
  await cell.click();
  await userEvent.keyboard(' is');
  const input = page.getByRole('grid').getByRole('textbox').element();
  respond();
  await Promise.all(loads);
  await userEvent.keyboard(' mine');
  expect(input).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('gridcell', { name: 'Row 2 is mine' })).toBeVisible();
  await expect.poll(() => page.getByRole('grid').element().ariaRowCount).toBe('302');

  // a response can lack a new row that the store has not received yet
  await userEvent.keyboard('{Control>}{ArrowDown}{/Control}');
  await expect.element(page.getByRole('gridcell', { name: 'Entry', exact: true, selected: true })).toBeVisible();
  response = new Promise((resolve) => (respond = resolve));
  loads.length = 0;
  await ask(app.user, 'PUT', `lists/${list.id}/entries/${entries[150].id}`, { [list.titleKey]: 'Changed too' });
  await expect.poll(() => loads.length).not.toBe(0);
  const { dispatch } = TavrinStore;
  let save = () => {};
  const isSaving = new Promise<void>((resolve) => (save = resolve));
  vi.spyOn(TavrinStore, 'dispatch').mockImplementation(((action: never) => isSaving.then(() => dispatch(action))) as typeof dispatch);
  await userEvent.keyboard('Bolts{Tab}');
  respond();
  await Promise.all(loads);
  await userEvent.keyboard('3');
  save();
  await userEvent.keyboard('.5{Enter}');
  const readLast = async () => (await ask(app.user, 'POST', `lists/${list.id}/entries/filter`, { filter: null, skip: 300 }))[0];
  await expect.poll(readLast).toMatchObject({ displayString: 'Bolts', [`${hours.uuid}_number`]: 3.5 });
});

test('text typed into an empty cell is kept when the row arrives again without it', async () => {
  const list = await makeList(app.user, { titles: ['Nails'] });
  const [notes, hours] = [await makeField(app.user, list, 'Notes', 'Textfield'), await makeField(app.user, list, 'Hours', 'Number')];
  await app.open(await makeView(app.user, list, listViewModi.TABLE, 'Table'));
  const cell = (uuid: string) =>
    page
      .elementLocator(document.body)
      .getByRole('gridcell')
      .elements()
      .find((node) => node.getAttribute('list-element-uuid') === uuid);
  await expect.poll(() => cell(hours.uuid)).toBeTruthy();

  const TavrinStore = app.get('TavrinStore');
  const { dispatch } = TavrinStore;
  let save = () => {};
  const isSaving = new Promise<void>((resolve) => (save = resolve));
  vi.spyOn(TavrinStore, 'dispatch').mockImplementation(((action: never) => isSaving.then(() => dispatch(action))) as typeof dispatch);
  await userEvent.click(page.getByRole('gridcell', { name: 'Nails' }));
  await userEvent.keyboard('{Escape}{ArrowRight}');
  await expect.poll(() => cell(notes.uuid)?.classList.contains('tavrin-collection-control-selected')).toBe(true);
  await userEvent.keyboard('F');
  const [entry] = await ask(app.user, 'POST', `lists/${list.id}/entries/filter`, { filter: null });
  await ask(app.user, 'PUT', `lists/${list.id}/entries/${entry.id}`, { [`${hours.uuid}_number`]: 7 });
  await expect.poll(() => cell(hours.uuid)?.textContent).toContain('7');
  await userEvent.keyboard('our');
  save();
  await userEvent.keyboard('{Enter}');
  await expect.poll(async () => (await ask(app.user, 'GET', `lists/${list.id}/entries/${entry.id}`))[`${notes.uuid}_text`]).toBe('Four');
});

test('the text in a new row stays whole when the rows have to be reloaded meanwhile', async () => {
  const list = await makeList(app.user, { titles: ['Archived', 'Nails'] });
  const [archived] = await ask(app.user, 'POST', `lists/${list.id}/entries/filter`, { filter: null });
  await ask(app.user, 'DELETE', `lists/${list.id}/entries/${archived.id}`);
  await app.open(await makeView(app.user, list, listViewModi.TABLE, 'Table'));
  await userEvent.click(page.getByRole('gridcell', { name: 'Nails' }));
  await userEvent.keyboard('{Escape}{ArrowDown}');
  await expect.poll(() => page.getByRole('gridcell', { selected: true }).element().textContent).toContain('Entry');

  const TavrinStore = app.get('TavrinStore');
  const { dispatch } = TavrinStore;
  let save = () => {};
  const isSaving = new Promise<void>((resolve) => (save = resolve));
  vi.spyOn(TavrinStore, 'dispatch').mockImplementation(((action: never) =>
    dispatch(action).then((result) => isSaving.then(() => result))) as typeof dispatch);
  await userEvent.keyboard('Fo');
  // an older entry returns to its place, for which all rows are loaded again
  await ask(app.user, 'POST', `lists/${list.id}/entries/${archived.id}/restore`);
  save();
  await userEvent.keyboard('ur{Enter}');
  const topOf = (name: string) => page.getByRole('gridcell', { name, exact: true }).query()?.getBoundingClientRect().top;
  await expect.poll(() => Number(topOf('Archived')) < Number(topOf('Nails'))).toBe(true);
  const readTitles = async () => {
    const entries: { displayString: string }[] = await ask(app.user, 'POST', `lists/${list.id}/entries/filter`, { filter: null });
    return entries.map(({ displayString }) => displayString);
  };
  await expect.poll(readTitles).toEqual(['Archived', 'Nails', 'Four']);
});

test('a new row follows the one that was just filled in, also if the rows are sorted again meanwhile', async () => {
  const list = await makeList(app.user, { titles: ['Anvil'] });
  const [title] = await ask(app.user, 'GET', `lists/${list.id}/elements`);
  const sorting = { sortBy: title.shortId, sortDirection: 'desc' };
  await app.open(await makeView(app.user, list, listViewModi.TABLE, 'Table', sorting));
  await userEvent.click(page.getByRole('gridcell', { name: 'Anvil' }));
  await userEvent.keyboard('{Escape}{ArrowDown}');
  await expect.element(page.getByRole('gridcell', { name: 'Entry', exact: true, selected: true })).toBeVisible();
  await userEvent.keyboard('Bolts{Enter}Cup{Enter}{ArrowUp}');
  // all rows are loaded again for a new field
  await makeField(app.user, list, 'Price', 'Number');
  const topOf = (name: string) => page.getByRole('gridcell', { name, exact: true }).query()?.getBoundingClientRect().top;
  await expect.poll(() => Number(topOf('Cup')) < Number(topOf('Bolts'))).toBe(true);
  await userEvent.keyboard('Cups{Enter}Drills{Enter}');
  const readTitles = async () => {
    const entries: { displayString: string }[] = await ask(app.user, 'POST', `lists/${list.id}/entries/filter`, { filter: null });
    return entries.map(({ displayString }) => displayString);
  };
  await expect.poll(readTitles).toEqual(['Anvil', 'Bolts', 'Cups', 'Drills']);
});

test('a table is sorted as soon as it gets the field by which its view is sorted', async () => {
  const list = await makeList(app.user, { titles: [] });
  const hours = await makeField(app.user, list, 'Hours', 'Number');
  await makeEntry(app.user, list, 'Anvil', { [`${hours.uuid}_number`]: 9 });
  await makeEntry(app.user, list, 'Cups', { [`${hours.uuid}_number`]: 3 });
  await ask(app.user, 'DELETE', `lists/${list.id}/elements/${hours.id}`);
  // the device must know the list without the field, and not an older or newer copy
  const [store, of] = [app.get('TavrinStore'), { listId: list.id }];
  await expect.poll(() => store.isListAvailableOffline(of), { timeout: 30_000 }).toBe(true);
  await expect.poll(async () => (await store.elements(of).load()).map(({ uuid }) => uuid)).not.toContain(hours.uuid);
  await expect.poll(async () => (await store.entries(of).load({})).length).toBe(2);
  await app.open(await makeView(app.user, list, listViewModi.TABLE, 'Table', { sortBy: hours.shortId }));
  await expect.element(page.getByRole('gridcell', { name: 'Cups' })).toBeVisible();
  await ask(app.user, 'PUT', `lists/${list.id}/elements/${hours.id}/restore`);
  const topOf = (name: string) => page.getByRole('gridcell', { name, exact: true }).query()?.getBoundingClientRect().top;
  await expect.poll(() => Number(topOf('Cups')) < Number(topOf('Anvil'))).toBe(true);

  // without the field, all rows are loaded again, but not during an edit
  await userEvent.click(page.getByRole('gridcell', { name: 'Cups' }));
  await userEvent.keyboard(' and');
  await ask(app.user, 'DELETE', `lists/${list.id}/elements/${hours.id}`);
  await expect.element(page.getByRole('gridcell', { name: '9.00' })).not.toBeInTheDocument();
  await userEvent.keyboard(' mugs{Enter}');
  await expect.poll(() => Number(topOf('Anvil')) < Number(topOf('Cups and mugs'))).toBe(true);
});

test('Escape leaves nothing of a text that was typed into an empty cell', async () => {
  const list = await makeList(app.user, { titles: ['Nails'] });
  const notes = await makeField(app.user, list, 'Notes', 'Textfield');
  const [entry] = await ask(app.user, 'POST', `lists/${list.id}/entries/filter`, { filter: null });
  await app.open(await makeView(app.user, list, listViewModi.TABLE, 'Table'));
  await userEvent.click(page.getByRole('gridcell', { name: 'Nails' }));
  const read = async () => (await ask(app.user, 'GET', `lists/${list.id}/entries/${entry.id}`))[`${notes.uuid}_text`];
  await userEvent.keyboard('{Escape}{ArrowRight}Four{Escape}');
  await expect.poll(() => (document.activeElement as HTMLInputElement).value).toBe('');
  await userEvent.keyboard('Five{Enter}');
  await expect.poll(read).toBe('Five');
});

test('a cell keeps a text that is no number, marked as not saved, until its value changes', async () => {
  const list = await makeList(app.user, { titles: ['Nails'] });
  const price = await makeField(app.user, list, 'Price', 'Number');
  const [entry] = await ask(app.user, 'POST', `lists/${list.id}/entries/filter`, { filter: null });
  await app.open(await makeView(app.user, list, listViewModi.TABLE, 'Table'));
  await userEvent.click(page.getByRole('gridcell', { name: 'Nails' }));
  const cell = () => document.querySelector(`[role="gridcell"][list-element-uuid="${price.uuid}"]`);
  const url = `lists/${list.id}/entries/${entry.id}`;
  const saved = async () => (await ask(app.user, 'GET', url))[`${price.uuid}_number`];
  async function type(keys: string) {
    await userEvent.keyboard('{Escape}{ArrowRight}');
    await expect.poll(() => cell()?.classList.contains('tavrin-collection-control-selected')).toBe(true);
    await userEvent.keyboard(`${keys}{ArrowLeft}`);
    await expect.poll(() => cell()?.classList.contains('tavrin-collection-control-selected')).toBe(false);
  }
  await type('1,234.50');
  await expect.poll(saved).toBe(1234.5);
  await type('7,654,3');
  await type('8{Escape}');
  expect([cell()?.textContent?.trim(), await saved()]).toEqual(['7,654,3', 1234.5]);
  expect(cell()?.querySelector('[title^="Not saved"]')).not.toBeNull();
  await ask(app.user, 'PUT', url, { [`${price.uuid}_number`]: 5 });
  await expect.poll(() => cell()?.textContent?.trim()).toBe('5.00');
});

test('a dialog that is reopened immediately starts with the saved value, and saves nothing by itself', async () => {
  const list = await makeList(app.user, { titles: ['Nails'] });
  const [notes, due] = [await makeField(app.user, list, 'Notes', 'Textfield'), await makeField(app.user, list, 'Due', 'Date')];
  const [entry] = await ask(app.user, 'POST', `lists/${list.id}/entries/filter`, { filter: null });
  const url = `lists/${list.id}/entries/${entry.id}`;
  const before = { [`${notes.uuid}_text`]: 'One\nTwo', [`${due.uuid}_date`]: '2031-03-04', [`${due.uuid}_hasTime`]: false };
  await ask(app.user, 'PUT', url, before);
  await app.open(await makeView(app.user, list, listViewModi.TABLE, 'Table'));
  const cell = (uuid: string) => document.querySelector<HTMLElement>(`[role="gridcell"][list-element-uuid="${uuid}"]`);
  await expect.element(page.getByRole('gridcell', { name: 'Two' })).toBeVisible();

  const TavrinStore = app.get('TavrinStore');
  const { dispatch } = TavrinStore;
  let save = () => {};
  const isSaving = new Promise<void>((resolve) => (save = resolve));
  const dispatched = vi.spyOn(TavrinStore, 'dispatch').mockImplementation(((action: never) => {
    // the page knows its own changes as soon as they are dispatched
    const saved = dispatch(action);
    return isSaving.then(() => saved);
  }) as typeof dispatch);
  const countEdits = () => dispatched.mock.calls.filter(([{ action }]) => action === 'UPDATE_LIST_ENTRY').length;
  const field = page.getByRole('dialog').getByRole('textbox');
  const isClosed = () => expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  async function openAgain(uuid: string) {
    await isClosed();
    await expect.poll(() => cell(uuid)?.contains(document.activeElement)).toBe(true);
    await vi.waitFor(async () => {
      await userEvent.keyboard('{F2}');
      expect(document.querySelector('[role="dialog"]')).not.toBeNull();
    });
    await expect.element(field.first()).toHaveFocus();
  }

  await userEvent.click(page.getByRole('gridcell', { name: 'Two' }));
  await expect.element(field).toHaveFocus();
  await userEvent.keyboard('{Control>}{End}{/Control}abc');
  await userEvent.click(page.getByRole('button', { name: 'Done' }));
  await openAgain(notes.uuid);
  await expect.element(field).toHaveTextContent('Twoabc');
  await userEvent.click(page.getByRole('button', { name: 'Done' }));
  await isClosed();
  expect(countEdits()).toBe(1);

  await userEvent.click(page.getByRole('gridcell', { name: '03/04/2031' }));
  await expect.element(field.first()).toHaveFocus();
  await userEvent.keyboard('05/06/2032{Enter}');
  await isClosed();
  await userEvent.keyboard('{ArrowUp}');
  await openAgain(due.uuid);
  await expect.element(field.first()).toHaveValue('05/06/2032');
  await userEvent.keyboard('{Enter}');
  await isClosed();
  expect(countEdits()).toBe(2);

  save();
  const after = { [`${notes.uuid}_text`]: 'One\nTwoabc', [`${due.uuid}_date`]: '2032-05-06' };
  await expect.poll(() => ask(app.user, 'GET', url)).toMatchObject(after);
});

test('rows that are reused while scrolling show their own values', async () => {
  const list = await makeList(app.user, { titles: [] });
  const [hours, notes] = [await makeField(app.user, list, 'Hours', 'Number'), await makeField(app.user, list, 'Notes', 'Textfield')];
  const describeRow = (index: number) => [`Row ${index}`, `${index % 3}.00`, index % 2 ? 'odd' : ''];
  const entries = Array.from({ length: 200 }, (_, index) => {
    const [title, number, text] = describeRow(index);
    const values = { [list.titleKey]: title, [`${hours.uuid}_number`]: Number(number), [`${notes.uuid}_text`]: text };
    return { uuid: crypto.randomUUID(), sortOrder: 'highest', ...values };
  });
  await ask(app.user, 'POST', `lists/${list.id}/entries-bulk`, entries);
  await app.open(await makeView(app.user, list, listViewModi.TABLE, 'Table'));

  const textOf = (row: Element, uuid: string) => row.querySelector(`[list-element-uuid="${uuid}"]`)?.textContent?.trim();
  const rows = () =>
    [...document.querySelectorAll('.tavrin-table-view-canvas > .tavrin-collection-row-container--data')].map((row) => ({
      index: Number(row.getAttribute('aria-rowindex')) - 2,
      shown: [list.titleKey.split('_')[0], hours.uuid, notes.uuid].map((uuid) => textOf(row, uuid)),
    }));
  const expectOwnValues = () => expect.poll(() => rows().filter(({ index, shown }) => `${shown}` !== `${describeRow(index)}`)).toEqual([]);
  await expect.poll(() => rows().length).toBeGreaterThan(5);
  // scrolling away from an edit leaves its input in the cell
  await userEvent.click(page.getByRole('gridcell', { name: 'odd' }).first());
  await userEvent.keyboard('{Enter}');
  const grid = document.querySelector('.tavrin-collection-body-container')!;
  for (let step = 0; step < 12; step += 1) {
    grid.dispatchEvent(new WheelEvent('wheel', { deltaY: step < 8 ? 350 : -500, bubbles: true }));
    await expectOwnValues();
  }
});

/** Shows only these fields, since a view with settings of its own shows all. */
const showOnly = async (listId: number, uuids: string[]) => {
  const elements: { uuid: string; isPrimary: boolean }[] = await ask(app.user, 'GET', `lists/${listId}/elements`);
  return Object.fromEntries(elements.map(({ uuid, isPrimary }) => [uuid, { isHidden: !isPrimary && !uuids.includes(uuid) }]));
};
const selectNewRow = async () => {
  await expect.element(page.getByRole('grid')).toHaveTextContent('Anvil');
  await userEvent.click(page.getByRole('gridcell', { name: 'Anvil', exact: true }));
  await userEvent.keyboard('{Escape}{Control>}{ArrowDown}{/Control}');
  await expect.element(page.getByRole('gridcell', { name: 'Entry', exact: true, selected: true })).toBeVisible();
};

test('a new row that a colleague archives, or that the filter hides, leaves the entry below alone', async () => {
  const bob = await signUp(app.server, 'Bob');
  const list = await makeList(app.user, { titles: ['Anvil'] });
  const [hours, notes] = [await makeField(app.user, list, 'Hours', 'Number'), await makeField(app.user, list, 'Notes', 'Textfield')];
  await shareList(app.user, list, bob);
  const isNotSeven = { elementId: hours.id, modus: 'equals', negated: true, numberFrom: '7', numberTo: null };
  const settings = { ...(await showOnly(list.id, [hours.uuid, notes.uuid])), filter: { AND: { TERMS: [isNotSeven] } } };
  // otherwise the filter would only apply when its field arrives, and end the first edit
  const getFields = () => app.get('TavrinStore').elements({ listId: list.id }).load();
  await expect.poll(async () => (await getFields()).map(({ uuid }) => uuid)).toContain(hours.uuid);
  await app.open(await makeView(app.user, list, listViewModi.TABLE, 'Table', settings));
  const cell = (name: string) => page.getByRole('gridcell', { name, exact: true });
  await selectNewRow();
  await userEvent.keyboard('Nails{Tab}');
  await makeEntry(bob, list, 'Cups');
  await expect.element(cell('Cups')).toBeVisible();
  await userEvent.keyboard('7{Tab}');
  await expect.element(cell('7.00')).toBeVisible();
  await userEvent.keyboard('long{Enter}{Home}Bolts{Tab}');
  await expect.element(cell('Nails')).not.toBeInTheDocument();

  await makeEntry(bob, list, 'Drills');
  await expect.element(cell('Drills')).toBeVisible();
  const read = async (): Promise<Record<string, any>[]> => ask(app.user, 'POST', `lists/${list.id}/entries/filter`, { filter: null });
  const findBolts = async () => (await read()).find(({ displayString }) => displayString === 'Bolts');
  await expect.poll(findBolts).toBeTruthy();
  await ask(bob, 'DELETE', `lists/${list.id}/entries/${(await findBolts())?.id}`);
  await expect.element(cell('Bolts')).not.toBeInTheDocument();
  await userEvent.keyboard('{Home}{Tab}8{Enter}{Home}Files{Enter}');
  await expect
    .poll(async () =>
      (await read())
        .map((entry) => [entry.displayString, entry[`${hours.uuid}_number`], entry[`${notes.uuid}_text`]].join(' ').trim())
        .sort(),
    )
    .toEqual(['Anvil', 'Cups', 'Drills', 'Files', 'Nails 7 long']);
});

test('a click on "Add an entry" still adds one if somebody else\'s new row has just taken its place, but an own new row is edited', async () => {
  const bob = await signUp(app.server, 'Bob');
  const list = await makeList(app.user, { titles: ['Nails'] });
  await shareList(app.user, list, bob);
  await app.open(await makeView(app.user, list, listViewModi.TABLE, 'Table'));
  await expect.element(page.getByRole('gridcell', { name: 'Nails' })).toBeVisible();
  const canvas = document.querySelector('.tavrin-table-view-canvas')!;
  const send = (target: Element, type: string, detail: number) =>
    target.dispatchEvent(new MouseEvent(type, { bubbles: true, cancelable: true, detail }));
  const pause = () => new Promise((resolve) => setTimeout(resolve, 450));
  /** Clicks in the place of "Add an entry" as soon as another row is there, at the speed of a slow double click. The last press takes longer. */
  async function clickWhenMoved(count = 1) {
    const { x, y } = canvas.lastElementChild!.getBoundingClientRect();
    const pressed = await new Promise<Element>((resolve) => {
      const observer = new MutationObserver(() => {
        const target = document.elementFromPoint(x + 20, y + 10)!;
        if (!target.closest('[list-entry-uuid]')) return;
        observer.disconnect();
        send(target, 'mousedown', 1);
        resolve(target);
      });
      observer.observe(canvas, { childList: true, subtree: true });
    });
    for (let click = 2; click <= count; click++) {
      send(pressed, 'click', click - 1);
      await pause();
      send(pressed, 'mousedown', click);
    }
    await pause();
    send(pressed, 'click', count);
  }
  await Promise.all([clickWhenMoved(), makeEntry(bob, list, 'Bolts')]);
  await expect.element(page.getByRole('gridcell', { name: 'Entry', exact: true, selected: true })).toBeVisible();
  await Promise.all([clickWhenMoved(), makeEntry(app.user, list, 'Screws')]);
  await expect.element(page.getByRole('gridcell', { name: 'Screws', exact: true, selected: true })).toBeVisible();
  await Promise.all([clickWhenMoved(2), makeEntry(bob, list, 'Clamps')]);
  await userEvent.keyboard('Drills{Enter}');
  const read = () => ask(app.user, 'POST', `lists/${list.id}/entries/filter`, { filter: null });
  const readTitles = async () => (await read()).map((entry: { displayString: string }) => entry.displayString);
  // the empty one is from the first click
  await expect.poll(readTitles).toEqual(['Nails', 'Bolts', 'Screws', '', 'Clamps', 'Drills']);
});

test('a new row is filled in further after a reload has sorted it out of the loaded rows', async () => {
  const list = await makeList(app.user, { titles: ['Anvil', ...Array.from({ length: 250 }, (_, index) => `Row ${index}`)] });
  const hours = await makeField(app.user, list, 'Hours', 'Number');
  const [title] = await ask(app.user, 'GET', `lists/${list.id}/elements`);
  const settings = { ...(await showOnly(list.id, [hours.uuid])), sortBy: title.shortId, sortDirection: 'asc' };
  await app.open(await makeView(app.user, list, listViewModi.TABLE, 'Table', settings));
  await selectNewRow();
  await userEvent.keyboard('Bolts{Tab}');
  await makeField(app.user, list, 'Price', 'Number');
  await expect.element(page.getByRole('gridcell', { name: 'Bolts', exact: true })).not.toBeInTheDocument();
  await userEvent.keyboard('7{Tab}');
  const read = async () => {
    const entries: Record<string, unknown>[] = await ask(app.user, 'POST', `lists/${list.id}/entries/filter`, { filter: null, limit: 300 });
    return entries.filter((entry) => entry[`${hours.uuid}_number`]).map(({ displayString }) => displayString);
  };
  await expect.poll(read).toEqual(['Bolts']);
});
