/*
 * Checks how new entries and subentries are shown before the response, what is sent, and what the
 * response changes. The states come from makeTree and holdLists, and drawTree writes the result in
 * the same notation, in which 1(2,3),4 means that 2 and 3 are subentries of 1. Each test runs an
 * action once through tryAction and then inspects the trial: shown and events belong to the time
 * before the response, merged and mergeEvents to the time after it.
 */
import { describe, expect, it } from 'vitest';
import { TavrinErrorCodes } from '../../../shared/errorCodes';
import type { ListElement } from '../../../shared/records';
import { makeElement, makeEntry, makeUuid, oneElementOfEachType } from '../../../shared/testing/listFixture';
import { brief, drawTree, entriesIn, formatEvents, holdLists, makeTree, uuidOf } from '../entryRoutines/testing';
import { tryAction } from '../testing';

/**
 * Values in an entry have keys that start with the uuid of their field, so the tests need the
 * uuids to build payloads.
 */
const textfield = makeElement('Textfield').uuid;
const subentries = makeElement('Subentries').uuid;
const identifiers = { listId: 1, uuid: uuidOf(9) };
/**
 * The text differs from the one in the payloads, which makes it visible whether a value comes from
 * the client or from the response.
 */
const server = (id: number, values = {}) => makeEntry(id, { Textfield_text: 'From the service', ...values });

describe('new entries', () => {
  // Contains more than may be sent: a search text, a display string and the id of a different
  // list.
  const prototype = {
    [`${textfield}_text`]: 'Milk',
    [`${textfield}_searchText`]: 'Milk',
    displayString: 'Milk',
    listId: 3,
    created_at: 'now',
  };
  // What must remain of the prototype in the request, together with the uuid from the identifiers.
  const sent = { uuid: uuidOf(9), created_at: 'now', [`${textfield}_text`]: 'Milk' };

  it.each([
    ['CREATE_LIST_ENTRY', prototype, 'lists/1/entries'],
    ['SUBMIT_LIST_ENTRY_FORM', { entry: prototype, formViewId: 4 }, 'lists/1/forms/4/entries'],
  ] as const)('%s', async (name, payload, url) => {
    // Entry 1 stands at -2, the lowest place, so the new entry must get -3.
    const entries = makeTree('1,2(3)', { 1: { sortOrder: -2 } });
    // The form action wraps the entry and names the form in its URL. Apart from this, both actions
    // must behave alike.
    const trial = await tryAction(name, { identifiers, payload, before: holdLists({ entries }), response: server(9, { id: 90 }) });

    // The list 1 of the identifiers wins over the list 3 of the prototype. The display string,
    // which is not sent, is available locally.
    expect(brief(trial.response)).toMatchObject({ listId: 1, displayString: 'Milk', Textfield_text: 'Milk', sortOrder: -3 });
    // the entry comes last until the response arrives, so that no other position changes
    expect(drawTree(trial.shown)).toBe('1,2(3),9');
    expect(formatEvents(trial.events)).toEqual(['added 9']);
    expect(trial.requests).toEqual([{ method: 'post', url, body: sent, isSilent: false }]);
    // The numeric id is known only from the response, whereas the uuid is the same before and
    // after it.
    expect(trial.merged.entriesPerList[1][uuidOf(9)].id).toBe(90);
    expect(formatEvents(trial.mergeEvents)).toEqual(['added 9']);
    expect(trial.undo).toMatchObject({ action: 'DEPRECATE_LIST_ENTRY', identifiers, payload: { deprecated_at: expect.any(String) } });
    expect(trial.message).toEqual({ translateId: 'STORE.ERROR_MESSAGES.CREATE_ENTRY_FAILED', translateValues: { displayString: 'Milk' } });
  });

  it('is named by its title in a message, also if the list is not on this device', async () => {
    // There is no state here, so the title can only be derived from the text value in the payload.
    const { message } = await tryAction('CREATE_LIST_ENTRY', { identifiers, payload: { x_text: 'Milk' }, response: () => [] });
    expect(message).toMatchObject({ translateValues: { displayString: 'Milk' } });
  });

  // The columns are the places of the present entries, the requested place, the user's setting and
  // the result. 'highest' gives 7 + 1 = 8, and without any wish the result is 5 - 1 = 4. A request
  // wins over the setting, and a number is taken as it is. null and 'x' do not count as places,
  // but 0 does, hence -1 in the last row.
  it.each([
    ['from the user’s setting', [5, 7], undefined, 'highest', 8],
    ['above the first one otherwise', [5, 7], undefined, undefined, 4],
    ['as asked for', [5, 7], 'highest', 'lowest', 8],
    ['as given', [5, 7], 12.5, undefined, 12.5],
    ['at the start of an empty list', [], 'highest', undefined, 1],
    ['as in an empty list where no entry has one', [null, 'x'], 'lowest', undefined, 1],
    ['above the second entry of a list, which stands at 0', [1, 0], undefined, undefined, -1],
  ])('is added at the correct place %s', async (_case, places, sortOrder, setting, expected) => {
    // Every entry is marked as removed, which proves that such entries still take part in the
    // calculation.
    const entries = places.map((place, index) => makeEntry(index + 1, { sortOrder: place, deprecated_at: 'removed ones count' }));
    const before = holdLists({ entries });
    before.currentUser = { id: 7, settings: { defaultSortOrderForNewEntries: setting } } as any;
    const { response, requests } = await tryAction('CREATE_LIST_ENTRY', {
      identifiers,
      payload: { sortOrder },
      before,
      response: server(9),
    });
    // The number is calculated only for the display. The request repeats what was asked for, be it
    // 'highest', 12.5 or undefined.
    expect([response.sortOrder, requests[0].body.sortOrder]).toEqual([expected, sortOrder]);
  });

  it('gets default values, and the titles of referenced entries', async () => {
    // Two fields need more than the fixture offers: Categories gets the default category 3 with
    // its name, and References gets the list 2 as its target.
    const elements = oneElementOfEachType.map((element): ListElement => {
      const predefinedCategories = [{ id: 3, name: 'Three' }] as any;
      if (element.name === 'Categories') return { ...element, businessData: { categories: [3] }, elementData: { predefinedCategories } };
      return element.name === 'References' ? { ...element, elementData: { childList: { id: 2 } as any } } : element;
    });
    // Translates readable names such as Persons_persons into real keys. makeEntry converts the
    // name, and the last key of its result is taken, which works as long as it adds the given
    // values after its own.
    const payload = Object.fromEntries(
      Object.entries({ Persons_persons: [7, 8], References_references: [uuidOf(5), uuidOf(6)], Dependencies_references: [uuidOf(1)] }).map(
        ([key, value]) => [Object.keys(makeEntry(0, { [key]: 0 })).at(-1) as string, value],
      ),
    );
    // Entry 5 is held in list 2, but entry 6 is not, so both outcomes of looking up a reference
    // occur.
    const before = holdLists({ elements, entries: [makeEntry(1)] }, { id: 2, entries: [makeEntry(5, { listId: 2, Number_number: 4 })] });
    const { response } = await tryAction('CREATE_LIST_ENTRY', { identifiers, payload, before, response: server(9) });
    // Each field with ids gets a second value ending in _sort with the details to show. Person 8
    // and entry 6 are not held, so they get a placeholder and a mark instead of being left out.
    expect(brief(response)).toMatchObject({
      Categories_categories: [3],
      Categories_categories_sort: [{ id: 3, name: 'Three' }],
      Persons_persons_sort: [
        { id: 7, username: 'ada', displayname: 'Ada' },
        { id: 8, displayname: 'User not cached', initials: '' },
      ],
      References_references_sort: [
        { id: 5, uuid: uuidOf(5), listId: 2, deprecated_at: null },
        { uuid: uuidOf(6), listId: 2, ACCESS_DENIED: true },
      ],
      Dependencies_references_sort: [{ uuid: uuidOf(1) }],
      Dependencies_tags: {},
    });
  });

  it('loads unknown fields first, and shows nothing until then', async () => {
    // Answers the request for the fields and the one for the entry differently, as both occur in
    // one trial.
    const respond = ({ method }: any) => (method === 'get' ? oneElementOfEachType : server(9));
    for (const [name, payload] of [
      ['CREATE_LIST_ENTRY', prototype],
      ['SUBMIT_LIST_ENTRY_FORM', { entry: prototype, formViewId: 4 }],
    ] as const) {
      // An empty set of fields counts as not loaded, so nothing can be shown in advance.
      const trial = await tryAction(name, { identifiers, payload, before: holdLists({ elements: [] }), response: respond });
      expect(trial.isPossible).toBe(false);
      // The order matters: the fields must arrive before the entry is sent. The body is then the
      // same as with fields that were known from the start.
      expect(trial.requests.map(({ url }) => url)).toEqual(['lists/1/elements', expect.stringContaining('entries')]);
      expect(trial.requests[1].body).toEqual(sent);
    }
  });

  it('keeps the values of unknown fields', async () => {
    // Only the Number field is held, so the text belongs to a field that the client does not know.
    // It must be sent all the same, or the user's input would be lost.
    const held = holdLists({ elements: oneElementOfEachType.filter(({ name }) => name === 'Number') });
    const trial = await tryAction('CREATE_LIST_ENTRY', { identifiers, payload: prototype, before: held, response: server(9) });
    expect(trial.requests[0].body).toMatchObject(sent);
  });

  it.each([true, false])('uses the entry that an earlier attempt has created, if the user can read it: %s', async (mayRead) => {
    // The creation fails because the entry exists, so the action has to ask for it. That second
    // request either returns the entry or is refused.
    const respond = ({ method }: any) => {
      if (method === 'post') throw TavrinErrorCodes.RESOURCE_ALREADY_EXISTS;
      if (!mayRead) throw TavrinErrorCodes.FORBIDDEN;
      return server(9);
    };
    const trial = await tryAction('CREATE_LIST_ENTRY', { identifiers, payload: {}, before: holdLists({}), response: respond });
    // Neither outcome counts as an error. If the entry may not be read, the action succeeds
    // without one.
    expect([trial.requests[1].url, trial.error]).toEqual([`lists/1/entries/${uuidOf(9)}`, undefined]);
    expect(trial.saved?.uuid).toBe(mayRead ? uuidOf(9) : undefined);
  });

  it('CREATE_LIST_ENTRIES_BULK adds the entries after the last one', async () => {
    // Both entries ask for the place 'lowest', which is sent unchanged but does not decide where
    // they are shown.
    const created = [8, 9].map((id) => ({ uuid: uuidOf(id), sortOrder: 'lowest', [`${textfield}_text`]: `New ${id}` }));
    const trial = await tryAction('CREATE_LIST_ENTRIES_BULK', {
      identifiers: { listId: 1 },
      payload: { entries: created },
      before: holdLists({ entries: makeTree('1,2', { 2: { sortOrder: 7 } }) }),
      response: [server(8), server(9)],
    });
    // The last entry stands at 7, so the new ones get 8 and 9 in the order of the payload.
    expect(entriesIn(trial.shown, ['displayString', 'sortOrder'])).toMatchObject({ 8: ['New 8', 8], 9: ['New 9', 9] });
    expect([drawTree(trial.shown), formatEvents(trial.events)]).toEqual(['1,2,8,9', ['added 8,9']]);
    // The two present entries and the two new ones.
    expect(Object.keys(trial.response)).toHaveLength(4);
    expect(trial.requests).toEqual([{ method: 'post', url: 'lists/1/entries-bulk', body: created, isSilent: false }]);
    expect(entriesIn(trial.merged, ['Textfield_text'])).toMatchObject({ 8: 'From the service', 9: 'From the service' });
    expect(formatEvents(trial.mergeEvents)).toEqual(['added 8,9']);
    // One undo covers both entries, so they are not taken back one by one.
    expect(trial.undo).toEqual({
      action: 'DEPRECATE_LIST_ENTRIES',
      identifiers: { listId: 1 },
      payload: { listEntryUuids: [uuidOf(8), uuidOf(9)] },
    });
  });
});

describe('subentries', () => {
  const parent = { listId: 1, uuid: uuidOf(1) };
  // A function, so that each trial starts from a fresh state.
  const family = () => holdLists({ entries: makeTree('1(2,3),4') });

  // undefined and null differ: without an anchor, the subentry comes last and the URL has no
  // query, while null puts it first and is sent as the word null. Entry 4 is not a subentry of 1,
  // so the new one comes first, but the anchor is still sent.
  it.each([
    ['last', undefined, '', '1(2,3,9),4'],
    ['first', null, '?beforeAnchorUuid=null', '1(9,2,3),4'],
    ['behind one', uuidOf(2), `?beforeAnchorUuid=${uuidOf(2)}`, '1(2,9,3),4'],
    ['first when the one before is not there', uuidOf(4), `?beforeAnchorUuid=${uuidOf(4)}`, '1(9,2,3),4'],
  ])('CREATE_SUBENTRY: %s', async (_case, beforeAnchorUuid, query, expected) => {
    // listId and displayString are needed for the display only and must not appear in the request.
    const subentry = { uuid: uuidOf(9), listId: 1, displayString: 'New', [`${textfield}_text`]: 'New' };
    const response = { parentEntry: makeTree('1(2,3,9)')[0], subentry: server(9) };
    const trial = await tryAction('CREATE_SUBENTRY', {
      identifiers: parent,
      payload: { subentry, listElementUuid: subentries, beforeAnchorUuid },
      before: family(),
      response,
    });
    // The failure is compared together with the tree, so that an error in the immediate update is
    // reported with its own message.
    expect([trial.failure, drawTree(trial.shown)]).toEqual([undefined, expected]);
    // The link has two sides: the parent lists the subentry, and the subentry names its parent and
    // is marked as connected.
    expect(entriesIn(trial.shown, ['Subentries_connected', 'Subentries_parents'])[9]).toEqual([true, [uuidOf(1)]]);
    expect([trial.response.parentEntry.uuid, trial.response.subentry.displayString]).toEqual([uuidOf(1), 'New']);
    expect(trial.events.length).toBe(2);
    expect(trial.requests).toEqual([
      {
        method: 'post',
        url: `lists/1/entries/${uuidOf(1)}/elements/${subentries}/subentries${query}`,
        body: { uuid: uuidOf(9), [`${textfield}_text`]: 'New' },
        isSilent: false,
      },
    ]);
    expect(formatEvents(trial.mergeEvents)).toEqual(['changed 1', 'added 9']);
    expect(trial.undo?.identifiers).toEqual({ listId: 1, uuid: uuidOf(9) });
  });

  // A depth counts from 1 below the parent and can exceed the one before by at most 1. In [5,3,2],
  // the 5 becomes 1 and the 3 becomes 2, so 8 and 9 both belong to 7. A missing depth or 0 counts
  // as 1, which is why 8 stands beside 7 in the rows with these values.
  it.each([
    [[undefined, 2, 2], '1(2,3,7(8,9)),4'],
    [[5, 3, 2], '1(2,3,7(8,9)),4'],
    [[1, undefined, 3], '1(2,3,7,8(9)),4'],
    [[1, 2, 3], '1(2,3,7(8(9))),4'],
    [[1, 0, 2], '1(2,3,7,8(9)),4'],
  ])('CREATE_SUBENTRIES_BULK: depths %j', async (depths, expected) => {
    // The entries get the ids 7, 8 and 9. An undefined depth is left out altogether, as a caller
    // without a depth would do.
    const subentryWrappers = depths.map((targetDepth, index) => ({
      entry: { uuid: uuidOf(7 + index), displayString: 'New' },
      ...(targetDepth !== undefined && { targetDepth }),
    }));
    const trial = await tryAction('CREATE_SUBENTRIES_BULK', {
      identifiers: parent,
      payload: { subentryWrappers, listElementUuid: subentries },
      before: family(),
      response: { parentEntry: makeTree('1(2,3,7)')[0], subentries: [7, 8, 9].map((id) => server(id)) },
    });
    expect([trial.failure, drawTree(trial.shown)]).toEqual([undefined, expected]);
    // The result lists the subentries in the order of the payload, however deep they are nested.
    expect(trial.response.subentries.map(({ uuid }: any) => uuid)).toEqual([7, 8, 9].map(uuidOf));
    expect(trial.requests[0].url).toBe(`lists/1/entries/${uuidOf(1)}/elements/${subentries}/subentries-bulk`);
    // The corrected depth is sent, not the given one: the first subentry has 1 even where the row
    // says 5 or nothing.
    expect(trial.requests[0].body[0]).toEqual({ targetDepth: 1, entry: { uuid: uuidOf(7) } });
    expect(formatEvents(trial.mergeEvents)).toEqual(['changed 1', 'added 7', 'added 8', 'added 9']);
    expect(trial.undo?.payload).toEqual({ listEntryUuids: [7, 8, 9].map(uuidOf) });
  });

  it('can be added to an entry that is itself new', async () => {
    // Entry 1 has no subentries yet, so its list of references has to be created rather than
    // extended.
    const trial = await tryAction('CREATE_SUBENTRY', {
      identifiers: parent,
      payload: { subentry: { uuid: uuidOf(9), listId: 1 }, listElementUuid: subentries },
      before: holdLists({ entries: [makeEntry(1)] }),
      response: { parentEntry: makeEntry(1), subentry: server(9) },
    });
    expect([trial.failure, entriesIn(trial.shown, ['Subentries_references'])[1]]).toEqual([undefined, [uuidOf(9)]]);
  });

  it('the error message says what is missing', async () => {
    // The subentry lacks its listId, and the field is not one of those held. The failure must name
    // the missing property.
    const payload = { subentry: { uuid: uuidOf(9) }, listElementUuid: makeUuid(99) };
    const trial = await tryAction('CREATE_SUBENTRY', { identifiers: parent, payload, before: family() });
    expect(trial.failure).toMatchObject({ message: 'CREATE_SUBENTRY: subentry.listId is required for the optimistic update.' });
  });
});
