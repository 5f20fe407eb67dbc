import { beforeEach, expect, test, vi } from 'vitest';
import { testInjector } from '../../framework/testing';
import { moment } from '../../shared/dateTime';
import { now } from '../../shared/utils/now';
import './bulkOperationService';

const list = { id: 5, itemName: 'Song', itemNamePlural: 'Songs' } as any;
const title = { id: 1, elementcategory: 10, isPrimary: true } as any;
const references = { id: 2, elementcategory: 11 } as any;
const tree = { AND: { TERMS: [] } } as any;
const filter = { buildFilterCriteria: () => tree } as any;

const sent: any[] = [];
const asked: string[] = [];
const page = { elements: [title], selectAll: true, uuids: ['a', 'b'] };
const answers = { confirm: true, removeReferences: true, value: {} as any, isSent: true };
const resetSelection = vi.fn();
const openDialog = vi.fn((_given: any) => ({ open: async () => answers.value }));
const ask = (question: string) => async () => {
  asked.push(question);
  await null;
  const added = [
    { uuid: 'own', created_by: 1, created_at: now() },
    { uuid: 'added', created_by: 2, created_at: now() },
    { uuid: 'older', created_by: 2, created_at: '2020-01-01T00:00:00.000Z' },
  ];
  for (const tell of observers) tell({ added });
  return answers.confirm ? (true as const) : Promise.reject('cancelled');
};
/** The observers of the list. */
const observers = new Set<(changes: any) => void>();
const build = (name: string) => (payload: object) => ({ name, ...payload });

const service = testInjector({
  modules: ['kelbro.list'],
  provide: {
    $translate: { instant: (id: string) => id },
    AuthenticationService: { currentUser: { id: 1 } },
    CollectionService: { getList: () => list, getElements: () => page.elements, getFilter: () => filter, countFilteredEntries: () => 9 },
    CollectionServiceSelectedEntries: {
      getSelectAllFlag: () => page.selectAll,
      getSelectedListEntryUuids: () => page.uuids,
      countSelectedListEntries: () => 7,
      resetSelection,
    },
    EntryService: {
      openDeprecationConfirmationForEntriesContainingReferences: async () => {
        asked.push('references');
        return answers.removeReferences;
      },
    },
    TavrinConfirmService: { confirm: ask('confirm'), confirmDeprecateListEntries: ask('archive') },
    TavrinStore: {
      entries: () => ({
        ...{ bulkAction: build('change'), deprecate: build('archive'), delete: build('delete'), restore: build('restore') },
        subscribe(observer: () => void) {
          observers.add(observer);
          return () => observers.delete(observer);
        },
      }),
      elementcategories: () => ({ load: async () => [{ id: 10 }, { id: 11 }] }),
      getEcMap: () => ({ 10: { name: 'Textfield' }, 11: { name: 'References' } }),
      dispatch: async (action: object) => {
        sent.push(action);
        return answers.isSent ? 'answer' : Promise.reject('failed');
      },
    },
    tavrinLazyLoad: { makeDialog: () => openDialog },
    ToastService: { createSpinner: (promise: Promise<unknown>) => promise },
    utils: { getListEntryNameForList: () => 'Songs' },
  },
}).get('BulkOperationService');

beforeEach(() => {
  sent.length = 0;
  asked.length = 0;
  page.elements = [title];
  Object.assign(answers, { confirm: true, removeReferences: true, isSent: true });
  vi.clearAllMocks();
});

test('archives all matching entries except for the excluded ones and those that others add meanwhile, and then clears the selection', async () => {
  await service.deprecateSelectedListEntries();
  const archived = { name: 'archive', shouldDeleteAll: true, filter: tree, removeEntriesFromReferences: false };
  expect(sent).toEqual([{ ...archived, listEntryUuids: ['a', 'b', 'added'], deprecatedAt: expect.any(String) }]);
  expect(observers.size).toBe(0);
  expect([asked, resetSelection.mock.calls]).toEqual([['archive'], [[{ listId: 5 }]]]);

  // other entries may refer to them
  page.elements = [title, references];
  await service.deprecateSelectedListEntries();
  expect([asked.at(-1), sent[1].removeEntriesFromReferences]).toEqual(['references', true]);
});

test('cancelling or a failure does not change the selection', async () => {
  answers.confirm = false;
  await expect(service.deprecateSelectedListEntries()).rejects.toBe('cancelled');
  await expect(service.deleteListEntries({ list, listEntryUuids: ['a'] })).rejects.toBe('cancelled');
  expect(sent).toEqual([]);
  Object.assign(answers, { confirm: true, isSent: false });
  await expect(service.deprecateSelectedListEntries()).rejects.toBe('failed');
  expect(resetSelection).not.toHaveBeenCalled();
});

test('a value is set, or replaces another one', async () => {
  const day = moment('2026-03-01T10:00:00Z');
  answers.value = { listElement: references, mode: 'replace', value: 'old', replaceWith: day };
  await service.openBulkActionModalForSelectedEntries();
  expect(openDialog.mock.calls[0][0]).toMatchObject({ selectedListElement: title, filteredItemCount: 9, numberOfSelectedListEntries: 7 });
  const request = { name: 'change', listElementId: 2, filter: tree, returnLimit: 100 };
  expect(sent[0]).toEqual({
    ...{ ...request, selectAll: true, listEntryUuids: ['a', 'b'] },
    ...{ bulkAction: 'replace', value: 'old', replaceWith: new Date('2026-03-01T10:00:00Z') },
  });

  answers.value = { listElement: references, mode: 'add', value: 3 };
  const common = { list, filter, listEntriesFilteredTotal: 4, availableListElementsInDialog: [title] };
  await service.openModalAndSetValues({ ...common, elementcategories: [{ id: 10 } as any] });
  expect(sent[1]).toEqual({ ...request, selectAll: true, listEntryUuids: [], bulkAction: 'add', value: 3 });
  await expect(service.openModalAndSetValues({ ...common, elementcategories: [] })).rejects.toBeUndefined();
});
