import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import '../../collection/collectionService';
import '../../collection/views/displayString';
import '../../collection/selection/selectedEntries';
import '../../controls/controlService';
import '../../controls/dateControlService';
import '../../shell/apps';
import '../../ui/textEditing/later';
import '../../ui/widgets/choices';
import '../../ui/widgets/inlineEdit/later';
import '../../ui/widgets/scrollpane';
import '../../ui/dragAndDrop';
import '../../ui/shortcuts';
import { draw } from '../../framework/testing';
import type { ListElement, ListEntry } from '../../shared/records';
import { categoryOf, makeElement, makeEntry, makeUuid } from '../../shared/testing/listFixture';
import { wait } from '../../shared/utils/wait';
import { cardKit, list } from '../testing/cardKit';

let release = () => {};
afterEach(() => release());

const title = makeElement('Textfield', { name: 'Title' });
const labels = makeElement('Categories', {
  elementData: {
    multiple: true,
    predefinedCategories: ['Home', 'Work', 'Garden'].map((name, index) => ({ id: index + 1, name, colorHex: '#3d814f' })),
  },
} as Partial<ListElement>);
const price = makeElement('Number', { name: 'Price' });
const day = makeElement('Date', { name: 'Day' });
const elements = [title, price, day, labels];

async function show(
  values: Record<string, unknown> = {},
  attributes = '',
  { provide = {}, scope = {}, fields = elements, content = '' } = {},
) {
  const kit = cardKit(fields, provide);
  const entry = makeEntry(1, { shortId: 'one', displayString: 'Buy bread', Textfield_text: 'Buy bread', ...values });
  const onOpen = vi.fn();
  const drawn = draw(
    kit.injector,
    `<div style="width: 600px"><tavrin-badge list="list" list-entry="entry" on-open="onOpen(args)" ${attributes}>${content}</tavrin-badge></div>`,
    { list, entry, onOpen, ...scope },
  );
  release = drawn.release;
  const card = () => drawn.element.find('.tavrin-badge');
  await vi.waitFor(() => {
    drawn.digest();
    expect((card() as any).isolateScope().listElements$.getValue()).toBeTruthy();
  });
  drawn.digest();
  const textsOf = (selector: string) =>
    card()
      .find(selector)
      .toArray()
      .map((element: Element) => element.textContent);
  return { ...kit, ...drawn, entry, onOpen, card, textsOf };
}

test('shows the title, and the filled ones among the first fields that fit', async () => {
  const { card, textsOf, change, entry, highlightedFilterStrings$, digest } = await show(
    {
      displayString: 'Bread &amp; butter',
      Categories_categories: [9, 3, 1],
      Categories_categories_sort: [{ id: 9, name: 'Gone' }],
      Number_number: 2.5,
      comment_count: 4,
    },
    'max-list-elements="4" one-line',
  );
  expect(card().attr('list-entry-uuid')).toBe(entry.uuid);
  expect(card().attr('href')).toBe('/i/list/one');
  expect(textsOf('.tavrin-badge-heading')).toEqual(['Bread & butter']);
  // categories that the field no longer has come last
  expect(textsOf('.tavrin-category-item')).toEqual(['Home', 'Garden', 'Gone']);
  expect(textsOf('.tavrin-badge-control-number, .tavrin-badge-control-date, .tavrin-badge-count')).toEqual([
    '4',
    expect.stringMatching(/2.50/),
  ]);
  expect(card().find('.tavrin-badge-count')[0].ariaLabel).toMatch(/.: 4$/);
  expect(card().hasClass('tavrin-badge--one-line')).toBe(true);

  change({ changed: [makeEntry(1, { displayString: 'Fresh <b>bread</b>' })] });
  expect(textsOf('.tavrin-badge-heading')).toEqual(['Fresh <b>bread</b>']);
  expect(card().hasClass('tavrin-badge--only-title')).toBe(true);
  highlightedFilterStrings$.setValue({ [title.id]: ['bread'] });
  digest();
  expect(textsOf('.tavrin-badge-heading mark')).toEqual(['bread']);
});

test('an empty field within the maximum number is not replaced by the next one', async () => {
  const { textsOf } = await show({ Categories_categories: [1] }, 'max-list-elements="3"');
  expect(textsOf('.tavrin-category-item')).toEqual([]);
});

test('a redrawn card reuses its elements, with the new values in field order', async () => {
  const { card, change, textsOf } = await show({ Categories_categories: [1, 2], Date_date: '2024-05-01' });
  const [date] = card().find('.tavrin-badge-control-date');
  const [home] = card().find('.tavrin-category-item');
  date.classList.add('tavrin-badge-value--dropped');
  change({ changed: [makeEntry(1, { Categories_categories: [3], Date_date: '2023-05-01', Number_number: 7 })] });
  expect(textsOf('.tavrin-badge-elements-without-heading > *')).toEqual([
    expect.stringMatching(/^7/),
    expect.stringMatching(/2023/),
    'Garden',
  ]);
  expect(card().find('.tavrin-badge-control-date')[0]).toBe(date);
  expect(date.title).toMatch(/^Day: .*2023/);
  // it stays hidden until it is measured again
  expect(date.className).toContain('tavrin-badge-value--dropped');
  expect(card().find('.tavrin-category-item').get()).toEqual([home]);
  expect(home.title).toBe('Garden');
});

test('an entry that was created offline shows its reminder once the server has given it an id', async () => {
  const reminder = { uuid: makeUuid(9), elementId: null, alarmDate: '2031-05-01T09:00:00.000Z' };
  const ReminderService = { getReminders: ({ entryIds }: any) => (entryIds.includes(1) ? [reminder] : []), onChange: () => () => {} };
  const { card, change } = await show({ id: undefined }, '', { provide: { ReminderService } });
  expect(card().find('.tvi-notifications-o').length).toBe(0);
  change({ changed: [makeEntry(1)] });
  expect(card().find('.tvi-notifications-o').length).toBe(1);
});

test('an all-day date has no time, even if its flag is missing', async () => {
  const value = { Date_date: '2024-05-01' };
  expect((await show(value)).textsOf('.tavrin-badge-control-date')).toEqual([expect.not.stringMatching(/:/)]);
  release();
  expect((await show(value, 'show-only-time')).textsOf('.tavrin-badge-control-date')).toEqual([]);
});

test.each([
  ['a range within one day keeps its start', '2027-01-05T19:00', '2027-01-05T20:30', '05.01.2027 19:00', '05.01.2027 19:00'],
  ['one of several days its first day, or the day on which a task is due', '2027-01-05', '2027-01-07', '05.01.2027', '07.01.2027'],
])('on a narrow card, %s', async (_, Date_date, Date_endDate, ofEntry, ofTask) => {
  const stage = { ...labels, resourceTags: [{ appType: 'fendra', tag: 'stage' }] } as ListElement;
  const tasks = { ...list, resourceTags: [{ appType: 'fendra', tag: 'tasks' }] };
  const values = { Date_date, Date_endDate, Date_hasTime: Date_date.includes('T') };
  for (const [expected, scope] of [
    [ofEntry, {}],
    [ofTask, { list: tasks }],
  ]) {
    const { card } = await show(values, '', { fields: [title, day, stage], scope: scope as object });
    card().find('.tavrin-badge-range-rest').remove();
    expect(card().find('.tavrin-badge-control-date').text()).toBe(expected);
    release();
  }
});

test('a plain text is shown as it was written', async () => {
  const notes = makeElement('Textfield', { id: 50, uuid: 'notes', isPrimary: false });
  const { textsOf } = await show({ notes_text: 'Write &lt; as &amp;lt;' }, '', { fields: [title, notes] });
  expect(textsOf('.tavrin-badge-control-textfield')).toEqual(['Write &lt; as &amp;lt;']);
});

test.each<[path: string, expected: string[]]>([
  ['000001.000012', ['1.12.']],
  // at the top level, the path would look like a count
  ['000001', []],
])('without a task count, the path of the entry is shown: %s', async (path, expected) => {
  const tree = makeElement('Subentries', { elementData: { showPath: true } });
  const { textsOf } = await show({ Subentries_path: path }, '', { fields: [title, tree] });
  expect(textsOf('.tavrin-badge-control-subentries')).toEqual(expected);
});

test.each<[name: string, attributes: string, values: Record<string, unknown>, expected: string | undefined]>([
  ['a picture on top stands on the right when there is one line', 'image-position="\'top\'" one-line', {}, 'tavrin-badge-image-right'],
  ['without a picture there is no room for one', 'image-position="\'left\'"', {}, 'tavrin-badge-image-left'],
  ['an archived entry', '', { deprecated_at: '2026-01-01T00:00:00.000Z' }, 'tavrin-badge-for-deprecated-list-entry'],
  ['a repetition that is not stored', '', { occurrence: { ruleId: 1, sequence: 2 } }, 'tavrin-badge-virtual-occurrence'],
])('%s', async (_name, attributes, values, expected) => {
  const { card } = await show(values, attributes);
  expect(card().attr('class')).toContain(expected);
  expect(card().hasClass('tavrin-badge-image-is-available')).toBe(false);
});

test('a virtual occurrence does not turn into the entry that it repeats', async () => {
  const { change, textsOf } = await show({ occurrence: { ruleId: 1, sequence: 2 } });
  change({ changed: [makeEntry(1, { displayString: 'Buy milk' })] });
  expect(textsOf('.tavrin-badge-heading')).toEqual(['Buy bread']);
});

test("hover buttons appear on hover, with the host's content", async () => {
  const { card, digest, mayEdit$ } = await show({}, '', {
    content: '<tavrin-badge-hover-buttons-right><button>Indent</button></tavrin-badge-hover-buttons-right>',
  });
  const titles = () => {
    digest();
    const buttons: HTMLElement[] = card().find('> .tavrin-badge-hover-buttons button').get();
    return buttons.map(({ title, textContent }) => title || textContent);
  };
  expect(titles()).toEqual([]);
  card()[0].dispatchEvent(new Event('focusin'));
  card()[0].dispatchEvent(new Event('mouseenter'));
  expect(titles()).toEqual(['BADGE.EDIT_TITLE', 'Indent']);
  mayEdit$.setValue(false);
  expect(titles()).toEqual(['Indent']);
  // its values need no room for the button
  expect(card().hasClass('tavrin-badge--read-only')).toBe(true);
  mayEdit$.setValue(true);
  card().trigger('tavrin-badge-go-into-title-edit-mode');
  expect(titles()).toEqual([]);
});

test('the first matching click rule applies', async () => {
  const openEntryModal = vi.fn(() => Promise.resolve());
  const { card, injector, onOpen, entry, digest } = await show({}, 'open-as-modal="{{::isModal}}"', {
    provide: { EntryService: { openEntryModal } },
    scope: { isModal: true },
  });
  const selection = injector.get('CollectionServiceSelectedEntries');
  const isSelected = () => selection.isListEntrySelected({ listId: list.id, listEntryUuid: entry.uuid });
  const click = (options: MouseEventInit = {}, selector = '.tavrin-badge-heading') => {
    const event = new MouseEvent('click', { bubbles: true, cancelable: true, ...options });
    card().find(selector)[0].dispatchEvent(event);
    return event.defaultPrevented;
  };

  expect(click()).toBe(true);
  expect(onOpen.mock.calls).toEqual([[{ openAsModal: true, listEntry: entry }]]);
  expect(openEntryModal).toHaveBeenCalledWith({ list, listEntry: entry, reloadListEntry: true });

  click({ altKey: true });
  expect(isSelected()).toBe(true);
  digest();
  expect(card().hasClass('tavrin-badge-selected')).toBe(true);
  click({ altKey: true });
  expect(isSelected()).toBe(false);

  selection.setEntrySelectionModeActive({ listId: list.id, active: true });
  click();
  expect(isSelected()).toBe(true);
  expect(onOpen).toHaveBeenCalledTimes(1);
});

test('a card without a URL opens too', async () => {
  const { card, onOpen, entry } = await show({}, 'parent-element="parent"', { scope: { parent: labels } });
  expect(card().attr('href')).toBe('');
  card()[0].click();
  expect(onOpen.mock.calls).toEqual([[{ openAsModal: false, listEntry: entry }]]);
});

test('a coming date of a series is created after a question, but readers open the entry that is repeated', async () => {
  const confirm = vi.fn(() => Promise.reject(new Error('cancelled')));
  const { card, onOpen, mayEdit$ } = await show({ occurrence: { ruleId: 1, sequence: 2 } }, '', {
    provide: { TavrinConfirmService: { confirm } },
  });
  const click = () => {
    card()[0].click();
    return [confirm.mock.calls.length, onOpen.mock.calls.length];
  };
  expect(click()).toEqual([1, 0]);
  mayEdit$.setValue(false);
  expect(click()).toEqual([1, 1]);
});

test('the title is edited in place and saved once, as typed; tags set categories and are removed from the title', async () => {
  const { card, dispatched, entry } = await show({ Textfield_text: 'Use &lt;b&gt;', displayString: 'Use &lt;b&gt;' });
  const edit = async (keys: string) => {
    card().trigger('tavrin-badge-go-into-title-edit-mode');
    const input = card().find('.tavrin-inline-edit-input');
    expect(input.text()).toBe('Use &lt;b&gt;');
    await vi.waitFor(() => expect(card().find('[tavrin-inline-edit]').data('tavrinInlineEditApi').hasKeyListenerAccess()).toBe(true));
    await userEvent.keyboard(keys);
    await vi.waitFor(() => expect(card().find('.tavrin-inline-edit-input').length).toBe(0));
  };
  await edit('{Enter}');
  expect(dispatched).toEqual([]);
  await edit(' & 1 < 2 #garden{Enter}');
  expect(dispatched).toEqual([
    {
      name: 'update',
      identifiers: { uuid: entry.uuid, listId: 1 },
      payload: {
        [`${title.uuid}_text`]: 'Use &lt;b&gt; & 1 < 2',
        [`${labels.uuid}_categories`]: [3],
        updated_at: expect.any(String),
      },
    },
  ]);

  // the user navigates back
  card().trigger('tavrin-badge-go-into-title-edit-mode');
  card().find('.tavrin-inline-edit-input').text('Bread');
  release();
  release = () => {};
  expect(dispatched[1]).toMatchObject({ payload: { [`${title.uuid}_text`]: 'Bread' } });
});

test('Ctrl+Z after Escape edits the title again, and leaves the card in its list', async () => {
  const { card } = await show({ Textfield_text: 'Bread', displayString: 'Bread' });
  card().trigger('tavrin-badge-go-into-title-edit-mode');
  await vi.waitFor(() => expect(card().find('[tavrin-inline-edit]').data('tavrinInlineEditApi').hasKeyListenerAccess()).toBe(true));
  await userEvent.keyboard(' and jam{Escape}');
  await vi.waitFor(() => expect(card().find('.tavrin-inline-edit-input').length).toBe(0));
  await userEvent.keyboard('{Control>}z{/Control}');
  expect(card().find('.tavrin-inline-edit-input').length).toBe(1);
  // the menu lifts the card above the page with the next timer
  await wait();
  expect(document.querySelector('tavrin-badge-edit-shadow')).toBe(null);
});

test('a new title shows as soon as the change is published, even if storing it takes longer', async () => {
  const { card, change, entry, injector, textsOf } = await show();
  injector.get('TavrinStore').dispatch = () => new Promise<never>(() => {}) as any;
  card().trigger('tavrin-badge-go-into-title-edit-mode');
  card().find('.tavrin-inline-edit-input').text('Buy milk');
  card().find('[tavrin-inline-edit]').data('tavrinInlineEditApi').end();
  change({ changed: [{ ...entry, comment_count: 1 }] });
  expect(card().find('.tavrin-inline-edit-input').text()).toBe('Buy milk');
  change({ changed: [makeEntry(1, { displayString: 'Buy milk', Textfield_text: 'Buy milk' })] });
  await vi.waitFor(() => expect(textsOf('.tavrin-badge-heading')).toEqual(['Buy milk']));
  expect(card().find('.tavrin-inline-edit-input').length).toBe(0);
});

test('an edit requested before the fields are loaded starts afterwards, unless the user has moved on', async () => {
  const { injector } = cardKit(elements);
  const [first, second] = [1, 2].map((id) => makeEntry(id, { displayString: 'Buy bread', Textfield_text: 'Buy bread' }));
  const badges = ['first', 'second'].map((entry) => `<tavrin-badge list="list" list-entry="${entry}"></tavrin-badge>`);
  const drawn = draw(injector, `<div>${badges.join('')}</div>`, { list, first, second });
  release = drawn.release;
  const cards = drawn.element.find('.tavrin-badge');
  cards.eq(0).trigger('tavrin-badge-go-into-title-edit-mode');
  window.dispatchEvent(new PointerEvent('pointerdown'));
  cards.eq(1).trigger('tavrin-badge-go-into-title-edit-mode');
  expect(cards.find('.tavrin-inline-edit-input').length).toBe(0);
  await vi.waitFor(() => {
    drawn.digest();
    expect(cards.eq(1).find('.tavrin-inline-edit-input').text()).toBe('Buy bread');
  });
  expect(cards.eq(0).find('.tavrin-inline-edit-input').length).toBe(0);
});

test('users with read access can neither edit titles nor assign anybody', async () => {
  const words = 'Buy {{ 1 + 1 }} loaves';
  const { card, mayEdit$, dispatched, digest, textsOf } = await show({ displayString: words, Textfield_text: words });
  mayEdit$.setValue(false);
  card()[0].dispatchEvent(new MouseEvent('contextmenu'));
  card().trigger('tavrin-assign-user', [{ id: 7 }]);
  digest();
  expect(card().find('.tavrin-inline-edit-input').length).toBe(0);
  expect(dispatched).toEqual([]);
  expect(textsOf('.tavrin-badge-heading')).toEqual([words]);
});

test('editing a formatted title shows its text without the tags', async () => {
  const { card, dispatched } = await show({ Textfield_text: '<b>Bread</b> &amp; jam', Textfield_textType: 'html' });
  card().trigger('tavrin-badge-go-into-title-edit-mode');
  const input = card().find('.tavrin-inline-edit-input');
  expect(input.text()).toBe('Bread & jam');
  input.text('Bread & honey').trigger('focusout');
  card().find('[tavrin-inline-edit]').data('tavrinInlineEditApi').end();
  await vi.waitFor(() => expect(dispatched).toMatchObject([{ payload: { [`${title.uuid}_text`]: 'Bread &amp; honey' } }]));
});

test('a pending change is shown after one second, its completion immediately', async () => {
  const { card, setQueue, entry, digest } = await show();
  const isMarked = () => {
    digest();
    return card().hasClass('tavrin-badge-unsynchronized');
  };
  // an upload that waits for the connection has not failed
  setQueue({ identifiers: { uuid: entry.uuid, listId: 1 }, error: { code: 'S6' } });
  expect(isMarked()).toBe(false);
  await expect.poll(isMarked, { timeout: 5000 }).toBe(true);
  expect(card().find('.tavrin-badge-synchronization-indicator .tvi-upload-to-cloud-o').length).toBe(1);
  // the next change is already pending when the first ones complete
  setQueue({ identifiers: { uuid: entry.uuid, listId: 1 }, error: null });
  setQueue();
  expect(isMarked()).toBe(false);
});

test('a dropped person is assigned once, and replaces the others if the field takes only one', async () => {
  const persons = makeElement('Persons', { elementData: { multiple: false } });
  const getOrCreatePersonElementForList = () => Promise.resolve(persons);
  const { card, dispatched, digest } = await show({}, '', {
    fields: [title, persons],
    provide: { ListElementGenerator: { getOrCreatePersonElementForList } },
  });
  const drop = async (id: number) => {
    card()
      .filter('.tavrin-user-dnd-target')
      .trigger('tavrin-assign-user', [{ id, displayname: `User ${id}`, username: `u${id}`, initials: 'U' }]);
    digest();
    await Promise.resolve();
    await vi.waitFor(() => {
      digest();
      expect(card().find(`[user-id=${id}]`).length).toBe(1);
    });
  };
  await drop(7);
  await drop(7);
  await drop(8);
  const key = `${makeUuid(categoryOf('Persons').id)}_persons`;
  expect(dispatched.map(({ payload }) => payload)).toEqual([{ [key]: [7] }, { [key]: [8] }]);
  expect(card().find('[user-id]').length).toBe(1);
});

test('a hundred cards share one subscription to their list, and release everything', async () => {
  const kit = cardKit(elements);
  const entries = Array.from({ length: 100 }, (_, index) => makeEntry(index + 1, { displayString: `Entry ${index + 1}` }) as ListEntry);
  const drawn = draw(
    kit.injector,
    '<div><tavrin-badge tav-repeat-v2="entry in entries track by entry.uuid" list="list" list-entry="entry"></tavrin-badge></div>',
    { entries, list },
  );
  await vi.waitFor(() => {
    drawn.digest();
    expect(drawn.element.find('.tavrin-badge').length).toBe(100);
  });
  expect(kit.entrySubscriptions()).toBe(1);
  kit.change({ changed: [{ ...entries[41], displayString: 'Changed' }] });
  expect(
    drawn.element
      .find('.tavrin-badge-heading')
      .toArray()
      .filter(({ textContent }) => textContent === 'Changed').length,
  ).toBe(1);
  drawn.release();
  expect(kit.entrySubscriptions()).toBe(0);
});
