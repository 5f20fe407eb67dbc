/*
 * Draws the grouped list and the line for adding entries in a real browser, with the services
 * around them replaced, and checks what the user sees and what is dispatched to the store.
 * showList answers page requests from an array and records them, while showAddLine draws the input
 * alone. Both build on makeKit and leave their clean-up in a shared variable that runs after each
 * test. Most results arrive some turns later, so the tests poll, and the helpers run a digest
 * before they read the page.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { ObservableValue } from '../../binding/observableValue';
import '../../ui/gridVirtualizer/later';
import '../../collection/collectionService';
import '../../collection/views/displayString';
import '../../collection/selection/selectedEntries';
import '../../controls/controlService';
import '../../controls/dateControlService';
import '../../controls/multilineTextService';
import '../../shell/apps';
import '../../ui/widgets/choices';
import '../../ui/widgets/files/tavrinFileDragAndDrop';
import '../../ui/widgets/inlineEdit/later';
import '../../ui/widgets/dynamicInput/later';
import '../../ui/widgets/inputs';
import '../../ui/widgets/scrollpane';
import '../../ui/dragAndDrop';
import '../../ui/shortcuts';
import './index';
import { draw, sendEvent } from '../../framework/testing';
import type { ListEntry } from '../../shared/records';
import { makeElement, makeEntry, makeUuid } from '../../shared/testing/listFixture';
import { cardKit, list } from '../testing/cardKit';

/**
 * Holds the clean-up of the last drawing only, so a test should draw once.
 */
let release = () => {};
afterEach(() => release());

const title = makeElement('Textfield', { name: 'Title' });
const workspaces = [{ id: 5, name: 'Household', lists: [list] }];
/**
 * Parameters of the opened dialogs. The array outlives a test, so a test that reads it has to
 * empty it first.
 */
const dialogs: object[] = [];

/**
 * Services in provide come last and replace a default of the same name as a whole, without merging
 * their members.
 */
function makeKit(provide = {}) {
  // The second list has the UUID by which the navigation target in the drag test is found.
  const cache = {
    workspaces$: ObservableValue(workspaces),
    allWorkspaces$: ObservableValue(workspaces),
    lists$: ObservableValue([list, { ...list, id: 2, uuid: 'other' }]),
  };
  return cardKit([title], {
    WorkspacesAndListsLiveCache: cache,
    SharedAppLogic: { getEntryInterpolateParamsForList: () => ({ entryType: 'generic' }) },
    MobileStateTransitionService: { inProgress$: ObservableValue(false) },
    NavigationBarParameterService: { primaryScrollTop$: ObservableValue(0) },
    TavrinUiDialogService: {
      openDialogContainers$: ObservableValue([]),
      dockModes: { outerLeft: 'outerLeft', none: 'none' },
      getDockSettingsForKey: () => ({}),
      getWidthForDockMode: () => 0,
    },
    ListModelService: {
      // The title has no counterpart in the target list. Moving an entry with a title value
      // therefore has to ask first, while an entry without one can move at once.
      getListElementMapSuggestions: async () => ({
        suggestionsMap: { [title.uuid]: null },
        confirmedElements: [],
        sourceListElements: [title],
        targetListElements: [],
      }),
    },
    tavrinLazyLoad: { makeDialog: () => async (parameters: object) => ({ open: () => dialogs.push(parameters) }) },
    TavrinConfirmService: { confirmAsBoolean: () => Promise.resolve(true) },
    ToastService: { create: vi.fn(() => ({ dismiss: vi.fn() })) },
    ...provide,
  });
}

/**
 * Draws the list with entries as the whole content of the server. The values extend or replace the
 * scope's defaults, so a test can pass its own filter or grouping function under the name that its
 * attributes use.
 */
async function showList(entries: ListEntry[], attributes = '', values: Record<string, unknown> = {}) {
  const kit = makeKit();
  const store = kit.injector.get('TavrinStore') as any;
  const questions: { skip: number; limit: number }[] = [];
  // Answers with the requested slice but the full total, which lets the list know of entries that
  // it has not loaded. Requests are recorded before they can be refused, so failed ones count too.
  store.globalEntries = () => ({
    load({ skip, limit }: { skip: number; limit: number }) {
      questions.push({ skip, limit });
      if (values.isOutOfReach) return Promise.reject(new Error('out of reach'));
      return Promise.resolve({ filteredTotal: entries.length, listEntries: entries.slice(skip, skip + limit) });
    },
  });
  const drawn = draw(
    kit.injector,
    `<div style="height: 400px; width: 600px; display: flex">
      <tavrin-grouped-list-entries lists="lists$" filter="filter" filter-dependencies="dependencies$" order-by="orderBy" ${attributes}>
      </tavrin-grouped-list-entries></div>`,
    {
      lists$: ObservableValue([list]),
      filter: {},
      dependencies$: ObservableValue(0),
      orderBy: [{ column: 'sortOrder', direction: 'asc' }],
      addItemControlConfig$: ObservableValue({ showListSelection: false }),
      ...values,
    },
  );
  release = drawn.release;
  // Card headings and group titles in the order of the page. Only drawn rows are included, so for
  // a long list this is a small part of the entries.
  const texts = () => {
    drawn.digest();
    return drawn.element
      .find('.tavrin-badge-heading, .tavrin-grouped-list-entries__group-title')
      .toArray()
      .map(({ textContent }) => textContent.trim());
  };
  return { ...kit, ...drawn, questions, texts };
}
/**
 * Ids start at 1 and the sort order at 0, so the second name gets id 2 and sort order 1.
 */
const named = (...names: string[]) => names.map((displayString, index) => makeEntry(index + 1, { displayString, sortOrder: index }));

test('entries are shown in groups, and follow the store', async () => {
  // Names of up to three letters form the first group: Oil is short, Bread and Milk are long.
  const groupBy = ({ listEntry }: { listEntry: ListEntry }) => {
    const isLong = listEntry.displayString.length > 3;
    return { id: isLong ? 'long' : 'short', title: isLong ? 'Long' : 'Short', sortOrder: isLong ? 1 : 0 };
  };
  const { texts, change } = await showList(named('Bread', 'Oil', 'Milk'), 'group-by="groupBy({ listEntry: listEntry })"', { groupBy });
  await expect.poll(texts).toEqual(['Short', 'Oil', 'Long', 'Bread', 'Milk']);
  change({
    added: [makeEntry(9, { displayString: 'Tea', sortOrder: -1 })],
    changed: [makeEntry(1, { displayString: 'Rye', sortOrder: 5 })],
    removed: [makeEntry(3)],
  });
  // Tea sorts first with -1, then Oil with 1. Bread has become Rye, which is short and moves to
  // the end with 5. Without Milk the long group is empty, and its title goes too.
  await expect.poll(texts).toEqual(['Short', 'Tea', 'Oil', 'Rye']);
});

test('a tagged entry that moves while other tagged entries are being loaded stays in the list', async () => {
  const [bread, milk, oil] = named('Bread', 'Milk', 'Oil');
  // The filter asks for tagged entries, so the list has to load entries that get a tag. This test
  // holds those responses back to let a change arrive between them.
  const { texts, change, injector } = await showList([bread, milk, oil], '', { filter: { AND: { TERMS: [{ type: 'userTags' }] } } });
  await expect.poll(texts).toEqual(['Bread', 'Milk', 'Oil']);
  const store = injector.get('TavrinStore') as any;
  const { entries } = store;
  const responses = new Map<number, (entry: ListEntry) => void>();
  const loadEntryUsingAllId = ({ listEntryAllId: id }: { listEntryAllId: number }) =>
    new Promise<ListEntry>((resolve) => responses.set(id, resolve));
  // Replaces one method and keeps the others, so that each response waits until the test resolves
  // it by id.
  store.entries = () => ({ ...entries(), loadEntryUsingAllId });
  const assignments = [bread, milk].map(({ id }) => ({ listId: 1, listEntryId: id, tagIds: [1] }));
  (injector.get('TavrinUserTagsService').tagAssignments$ as any).setValue(assignments);
  await expect.poll(() => responses.size).toBe(2);
  responses.get(bread.id)?.(bread);
  // Gives the response for Bread a turn before the change, while the one for Milk is still open.
  await Promise.resolve();
  change({ changed: [{ ...bread, sortOrder: 5 }] });
  responses.get(milk.id)?.({ ...milk, sortOrder: 9 });
  // The order follows from 2 for Oil, 5 for Bread and 9 for Milk. Bread must keep the 5 from the
  // change, although its earlier response said 0.
  await expect.poll(texts).toEqual(['Oil', 'Bread', 'Milk']);
});

test('a field that is added while the list is shown can be used for its groups', async () => {
  // The group title is the number of fields, which makes it visible when the groups are computed
  // again.
  const groupBy = ({ listElements }: { listElements: unknown[] }) => ({ id: 1, title: `${listElements.length}` });
  const attributes = 'group-by="groupBy({ listElements: listElements })"';
  const { texts, changeFields } = await showList(named('Bread'), attributes, { groupBy });
  await expect.poll(texts).toEqual(['1', 'Bread']);
  changeFields([title, makeElement('Number')]);
  await expect.poll(texts).toEqual(['2', 'Bread']);
});

test('a list that fails to load is not shown as empty, and its message disappears with it', async () => {
  // The refused request is logged as an error, which is expected here.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { element, digest, injector, scope } = await showList([], '', { isOutOfReach: true });
  const isShown = (part: string) => {
    digest();
    return element.find(`.tavrin-grouped-list-entries__${part}`).length > 0;
  };
  await expect.poll(() => isShown('scroll-container')).toBe(true);
  const toasts = vi.mocked(injector.get('ToastService').create).mock.results;
  // An empty list would show the placeholder. After a failure there must be one message instead,
  // since nobody knows whether the list has entries.
  expect([isShown('placeholder'), toasts.length]).toEqual([false, 1]);
  scope.$destroy();
  expect(toasts[0].value.dismiss).toHaveBeenCalled();
  vi.restoreAllMocks();
});

test("the host's card settings are passed to the cards", async () => {
  const { element, texts } = await showList(named('Bread'), 'badge-config="{ openAsModal: true, checkboxMode: \'round\' }"');
  await expect.poll(texts).toEqual(['Bread']);
  // The mode is a plain attribute of the card, so it is read from its attributes, while the modal
  // setting is a value on its scope.
  const { openAsModal, attributes } = (element.find('.tavrin-badge') as any).isolateScope();
  expect([openAsModal, attributes.checkboxMode]).toEqual([true, 'round']);
});

test('a long list is drawn and loaded in part, and more as the user scrolls', async () => {
  const entries = named(...Array.from({ length: 2000 }, (_, index) => `Entry ${index + 1}`));
  const { texts, element, questions } = await showList(entries);
  await expect.poll(texts).toContain('Entry 1');
  const [pane] = element.find('.tavrin-grouped-list-entries__scroll-container');
  // The pane has room for all 2000 rows although 250 are loaded. Those alone would have to be more
  // than 300 pixels high each to reach this height.
  await expect.poll(() => pane.scrollHeight).toBeGreaterThan(2000 * 38);
  expect(texts().length).toBeLessThan(80);
  expect(questions).toEqual([{ skip: 0, limit: 250 }]);
  pane.scrollTop = pane.scrollHeight;
  await expect.poll(texts).toContain('Entry 2000');
  expect(texts().length).toBeLessThan(80);
  // The jump must load the end directly. Going through all 2000 entries in pages of 250 would take
  // eight requests.
  expect(questions.length).toBeLessThan(5);
});

test('rows come into view even if thousands of entries before them have no group', async () => {
  const entries = named(...Array.from({ length: 6000 }, (_, index) => `Entry ${index + 1}`));
  // Entries without a group get no row, so the first row belongs to entry 5501.
  const groupBy = ({ listEntry }: { listEntry: ListEntry }) => (listEntry.id > 5500 ? { id: 1 } : undefined);
  const { texts, questions } = await showList(entries, 'group-by="groupBy({ listEntry: listEntry })"', { groupBy });
  await expect.poll(texts).toContain('Entry 5501');
  // At 250 entries per request, entry 5501 would come with the 23rd. The limit holds because pages
  // grow while no rows come into view.
  expect(questions.length).toBeLessThan(10);
});

test('the arrow keys select entries, and move the focus to the row for adding entries', async () => {
  const { texts, element, injector, digest } = await showList(
    named('One', 'Two', 'Three'),
    'add-item-control-config="addItemControlConfig$"',
  );
  await expect.poll(texts).toEqual(['One', 'Two', 'Three']);
  const selection = injector.get('CollectionServiceSelectedEntries');
  // Returns the numbers of the selected entries after the key. The UUID of entry 3 ends in 1003,
  // so its last four digits minus 1000 give 3.
  const press = async (key: string) => {
    await userEvent.keyboard(`{${key}}`);
    digest();
    return selection.getSelectedListEntryUuids({ listId: 1 }).map((uuid) => Number(uuid.slice(-4)) - 1000);
  };
  const input = () => element.find('.tavrin-add-item-control .tavrin-ui-dynamic-input')[0];
  await expect.poll(input).toBeTruthy();
  // the key listeners are set up one turn after the list has loaded
  await expect.poll(() => press('ArrowDown')).toEqual([1]);
  expect(await press('End')).toEqual([3]);
  // Home stops at the first entry, and only a further step up leaves the entries for the input,
  // which also clears the selection.
  expect(await press('Home')).toEqual([1]);
  expect(await press('ArrowUp')).toEqual([]);
  expect(document.activeElement).toBe(input());
  await expect.poll(() => press('ArrowDown')).toEqual([1]);
  expect(document.activeElement).not.toBe(input());

  // From here on the selected UUIDs mean exceptions, so an arrow key must leave the selection as
  // it is.
  selection.setSelectAllFlag({ listId: 1, selectAll: true });
  await press('ArrowDown');
  expect(selection.getSelectAllFlag({ listId: 1 })).toBe(true);
});

/**
 * A point 50 pixels from the left edge of the row. The share is the part of its height: 0.1 is
 * near the top and 0.9 near the bottom.
 */
const middle = (row: HTMLElement, share = 0.5) => {
  const box = row.getBoundingClientRect();
  return { clientX: box.left + 50, clientY: box.top + box.height * share };
};
/**
 * The events have to bubble, because the listeners may sit on the pane or the document and not on
 * the target itself.
 */
const send = (target: EventTarget, type: string, point: object) =>
  target.dispatchEvent(
    new PointerEvent(type, {
      bubbles: true,
      cancelable: true,
      pointerId: 1,
      isPrimary: true,
      pointerType: 'mouse',
      button: 0,
      buttons: 1,
      ...point,
    }),
  );

/**
 * Drags by row index, counted from 0. It aims at the lower part of the target row when moving down
 * and at the upper part when moving up, so the entry lands beyond that row. A short move of 12
 * pixels comes before the jump to the target, and moves go to the document because the pointer
 * leaves the row.
 */
function drag(element: JQLite, from: number, to: number) {
  const rows = element.find('.tavrin-grouped-list-entries__row').toArray() as HTMLElement[];
  const end = middle(rows[to], from < to ? 0.9 : 0.1);
  send(rows[from].querySelector('.tavrin-badge-heading')!, 'pointerdown', middle(rows[from]));
  send(document, 'pointermove', { ...middle(rows[from]), clientY: middle(rows[from]).clientY + 12 });
  send(document, 'pointermove', end);
  send(document, 'pointermove', end);
  send(document, 'pointerup', end);
}

// The pair holds the row indexes for the drag, and the anchor is the index of the entry that will
// precede the dropped one. Dragging 0 to 2 expects the UUID for 1003, the third entry. Null means
// that nothing precedes it.
test.each([
  ['below the second', 1, [0, 2], 2],
  ['to the top', 2, [2, 0], null],
])('an entry is dropped %s', async (_name, _item, [from, to], anchor) => {
  const { texts, element, dispatched } = await showList(named('One', 'Two', 'Three', 'Four'), 'allow-drag-and-drop');
  await expect.poll(texts).toEqual(['One', 'Two', 'Three', 'Four']);
  drag(element, from, to);
  await expect
    .poll(() => dispatched)
    .toEqual([
      {
        name: 'reorder',
        identifiers: { listId: 1, uuid: makeUuid(1001 + from) },
        payload: { beforeAnchorUuid: anchor === null ? null : makeUuid(1001 + anchor) },
      },
    ]);
});

test('dragging is disabled while a title is edited or the page is being left, and enabled again if the navigation is rejected', async () => {
  const { texts, element, dispatched, injector } = await showList(named('One', 'Two', 'Three'), 'allow-drag-and-drop');
  await expect.poll(texts).toEqual(['One', 'Two', 'Three']);
  const $rootScope = injector.get('$rootScope');
  const card: angular.IScope = (element.find('.tavrin-badge').last() as any).isolateScope();
  // Sends the event from the last card upwards, as a card does when editing of its title starts or
  // ends.
  const edit = (isEdited: boolean) => card.$emit('tavrin-badge-edit-status-changed', isEdited, makeEntry(3));

  edit(true);
  drag(element, 0, 2);
  edit(false);
  // Editing has ended by now, so only the navigation can prevent this drag.
  sendEvent($rootScope, '$stateChangeStart');
  drag(element, 0, 2);
  expect(dispatched).toEqual([]);
  sendEvent($rootScope, '$stateChangeError');
  drag(element, 0, 2);
  // Exactly one reorder also shows that the two earlier drags were dropped and not merely delayed.
  await expect.poll(() => dispatched).toHaveLength(1);
});

// Each case gives a key to press during the drag, extra values for the entry Two, the expected
// actions and the expected dialogs. Only the last case gives Two a title value, which would be
// lost in the other list.
test.each([
  ['goes there', '', {}, [{ name: 'move', payload: { targetListId: 2, listEntryUuids: [makeUuid(1002)] } }], []],
  ['stays after Escape', 'Escape', {}, [], []],
  [
    'waits for an answer if a value has no field there',
    '',
    { Textfield_text: 'Two' },
    [],
    [{ listEntryUuids: [makeUuid(1002)], targetList: { id: 2 } }],
  ],
])('an entry that is dragged to a list in the navigation %s', async (_name, key, values, expected, asked) => {
  const { texts, element, dispatched, injector } = await showList(
    named('One', 'Two', 'Three').map((entry) => (entry.displayString === 'Two' ? makeEntry(2, { ...entry, ...values }) : entry)),
    'allow-drag-and-drop',
  );
  dialogs.length = 0;
  const store = injector.get('TavrinStore') as any;
  const { entries } = store;
  // The plain object takes the place of the store's action, so its name and payload can be
  // compared in dispatched.
  store.entries = () => ({ ...entries(), moveListEntriesToList: (payload: object) => ({ name: 'move', payload }) });
  await expect.poll(texts).toEqual(['One', 'Two', 'Three']);
  // A navigation item for list 2, placed beside the list, which is 600 pixels wide. It covers 650
  // to 750 across and 0 to 40 down, so the point at 700 and 20 is in its middle.
  const other = document.createElement('p');
  other.className = 'tavrin-move-entry-to-list-target';
  other.setAttribute('list-uuid', 'other');
  other.style.cssText = 'position: fixed; left: 650px; top: 0; width: 100px; height: 40px; margin: 0';
  document.body.append(other);

  const row = element.find('.tavrin-grouped-list-entries__row')[1] as HTMLElement;
  const there = { clientX: 700, clientY: 20 };
  send(row.querySelector('.tavrin-badge-heading')!, 'pointerdown', middle(row));
  send(document, 'pointermove', { ...middle(row), clientY: middle(row).clientY + 12 });
  send(document, 'pointermove', there);
  await expect
    .poll(() => {
      // The move is repeated with each poll until the target is marked, since the drag may not be
      // ready for the first one.
      window.dispatchEvent(new MouseEvent('mousemove', there));
      return other.className;
    })
    .toContain('hovered');
  // The key comes before the release, so the release must no longer move the entry.
  if (key) await userEvent.keyboard(`{${key}}`);
  send(document, 'pointerup', there);
  await expect.poll(() => other.className).not.toContain('hovered');
  other.remove();
  await expect.poll(() => [dispatched, dialogs]).toMatchObject([expected, asked]);
  // Compares the counts as well, so that a second action or dialog would be noticed.
  expect([dispatched, dialogs].map(({ length }) => length)).toEqual([expected.length, asked.length]);
  // The replaced action changes nothing in the store, so the entry has to be back in its place.
  expect(texts()).toEqual(['One', 'Two', 'Three']);
});

/* ---------------------------------------------------------------------- adding */

function showAddLine(provide = {}) {
  const kit = makeKit(provide);
  // Puts the text into the title field, as a host would with its own initial values for a new
  // entry.
  const createListEntryPrototype = vi.fn(({ text }: { text: string }) => Promise.resolve({ [`${title.uuid}_text`]: text }));
  const drawn = draw(
    kit.injector,
    `<div><tavrin-add-item-control list="list" autofocus="false" create-list-entry-prototype="createListEntryPrototype(args)"
      filter="filter"></tavrin-add-item-control></div>`,
    { list, createListEntryPrototype, filter: null },
  );
  release = drawn.release;
  const input = drawn.element.find('.tavrin-ui-dynamic-input')[0] as HTMLElement;
  // The names in the order in which their creation was dispatched, which is not the order on the
  // page.
  const created = () => kit.dispatched.map(({ payload }) => payload.displayString);
  return { ...kit, ...drawn, input, created };
}

test('Enter adds the entry immediately, and the next one can be typed while the first is being saved', async () => {
  const { input, created, dispatched } = showAddLine();
  await userEvent.click(input);
  // The first Enter meets an empty input and must add nothing, so two entries are expected from
  // three presses.
  await userEvent.keyboard('{Enter}Bread{Enter}Milk{Enter}');
  await expect.poll(created).toEqual(['Bread', 'Milk']);
  expect(input.textContent).toBe('');
  // The UUID is made before the request, so the identifiers and the payload have to carry the same
  // one.
  expect(dispatched[0]).toMatchObject({ name: 'create', payload: { listId: 1, uuid: dispatched[0].identifiers.uuid } });
});

test('a key pressed right after leaving the input belongs to the list', async () => {
  const { input, injector } = showAddLine();
  const events = injector.get('TavrinGlobalEventService');
  await userEvent.click(input);
  // While the input has the focus it claims the keys for itself, and the list's shortcuts must
  // wait.
  await expect.poll(() => events.isExclusiveKeyListenerAccessRequested()).toBe(true);
  input.blur();
  // The claim may end one turn after the blur, but no later.
  await new Promise((resolve) => setTimeout(resolve));
  expect(events.isExclusiveKeyListenerAccessRequested()).toBe(false);
});

test('text that could not be added is put back, before what is being typed', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { input, injector, digest } = showAddLine();
  const refusals: (() => void)[] = [];
  // Each creation stays open until the test refuses it, which allows more typing before the
  // failures arrive.
  (injector.get('TavrinStore') as any).dispatch = () => new Promise((_, reject) => refusals.push(() => reject(new Error('refused'))));
  await userEvent.click(input);
  await userEvent.keyboard('Bread{Enter}Milk{Enter}App');
  await vi.waitFor(() => expect(refusals).toHaveLength(2));
  for (const refuse of refusals) refuse();
  await vi.waitFor(() => {
    digest();
    // Both texts return in the order in which they were typed, each on its own line, and the
    // unfinished text stays last.
    expect(input.textContent).toBe('Bread\nMilk\nApp');
    expect(injector.get('ToastService').create).toHaveBeenCalledTimes(2);
  });
  // Typing goes on at the end of App, so putting text back must not move the caret.
  await userEvent.keyboard('les');
  expect(input.textContent).toBe('Bread\nMilk\nApples');
  vi.restoreAllMocks();
});

test('pasted lines become entries in their order; pasted into the middle of a text they stay text', async () => {
  const { input, created } = showAddLine();
  const paste = (text: string) => {
    const clipboardData = new DataTransfer();
    clipboardData.setData('text/plain', text);
    input.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  };
  await userEvent.click(input);
  // Four lines make three entries: the indented line belongs to the item above it. The list
  // markers are removed, and both kinds of line break are accepted.
  paste('- one\n  and more\n- two\r\n- three');
  // each entry is added at the top of the list, so the last one comes first
  await expect.poll(created).toEqual(['three', 'two', 'one\n  and more']);
  await userEvent.keyboard('x');
  // The input already holds a letter, so the lines join its text and no entry is created. The text
  // content does not show the break between them.
  paste('one\ntwo');
  await expect.poll(() => input.textContent).toBe('xonetwo');
  expect(created().length).toBe(3);
});

const dropFiles = (target: HTMLElement) => {
  const dataTransfer = new DataTransfer();
  for (const name of ['a.txt', 'b.txt']) dataTransfer.items.add(new File(['x'], name));
  target.dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true }));
};

// Each case gives the typed text, the answer to the question about one entry per file, the
// expected names and the number of files per upload. Separate entries are named after their files,
// while a single entry takes the typed text and both files.
test.each([
  ['', true, ['b.txt', 'a.txt'], [1, 1]],
  ['Plans', false, ['Plans'], [2]],
])('dropped files become one entry each, or a single one (typed: "%s")', async (typed, isOneEach, names, files) => {
  const uploadFilesForEntry = vi.fn((_parameters: { files: File[] }) => Promise.resolve([]));
  const { input, created } = showAddLine({
    TavrinConfirmService: { confirmAsBoolean: () => Promise.resolve(isOneEach) },
    ListElementGenerator: { getOrCreateFileElementForList: async () => makeElement('Files') },
    TavrinFileUploadService: { uploadFilesForEntry },
  });
  await userEvent.click(input);
  if (typed) await userEvent.keyboard(typed);
  dropFiles(input);
  // the last one comes first, since each is added at the top of the list
  await expect.poll(created).toEqual(names);
  await expect.poll(() => uploadFilesForEntry.mock.calls.map(([{ files }]) => files.length)).toEqual(files);
  // Checked again after the uploads, which would reveal an entry that was created late.
  expect(created().length).toBe(names.length);
});

// With one entry each, two creations can fail for a single typed text, so all combinations of text
// and answer are tried. The file names must not appear in the input.
test.each([
  ['', true],
  ['', false],
  ['Plans', true],
  ['Plans', false],
])(
  'when dropped files cannot be added, only the typed text is put back, once (typed: "%s", one entry each: %s)',
  async (typed, isOneEach) => {
    vi.spyOn(console, 'error').mockImplementation(() => {});
    const { input, injector, digest } = showAddLine({
      TavrinConfirmService: { confirmAsBoolean: () => Promise.resolve(isOneEach) },
      ListElementGenerator: { getOrCreateFileElementForList: async () => makeElement('Files') },
    });
    (injector.get('TavrinStore') as any).dispatch = () => Promise.reject(new Error('refused'));
    await userEvent.click(input);
    if (typed) await userEvent.keyboard(typed);
    dropFiles(input);
    // The message shows that the failure has been handled. The digest then brings the input up to
    // date before its text is read.
    await vi.waitFor(() => expect(injector.get('ToastService').create).toHaveBeenCalled());
    digest();
    expect(input.textContent).toBe(typed);
    vi.restoreAllMocks();
  },
);
