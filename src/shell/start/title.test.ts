/*
 * Tests the title and the description of the page, both through the title service and through the
 * elements that show them. Each test creates an injector for `tavrin.metaTags` with doubles for
 * the data, changes that data and compares the result. `ChangeCallbackMixin` stands in for the
 * services that report changes, so the tests trigger these themselves. The first test also checks
 * that a released element leaves no subscription to the notifications.
 */
import { expect, test, vi } from 'vitest';
import { draw, sendEvent, testInjector } from '../../framework/testing';
import { ChangeCallbackMixin } from '../../shared/utils/changeCallback';
import './title';

test('the title contains the screen, the app and the number of notifications', () => {
  const notifications = ChangeCallbackMixin();
  const translate = vi.fn(() => 'Home');
  let waiting = 3;
  const injector = testInjector({
    modules: ['tavrin.metaTags'],
    provide: {
      $translate: { instant: translate },
      globals: { appType: 'fendra' },
      NotificationService: {
        // Returns 99 unless muted notifications are explicitly excluded, so a wrong argument would
        // show up in the title.
        getNewNotificationsCount: ({ isMuted }: any) => (isMuted === false ? waiting : 99),
        onChange: notifications.onChange,
      },
    },
  });
  const { setTitle, setTranslatedTitle, appTitle } = injector.get('TavrinTitleService');
  const { element, digest, release } = draw(injector, '<b tavrin-title>Delivered</b>');
  const titleAfter = (change: () => void) => {
    change();
    digest();
    return element.text();
  };
  // No change has been reported yet, so the text delivered with the page stays.
  expect(element.text()).toBe('Delivered');
  // The parts are joined and then unescaped, so `R&amp;D` appears as `R&D`, after the 3 waiting
  // notifications.
  expect(titleAfter(() => setTitle('R&amp;D', 'Plan'))).toBe(`(3) R&D | Plan | ${appTitle}`);
  waiting = 0;
  // A count of 0 removes the prefix altogether, brackets included.
  expect(titleAfter(notifications.triggerChange)).toBe(`R&D | Plan | ${appTitle}`);
  // Without parts the title of the screen is empty, and the app's name stands alone without a
  // separator.
  expect(titleAfter(() => setTitle())).toBe(appTitle);
  expect(titleAfter(() => setTranslatedTitle('NAVIGATION.HOME'))).toBe(`Home | ${appTitle}`);
  translate.mockReturnValue('Startseite');
  const changeLanguage = () => sendEvent(injector.get('$rootScope'), '$translateChangeSuccess', { language: 'de' });
  // The text is looked up again after the event, without another call of `setTranslatedTitle`.
  expect(titleAfter(changeLanguage)).toBe(`Startseite | ${appTitle}`);
  release();
  expect(notifications.getSubscriptionCount()).toBe(0);
});

test('the title is that of the entry details that were opened last, or that of the screen after all are closed', () => {
  const injector = testInjector({ modules: ['tavrin.metaTags'], provide: { $translate: {}, globals: { appType: 'fendra' } } });
  const service = injector.get('TavrinTitleService');
  service.setTitle('Errands');
  const first = service.openDetails();
  first.setTitle('Milk', 'Errands');
  // the next entry opens while the first one is still closing
  const second = service.openDetails();
  second.setTitle('Bread', 'Errands');
  // Closing the older details must remove their own title and not the newest, so `Bread` stays.
  first.close();
  // Renames the screen beneath the open details, which becomes visible only after the last of them
  // is closed.
  service.renameScreen('Errands', 'Shopping');
  expect(service.currentTitle).toBe('Bread | Errands');
  second.close();
  expect(service.currentTitle).toBe('Shopping');
  service.setTitle('Notes of today');
  // The screen is no longer called `Shopping`, so this late rename must have no effect.
  service.renameScreen('Shopping', 'Food');
  expect(service.currentTitle).toBe('Notes of today');
});

test('the description is that of the open list, or else that of the page', () => {
  const selection = ChangeCallbackMixin();
  let list: object | null = null;
  const injector = testInjector({
    modules: ['tavrin.metaTags'],
    provide: { CollectionService: { getList: () => list, onSelectedListChanged: selection.onChange } },
  });
  const meta = draw(injector, '<meta content="Lists" tavrin-description-for-bots>');
  const block = draw(injector, '<div tavrin-description-for-bots>Lists</div>');
  const descriptions = [];
  // A list with a description, a list without one, and no list. Only the last brings back the text
  // of the page.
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
