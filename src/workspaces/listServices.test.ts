import { beforeEach, expect, test, vi } from 'vitest';
import { ObservableValue } from '../binding/observableValue';
import '../binding/scopeObservables';
import { makeStorage } from '../binding/storage';
import { sendEvent, testInjector } from '../framework/testing';
import { ELEMENT_CATEGORIES, type List, type ListElement } from '../shared/records';
import './lists/listElementGenerator';
import './newListsService';
import './recentListsService';

const persons = ELEMENT_CATEGORIES.find(({ name }) => name === 'Persons')!;
const text = ELEMENT_CATEGORIES.find(({ name }) => name === 'Textfield')!;
const elementOf = (uuid: string, category: typeof persons) => ({ uuid, elementcategory: category.id }) as ListElement;

const state$ = ObservableValue<any>({ name: 'index', params: {} });
const lists$ = ObservableValue<List[]>([]);
const userSettings$ = ObservableValue<any>({});
const updateUserSettings = vi.fn(async (settings) => userSettings$.setValue(settings));
const checkPermissions = vi.fn(async (_query: any) => {});
const dispatch = vi.fn(async ({ payload }) => ({ ...payload, id: 5 }));
let elements: ListElement[] = [];

const makeInjector = () =>
  testInjector({
    modules: ['tavgular', 'kelbro.list'],
    provide: {
      $translate: { instant: (id: string) => id },
      LocalStorageService: {},
      SessionStorageService: makeStorage(() => sessionStorage, 'probe'),
      TavrinUrlService: { state$ },
      AuthenticationService: { userSettings$, getUserSettings: userSettings$.getValue, updateUserSettings },
      WorkspacesAndListsLiveCache: { lists$ },
      TavrinStore: {
        elements: () => ({ load: async () => elements, create: (payload: object) => ({ payload }) }),
        currentUser: () => ({ checkPermissions }),
        dispatch,
      },
    },
  });
const injector = makeInjector();
beforeEach(() => {
  sessionStorage.clear();
  vi.clearAllMocks();
});

test('a generated name changes with the category, a typed one stays', () => {
  const generator = injector.get('ListElementGenerator');
  const listElements = [elementOf('a', persons), elementOf('b', persons)];
  const name = (elementcategory: typeof persons, typed?: string) =>
    generator.createListElementFor({ elementcategory, listElements, name: typed }).name;
  const generated = name(persons);
  expect(generated).toBe('ELEMENTCATEGORIES.PERSONS 3');
  expect(name(text, generated)).toBe('ELEMENTCATEGORIES.TEXTFIELD');
  expect(name(persons, 'Owner')).toBe('Owner');

  const element = generator.createListElementFor({ elementcategory: persons, listElements: [], description: '' });
  expect(element).not.toHaveProperty('description');
  expect(element.elementData).toEqual(persons.elementDataDefaults);
  expect(element.elementData).not.toBe(persons.elementDataDefaults);
});

test('a missing field is created if the user has the permission, and an existing one is used', async () => {
  const generator = injector.get('ListElementGenerator');
  const parameters = { list: { id: 1, workspaceId: 2 }, elementcategories: ELEMENT_CATEGORIES };
  elements = [elementOf('first', persons), elementOf('second', persons)];
  expect((await generator.getOrCreatePersonElementForList(parameters)).uuid).toBe('first');
  expect(dispatch).not.toHaveBeenCalled();

  elements = [];
  checkPermissions.mockRejectedValueOnce(new Error('forbidden'));
  await expect(generator.getOrCreatePersonElementForList(parameters)).rejects.toThrow('forbidden');
  expect(dispatch).not.toHaveBeenCalled();
  expect(await generator.getOrCreatePersonElementForList(parameters)).toMatchObject({
    id: 5,
    listId: 1,
    name: 'ELEMENTCATEGORIES.PERSONS',
  });

  const [one, other] = await Promise.all([1, 2].map(() => generator.getOrCreateFileElementForList(parameters)));
  expect(other).toBe(one);
  expect(dispatch).toHaveBeenCalledTimes(2);
});

test('an added list is new until it is opened, also after a reload', () => {
  const service = injector.get('TavrinNewListsService');
  service.init();
  sendEvent(injector.get('$rootScope'), 'tavrin-list-added', { list: { shortId: 'abc1' } });
  expect(service.isListNew({ shortId: 'abc1' })).toBe(true);
  expect(makeInjector().get('TavrinNewListsService').isListNew({ shortId: 'abc1' })).toBe(true);
  const changed = vi.fn();
  service.onChange(changed);
  state$.setValue({ name: 'lists', params: { listShortId: 'abc1' } });
  expect(changed).not.toHaveBeenCalled();
  state$.setValue({ name: 'list.entry', params: { listShortId: 'abc1' } });
  expect(changed).toHaveBeenCalledOnce();
  expect(service.isListNew({ shortId: 'abc1' })).toBe(false);
});

test('the lists opened last come first, ten of them', async () => {
  const service = injector.get('TavrinRecentListsService');
  lists$.setValue(['a', 'b', 'c'].map((shortId) => ({ shortId }) as List));
  userSettings$.setValue({ recentListShortIds: ['a', 'gone', 'b', '4', '5', '6', '7', '8', '9', '10'] });
  await service.setMostRecentList({ list: { shortId: 'a' } });
  expect(updateUserSettings).not.toHaveBeenCalled();
  await service.setMostRecentList({ list: { shortId: 'b' } });
  expect(userSettings$.getValue().recentListShortIds.slice(0, 3)).toEqual(['b', 'a', 'gone']);
  await service.setMostRecentList({ list: { shortId: 'c' } });
  expect(userSettings$.getValue().recentListShortIds).toHaveLength(10);
  expect(service.recentLists$.getValue().map(({ shortId }) => shortId)).toEqual(['c', 'b', 'a']);
});
