/*
 * Draws the action sheet with a small logic object, clicks the row for bulk actions and checks
 * that the call reaches the logic.
 */
import { expect, test, vi } from 'vitest';
import '../binding/testing/all';
import { ObservableValue } from '../binding/observableValue';
import { draw, testInjector } from '../framework/testing';
import '../ui/testing/allWidgets';
import './selectedEntriesActionSheet';

test('the selected entries get the actions of the running edition', () => {
  // The configuration answers true for a single key, so an action that depends on another key
  // should be missing from the sheet.
  const injector = testInjector({
    modules: [
      'tavgular',
      'kelbro.globals',
      'kelbro.utils',
      'tavrin.shortcut',
      'tavrin.ui',
      'tavrin.localization',
      'tavrin.collection.entry',
    ],
    provide: {
      SessionStorageService: {},
      tavrinIsOnMobile: false,
      tavrinIsOnTouchScreen: false,
      tavrinIsOnMobilePhone: false,
      appConfig: { get: (key: string) => key === 'supportsListEntryBulkActions' },
    },
  });
  const selectedEntriesLogic = {
    list$: ObservableValue({ id: 3, workspaceId: 4 }),
    moveEntriesDisplayString$: ObservableValue('Move'),
    copyEntriesDisplayString$: ObservableValue('Copy'),
    listEntryNameForCount$: ObservableValue('entries'),
    openBulkActionModalForSelectedEntries: vi.fn(),
  };
  const page = draw(
    injector,
    '<div><tavrin-selected-entries-action-sheet selected-entries-logic="logic"></tavrin-selected-entries-action-sheet></div>',
    { logic: selectedEntriesLogic },
  );
  // Rows are found by translation key, since the keys appear as text here. If no row matches,
  // `[0]` is undefined and the click fails the test.
  page.element.find('.tavrin-ui-list__row:contains("LIST_ENTRIES.BULK_ACTION")')[0].click();
  expect(selectedEntriesLogic.openBulkActionModalForSelectedEntries).toHaveBeenCalledOnce();
  // Confirms that an action of another edition is not drawn.
  expect(page.element.text()).not.toContain('VIEW_MODI.TABLE');
  page.release();
});
