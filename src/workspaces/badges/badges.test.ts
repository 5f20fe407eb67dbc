import { expect, test, vi } from 'vitest';
import '../../binding/testing/all';
import { ObservableValue } from '../../binding/observableValue';
import { draw, testInjector } from '../../framework/testing';
import '../home/listBadge';
import './fileBadge';
import './listOfflineBadge';
import './listUsersDialogToggle';

function makePage(provide: Record<string, any>) {
  const injector = testInjector({
    provide: {
      globals: { isMobileApp: false },
      tavrinIsOnMobile: false,
      tavrinLazyLoad: { makeDialog: () => () => null },
      ...provide,
    },
  });
  injector.get('$animate').enabled(false);
  injector.get('$translate').instant = (id: string, values?: any) => (values ? `${id} ${values.users}` : id);
  return injector;
}
const settle = async (digest: () => void) => {
  for (let turn = 0; turn < 5; turn++) {
    await Promise.resolve();
    digest();
  }
};

test('the offline badge follows the synchronization of its list alone', async () => {
  let tellRecord: (change: object) => void = () => {};
  let tellStatus: (status: object) => void = () => {};
  const triggerListSynchronization = vi.fn();
  const injector = makePage({
    $state: {},
    TavrinUiDialogService: {},
    TavrinStore: {
      getListSynchronization: () => Promise.reject(new Error('not known')),
      onListSynchronizationChanged: (callback: typeof tellRecord) => {
        tellRecord = callback;
        return () => {};
      },
      onSyncStatusChanged: (callback: typeof tellStatus) => {
        tellStatus = callback;
        return () => {};
      },
      triggerListSynchronization,
    },
  });
  const { element, digest, release } = draw(injector, '<div><tavrin-list-offline-badge list="list"></tavrin-list-offline-badge></div>', {
    list: { id: 5 },
  });
  await settle(digest);
  const look = () => {
    digest();
    const button = element.find('button');
    return button.length ? (button.find('i').attr('class') ?? 'no icon') : 'nothing';
  };
  const record = (synchronization?: object, listId = 5) => tellRecord({ listId, synchronization });

  expect(look()).toBe('nothing');
  record({}, 6);
  expect(look()).toBe('nothing');
  record({});
  expect(look()).toBe('no icon');
  tellStatus({ current: [{ listId: 6 }] });
  expect(look()).toBe('no icon');
  tellStatus({ current: [{ listId: 5 }] });
  expect(look()).toContain('in-progress');
  const badge = element.find('tavrin-list-offline-badge').data('$tavrinListOfflineBadgeController');
  badge.triggerSync();
  expect(triggerListSynchronization).not.toHaveBeenCalled();
  tellStatus({ current: [] });
  badge.triggerSync();
  expect(triggerListSynchronization).toHaveBeenCalledExactlyOnceWith({ listId: 5 });
  record({ wasSynchronizedAtLeastOnce: true });
  expect(look()).toContain('secondary');
  record({ wasSynchronizedAtLeastOnce: true, error: {} });
  expect(look()).toContain('danger');
  record();
  expect(look()).toBe('nothing');
  release();
});

test('the members of a list are counted with those of its workspace, each once', async () => {
  const loads: string[] = [];
  const people = (...ids: number[]) => ids.map((id) => ({ id, fullname: `Person ${id}` }));
  const model = (name: string, users: object[] | null) => ({
    load: () => {
      loads.push(name);
      return users ? Promise.resolve(users) : Promise.reject(new Error('refused'));
    },
    subscribe: () => () => {},
  });
  let mayRead = true;
  let members: object[] | null = people(1, 2, 3);
  const allWorkspacesById$ = ObservableValue<object>({});
  const injector = makePage({
    WorkspacesAndListsLiveCache: { allWorkspacesById$ },
    TavrinStore: {
      listUsers: () => model('list', members),
      workspaceUsers: () => model('workspace', people(2, 3, 4, 5, 6)),
      currentUser: () => ({ hasPermissions: () => Promise.resolve(mayRead) }),
    },
  });
  const makeList = (changes: object) => ({ id: 5, workspaceId: 2, visibility: 1, name: 'Plan', ...changes });
  const list$ = ObservableValue<object>(makeList({}));
  const { element, digest, release } = draw(
    injector,
    '<div><tavrin-list-users-dialog-toggle list="list$"></tavrin-list-users-dialog-toggle></div>',
    { list$ },
  );
  const look = async () => {
    await settle(digest);
    return [element.find('span').text(), element.find('i').attr('class')];
  };
  // after a reload, the list may be loaded before its workspace
  expect(await look()).toEqual(['USER_COUNT 3', 'tvi tvi-3members-o']);
  allWorkspacesById$.setValue({ 2: { id: 2 } });
  expect(await look()).toEqual(['USER_COUNT 6', 'tvi tvi-3members-o']);
  loads.length = 0;
  list$.setValue(makeList({ name: 'Other name' }));
  allWorkspacesById$.setValue({ 2: { id: 2, name: 'Other name' } });
  expect(await look()).toEqual(['USER_COUNT 6', 'tvi tvi-3members-o']);
  expect(loads).toEqual([]);
  list$.setValue(makeList({ visibility: 0 }));
  expect(await look()).toEqual(['USER_COUNT 3', 'tvi tvi-members-o']);
  mayRead = false;
  list$.setValue(makeList({}));
  expect(await look()).toEqual(['USER_COUNT 3', 'tvi tvi-3members-o']);
  // visitors of a published list cannot see its members, so they are not offered an empty dialog
  for (const [index, found] of [[], null].entries()) {
    members = found;
    list$.setValue(makeList({ id: 6 + index }));
    await settle(digest);
    expect(element.find('button')).toHaveLength(0);
  }
  release();
});

test('a tile opens its list, shows if the list is still being created, and lets the browser handle new tabs', () => {
  const went: unknown[] = [];
  const open = vi.fn(() => Promise.resolve());
  const isNew$ = ObservableValue(true);
  const injector = makePage({
    ListImportInProgressDialog: () => ({ open }),
    TavrinGlobalEventService: { didUserIntentToOpenContentInANewTab: (event: MouseEvent) => event.ctrlKey },
    TavrinNewListsService: { isListNew: () => isNew$.getValue(), onChange: (callback: () => void) => isNew$.onChange(callback) },
    TavrinUrlService: { getListHref: ({ listShortId }: any) => `#${listShortId}`, goToListState: (target: unknown) => went.push(target) },
  });
  const list$ = ObservableValue<object>({ id: 5, shortId: 'abc', name: 'Plan' });
  const { element, digest, release } = draw(injector, '<div><tavrin-list-badge list="list$"></tavrin-list-badge></div>', { list$ });
  const link = element.find('a')[0];
  const click = (options: MouseEventInit = {}) =>
    !link.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, ...options }));

  expect(link.getAttribute('href')).toBe('#abc');
  expect(element.find('.tavrin-list-badge__new')).toHaveLength(1);
  isNew$.setValue(false);
  digest();
  expect(element.find('.tavrin-list-badge__new')).toHaveLength(0);
  expect(click()).toBe(true);
  expect(click({ ctrlKey: true })).toBe(false);
  expect(went).toEqual([{ listShortId: 'abc' }]);

  list$.setValue({ id: 5, shortId: 'abc', name: 'Plan', isBuilding: true });
  digest();
  expect(link.hasAttribute('href')).toBe(false);
  expect(click()).toBe(true);
  expect(open).toHaveBeenCalledOnce();
  expect(went).toHaveLength(1);
  release();
});

test('the badge of a file follows midnight', () => {
  vi.useFakeTimers({ now: new Date(2024, 4, 15, 23, 50), toFake: ['Date', 'setInterval', 'clearInterval'] });
  const injector = makePage({ TavrinFileService: { getIconForFile: () => '', getFileInfoString: () => String(new Date().getDate()) } });
  const page = draw(injector, '<div><tavrin-file-badge file="file"></tavrin-file-badge></div>', { file: { fileName: 'plan.txt' } });
  const info = () => page.element.find('.tavrin-list-badge__info').text();
  expect(info()).toBe('15');
  vi.setSystemTime(new Date(2024, 4, 16, 8));
  vi.advanceTimersByTime(10_000);
  expect(info()).toBe('16');
  page.release();
  vi.useRealTimers();
});
