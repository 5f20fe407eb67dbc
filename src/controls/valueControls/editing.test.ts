/*
 * Checks in a browser that two controls in one list take turns at being edited. The stubbed store
 * records each dispatched change and keeps its promise pending until the test completes it. That
 * lets the test look at both controls in the time between sending a change and its being saved.
 * The modes are read from the controls' scopes, not from the page.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { ecMap } from '../../shared/testing/ecMap';
import '../../binding/testing/all';
import { ObservableValue } from '../../binding/observableValue';
import '../../entries/arrowNavigation';
import '../../entries/details/entryEventHandling.dialogs';
import type { Injector } from '../../framework/injectables';
import { draw } from '../../framework/testing';
import '../../ui/shortcuts';
import '../../ui/testing/allWidgets';
import '../controlService';
import '../dateControlService';
import { controlInjector, makeField } from '../testing/controlKit';

let injector: Injector;
/** Completes the pending changes. */
let stored: (() => void)[] = [];
/**
 * Holds plain value objects, because the stubbed `update` returns its argument and `dispatch`
 * records what it is given.
 */
const sent: object[] = [];

beforeAll(async () => {
  // The imports have to finish before `loadNewModules` is called, because they bring in the code
  // that registers the lazy modules.
  await import('virtual:tavrin:folder:/src/controls/grid');
  await import('virtual:tavrin:folder:/src/controls/valueControls');
  injector = controlInjector({
    TavrinStore: {
      getEcMap: () => ecMap,
      withOwnChanges: (entry: object) => entry,
      currentUser: () => ({
        setupObservablePermissions: () => (permitted$: any) => ObservableValue(true).stream((isOn) => permitted$.setValue(isOn)),
        hasPermissions: async () => true,
      }),
      entry: () => ({ update: (values: object) => values }),
      dispatch: (action: object) => {
        sent.push(action);
        return new Promise<void>((resolve) => stored.push(resolve));
      },
    },
    ToastService: {},
    TextDrafts: { getKeys: () => [], set() {}, remove() {} },
    TavrinUrlService: { getAttributesForLink: ({ url }: any) => ({ href: url }), normalizeUrl: (url: string) => url },
    appConfig: { get: () => (scopes: object) => scopes },
  });
  (injector as any).loadNewModules(['tavrin.controls.grid', 'tavrin.controls.values']);
});

test('one value is edited at a time: the next click saves it, and the edit of the clicked one starts once that is saved', async () => {
  const [number, link] = [makeField('Number'), makeField('Link')];
  const page = draw(
    injector,
    `<div entry-event-handling><tavrin-ui-list><tavrin-ui-list-section>
      <kelbro-ui-numbertextfield list="list$" list-element="number$" list-entry="entry$"></kelbro-ui-numbertextfield>
      <kelbro-ui-link list="list$" list-element="link$" list-entry="entry$"></kelbro-ui-link>
    </tavrin-ui-list-section></tavrin-ui-list></div>`,
    {
      list$: ObservableValue({ id: 1, workspaceId: 1 }),
      number$: ObservableValue(number),
      link$: ObservableValue(link),
      entry$: ObservableValue({ uuid: 'entry', listId: 1, [`${number.uuid}_number`]: 3, [`${link.uuid}_link`]: 'a.test' }),
    },
  );
  const controls = page.element.find('.tavrin-control').toArray();
  // Looks up the scopes again at each call, so `until` can poll it until the modes are as
  // expected.
  const modes = () => controls.map((control) => page.element.find(control).data('control-scope').controlMode$.getValue());
  const until = (expected: string[]) => vi.waitFor(() => expect(modes()).toEqual(expected));
  const click = (index: number) => userEvent.click(controls[index].querySelector('.tavrin-ui-list__row') as Element);

  await click(0);
  await until(['edit', 'read']);
  await vi.waitFor(() => expect(document.activeElement?.localName).toBe('input'));
  // Selects the stored 3 first, so that typing replaces it. Without that, the 7 would be added to
  // the old digits.
  await userEvent.keyboard('{Control>}a{/Control}7');
  await click(1);
  // The click on the second control is what sends the change of the first. The value arrives as
  // the number 7, not as text.
  await vi.waitFor(() => expect(sent).toEqual([{ [`${number.uuid}_number`]: 7 }]));
  // still pending, and still shown as being edited
  expect(modes()).toEqual(['edit', 'read']);
  // `splice(0)` empties the list while handing over its contents, so each pending change is
  // completed once.
  for (const complete of stored.splice(0)) complete();
  await until(['read', 'edit']);
  await vi.waitFor(() => expect(document.activeElement?.localName).toBe('input'));
  // Escape discards the typed letter: both controls return to reading, and the number of sent
  // changes stays at one.
  await userEvent.keyboard('b{Escape}');
  await until(['read', 'read']);
  expect(sent).toHaveLength(1);
  stored = [];
  page.release();
});
