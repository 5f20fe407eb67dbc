/*
 * Runs the timeline in the started app against a list of 620 dated entries in a tree, and reads
 * the loaded titles straight from CollectionService. The first part checks that records far from
 * the view are let go while an arrow's far end stays loaded. The middle part types into a row that
 * is reached by keyboard, and the last part sorts by title, which needs every record. The steps
 * share one list and build on each other, so their order matters.
 */
import { range } from 'lodash-es';
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { ask } from '../../../tests/fixtures/api';
import { startApp } from '../../../tests/fixtures/app';
import { makeField, makeList, makeView } from '../../../tests/fixtures/lists';
import { listViewModi } from '../../shared/constants/views';

const app = await startApp();

test('a long timeline keeps whole records near the view alone, and has the others in time', async () => {
  const list = await makeList(app.user);
  const { uuid: childListUUID } = await ask(app.user, 'GET', `lists/${list.id}`);
  const tree = await makeField(app.user, list, 'Steps', 'Subentries', { childListUUID });
  const due = await makeField(app.user, list, 'When', 'Date');
  const links = await makeField(app.user, list, 'After', 'Dependencies', { childListUUID });
  const uuids = range(620).map(() => crypto.randomUUID());
  const entries = uuids.map((uuid, index) => ({
    uuid,
    sortOrder: 'highest',
    [list.titleKey]: `Task ${index + 1}`,
    [`${tree.uuid}_connected`]: true,
    [`${due.uuid}_date`]: new Date().toISOString().slice(0, 10),
  }));
  await ask(app.user, 'POST', `lists/${list.id}/entries-bulk`, entries);
  const [first, last] = [`lists/${list.id}/entries/${uuids[0]}`, `lists/${list.id}/entries/${uuids[619]}`];
  // Entry 1 refers to entry 301, so an arrow leaves the first row and ends far below it.
  await ask(app.user, 'PUT', first, { [`${links.uuid}_references`]: [uuids[300]] });
  await app.open(await makeView(app.user, list, listViewModi.GANTT, 'Timeline'));

  const CollectionService = app.get('CollectionService');
  const selection = app.get('CollectionServiceSelectedEntries');
  const getTitles = () => CollectionService.getVisibleEntries().map((entry) => Reflect.get(entry, list.titleKey));
  const hasTitle = (index: number) => expect.poll(() => getTitles()[index], { timeout: 15_000 });
  await expect.poll(() => document.querySelector('.tavrin-gantt-view__title')?.textContent, { timeout: 15_000 }).toBe('Task 1');
  await hasTitle(619).toBe('Task 620');
  // Polled because records are released only after a delay. Index 500 is neither an end of the
  // arrow nor selected, so nothing asks for its record.
  await hasTitle(500).toBeUndefined();
  // the arrow of the first entry names it
  expect(getTitles()[300]).toBe('Task 301');

  // keys that come before the record
  const listElementUuids = [list.titleKey.replace('_text', '')];
  selection.replaceElementSelection({ listId: list.id, listElementUuids });
  selection.replaceSelection({ listId: list.id, selectedUuids: [uuids[0]] });
  // Ctrl+ArrowDown goes from the first entry to the last, and the two characters follow at once,
  // without waiting for that record.
  await userEvent.keyboard('{Control>}{ArrowDown}{/Control}!?');
  await userEvent.keyboard('{Enter}');
  await expect.poll(async () => (await ask(app.user, 'GET', last))[list.titleKey]).toBe('Task 620!?');

  // every record takes part in another order
  await page.getByRole('button', { name: 'Title', exact: true }).click();
  // Titles sort as text, so "Task 10" comes directly after "Task 1".
  await hasTitle(1).toBe('Task 10');
  await ask(app.user, 'PUT', last, { [list.titleKey]: 'A task' });
  await hasTitle(0).toBe('A task');
  expect(getTitles()).not.toContain(undefined);
});
