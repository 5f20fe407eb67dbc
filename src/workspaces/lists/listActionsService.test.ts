import { expect, test, vi } from 'vitest';
import { testInjector } from '../../framework/testing';
import { categoryOf } from '../../shared/testing/listFixture';
import './listActionsService';
import '../workspaceDialogOpeners';
import './workspaceUsersDialogToggle';

const list = {
  id: 5,
  name: 'Plan',
  workspaceId: 2,
  resourceTags: [
    { appType: 'pemmo', tag: 'tasks' },
    { appType: 'fendra', tag: 'x' },
  ],
} as any;

const stage = categoryOf('Categories');

function makeService({ isConfirmed = true, exported }: { isConfirmed?: boolean; exported?: string } = {}) {
  const done: unknown[] = [];
  const confirm = () => (isConfirmed ? Promise.resolve(true) : Promise.reject('cancel'));
  const act = (name: string) => (payload?: object) => ({ name, ...payload });
  const utils = { getTaskData: vi.fn(() => ({ listElement: { id: 3 }, done: { id: 8 } }) as any) };
  const service = testInjector({
    modules: ['kelbro.list', 'tavrin.workspaces'],
    provide: {
      $state: {},
      $translate: { instant: (id: string) => id },
      appConfig: { getInContext: (_key: string, { listElements }: any) => listElements.slice(0, 1) },
      ListModelService: {
        exportListSimple: (request: object) => Promise.resolve(done.push(request)).then(() => exported ?? 'one\ntwo'),
      },
      SharedAppLogic: { getAppShortName: () => 'Pemmo', getCurrentAppName: () => 'Tavrin Fendra' },
      TavrinConfirmService: {
        confirm,
        confirmDeleteList: confirm,
        confirmDeprecateList: confirm,
        cancelableSpinner: ({ promise }: any) => promise,
      },
      TavrinFileService: { printBlob: ({ filename, blob }: any) => done.push([filename, blob.type]) },
      tavrinLazyLoad: {
        makeDialog: () => () => null,
        load: async () => ({ makeRowsPdf: async ({ rows }: any) => new Blob([JSON.stringify(done.push(await rows))]) }),
      },
      TavrinStore: {
        list: () => ({ deprecate: act('archive'), delete: act('delete') }),
        dispatch: (action: object) => Promise.resolve(done.push(action)),
        removeResourceTags: (tags: object[]) => Promise.resolve(done.push(tags)),
        elements: () => ({ load: () => Promise.resolve([{ id: 3, elementcategory: stage.id }, { id: 4 }]) }),
        getEcMap: () => ({ [stage.id]: stage }),
      },
      TavrinUrlService: { openMail: (mail: object) => done.push(mail) },
      ToastService: { create: () => done.push('toast') },
      utils,
      WorkspacesAndListsLiveCache: {},
    },
  }).get('ListActionsService');
  return { service, done, utils };
}

test('a list is archived before it is deleted, and nothing is sent without confirmation', async () => {
  const { service, done } = makeService();
  await service.deleteList(list);
  expect(done).toEqual([{ name: 'archive' }, { name: 'delete' }, 'toast']);
  await service.removeListFromApp({ list, app: { type: 'pemmo' } });
  expect(done[3]).toEqual([{ resourceType: 'LIST', tag: 'tasks', listId: 5 }]);

  const cancelled = makeService({ isConfirmed: false });
  for (const run of [cancelled.service.deleteList, cancelled.service.deprecateList]) await expect(run(list)).rejects.toBe('cancel');
  expect(cancelled.done).toEqual([]);
});

test('emails and prints leave out done entries, unless the user has set a filter', async () => {
  const { service, done, utils } = makeService();
  await service.sendAsEmail({ list, filterTree: null });
  expect(done).toMatchObject([
    {
      filter: { AND: { TERMS: [{ elementId: 3, filterCategories: [8], negated: true }] } },
      includedElementIds: [3],
      exportFormat: 'plain',
    },
    { subject: 'Tavrin Fendra - Plan', body: 'Plan\n\none\ntwo' },
  ]);
  done.length = 0;
  await service.print({ list, filterTree: { AND: { TERMS: [] } } as any });
  const filter = { AND: { TERMS: [] } };
  expect(done).toMatchObject([{ filter, exportFormat: 'plain' }, { filter, exportFormat: 'pdf' }, ['Plan.pdf', 'application/pdf']]);
  done.length = 0;
  utils.getTaskData.mockReturnValue(null);
  await service.sendAsEmail({ list, filterTree: null });
  expect(done[0]).not.toHaveProperty('filter');
});

test('the browser draws what is printed if the font of the server lacks some of its letters', async () => {
  const { service, done } = makeService({ exported: '[x] 牛乳\u001e  数: 2\n3\u001e[ ] Bread' });
  await service.print({ list, filterTree: null });
  expect(done.slice(1)).toEqual([
    [
      { title: '牛乳', isDone: true, fieldLines: ['数: 2\n3'] },
      { title: 'Bread', isDone: false, fieldLines: [] },
    ],
    ['Plan.pdf', 'application/pdf'],
  ]);
});
