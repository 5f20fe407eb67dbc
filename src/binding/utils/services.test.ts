import { afterEach, expect, test, vi } from 'vitest';
import { draw, testInjector } from '../../framework/testing';
import { TavrinControlsShared } from '../../shared/constants';
import type { ListElement } from '../../shared/records';
import { ChangeCallbackMixin } from '../../shared/utils/changeCallback';
import './categories';
import './chatScroll';
import './endlessLoop';
import './title';

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('a burst of runs ends when the operation rests, and guards of one name count together', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const guard = testInjector({ modules: ['kelbro.utils'] }).get('EndlessLoopPrevention');
  const [first, second] = [guard({ key: 'reload', max: 5 }), guard({ key: 'reload', max: 5 })];
  const run = vi.fn(() => 'done');
  const refused = async (result: unknown) => {
    const refusal = expect(result).rejects.toThrow('EndlessLoopPrevention: Max calls exceeded.');
    // promises take a turn
    await vi.advanceTimersByTimeAsync(1);
    await refusal;
  };

  expect([first(run), first(run), first(run), second(run), second(run)]).toEqual(Array(5).fill('done'));
  await refused(first(run));
  vi.advanceTimersByTime(900);
  await refused(second(run));
  await refused(first(run));
  vi.advanceTimersByTime(900);
  await refused(second(run));
  vi.advanceTimersByTime(1000);
  expect(first(run)).toBe('done');
  expect([run.mock.calls.length, warn.mock.calls.length]).toEqual([6, 4]);
});

test('new categories take the colours in turn, and come back as they were stored', async () => {
  const { categoryColors } = TavrinControlsShared;
  const listElement = (amount: number) =>
    ({
      uuid: 'e',
      listId: 5,
      elementData: { predefinedCategories: Array.from({ length: amount }, (_, id) => ({ id, uuid: `${id}` })) },
    }) as unknown as ListElement;
  const stored = (changed: ListElement) => ({
    elementData: { predefinedCategories: changed.elementData.predefinedCategories!.map((category) => ({ ...category, id: 99 })) },
  });
  const create = testInjector({
    modules: ['kelbro.utils'],
    provide: {
      $translate: { instant: () => 'Category' },
      TavrinStore: {
        element: () => ({ update: (changed: ListElement) => changed }),
        dispatch: async (changed: ListElement) => stored(changed),
      },
      utils: { createUUID: () => 'new' },
    },
  }).get('createCategoryForListElement');

  const element = listElement(3);
  expect(await create({ listElement: element })).toMatchObject({
    id: 99,
    uuid: 'new',
    name: 'Category',
    colorHex: categoryColors[3].colorHex,
  });
  expect(element.elementData.predefinedCategories).toHaveLength(3);
  const next = await create({ listElement: listElement(categoryColors.length), name: 'Later' });
  expect(next).toMatchObject({ name: 'Later', colorHex: categoryColors[0].colorHex });
});

test('positions of chats', () => {
  const { has, get, set, unset } = testInjector({ modules: ['tavrin.apps'] }).get('ChatScrollPositionCache');
  expect([has('a'), get('a')]).toEqual([false, 0]);
  set('a', 0);
  expect([has('a'), get('a')]).toEqual([true, 0]);
  unset('a');
  expect(has('a')).toBe(false);
});

test('the title names the screen, the app and what waits', () => {
  const notifications = ChangeCallbackMixin();
  let waiting = 3;
  const injector = testInjector({
    modules: ['tavrin.metaTags'],
    provide: {
      globals: { appType: 'fendra' },
      NotificationService: {
        getNewNotificationsCount: ({ isMuted }: any) => (isMuted === false ? waiting : 99),
        onChange: notifications.onChange,
      },
    },
  });
  const { setTitle, appTitle } = injector.get('TavrinTitleService');
  const { element, digest, release } = draw(injector, '<b tavrin-title>Delivered</b>');
  const titleAfter = (change: () => void) => {
    change();
    digest();
    return element.text();
  };
  expect(element.text()).toBe('Delivered');
  expect(titleAfter(() => setTitle('R&amp;D', 'Plan'))).toBe(`(3) R&D | Plan | ${appTitle}`);
  waiting = 0;
  expect(titleAfter(notifications.triggerChange)).toBe(`R&D | Plan | ${appTitle}`);
  expect(titleAfter(() => setTitle())).toBe(appTitle);
  release();
  expect(notifications.getSubscriptionCount()).toBe(0);
});

test('the description is that of the open list, else that of the page', () => {
  const selection = ChangeCallbackMixin();
  let list: object | null = null;
  const injector = testInjector({
    modules: ['tavrin.metaTags'],
    provide: { CollectionService: { getList: () => list, onSelectedListChanged: selection.onChange } },
  });
  const meta = draw(injector, '<meta content="Lists" tavrin-description-for-bots>');
  const block = draw(injector, '<div tavrin-description-for-bots>Lists</div>');
  const descriptions = [];
  for (const open of [{ description: 'Q3' }, { description: null }, null]) {
    list = open;
    selection.triggerChange();
    descriptions.push([meta.element.attr('content'), block.element.text()]);
  }
  expect(descriptions).toEqual([
    ['Q3', 'Q3'],
    ['', ''],
    ['Lists', 'Lists'],
  ]);
  for (const drawn of [meta, block]) drawn.release();
});
