/*
 * Tests the two permission directives against a fake store that never answers by itself. Markup is
 * drawn through put, each subscription lands in questions, and a test then plays the store by
 * answering one question or all of them. The counter open rises with a subscription and falls when
 * it is ended, so the check after each test proves that releasing the page leaves no subscription
 * behind.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import '../binding/directives';
import '../binding/expressions';
import { ObservableValue } from '../binding/observableValue';
import '../binding/scheduler';
import '../binding/scopeObservables';
import { draw, testInjector } from '../framework/testing';
import './requiredPermissions';

interface Question {
  query: any;
  answer(isPermitted: boolean): void;
}
let questions: Question[] = [];
/**
 * Not reset between tests, so a subscription left open in one test also fails the check after the
 * following ones.
 */
let open = 0;
const hasPermissionsStream = (query: any) => ({
  subscribe(answer: Question['answer']) {
    questions.push({ query, answer });
    open += 1;
    return () => {
      open -= 1;
    };
  },
});

const injector = testInjector({
  modules: ['tavgular', 'kelbro.access.management'],
  provide: { TavrinStore: { currentUser: () => ({ hasPermissionsStream }) }, AuthenticationService: { currentUser: { id: 7 } } },
});
let page: ReturnType<typeof draw>;
const put = (markup: string, values: object = {}) => {
  page = draw(injector, `<div>${markup}</div>`, values);
};
const text = () => page.element.text().trim();
/**
 * Answers every question asked so far, including those whose subscription has already ended, and
 * then digests so that bindings in the new content are rendered.
 */
const respond = (isPermitted: boolean) => {
  for (const question of questions) question.answer(isPermitted);
  page.digest();
};

beforeEach(() => {
  questions = [];
});
afterEach(() => {
  page.release();
  expect(open).toBe(0);
});

test('an element exists only while the user has the permission, each time with a new scope', () => {
  // The ng-init runs in the scope of the clone: it reads count 0 from the outer scope and writes 1
  // to its own. A second clone therefore shows 1 again, while a reused scope would give 2.
  put('<p tavrin-required-permissions="updateList, deleteList" list-id="list.id" ng-init="count = count + 1">{{ count }}</p>', {
    list: { id: 3 },
    count: 0,
  });
  expect(page.element.children()).toHaveLength(0);
  expect(questions[0].query).toMatchObject({ listId: 3, permissions: ['updateList', 'deleteList'], operator: 'and', negated: false });

  respond(true);
  expect(text()).toBe('1');
  const scope = (page.element.children().scope as any)();
  // Repeating the same answer must not draw a second clone or replace the first one.
  respond(true);
  expect((page.element.children().scope as any)()).toBe(scope);

  respond(false);
  expect(page.element.children()).toHaveLength(0);
  expect(scope.$$destroyed).toBe(true);
  respond(true);
  expect(text()).toBe('1');
});

test.each([
  ['', false],
  ['negated', true],
  ['negated="true"', true],
  ['negated="false"', false],
])('the question of %j is inverted: %s', (attribute, negated) => {
  put(`<p tavrin-required-permissions="getWorkspace" workspace-id="5" operator="or" ${attribute}></p>`);
  expect(questions[0].query).toMatchObject({ workspaceId: 5, operator: 'or', negated });
});

test('the current user needs no permission for themselves; without a resource nothing is shown', () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  put(`<p tavrin-required-permissions="updateList" ignore-permissions-for="7" list-id="1">me</p>
    <p tavrin-required-permissions="updateList" ignore-permissions-for="8" list-id="1">other</p>
    <p tavrin-required-permissions="updateList">nowhere</p>`);
  expect(text()).toBe('me');
  // Only the element for user 8 asks. User 7 is the current user and is shown at once, and the
  // element without an id stops after logging.
  expect(questions).toHaveLength(1);
  expect(logged).toHaveBeenCalledOnce();
  logged.mockRestore();
});

test('if an element has a condition, permissions are only queried while it is true', () => {
  const isOpen$ = ObservableValue(false);
  put('<p tav-if="isOpen$" tavrin-required-permissions="updateList" list-id="1">here</p>', { isOpen$ });
  expect(questions).toHaveLength(0);
  isOpen$.setValue(true);
  page.digest();
  respond(true);
  expect(text()).toBe('here');
  isOpen$.setValue(false);
  page.digest();
  expect([text(), open]).toEqual(['', 0]);
});

test('each class depends on one permission', () => {
  put(`<p tavrin-class-required-permissions="{ updateList: 'editable', deleteList: 'deletable' }" list-id="1"></p>`);
  // Questions follow the order of keys in the map, so index 0 is updateList and index 1 is
  // deleteList. No digest is needed here because the class is set directly on the element.
  questions[1].answer(true);
  expect(page.element.children().attr('class')).toContain('deletable');
  questions[1].answer(false);
  questions[0].answer(true);
  expect(page.element.children().is('.editable:not(.deletable)')).toBe(true);
});
