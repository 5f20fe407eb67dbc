/*
 * Tests how an edition changes the defaults and how the rest of the client sees these changes.
 * Most tests build a new injector through `makeInjector`, which runs the given change during
 * configuration, and then read the service, draw a component or call a filter. The last two call
 * the plain functions for slide directions and workspace selection directly.
 */
import { expect, test, vi } from 'vitest';
import { ObservableValue } from '../../binding/observableValue';
import { inject } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import { module } from '../../framework/modules';
import { draw, testInjector } from '../../framework/testing';
import type { List } from '../../shared/records';
import type { AppConfigProvider } from '../contracts';
import '../../binding/testing/all';
import '../sdkClient/globals';
import './appConfig';
import { getSlide, selectForEdition } from './contextGetters';
import { contextOf } from './contextOf';
import './dynamicComponent';
import './translateInContext';

/** Configures the edition before any service is created. */
let configure: (provider: AppConfigProvider) => void = () => {};
// This block is registered once but runs for each injector. The arrow function reads `configure`
// at that moment; passing `configure` itself would fix the empty function from above for all
// tests.
(module('tavrin.apps') as any).config(inject(['appConfigProvider'], (provider) => configure(provider)));

const modules = ['tavgular', 'kelbro.globals', 'tavrin.apps', 'kelbro.utils'] as const;
/**
 * The assignment has to come before `testInjector`, since the config block runs while the injector
 * is being created. Entries in `provide` replace the default fakes of the same name.
 */
function makeInjector(change: typeof configure, provide = {}) {
  configure = change;
  return testInjector({
    modules: [...modules],
    provide: {
      // needed by the router
      $rootElement: jQuery('<div>'),
      tavrinLazyLoad: { makeDialog: (...names: string[]) => names },
      ...provide,
    },
  });
}

test('an edition can override single keys, which contain dots, and functions that receive a context', () => {
  const appConfig = makeInjector((provider) => {
    provider.assign({ 'EntryDetailsDialog.collapsed': true });
    provider.set('offerSwitchingApps', false);
    provider.setInContext(
      'canListBeShared',
      inject([contextOf('canListBeShared'), 'globals'], ({ list }, globals) => list.isPublic && !!globals.appType),
    );
  }).get('appConfig');

  expect(appConfig.get('EntryDetailsDialog.collapsed')).toBe(true);
  expect(appConfig.get('EntryDetailsDialog.scrollDownInitially')).toBe(false);
  // The dotted key set above must not turn into a nested object.
  expect(appConfig.get('EntryDetailsDialog' as any)).toBeUndefined();
  // The getter receives the list as its context and the globals as a service, and both have to be
  // truthy.
  expect(appConfig.getInContext('canListBeShared', { list: { isPublic: true } as List })).toBe(true);
  expect(appConfig.getInContext('WelcomeDialog')).toBeNull();
  // The fake `makeDialog` returns its arguments, so the result shows which module and dialog the
  // default getter asks for.
  expect(appConfig.getInContext('SelectListDialog')).toEqual(['tavrin.dialogs', 'SelectListDialog']);
  // changes of another page are not kept
  expect(
    makeInjector(() => {})
      .get('appConfig')
      .get('offerSwitchingApps'),
  ).toBe(true);
});

// `place` arrives through an attribute that the dynamic component writes as `place="place"`, an
// expression that is evaluated on the scope holding the passed values.
module('tavrin.apps').component('testFooter', { template: 'footer of {{ $ctrl.place }} {{ list$.getValue() }}', bindings: { place: '<' } });

test('a component can be replaced, removed, and rendered again', async () => {
  const injector = makeInjector((provider) =>
    provider.transformComponent(
      'tavrin-footer',
      inject(['context'], ({ list$ }) => (list$ === 'none' ? null : 'test-footer')),
    ),
  );
  // The string stands in for a list. The transform compares it directly, because observables are
  // unwrapped before they reach the context.
  const list$ = ObservableValue('none');
  const markup = `<div><tavrin-dynamic-component class="mine" component="'tavrin-footer'"
    attributes="{ list$: list$, place: 'here' }" rerender-on-change="list$"></tavrin-dynamic-component></div>`;
  const page = draw(injector, markup, { list$ });
  // The comment node keeps the position in the page, so that a component can be drawn there later.
  expect(page.element.html()).toBe('<!--tavrin-footer has been overriden with nil-->');

  list$.setValue('work');
  page.digest();
  // The class of the original element is copied to the replacement, even though the replacement
  // has another tag name.
  expect(page.element.children().get(0)).toMatchObject({ localName: 'test-footer', className: expect.stringContaining('mine') });
  expect(page.element.text()).toContain('footer of here');

  list$.setValue('none');
  page.digest();
  expect(page.element.children()).toHaveLength(0);
  page.release();
});

test('renders a comment for an unknown component, and nothing new if the replacement fails', async () => {
  const error = vi.spyOn(console, 'error').mockImplementation(() => {});
  const injector = makeInjector((provider) =>
    provider.transformComponent(
      'tavrin-late',
      inject(['$q'], ($q) => $q.reject(new Error('no answer'))),
    ),
  );
  const page = draw(injector, `<div><tavrin-dynamic-component component="'tavrin-nothing'"></tavrin-dynamic-component></div>`);
  expect(page.element.html()).toBe("<!--tavrin-nothing doesn't exist.-->");
  page.release();
  // The handler for a rejection does not check whether the scope still exists, so the error is
  // expected in the console although the page is released at once.
  draw(injector, `<div><tavrin-dynamic-component component="'tavrin-late'"></tavrin-dynamic-component></div>`).release();
  await vi.waitFor(() => expect(error).toHaveBeenCalledOnce());
  error.mockRestore();
});

test('uses the texts of the edition if they exist', () => {
  const texts: Record<string, string> = { TASK: 'task', ENTRY: 'entry' };
  const injector = makeInjector(
    (provider) =>
      provider.set('translationTransformer', ({ context }) => ({ translateId: context as string, interpolateParams: { from: 'edition' } })),
    {
      $translate: { instant: (id: string) => texts[id] ?? id },
      // Returning the arguments makes visible which text and which parameters the filter finally
      // passes on.
      translateFilter: (id: string, values: object) => [id, values],
    },
  );
  const translate = injector.get('$filter')('translateInContext') as any;
  // `TASK` has a text, so the id of the edition wins over `ENTRY`.
  expect(translate('ENTRY', 'TASK', {})).toEqual(['TASK', { from: 'edition' }]);
  // `instant` returns the id itself if there is no text. `MISSING` therefore counts as not
  // translated and `ENTRY` is used, but the parameters of the edition still apply.
  expect(translate('ENTRY', 'MISSING', {})).toEqual(['ENTRY', { from: 'edition' }]);
});

test.each([
  ['index', 'list.entry', 'in'],
  ['userView', 'index', 'out'],
  ['workspace', 'list', undefined],
  ['index', 'listing', undefined],
  [undefined, 'list', undefined],
])('from %s to %s the page slides %s', (from, to, slide) => {
  // `getSlide` returns null if nothing slides, which the optional chaining turns into undefined.
  // `listing` is such a case, because only `list` itself or names starting with `list.` match.
  expect(getSlide(from, to)?.slide).toBe(slide);
});

test('an edition contains its own workspaces, and others with lists that belong to it', () => {
  const mine = { resourceTags: [{ appType: 'fendra' }] };
  const foreign = { resourceTags: [{ appType: 'murmo' }] };
  const workspaces = [
    { id: 1, ...mine, lists: [{ id: 10, ...foreign }] },
    {
      id: 2,
      ...foreign,
      lists: [
        { id: 20, ...foreign },
        { id: 21, ...mine },
      ],
    },
    { id: 3, ...foreign, lists: [] },
  ] as any[];
  // Workspace 1 stays because it belongs to the edition itself, though its only list is dropped.
  // Workspace 2 stays because of list 21 and loses list 20. Workspace 3 has neither reason to
  // stay.
  expect(selectForEdition(workspaces, 'fendra').map(({ id, lists }) => [id, lists.map((list) => list.id)])).toEqual([
    [1, []],
    [2, [21]],
  ]);
});
