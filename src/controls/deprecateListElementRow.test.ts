/*
 * Runs the row's controller without rendering its template, and checks both the reason shown for
 * keeping a field and the effect of asking for its removal anyway. A case passes through make,
 * which builds an injector with stubbed services, and controllerOf, which starts the controller on
 * a scope. Without a reason, the removal must reach the store and the callback; with one, it must
 * reach neither.
 */
import { expect, test, vi } from 'vitest';
import { testInjector } from '../framework/testing';
import { viewTypes } from '../shared/constants/views';
import '../binding/testing/all';
import './deprecateListElementRow';

/**
 * Values in provide are spread last, so a test can replace a default that has the same key.
 */
function make(provide: object = {}) {
  const injector = testInjector({
    modules: ['tavgular', 'kelbro.utils', 'tavrin.sdk', 'tavrin.apps', 'tavrin.synchronization', 'kelbro.authentication'],
    provide: {
      globals: { appType: 'fendra', isMobileApp: false },
      tavrinLazyLoad: { makeDialog: (_module: string, name: string) => name },
      tavrinIsOnMobile: false,
      ...provide,
    },
  });
  return injector;
}

/**
 * The outer values sit on a parent scope and the controller gets an isolated child of it, as a
 * component would. AngularJS registers a component as an array under its name plus 'Directive',
 * hence the destructuring.
 */
const controllerOf = (injector: ReturnType<typeof make>, component: string, attributes: object, outer: object = {}) => {
  const $scope = Object.assign(injector.get('$rootScope').$new(), outer).$new(true) as any;
  const [definition] = injector.get(`${component}Directive` as any) as any;
  injector.get('$controller')(definition.controller, { $scope, $attrs: attributes, $element: {} } as any);
  return $scope;
};

// The second case is both primary and a task field, so it also pins the order of the checks: the
// primary reason wins.
test.each<[reason: string | null, element: object, allowed?: boolean]>([
  [null, {}],
  ['DETAILS_VIEW.CANNOT_DELETE_PRIMARY_ELEMENT', { uuid: 'task', isPrimary: true }],
  ['DETAILS_VIEW.CANNOT_DELETE_STATIC_ELEMENT', { elementcategory: 9 }],
  ['DETAILS_VIEW.CANNOT_DELETE_TASK_CATEGORY_ELEMENT', { uuid: 'task' }],
  ['ELEMENT_CANNOT_BE_DEPRECATED_BECAUSE_OF_APP Fendra', {}, false],
])('a field stays with its list because of %s', async (reason, element, allowed = true) => {
  const dispatch = vi.fn(async () => {});
  const onDeprecate = vi.fn();
  const makeForm = (name: string, elementId: number) => ({
    name,
    type: viewTypes.FORM,
    settings: { pages: [{ controls: [{ elementId }] }] },
  });
  const named: unknown[] = [];
  const injector = make({
    $translate: { instant: (id: string, values?: any) => [id, values?.app].filter(Boolean).join(' ') },
    TavrinConfirmService: {
      async confirmDeprecateElement(_element: unknown, forms: Promise<{ name: string }[]>) {
        named.push(...(await forms).map(({ name }) => name));
      },
    },
    TavrinStore: {
      getEcMap: () => ({ 1: { id: 1 }, 9: { id: 9, isStatic: true } }),
      // The action is simply the identifiers, so the recorded dispatch calls show which field was
      // removed.
      element: (identifiers: unknown) => ({ deprecate: () => identifiers }),
      listViews: () => ({ load: async () => [makeForm('Answers', 4), makeForm('Feedback', 6), { name: 'Table', type: viewTypes.TABLE }] }),
      dispatch,
    },
    SharedAppLogic: { getCurrentAppShortName: () => 'Fendra' },
    appConfig: { get: () => () => allowed },
    utils: { getTaskData: ({ listElements: [first] }: any) => (first.uuid === 'task' ? { listElement: first } : null) },
  });
  const listElement = { id: 4, uuid: 'e1', listId: 5, elementcategory: 1, ...element };
  const scope = controllerOf(
    injector,
    'tavrinDeprecateListElementRow',
    { list: 'list', listElement: 'listElement', onDeprecate: 'onDeprecate()' },
    { list: { id: 5 }, listElement, onDeprecate },
  );
  expect(scope.reasonToKeep$.getValue()).toBe(reason);
  await scope.deprecateListElement(listElement);
  expect([dispatch.mock.calls, onDeprecate.mock.calls.length]).toEqual(reason ? [[], 0] : [[[{ listId: 5, uuid: 'e1' }]], 1]);
  // The field has id 4, which occurs in 'Answers' but not in 'Feedback', and the table is no form.
  expect(named).toEqual(reason ? [] : ['Answers']);
});
