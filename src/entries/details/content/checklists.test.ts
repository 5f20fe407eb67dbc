/*
 * Tests moving and identifying items as plain functions, then the component on a drawn page whose
 * store records each change and leaves it pending. A test plays the server: it sets `listEntry$`
 * to what is stored, and completes or fails the recorded changes in the order it needs. Checklists
 * are written as strings such as "a b+ c", so shown, sent and former values can be compared at a
 * glance.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import '../../../binding/testing/all';
import { ObservableValue } from '../../../binding/observableValue';
import { draw, sendEvent, testInjector } from '../../../framework/testing';
import type { Checklist } from '../../../shared/records';
import { makeRows, moveItem } from './checklists';

const makeChecklist = (uuid: string, items: string, values: Partial<Checklist> = {}): Checklist => ({
  uuid,
  name: uuid,
  shouldCheckedItemsBeHidden: false,
  // a "+" marks checked items
  items: items.split(' ').map((text) => ({ text: text.replace('+', ''), checked: text.endsWith('+') })),
  ...values,
});
/**
 * The reverse of `makeChecklist` for the items. Name and flag are left out.
 */
const write = ({ items }: Checklist) => items.map(({ text, checked }) => text + (checked ? '+' : '')).join(' ');

// `itemIndex` counts all items, hidden ones included, while `previous` names the visible row above
// the new place. For "down", "a" is taken out first, which shifts "c" from 2 to 1, so "a" goes in
// at 2. For "up", "d" goes in right behind "a", before the hidden "b".
test.each([
  ['to the top', { itemIndex: 2 }, 'c a b+ d', 'x'],
  ['down, behind the row after which it fell', { itemIndex: 0, previous: 'c' }, 'b+ c a d', 'x'],
  ['up, past a hidden item', { itemIndex: 3, previous: 'a' }, 'a d b+ c', 'x'],
  ['into another checklist', { itemIndex: 0, to: 'two', previous: 'x' }, 'b+ c d', 'x a'],
])('an item is moved %s', (_way, { itemIndex, previous, to = 'one' }: { itemIndex: number; previous?: string; to?: string }, one, two) => {
  const checklists = [makeChecklist('one', 'a b+ c d', { shouldCheckedItemsBeHidden: true }), makeChecklist('two', 'x')];
  const rows = checklists.flatMap((checklist) => makeRows(checklist));
  // Without `previous`, no row matches and the item goes to the top.
  const moved = moveItem(checklists, { from: 'one', to, itemIndex, previous: rows.find(({ text }) => text === previous) });
  expect(moved.map(write)).toEqual([one, two]);
  // The input must stay untouched, because the component still sends it as the former value of the
  // same change.
  expect(write(checklists[0])).toBe('a b+ c d');
});

test('rows are identified by their text, equal ones by their number, and checked ones can be hidden', () => {
  const checklist = makeChecklist('one', 'a b+ a');
  // The number counts earlier rows with the same text, so the second "a" gets 1 and keys stay
  // unique within a checklist.
  expect(makeRows(checklist).map(({ key }) => key)).toEqual(['0:a', '0:b', '1:a']);
  // Hiding "b" leaves a gap in the indexes. They still point into the full list of items, which is
  // what the changes work on.
  expect(makeRows({ ...checklist, shouldCheckedItemsBeHidden: true }).map(({ itemIndex }) => itemIndex)).toEqual([0, 2]);
});

/** All changes sent so far. Each is pending until the test completes it or lets it fail. */
let sent: { checklists: Checklist[]; former: Checklist[]; complete: () => void; fail: () => void }[] = [];
let injector: ReturnType<typeof testInjector>;
beforeAll(async () => {
  await import('virtual:tavrin:folder:/src/entries/details/content');
  injector = testInjector({
    modules: ['tavgular', 'kelbro.utils'],
    provide: {
      ...({ translateFilter: (id: string) => id } as object),
      $sanitize: (html: string) => html,
      TextDrafts: { getKeys: () => [] },
      TextEditing: { resume: () => {} },
      TavrinStore: {
        currentUser: () => ({ setupObservablePermissions: () => (permitted$: any) => permitted$.setValue(true) }),
        // Returns its argument, so `dispatch` below receives the checklists themselves and can
        // record them.
        entry: () => ({ updateChecklists: (checklists: Checklist[]) => checklists }),
        dispatch: (checklists: Checklist[], { formerValues }: { formerValues: { checklists: Checklist[] } }) =>
          new Promise<void>((complete, fail) =>
            sent.push({ checklists, former: formerValues.checklists, complete, fail: () => fail(new Error('no')) }),
          ),
      },
      replaceUrlsWithLinksFilter: (text: string) => text,
      tavrinLazyLoad: {},
    },
  });
  (injector as any).loadNewModules(['tavrin.collection.entry']);
});
beforeEach(() => {
  sent = [];
});

/**
 * Draws the component for an entry with one checklist. The returned `checklist` has only a uuid,
 * as the scope's functions look up the current items by it.
 */
function drawChecklist(items: string) {
  const listEntry$ = ObservableValue<any>({ uuid: 'e', listId: 1, checklists: [makeChecklist('one', items)] });
  const page = draw(
    injector,
    '<div><tavrin-entry-details-dialog-checklists list="list$" list-entry="listEntry$"></tavrin-entry-details-dialog-checklists></div>',
    { list$: ObservableValue({ id: 1, workspaceId: 1 }), listEntry$ },
  );
  const scope = (page.element.children() as any).isolateScope();
  page.release();
  return { listEntry$, scope, checklist: { uuid: 'one' }, shown: () => scope.checklists$.getValue().map(write) };
}

test('quick changes build on each other; a failed one leaves the stored value', async () => {
  const { listEntry$, scope, checklist, shown } = drawChecklist('a b c');

  scope.toggleItemIsChecked({ checklist, itemIndex: 0 });
  scope.createChecklistItems({ checklist, items: [{ text: 'd' }] });
  // the first change completes before the second
  listEntry$.setValue({ ...listEntry$.getValue(), checklists: sent[0].checklists });
  sent[0].complete();
  // Index 1 is "b" in the shown list, which already has the new "d". The stored value set above
  // lacks "d" but is not shown while changes are pending.
  const removal = scope.removeItemFromChecklist({ checklist, itemIndex: 1 });
  expect(sent.map(({ checklists }) => write(checklists[0]))).toEqual(['a+ b c', 'a+ b c d', 'a+ c d']);
  // Each former value is the list that its change was built on, so it equals what was sent just
  // before.
  expect(sent.map(({ former }) => write(former[0]))).toEqual(['a b c', 'a+ b c', 'a+ b c d']);
  expect(shown()).toEqual(['a+ c d']);
  // One of three items is checked: 33.3 is rounded to 33.
  expect(scope.getPercentageForChecklist(scope.checklists$.getValue()[0])).toBe(33);

  // An edit that ends with an empty text is dropped, so no fourth change is sent.
  scope.onItemInlineEditEnd({ checklist, itemIndex: 0, newText: '', oldText: 'a' });
  expect(sent).toHaveLength(3);
  sent[1].complete();
  sent[2].fail();
  await expect(removal).rejects.toThrow('no');
  // Once no change is pending, the stored value is shown again. The test never stored "d" or the
  // removal, so both disappear.
  await vi.waitFor(() => expect(shown()).toEqual(['a+ b c']));
});

test('an item that is being edited follows the changes of others, and is saved in their place', () => {
  const { listEntry$, scope, checklist } = drawChecklist('a b c');
  const { stored$ } = scope.onItemInlineEditStart({ checklist, itemIndex: 1 });
  // The new first item moves the edited one from 1 to 2, and its text changes too. It is found by
  // its neighbours "a" and "c".
  listEntry$.setValue({ ...listEntry$.getValue(), checklists: [makeChecklist('one', 'new a B c')] });
  expect(stored$.getValue()).toBe('B');
  // The index is still that of the row on the page. The component has to translate it to 2 before
  // saving.
  scope.onItemInlineEditEnd({ checklist, itemIndex: 1, newText: 'B!', oldText: 'B' });
  expect(sent.map(({ checklists, former }) => [former, checklists].map(([one]) => write(one)))).toEqual([['new a B c', 'new a B! c']]);
  sent[0].complete();
});

test('an item that is being edited stays when somebody else removes it or one above it', () => {
  const { listEntry$, scope, checklist, shown } = drawChecklist('a b c');
  const arrive = (items: string) => listEntry$.setValue({ ...listEntry$.getValue(), checklists: [makeChecklist('one', items)] });
  scope.onItemInlineEditStart({ checklist, itemIndex: 1 });
  // Both the edited "b" and the "a" above it are gone from the stored value, but the rows stay
  // during the edit.
  arrive('c');
  expect(shown()).toEqual(['a b c']);
  const keys = () => scope.checklists$.getValue()[0].rows.map(({ key }: { key: string }) => key);
  const keysBefore = keys();
  // The item has no stored place any more, so the change is built on the shown list and brings
  // back "a" as well. The row keeps the key "0:b" although its text is now "b!".
  scope.onItemInlineEditEnd({ checklist, itemIndex: 1, newText: 'b!', oldText: 'b' });
  // clicking a button of the row has ended the edit
  expect(keys()).toEqual(keysBefore);
  expect(sent.map(({ checklists, former }) => [former, checklists].map(([one]) => write(one)))).toEqual([['a b c', 'a b! c']]);
  sent[0].complete();
});

test('a badge shows the progress of all checklists, and nothing without items', () => {
  const entry = { uuid: 'e', checklists: [makeChecklist('one', 'a+ b'), makeChecklist('two', 'c+')] };
  const page = draw(injector, '<div><i tavrin-checklists-badge list-entry="entry"></i></div>', { entry });
  // Two of three items over both checklists give 67. The mean of 50 and 100 would be 75.
  expect(page.element.text()).toBe('67%');
  // The event carries several entries, and the badge has to take the one with its own uuid.
  sendEvent(injector.get('$rootScope'), 'tavrin-collection-listentries-changed', [{ uuid: 'other' }, { ...entry, checklists: [] }]);
  expect(page.element.text()).toBe('');
  page.release();
});
