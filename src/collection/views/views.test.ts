import { expect, test, vi } from 'vitest';
import '../../binding/testing/all';
import { ObservableValue } from '../../binding/observableValue';
import { draw, testInjector } from '../../framework/testing';
import { viewTypes } from '../../shared/constants/views';
import type { View } from '../../shared/records';
import type { PermissionQuery } from '../../shell/contracts';
import '../../ui/testing/allWidgets';
import './tavrinListViewTabs';
import { countFittingTabs } from '../../shared/utils/views/fittingTabs';

/** Directives that this test does not need are replaced by empty ones. */
const silent: object = Object.fromEntries(
  ['tavrinRequiredPermissions', 'tavrinUiDialogToggle', 'tavrinUiDragAndDrop', 'tavrinObserveSize', 'translateAttr'].map((name) => [
    `${name}Directive`,
    [],
  ]),
);

test('shows as many tabs as fit, depending on the length of their names', () => {
  const views = [20, 21, 40].map((length) => ({ name: 'x'.repeat(length) }));
  const cases: [available: number, taken: number, fitting: number][] = [
    [0, 0, 0],
    [198, 0, 0],
    [199, 0, 1],
    [398, 0, 1],
    [399, 0, 2],
    [399, 1, 1],
    [599, 0, 3],
  ];
  for (const [available, taken, fitting] of cases) expect(countFittingTabs(views, available, taken)).toBe(fitting);
});

test("the user's own views come first; clicking a tab switches the view, adds one, or opens the settings of the current one", async () => {
  const makeView = (id: number, name: string, isPublic: boolean, sortOrder: number) =>
    ({ id, uuid: `u${id}`, shortId: `s${id}`, listId: 1, type: 5, name, isPublic, sortOrder }) as View;
  const [all, own, board] = [makeView(1, 'All', true, 1), makeView(2, 'Own', false, 2), makeView(3, 'Board', true, 0)];
  const selectedView$ = ObservableValue<any>(all);
  const list$ = ObservableValue({ id: 1 });
  const state$ = ObservableValue({ name: 'list', params: {} });
  const calls: unknown[][] = [];
  const call =
    (name: string) =>
    (...values: unknown[]) => {
      calls.push([name, ...values]);
      return name;
    };
  let isNewTab = false;
  const lacksEntries$ = ObservableValue(false);
  const settings = vi.fn(async () => null);

  const injector = testInjector({
    modules: ['tavrin.viewModi', 'tavgular', 'tavrin.ui'],
    provide: {
      CollectionService: { getView: () => selectedView$.getValue() },
      TavrinGlobalEventService: { didUserIntentToOpenContentInANewTab: () => isNewTab },
      TavrinStore: {
        currentUser: () => ({
          setupObservablePermissions:
            ({ permissions: [right], negated }: PermissionQuery) =>
            ({ setValue }: { setValue(value: boolean): void }) =>
              right === 'getListEntries' && negated ? lacksEntries$.stream(setValue) : () => {},
        }),
        listViews: () => ({
          stream(callback: (views: View[]) => void) {
            callback([board, all, own]);
            return () => {};
          },
        }),
      },
      TavrinUrlService: {
        state$,
        getEntryStateName: () => 'list.entry',
        goToViewState: async (target: object) => call('view')(target),
        async goToEntryState(target: object) {
          call('entry')(target);
          throw new Error('The user stays to finish a text.');
        },
        getViewHref: () => '/href',
        openInNewTab: call('tab'),
      },
      tavrinLazyLoad: { makeDialog: () => async () => ({ open: settings }) },
      utils: { getIconClassNamesForViewType: () => 'icon' },
      ...silent,
    },
  });
  const { element, digest, release } = draw(
    injector,
    '<tavrin-list-view-tabs list="list$" selected-view="selectedView$"></tavrin-list-view-tabs>',
    { list$, selectedView$ },
  );
  const scope = element.isolateScope() as any;
  scope.availableWidth$.setValue(1000);
  digest();
  const tab = (name: string) => element.find(`.tavrin-ui-tab:contains("${name}")`)[0];
  const names = () =>
    element
      .find('[tavrin-ui-tab="view$.uuid"] span')
      .toArray()
      .map(({ textContent }) => textContent);
  expect(names()).toEqual(['Own', 'Board', 'All']);

  tab('Board').click();
  expect([calls, scope.optimisticSelectedView$.getValue()]).toEqual([[['view', { viewShortId: 's3' }]], board]);
  selectedView$.setValue(board);
  state$.setValue({ name: 'list.entry', params: {} });
  tab('Own').click();
  expect(calls.pop()).toEqual(['entry', { viewShortId: 's2' }]);
  await vi.waitFor(() => expect(scope.optimisticSelectedView$.getValue()).toBe(board));
  tab('Board').click();
  await vi.waitFor(() => expect(settings).toHaveBeenCalledTimes(1));
  expect(calls).toHaveLength(1);

  state$.setValue({ name: 'list', params: {} });
  isNewTab = true;
  tab('All').click();
  expect(calls.pop()).toEqual(['tab', '/href']);

  scope.availableWidth$.setValue(100);
  digest();
  expect(names()).toEqual(['Own']);
  expect(scope.invisibleViews$.getValue()).toEqual([board, all]);

  scope.availableWidth$.setValue(1000);
  board.type = viewTypes.FORM;
  lacksEntries$.setValue(true);
  digest();
  expect(names()).toEqual(['Board']);

  // the permission to add views depends on the list
  const addTab = () => element.find(`[tavrin-ui-tab="'add'"]`)[0];
  const first = addTab();
  list$.setValue({ id: 2 });
  digest();
  expect([first.isConnected, addTab()?.isConnected]).toEqual([false, true]);
  release();
});
