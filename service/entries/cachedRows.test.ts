/*
 * Checks through requests to a running service that pages served from the cache match the current
 * data after edits, changes of rights, refused requests and reordering. The tests share one
 * service with two lists, where a book refers to an author, a genre option and a user. They depend
 * on their order: the second and third search for the names that the first has written. The last
 * test makes a list of its own and compares pages kept up to date step by step with rebuilt ones.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { allElementsFilterId } from '../../src/shared/constants/filters';
import type { TestService, TestUser } from '../../tests/fixtures/service';
import { openDatabase } from '../db/database';
import { accesses } from '../db/tables';
import { ask, makeList, startWith, type TestList, uuid } from '../testing';

let service: TestService;
let ada: TestUser;
let grace: TestUser;
let books: TestList;
let authors: TestList;
/**
 * Grace's access to the books, which a later test restricts.
 */
let access: { id: number };

beforeAll(async () => {
  [service, ada, grace] = await startWith('Ada', 'Grace');
  await ask(ada, 'PUT', 'users/me/changeProfile', { fullname: 'Lovelace' });
  // Made before the books, because their Author element needs the uuid of this list.
  authors = await makeList(ada);
  const mary = await authors.add('Shelley');
  books = await makeList(
    ada,
    [
      { name: 'Genre', elementcategory: 6, elementData: { predefinedCategories: [{ name: 'Horror' }] } },
      { name: 'Author', elementcategory: 16, elementData: { childListUUID: authors.uuid } },
      { name: 'Reader', elementcategory: 14 },
    ],
    { workspaceId: authors.workspaceId },
  );
  const database = openDatabase(service.folder);
  // Grants access directly in the database of the running service. The callback returns the second
  // row, the access to the books.
  access = database.transaction(() => {
    accesses.insert({ roleId: 'listUser', userId: grace.id, listId: authors.id } as never);
    return accesses.insert({ roleId: 'listUser', userId: grace.id, listId: books.id } as never);
  });
  database.close();
  const { Genre: genre, Author: author, Reader: reader } = books.byName;
  // The book stores only the option's id, the author's uuid and the user's id. Their names are
  // thus found only if the search follows these references.
  await books.add('Frankenstein', {
    [`${genre.uuid}_categories`]: [genre.elementData.predefinedCategories[0].id],
    [`${author.uuid}_references`]: [mary.uuid],
    [`${reader.uuid}_persons`]: [ada.id],
  });
});
afterAll(() => service.close());

/** Sends the request twice, so that the second response comes from the cache. */
async function find(text: string, user = grace): Promise<string[]> {
  // Searches the text of all elements, so a match may come from a referenced record as well as
  // from the title.
  const filter = { OR: { TERMS: [{ elementId: allElementsFilterId, modus: 'contains', text }] } };
  const load = () => ask(user, 'POST', 'users/me/entries', { sources: [{ listId: books.id, filter }] });
  // The awaits run one after the other, so the second request starts only when the first has been
  // answered.
  const [first, second] = [await load(), await load()];
  expect(second).toEqual(first);
  return first.listEntries.map(({ displayString }: { displayString: string }) => displayString);
}

test('a filter immediately takes changes of referenced records into account', async () => {
  const { Shelley: mary } = await authors.byTitle();
  const { Genre: genre } = books.byName;
  // The change below copies this option and replaces only its name. The id stays, so the book
  // still refers to it.
  const [option] = genre.elementData.predefinedCategories;
  // The changes are functions so that each runs only after the state before it has been checked.
  const changes: [former: string, now: string, change: () => Promise<unknown>][] = [
    ['Shelley', 'Wollstonecraft', () => ask(ada, 'PUT', `${authors.path}/entries/${mary.id}`, { [authors.title]: 'Wollstonecraft' })],
    [
      'Horror',
      'Gothic',
      () =>
        ask(ada, 'PUT', `${books.path}/elements/${genre.id}`, { elementData: { predefinedCategories: [{ ...option, name: 'Gothic' }] } }),
    ],
    ['Lovelace', 'Byron', () => ask(ada, 'PUT', 'users/me/changeProfile', { fullname: 'Byron' })],
    [
      'Frankenstein',
      'Prometheus',
      async () => {
        const { Frankenstein: book } = await books.byTitle();
        await ask(ada, 'PUT', `${books.path}/entries/${book.id}`, { [books.title]: 'Prometheus' });
      },
    ],
  ];
  for (const [former, now, change] of changes) {
    // These searches also fill the cache with the former state, which the change then has to
    // invalidate. The text is part of the comparison so that a failure shows which change it
    // concerns.
    expect([former, (await find(former)).length, (await find(now)).length]).toEqual([former, 1, 0]);
    await change();
    expect([now, (await find(former)).length, (await find(now)).length]).toEqual([now, 0, 1]);
  }
});

test('all members receive only what they may see, also after a change of rights', async () => {
  // Caches Grace's result while she may still see the genre, so that the restriction has to take
  // effect on rows already in memory.
  expect(await find('Gothic')).toEqual(['Prometheus']);
  const elementRestrictions = { mode: 'DENY_LIST', elementIds: [books.byName.Genre.id] };
  await ask(ada, 'PUT', `${books.path}/accesses/${access.id}`, { elementRestrictions });
  // The same filter gives different results for the two users: Ada still finds the book by its
  // genre, while Grace no longer does.
  expect([await find('Gothic', ada), await find('Gothic')]).toEqual([['Prometheus'], []]);
});

test('a filter does not find a change that was rolled back', async () => {
  const { Prometheus: book } = await books.byTitle();
  const identifiers = { listId: books.id, uuid: book.uuid };
  // The second action names a random uuid that no entry has, so it fails and the first one, valid
  // by itself, must be undone with it.
  const actions = [
    { action: 'UPDATE_LIST_ENTRY', identifiers, payload: { [books.title]: 'Dracula' } },
    { action: 'UPDATE_LIST_ENTRY', identifiers: { ...identifiers, uuid: crypto.randomUUID() }, payload: { [books.title]: 'Nothing' } },
  ];
  // Caches the empty result first. The search after the rollback must give the same, and the old
  // title must still be found.
  expect(await find('Dracula')).toEqual([]);
  expect((await grace.request('POST', '/api/v1/actions', { actions })).status).toBeGreaterThanOrEqual(400);
  expect([await find('Dracula'), await find('Prometheus')]).toEqual([[], ['Prometheus']]);
});

test('after every type of change, a cached page equals a new one', async () => {
  const list = await makeList(ada, [{ name: 'Pages', elementcategory: 2 }]);
  const { Title: title, Pages: pages } = list.byName;
  const withPages = (count: number | null) => ({ [`${pages.uuid}_number`]: count });
  for (const [name, count] of Object.entries({ Emma: 30, Persuasion: 20, Villette: 50, Shirley: 40 }))
    await list.add(name, withPages(count));
  // Taken before the writes, so the ids of Emma and Villette stay available after those entries
  // are deleted.
  const entries = await list.byTitle();
  const pathOf = (name: string) => `${list.path}/entries/${entries[name].id}`;

  // With a limit of 25, Persuasion (20 pages) is outside at first and enters with 60, while
  // Villette leaves when its number is emptied.
  const filter = { AND: { TERMS: [{ elementId: pages.id, modus: 'greater_or_equal', numberFrom: 25 }] } };
  // Three orders, each without and with the filter, give six sources. The first one, by descending
  // pages without a filter, is the one checked after each write.
  const sources = [[{ elementId: pages.id, direction: 'desc' }], [{ column: 'sortOrder' }], [{ elementId: title.id }]].flatMap((orderBy) =>
    [null, filter].map((given) => ({ listId: list.id, orderBy, filter: given })),
  );
  const load = () => Promise.all(sources.map((source) => ask(ada, 'POST', 'users/me/entries', { sources: [source] })));

  // Fills the cache before the first write, so that the writes have to update existing rows and
  // orders.
  await load();
  // The second item repeats the uuid of Shirley, so the first must not appear in the list either.
  const refused = [{ uuid: uuid(), [list.title]: 'Refused' }, { uuid: entries.Shirley.uuid }];
  // Each write builds on the previous ones and comes with the titles expected afterwards. For
  // example, Persuasion rises from 20 to 60 pages in the last one and moves between Middlemarch
  // (80) and Shirley (40).
  const writes: [longestFirst: string, write: () => Promise<unknown>][] = [
    ['Villette Shirley Emma Persuasion', () => ask(ada, 'PUT', pathOf('Emma'), withPages(35))],
    ['Shirley Emma Persuasion Villette', () => ask(ada, 'PUT', pathOf('Villette'), withPages(null))],
    ['Shirley Emma Persuasion Villette', () => ask(ada, 'PUT', `${pathOf('Emma')}/reorder`, { shouldBeLastInGroup: true })],
    ['Shirley Persuasion Villette', () => ask(ada, 'DELETE', pathOf('Emma'))],
    ['Shirley Persuasion Villette', () => ada.request('POST', `/api/v1/${list.path}/entries-bulk`, refused)],
    ['Shirley Emma Persuasion Villette', () => ask(ada, 'PUT', `${pathOf('Emma')}/restore`)],
    ['Middlemarch Shirley Emma Persuasion Villette', () => list.add('Middlemarch', withPages(80))],
    ['Middlemarch Shirley Emma Persuasion', () => ask(ada, 'DELETE', pathOf('Villette'))],
    ['Middlemarch Shirley Emma Persuasion', () => ask(ada, 'DELETE', `${list.path}/deprecated-entries/${entries.Villette.id}`)],
    ['Middlemarch Persuasion Shirley Emma', () => ask(ada, 'PUT', pathOf('Persuasion'), withPages(60))],
  ];
  for (const [longestFirst, write] of writes) {
    await write();
    const [{ listEntries }] = await load();
    expect(listEntries.map(({ displayString }: { displayString: string }) => displayString).join(' ')).toBe(longestFirst);
  }
  // Holds all six pages as the successive updates left them. Comparing them with rebuilt ones also
  // covers the five sources that the loop does not check.
  const cached = await load();
  // after a change to a user, all rows are rebuilt
  await ask(ada, 'PUT', 'users/me/changeProfile', { fullname: 'Byron' });
  expect(await load()).toEqual(cached);
});
