/*
 * Checks the heights that TavrinBadgeUtils reports against the real layout, and the two actions
 * that the swipe menu puts on its scope, with a fake store and dialog loader.
 */
import { expect, test, vi } from 'vitest';
import { ObservableValue } from '../../../binding/observableValue';
import { draw, kitInjector } from '../../testing/kit';
import '../touch/later';
import './later';

test.each([
  [true, [46, 50, 76]],
  [false, [34, 38, 76]],
])('the minimum height of a card, on a phone: %s', (tavrinIsOnMobile, expected) => {
  // The wrapper adds 4 pixels to the minimum, so 46 becomes 50 and 34 becomes 38. The placeholder
  // depends on the row height alone: 80 - 4 = 76 in both cases.
  const utils = kitInjector({ tavrinIsOnMobile }).get('TavrinBadgeUtils');
  // The elements must be in the document, since offsetHeight is 0 without layout.
  const [card] = utils.getPlaceholder({ rowHeight: 80 }).appendTo(document.body).children('.tavrin-badge');
  expect([utils.getMinHeightForBadge(), utils.getMinHeightForWrapper(), card.offsetHeight]).toEqual(expected);
  expect(card.parentElement!.offsetHeight).toBe(80);
  card.parentElement!.remove();
});

test('the swipe menu of a card can move and archive its entry', async () => {
  const dispatch = vi.fn();
  const open = vi.fn();
  const { scope, digest, release } = draw(
    kitInjector({
      tavrinIsOnMobile: true,
      TavrinGlobalEventService: {},
      tavrinLazyLoad: { makeDialog: (module: string, name: string) => (parameters: object) => open(module, name, parameters) },
      TavrinStore: { dispatch, entry: (ids: object) => ({ deprecate: () => ({ action: 'deprecate', ids }) }) },
    }),
    '<div swipeable><tavrin-ui-badge-swipe-menu list="list$" list-entry="entry$"></tavrin-ui-badge-swipe-menu></div>',
    { list$: ObservableValue({ id: 1, workspaceId: 2 }), entry$: ObservableValue({ uuid: 'e', listId: 1 }) },
  );
  // The template and controller may arrive late, so each attempt runs a digest until the
  // controller has filled the scope.
  await vi.waitFor(() => {
    digest();
    expect(scope.getMoveEntriesDialog).toBeTruthy();
  });
  scope.getMoveEntriesDialog();
  scope.deprecateListEntry(scope.listEntry$.getValue());
  expect(open.mock.calls).toEqual([
    ['tavrin.dialogs', 'MoveEntriesDialog', { list: { id: 1, workspaceId: 2 }, copyEntries: false, listEntryUuids: ['e'] }],
  ]);
  expect(dispatch.mock.calls).toEqual([[{ action: 'deprecate', ids: { uuid: 'e', listId: 1 } }]]);
  release();
});
