/*
 * Draws lists from markup and checks the result that users and screen readers get: order and
 * classes of rows, roles, keyboard use, collapsing and the onboarding hint. `show` wraps the
 * markup, draws it and leaves its clean-up in the shared `release`, which runs after each test.
 * Tests that change an observable value call `digest` afterwards to bring the page up to date.
 * Classes that depend on neighbours follow in a later animation frame, and the height of a section
 * over a longer time, so those checks wait or poll.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { ObservableValue } from '../../../binding/observableValue';
import { draw, kitInjector, nextFrame } from '../../testing/kit';
import '../inputs';
import './index';

/**
 * Replaced by each call of `show`, so a test that drew twice would only release its last drawing.
 * The empty function covers a test that fails before it draws.
 */
let release = () => {};
afterEach(() => release());

function show(markup: string, values: object = {}, injector = kitInjector()) {
  // The extra element lets `find` reach the outermost elements of the markup too, since jQuery
  // searches only descendants.
  const drawn = draw(injector, `<div>${markup}</div>`, values);
  release = drawn.release;
  return { ...drawn, injector, find: (selector: string) => drawn.element.find(selector) };
}

/**
 * Shortens the names for comparison: "tavrin-ui-list__row--selectable" becomes "row--selectable",
 * and the class that AngularJS adds to elements with a scope disappears.
 */
const classesOf = (element: JQLite) => element.toArray().map(({ className }) => className.replaceAll(/tavrin-ui-list__|ng-scope ?/g, ''));

test('a row renders its slots in the right order, and its attributes set roles and colours', () => {
  const { find } = show(`
    <tavrin-ui-list><tavrin-ui-list-section>
      <tavrin-ui-list-row selectable error destructive-action class="own">
        <tavrin-ui-list-row-right absolute-position>right</tavrin-ui-list-row-right>
        <tavrin-ui-list-row-title contains-badges>title</tavrin-ui-list-row-title>
        <tavrin-ui-list-row-sub-title warning>sub</tavrin-ui-list-row-sub-title>
        <tavrin-ui-list-row-left>left</tavrin-ui-list-row-left>
        <b>more</b>
      </tavrin-ui-list-row>
    </tavrin-ui-list-section></tavrin-ui-list>`);

  const row = find('.tavrin-ui-list__row');
  // The markup names the slots in the order right, title, subtitle, left. The row has to sort
  // them, and content without a slot comes last.
  expect(row.text().replaceAll(/\s/g, '')).toBe('lefttitlesubrightmore');
  // Sorted, because the order of classes has no meaning. `error` and `destructive-action` share
  // one colour class. The classes for first and last are missing, since this reads the row before
  // the next animation frame.
  expect(classesOf(row)[0].split(' ').sort()).toEqual([
    'own',
    'row',
    'row--color-danger',
    'row--has-absolute-positioned-content',
    'row--has-left',
    'row--has-right',
    'row--has-sub-title',
    'row--selectable',
  ]);
  expect(find('.tavrin-ui-list__row__center-and-right > .tavrin-ui-list__row__main > .tavrin-ui-list__row__title')).toHaveLength(1);
  expect(find('.tavrin-ui-list__row__sub-title--color-warning').text()).toBe('sub');
});

test.each([
  ['', 'DIV'],
  ['href="/there"', 'A'],
  ['href="/there" tag="label"', 'LABEL'],
])('a row with %s is rendered as %s', (attributes, tag) => {
  // In the third case both attributes are present, and `tag` wins over the link.
  const { find } = show(`<tavrin-ui-list-section>
    <tavrin-ui-list-row ${attributes}><tavrin-ui-list-row-title>x</tavrin-ui-list-row-title></tavrin-ui-list-row>
  </tavrin-ui-list-section>`);
  expect(find('.tavrin-ui-list__row')[0].tagName).toBe(tag);
});

test('updates the classes for first, last and empty when rows and sections change', async () => {
  const injector = kitInjector();
  const rows$ = ObservableValue([1, 2, 3]);
  const { find, digest } = show(
    `<tavrin-ui-list>
      <tavrin-ui-list-section>
        <tavrin-ui-list-section-header>Head</tavrin-ui-list-section-header>
        <tavrin-ui-list-row tav-repeat="row$ in rows$ track by row$">
          <tavrin-ui-list-row-title><span tav-bind="row$"></span></tavrin-ui-list-row-title>
          <tavrin-ui-list-row-right tav-if="row$ === 3">!</tavrin-ui-list-row-right>
        </tavrin-ui-list-row>
      </tavrin-ui-list-section>
      <tavrin-ui-list-section tav-if="rows$.length === 0"></tavrin-ui-list-section>
    </tavrin-ui-list>`,
    { rows$ },
    injector,
  );
  // The digest adds, moves or removes the rows, and only the following frame updates their
  // classes. Reading earlier would give the ends of the previous state.
  const ends = async () => {
    digest();
    await nextFrame();
    // Describes a row by its text and the classes it matches. Row 3 with its "!" on the right
    // gives "3!last+has-right" while it is at the end.
    return find('.tavrin-ui-list__row')
      .toArray()
      .map(
        (row) =>
          `${row.textContent!.trim().replaceAll(/\s/g, '')}${['first', 'last', 'has-right'].filter((name) => row.matches(`.tavrin-ui-list__row--${name}`)).join('+')}`,
      );
  };

  expect(await ends()).toEqual(['1first', '2', '3!last+has-right']);
  // Row 3 moves from the end to the start, so it must lose the class for last as well as gain the
  // one for first.
  rows$.setValue([3, 1]);
  expect(await ends()).toEqual(['3!first+has-right', '1last']);
  rows$.setValue([]);
  expect(await ends()).toEqual([]);
  const sections = find('.tavrin-ui-list__section');
  // A header does not count as a row, so this section is empty. The pattern allows both orders,
  // because either class may be added first.
  expect(classesOf(sections)[0]).toMatch(/section--with-header.*section--first.*section--empty|section--empty.*section--first/);
  // The second section appears only when there are no rows, and takes over the end of the list.
  expect(classesOf(sections)[1]).toMatch(/section--last/);
});

test('a field in a row that is added later can take the focus at once', async () => {
  const injector = kitInjector();
  const isLoaded$ = ObservableValue(false);
  const { find, digest } = show(
    `<tavrin-ui-list-section>
      <tavrin-ui-list-row tav-if="isLoaded$">
        <tavrin-ui-list-row-title><input tavrin-ui-autofocus /></tavrin-ui-list-row-title>
      </tavrin-ui-list-row>
    </tavrin-ui-list-section>`,
    { isLoaded$ },
    injector,
  );
  // Lets the section mark itself as empty first, so that the row is added to a section in that
  // state.
  await nextFrame();
  expect(find('.tavrin-ui-list__section--empty')).toHaveLength(1);
  isLoaded$.setValue(true);
  digest();
  // There is no wait here on purpose. The autofocus does not try again once it has found a field,
  // so the field must be focusable at the moment it is linked.
  expect(document.activeElement).toBe(find('input')[0]);
});

test('a section keeps its rows until it is closed completely, and opens to its full height', async () => {
  const injector = kitInjector();
  const isOpen$ = ObservableValue(true);
  const { find, digest } = show(
    `<tavrin-ui-list><tavrin-ui-list-section is-open="isOpen$">
      <tavrin-ui-list-section-header ng-click="isOpen$.setValue(!isOpen$.getValue())">Head</tavrin-ui-list-section-header>
      <tavrin-ui-list-row><tavrin-ui-list-row-title>x</tavrin-ui-list-row-title></tavrin-ui-list-row>
      <tavrin-ui-list-section-footer>Foot</tavrin-ui-list-section-footer>
    </tavrin-ui-list-section></tavrin-ui-list>`,
    { isOpen$ },
    injector,
  );
  const section = find('.tavrin-ui-list__section');
  const header = find('.tavrin-ui-list__section__header');
  // Measured before closing, as the height to which the section has to return.
  const fullHeight = section.outerHeight();

  header[0].focus();
  header[0].dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
  digest();
  expect(header.attr('aria-expanded')).toBe('false');
  expect(section.is('.tavrin-ui-list__section--collapsed')).toBe(true);
  // The state changes at once, but the row must stay in the document while the section is still
  // closing.
  expect(find('.tavrin-ui-list__row')).toHaveLength(1);
  await expect.poll(() => find('.tavrin-ui-list__row, .tavrin-ui-list__section__footer').length).toBe(0);

  isOpen$.setValue(true);
  digest();
  expect(find('.tavrin-ui-list__row')).toHaveLength(1);
  // The inline styles must be gone as well. A height left over from opening would keep the section
  // from growing with its rows.
  await expect.poll(() => [section.outerHeight(), section[0].style.cssText]).toEqual([fullHeight, '']);
});

test('Enter and Space have the same effect as a click on the row', () => {
  const onClick = vi.fn();
  const { find } = show(
    `<tavrin-ui-list-section>
      <tavrin-ui-list-row selectable ng-click="onClick()">
        <tavrin-ui-list-row-title>x</tavrin-ui-list-row-title>
        <tavrin-ui-list-row-right><button>y</button></tavrin-ui-list-row-right>
      </tavrin-ui-list-row>
      <tavrin-ui-list-row><tavrin-ui-list-row-title>not clickable</tavrin-ui-list-row-title></tavrin-ui-list-row>
    </tavrin-ui-list-section>`,
    { onClick },
  );
  // The events bubble, so a key pressed in the button reaches the row, and they are cancelable, so
  // that a handler can mark them as used.
  const press = (target: HTMLElement, key: string, more = {}) =>
    target.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...more }));
  const [row, plainRow] = find('.tavrin-ui-list__row').toArray();

  expect(row.getAttribute('role')).toBe('button');
  // A row without a click handler stays out of the tab order.
  expect(plainRow.hasAttribute('tabindex')).toBe(false);
  press(row, 'Enter');
  press(row, ' ');
  expect(onClick).toHaveBeenCalledTimes(2);

  // Enter with Ctrl, Enter in a button inside the row, and an event that is already used must not
  // count as clicks on the row. The number of calls therefore stays at two.
  press(row, 'Enter', { ctrlKey: true });
  press(find('button')[0], 'Enter');
  const used = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true });
  // Cancelled before it is dispatched, as if an inner element had already handled the key.
  used.preventDefault();
  row.dispatchEvent(used);
  expect(onClick).toHaveBeenCalledTimes(2);

  row.focus();
  expect(row.matches('.tavrin-ui-list__row--focused')).toBe(true);
  row.blur();
  expect(row.matches('.tavrin-ui-list__row--focused')).toBe(false);
});

test('a row with a selection indicator has the state for screen readers', () => {
  const injector = kitInjector();
  const selected$ = ObservableValue(false);
  const { find, digest } = show(
    `<tavrin-ui-list-section><tavrin-ui-list-row selectable>
      <tavrin-ui-list-row-title>x</tavrin-ui-list-row-title>
      <tavrin-ui-list-row-right><tavrin-ui-multi-select-indicator selected="selected$"></tavrin-ui-multi-select-indicator></tavrin-ui-list-row-right>
    </tavrin-ui-list-row></tavrin-ui-list-section>`,
    { selected$ },
    injector,
  );
  const row = find('.tavrin-ui-list__row');
  // The indicator gives the row its role. An unselected row needs the explicit value "false",
  // because without the attribute the state would be unknown.
  expect([row.attr('role'), row.attr('aria-checked'), find('i')[0].className]).toEqual([
    'checkbox',
    'false',
    'tvi fa-fw tvi-box-sub tavrin-color-muted',
  ]);
  selected$.setValue(true);
  digest();
  expect([row.attr('aria-checked'), find('i')[0].className]).toEqual(['true', 'tvi fa-fw tvi-box-sub-checked tavrin-color-primary']);
});

test('a hint is shown until the user dismisses it', () => {
  const settings: Record<string, unknown> = { hintSeen: false };
  // Writes into the same object that `getUserSettings` returns, so the next read sees the
  // dismissal.
  const updateUserSettings = vi.fn((changes: object) => Object.assign(settings, changes));
  const AuthenticationService: any = { getUserSettings: () => settings, updateUserSettings };
  const injector = kitInjector({ AuthenticationService });
  AuthenticationService.currentUser$ = ObservableValue({});
  const { find, digest } = show(
    `<tavrin-ui-list>
      <tavrin-ui-onboarding-section settings-key="'hintSeen'" learn-more-link="'https://help.example'">Drag <b>lists</b></tavrin-ui-onboarding-section>
      <tavrin-ui-onboarding-section settings-key="'never'">Never asked for</tavrin-ui-onboarding-section>
    </tavrin-ui-list>`,
    {},
    injector,
  );
  // Only the key that is explicitly false shows its hint. The key "never" does not exist in the
  // settings, and an undefined value hides the section.
  expect(find('.tavrin-ui-list__section--onboarding')).toHaveLength(1);
  expect(find('b').text()).toBe('lists');
  expect(find('a').attr('href')).toBe('https://help.example');
  find('button')[0].click();
  expect(updateUserSettings.mock.calls).toEqual([[{ hintSeen: true }]]);
  // A new value for the current user makes the section read the settings again, where `hintSeen`
  // is now true.
  AuthenticationService.currentUser$.setValue({});
  digest();
  expect(find('.tavrin-ui-list__section')).toHaveLength(0);
});
