/*
 * Runs the empty dashboard component together with the real creation dialog, on stubbed services.
 * It follows one user from the picture through the rejected empty form to the navigation to the
 * new dashboard.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { ObservableValue } from '../../binding/observableValue';
import { draw } from '../../framework/testing';
import { lazyDialogKit } from '../../ui/testing/lazyDialogs';
import '../tavrinEmptyDashboard';
import './createDashboardViewDialog';

// Elements left in the body would otherwise be found by a later test.
afterEach(() => document.body.replaceChildren());

test('a workspace without a dashboard lets the user create one, and shows it', async () => {
  // A plain variable that the stub reads at each call. Changing it notifies nobody, which is why
  // the test also sets a new background before the digest.
  let isDark = false;
  const activeBackground$ = ObservableValue<any>({});
  const go = vi.fn();
  const create = vi.fn((payload: object) => payload);
  const kit = lazyDialogKit(
    {
      $state: { go },
      BackgroundsService: { activeBackground$, isActiveBackgroundDark: () => isDark },
      tavrinLazyLoad: { makeDialog: (_module: string, name: string) => async (params: object) => kit.injector.get(name as any)(params) },
      TavrinStore: { workspaceView: () => ({ create }), dispatch: async (view: object) => ({ ...view, shortId: 'v1' }) },
      TavrinUrlService: { getStaticPath: (path: string) => `#${path}` },
    },
    ['tavrin.workspaces', 'tavrin.corvano.dialogs'],
  );
  const workspace$ = ObservableValue({ id: 7 });
  const { element, digest } = draw(kit.injector, '<div><tavrin-empty-dashboard workspace="workspace$"></tavrin-empty-dashboard></div>', {
    workspace$,
  });
  const picture = () => element.find('img').attr('src');
  expect(picture()).toBe('#images/user-views/light/teamspace.png');
  isDark = true;
  activeBackground$.setValue({ id: 2 });
  digest();
  expect(picture()).toBe('#images/user-views/dark/teamspace.png');

  element.find('.tavrin-ui-list__row--primary-action')[0].click();
  await kit.until(() => expect(kit.box().find('input').length).toBe(1));
  await kit.settle();
  // a dashboard needs a name
  kit.click('.tavrin-button-primary');
  await kit.settle();
  expect(create).not.toHaveBeenCalled();
  kit.type('Overview');
  kit.click('.tavrin-button-primary');
  // The id 'v1' is added only by the stubbed dispatch, so this proves that the dispatched view is
  // used, not the created payload.
  await kit.until(() => expect(go).toHaveBeenCalledWith('workspace', { v: 'v1' }));
  const sourceFilter = { mode: 'allowList', workspaceIds: [7], organizationIds: [], listIds: [] };
  expect(create).toHaveBeenCalledWith({ name: 'Overview', type: 26, settings: { sourceFilter } });
});
