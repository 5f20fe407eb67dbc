import { beforeEach, expect, test, vi } from 'vitest';
import { testInjector } from '../../framework/testing';
import type { ListElement, View } from '../../shared/records';
import './viewModel';

const name = { uuid: 'name', elementcategory: 1, isPrimary: true } as ListElement;
const amount = { uuid: 'amount', elementcategory: 2 } as ListElement;
const nesting = { uuid: 'nesting', elementcategory: 18 } as ListElement;

const dispatch = vi.fn(async (_action: any) => {});
let publish: ((record: Partial<View>) => void) | undefined;
const model = (kind: string) => (identifiers: object) => ({
  update: (payload: object) => ({ kind, identifiers, payload: structuredClone(payload) }),
  subscribe(callback: typeof publish) {
    publish = callback;
    return () => {
      publish = undefined;
    };
  },
});
const hasPermissions = vi.fn(async () => true);
let isGuest = false;
let accesses: object[] = [];

const injector = testInjector({
  modules: ['kelbro.models'],
  provide: {
    TavrinStore: {
      dispatch,
      list: () => ({ load: async () => ({ isPublic: true, visibility: 1, workspaceId: 3 }) }),
      accesses: () => ({ load: async () => accesses }),
      currentUser: () => ({ hasPermissions }),
      listView: model('list'),
      workspaceView: model('workspace'),
      userView: model('user'),
      getEcMap: () => ({ 1: { name: 'Textfield' }, 2: { name: 'Number' }, 18: { name: 'Subentries' } }),
    },
    AuthenticationService: { isGuest: () => isGuest },
    utils: { getIconClassNamesForViewType: (type: number) => `icon-${type}` },
  },
});
const ViewModel = injector.get('ViewModel');
const record = (more: Partial<View> = {}): Partial<View> => ({ uuid: 'v', type: 0, listId: 7, name: 'Table', ...more });

beforeEach(() => {
  dispatch.mockReset();
  isGuest = false;
});

test('a view saves what has changed, once, and tries again after a failure', async () => {
  const view = new ViewModel(record({ workspaceId: 3 }));
  expect(await view.save()).toBe(view);
  expect(dispatch).not.toHaveBeenCalled();

  view.extendSettings<any>({ groupBy: 'x' });
  await Promise.all([view.save(), view.save()]);
  expect(dispatch).toHaveBeenCalledOnce();
  expect(dispatch.mock.calls[0][0]).toEqual({
    kind: 'list',
    identifiers: { listId: 7, uuid: 'v' },
    // without the name, which another user may be changing
    payload: { settings: { groupBy: 'x' } },
  });

  view.extendSettings<any>({ groupBy: 'y' });
  dispatch.mockRejectedValueOnce(new Error('refused'));
  await expect(view.save()).rejects.toThrow('refused');
  await view.save();
  expect(dispatch).toHaveBeenCalledTimes(3);

  isGuest = true;
  view.extendSettings<any>({ groupBy: 'z' });
  await view.save();
  expect(dispatch).toHaveBeenCalledTimes(3);
});

test('defaults that a view stores by itself are no step to undo', async () => {
  const view = new ViewModel(record());
  view.extendSettings<any>({ groupBy: 'x' });
  await view.saveRepairs();
  expect(dispatch).toHaveBeenCalledWith(expect.anything(), expect.objectContaining({ addToUndoStack: false }));
});

test('a save whose permission check ends sooner does not overtake the previous one', async () => {
  const view = new ViewModel(record());
  hasPermissions.mockReturnValueOnce(new Promise((resolve) => setTimeout(() => resolve(true))));
  view.extendSettings<any>({ first: true });
  const saves = [view.save()];
  view.extendSettings<any>({ second: true });
  saves.push(view.save());
  await Promise.all(saves);
  expect(dispatch.mock.calls.map(([{ payload }]) => payload.settings)).toEqual([{ first: true }, { first: true, second: true }]);
});

test('changes that could not be saved before the permission was known are part of the next save', async () => {
  const view = new ViewModel(record({ settings: { old: true } }));
  hasPermissions.mockResolvedValueOnce(false);
  view.extendSettings<any>({ first: true });
  const saves = [view.save()];
  view.extendSettings<any>({ second: true });
  await Promise.all([...saves, view.save()]);
  expect(dispatch).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ payload: { settings: { old: true, first: true, second: true } } }),
    { formerValues: { settings: { old: true } } },
  );
});

test('a rejected save does not revert later saves or received changes', async () => {
  const view = new ViewModel(record());
  view.onChange(() => {});
  view.extendSettings<any>({ size: 1 });
  let refuse!: (error: Error) => void;
  dispatch.mockReturnValueOnce(new Promise((_, reject) => (refuse = reject)));
  const saving = view.save();
  publish?.(record({ settings: { size: 2 } }));
  refuse(new Error('refused'));
  await expect(saving).rejects.toThrow();
  await view.save();
  expect(dispatch).toHaveBeenCalledOnce();
});

test('a received record does not overwrite changes made since the last save', async () => {
  const view = new ViewModel(record({ settings: { size: 1 } }));
  view.onChange(() => {});
  view.getElementConfig(amount);
  view.extendSettings<any>({ groupBy: 'x' });
  let respond!: () => void;
  dispatch.mockReturnValueOnce(new Promise((resolve) => (respond = resolve)));
  const saving = view.save();
  view.extendSettings<any>({ groupBy: 'y', width: 5 });
  await vi.waitFor(() => expect(dispatch).toHaveBeenCalledOnce());
  publish?.(record({ settings: { size: 2 } }));
  publish?.(record({ settings: { size: 2, groupBy: 'x' } }));
  expect(view.settings).toMatchObject({ groupBy: 'y', width: 5 });
  respond();
  await saving;
  expect(view.settings).toEqual({ size: 2, groupBy: 'y', width: 5 });

  await view.save();
  expect(dispatch.mock.lastCall?.[0].payload.settings).toEqual({ size: 2, groupBy: 'y', width: 5 });
  publish?.(record({ settings: { size: 3, groupBy: 'z' } }));
  expect(view.settings).toEqual({ size: 3, groupBy: 'z' });
});

test('a default value does not hide the choice of another user', () => {
  const view = new ViewModel(record());
  view.onChange(() => {});
  view.getElementConfig(amount);
  publish?.(record({ settings: { amount: { isHidden: true } } }));
  expect(view.getElementConfig(amount)).toEqual({ isHidden: true });
});

test('a save sends the settings on which it is based, and not the current ones of the SDK', async () => {
  const view = new ViewModel(record({ listId: undefined, workspaceId: 3, settings: { size: 1 } }));
  view.extendSettings<any>({ widgets: ['own'] });
  await view.save({ formerSettings: { widgets: ['default'] } });
  view.extendSettings<any>({ size: 2 });
  await view.save();
  expect(dispatch.mock.calls.map(([, options]: any) => options.formerValues.settings)).toEqual([
    { size: 1, widgets: ['default'] },
    { size: 1, widgets: ['own'] },
  ]);
});

test('a view follows its record while it has subscribers, and can be reset to the saved state', () => {
  const stored = record({ settings: { size: 1 } });
  const view = new ViewModel(stored);
  const changed = vi.fn();
  const unsubscribe = view.onChange(changed);
  view.extendSettings<any>({ size: 5 });
  view.description = 'Not saved';
  expect(stored.settings).toEqual({ size: 1 });
  view.reset();
  expect([view.getSettings(), view.description]).toEqual([{ size: 1 }, undefined]);

  publish?.(record({ name: 'Renamed', type: 3, settings: undefined }));
  expect([view.name, view.iconClassNames, view.settings]).toEqual(['Renamed', 'icon-3', {}]);
  expect(changed).toHaveBeenCalledTimes(3);
  unsubscribe();
  expect(publish).toBeUndefined();
});

test('fields are visible until they are hidden; a gantt chart begins with names and nesting', () => {
  const table = new ViewModel(record());
  const gantt = new ViewModel(record({ type: 12 }));
  const hidden = (view: typeof table) => [name, amount, nesting].map((element) => view.getElementConfig(element).isHidden);
  expect(hidden(table)).toEqual([false, false, false]);
  expect(hidden(gantt)).toEqual([false, true, false]);
  expect(gantt.getVisibleElements([name, amount, nesting])).toEqual([name, nesting]);
});

test('changing the configuration of a field keeps its other keys, and removes those that are undefined', () => {
  const view = new ViewModel(record({ settings: { amount: { isHidden: true, aggregationId: null } } }));
  view.setElementConfig(amount, { width: '80px', aggregationId: undefined });
  expect(view.settings).toStrictEqual({ amount: { isHidden: true, width: '80px' } });
});

test('a new column width is reported once', () => {
  const view = new ViewModel(record());
  const told = vi.fn();
  injector.get('$rootScope').$on('list-element-width-changed', (_event, payload) => told(payload));
  view.setWidthOfElement(amount, '80px');
  view.setWidthOfElement(amount, '80px');
  view.setWidthOfElement(amount, '90px', false);
  expect(told.mock.calls).toEqual([[{ listElement: amount }]]);
  expect(view.getElementConfig(amount)).toEqual({ isHidden: false, width: '90px' });
});

test.each([
  ['a visitor', [{ listId: 8 }], 0],
  ['a member', [{ listId: 7 }], 1],
  ['a member of the workspace', [{ workspaceId: 3 }], 1],
])('ViewModel.save of a published list sends for %s', async (_who, held, calls) => {
  accesses = held;
  const view = new ViewModel(record({ isPublic: true }));
  view.extendSettings<any>({ groupBy: 'x' });
  await view.save();
  expect(dispatch).toHaveBeenCalledTimes(calls);
});
