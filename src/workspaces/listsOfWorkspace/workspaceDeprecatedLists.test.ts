/*
 * Draws the component with a stubbed model service and checks the text it shows when there are no
 * archived lists and when loading them fails.
 */
import { expect, test, vi } from 'vitest';
import '../../binding/testing/all';
import { ObservableValue } from '../../binding/observableValue';
import { draw, testInjector } from '../../framework/testing';
import './workspaceDeprecatedLists.dialogs';

test.each([
  ['none', async () => [], 'WORKSPACE_LISTS.NONE_ARCHIVED'],
  ['a failure', () => Promise.reject(new Error('offline')), 'WORKSPACE_LISTS.LOADING_FAILED'],
])('what is said of the archived lists: %s', async (_case, getDeprecatedListsForWorkspace, text) => {
  // Empty objects are enough for the other services, because neither case restores or deletes a
  // list.
  const injector = testInjector({
    provide: {
      TavrinConfirmService: {},
      TavrinStore: {},
      TavrinUrlService: {},
      ToastService: {},
      WorkspaceModelService: { getDeprecatedListsForWorkspace },
    },
  });
  const page = draw(injector, '<div><tavrin-workspace-deprecated-lists workspace="workspace$"></tavrin-workspace-deprecated-lists></div>', {
    workspace$: ObservableValue({ id: 1 }),
  });
  await vi.waitFor(() => {
    // The load settles asynchronously, so each attempt digests again before it reads the text.
    page.digest();
    expect(page.element.find('.tavrin-color-muted').text()).toBe(text);
  });
  page.release();
});
