/*
 * Checks in a real browser how fields of an entry enter and leave their edit mode, and two
 * decisions of `EntryService`: when a click closes docked details, and how archiving is confirmed.
 * The field tests draw two fields whose scopes record `update` and `reset`, then drive them with
 * clicks and keys. Opening a field waits for an asynchronous permission, so modes are polled. The
 * drawn page is shared through `release`, which has to run after each test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import '../../binding/testing/all';
import { ObservableValue } from '../../binding/observableValue';
import { draw, testInjector } from '../../framework/testing';
import { reasonsToCloseDialog } from '../../shared/constants/dialogs';
import '../../ui/shortcuts';
import '../arrowNavigation';
import '../entryService';
import './entryEventHandling.dialogs';

/**
 * Replaced by `showControls`. Tests that release the page themselves put an empty function back,
 * so that `afterEach` does not release it twice.
 */
let release = () => {};
afterEach(() => release());

const makeInjector = (provide: Parameters<typeof testInjector>[0] extends { provide?: infer P } | undefined ? P : never) =>
  testInjector({
    modules: ['tavgular', 'kelbro.globals', 'kelbro.utils', 'tavrin.shortcut', 'tavrin.collection.entry', 'tavrin.localization'],
    provide: {
      globals: { isMobileApp: false },
      mobileAppIsPaused$: ObservableValue(false),
      tavrinIsOnMobile: false,
      tavrinIsOnMobilePhone: false,
      appConfig: { get: () => (scopes: unknown) => scopes },
      LocalStorageService: { getItem: () => null, setItem: () => {} },
      SessionStorageService: { getItem: () => null, setItem: () => {} },
      ...provide,
    },
  });

/** Shows two fields of an entry, which record the calls that they receive. */
function showControls({ hasPermissions = () => Promise.resolve(true), entry = {} as object, handlesEnter = false as unknown } = {}) {
  const injector = makeInjector({ TavrinStore: { currentUser: () => ({ hasPermissions }) } });
  const calls: string[] = [];
  const drawn = draw(
    injector,
    `<div entry-event-handling><div class="a"><p class="tavrin-control">A<input /></p></div><div class="b"><p class="tavrin-control">B</p></div>
      <a href="#">link</a><i>outside</i></div>`,
  );
  const controls = injector.get('EntryServiceArrowNavigation');
  const scopes: Record<string, angular.IScope> = {};
  // Maps each name to a function instead of a value, so that `modes()` reads the mode anew at each
  // poll.
  const modes = Object.fromEntries(
    ['a', 'b'].map((name) => {
      // Each field has its own child scope, so that a test can replace `update` or destroy the
      // scope for one field without affecting the other.
      const scope: any = drawn.scope.$new();
      scopes[name] = scope;
      Object.assign(scope, {
        listEntry$: ObservableValue(entry),
        list$: ObservableValue({ id: 1, workspaceId: 2 }),
        listElement$: ObservableValue({ name }),
        // Returns the new length of `calls`, not a promise, so by default a save is finished at
        // once; tests that need a slow save replace it.
        update: () => calls.push(`update ${name}`),
        reset: () => calls.push(`reset ${name}`),
        focusMe: () => {},
      });
      // Has to come after the assignments above, as it works with them, and before the mode is
      // read, as it puts `controlMode$` on the scope.
      controls.initControl(scope, drawn.element.find(`.${name}`), { handlesEnter } as any);
      return [name, () => scope.controlMode$.getValue()];
    }),
  );
  const click = (selector: string) => drawn.element.find(selector)[0].click();
  release = drawn.release;
  // Goes to the window directly, so the key reaches the global listeners whichever element has the
  // focus.
  const press = (key: string, keyCode: number) =>
    window.dispatchEvent(Object.assign(new KeyboardEvent('keydown', { key, keyCode, cancelable: true } as any)));
  return { ...drawn, calls, click, press, scopes, modes: () => [modes.a(), modes.b()], injector };
}

test('one value is edited at a time: a click on another field ends the edit and starts the next one', async () => {
  const { click, modes, calls } = showControls();
  click('.a p');
  await expect.poll(modes).toEqual(['edit', 'read']);
  click('.b p');
  await expect.poll(modes).toEqual(['read', 'edit']);
  // Opening the second field saved the first exactly once, and the second has not been saved yet.
  expect(calls).toEqual(['update a']);
  // This selector is the link, not the field named a. Clicking a link leaves the running edit
  // alone.
  click('a');
  expect(modes()).toEqual(['read', 'edit']);
  // Removing the page during an edit saves it, so the value of the second field is not lost.
  release();
  release = () => {};
  expect(calls).toEqual(['update a', 'update b']);
});

test('keys that are pressed before the input has the focus go into it, also while another value is saved', async () => {
  // Holds the `resolve` of the latest permission request, so the test decides when the edit may
  // begin.
  let allow = (_isAllowed: boolean) => {};
  const hasPermissions = vi.fn(
    () =>
      new Promise<boolean>((resolve) => {
        allow = resolve;
      }),
  );
  const { click, element, scopes, modes } = showControls({ hasPermissions });
  const input = element.find('input');
  Object.assign(scopes.a, { focusMe: () => input.trigger('focus') });
  click('.a p');
  // Typed while the permission is still pending, so the input has no focus yet; the key has to be
  // kept until it does.
  await userEvent.keyboard('7');
  allow(true);
  await expect.poll(() => input.val()).toBe('7');

  // From here on permission is given at once, so that only the slow save delays the next edit.
  hasPermissions.mockResolvedValue(true);
  let save = () => {};
  Object.assign(scopes.b, {
    update: () =>
      new Promise<void>((resolve) => {
        save = resolve;
      }),
  });
  click('.b p');
  await expect.poll(modes).toEqual(['read', 'edit']);
  // Without the blur, the next key would go straight into the input that still has the focus, and
  // the test would prove nothing.
  input.trigger('blur');
  click('.a p');
  // Pressed while the second field is still being saved. The input already holds 7, so the kept
  // key makes it 78 once the save has ended.
  await userEvent.keyboard('8');
  save();
  await expect.poll(() => input.val()).toBe('78');
});

// The click outside starts a save, and the release directly after it would start another if the
// edit did not know that it is already ending.
test('a click that ends the edit and closes the details saves once', async () => {
  const { click, modes, calls } = showControls();
  click('.a p');
  await expect.poll(modes).toEqual(['edit', 'read']);
  click('i');
  release();
  release = () => {};
  expect(calls).toEqual(['update a']);
});

test('a click on another field while the last edit is being saved opens that field next', async () => {
  const { click, modes, press, scopes, injector } = showControls();
  let saved = () => {};
  const isSaved = new Promise<void>((resolve) => {
    saved = resolve;
  });
  Object.assign(scopes.a, { update: () => isSaved });
  click('.a p');
  await expect.poll(modes).toEqual(['edit', 'read']);
  // The keyboard is claimed a little after the mode has changed. An Enter sent before that would
  // not reach the field.
  await vi.waitFor(() => expect(injector.get('TavrinGlobalEventService').isExclusiveKeyListenerAccessRequested()).toBe(true));
  press('Enter', 13);
  click('.b p');
  // The click must not open the second field while the save is pending; it is remembered and takes
  // effect after `saved()`.
  expect(modes()).toEqual(['edit', 'read']);
  saved();
  await expect.poll(modes).toEqual(['read', 'edit']);
});

test('Enter saves the input, Escape discards it first; some controls handle Enter themselves', async () => {
  // Stands for a control that may use Enter itself. While it returns undefined, Enter leaves the
  // edit open; once it returns false, Enter saves.
  const handlesEnter = vi.fn(() => undefined as unknown);
  const { click, modes, calls, press, injector } = showControls({ handlesEnter });
  const open = async () => {
    click('.a p');
    await expect.poll(modes).toEqual(['edit', 'read']);
    await vi.waitFor(() => expect(injector.get('TavrinGlobalEventService').isExclusiveKeyListenerAccessRequested()).toBe(true));
  };
  await open();
  press('Enter', 13);
  expect(modes()).toEqual(['edit', 'read']);
  handlesEnter.mockReturnValue(false);
  press('Enter', 13);
  await expect.poll(modes).toEqual(['read', 'read']);
  await open();
  press('Escape', 27);
  await expect.poll(modes).toEqual(['read', 'read']);
  // The first `update` comes from the second Enter. Escape adds `reset` and then `update`, so it
  // also ends through a save, but of the value that was restored.
  expect(calls).toEqual(['update a', 'reset a', 'update a']);
});

test('Tab saves the input; a field that somebody else removes during its edit does not block the others', async () => {
  const { click, modes, calls, element, scopes } = showControls();
  click('.a p');
  await expect.poll(modes).toEqual(['edit', 'read']);
  // Tab moves the focus away from the focused element, so the input must have it first.
  element.find('.a input')[0].focus();
  await userEvent.keyboard('{Tab}');
  await expect.poll(modes).toEqual(['read', 'read']);
  expect(calls).toEqual(['update a']);

  click('.a p');
  await expect.poll(modes).toEqual(['edit', 'read']);
  // Imitates a field that disappears during its edit: the scope goes first, then the element. If
  // the destroyed field still counted as the one being edited, the click on the other would wait
  // for it.
  scopes.a.$destroy();
  element.find('.a').remove();
  click('.b p');
  await expect.poll(() => modes()[1]).toBe('edit');
});

test.each([
  ['without the right', { hasPermissions: () => Promise.resolve(false) }],
  ['in an archived entry', { entry: { deprecated_at: '2026-01-01' } }],
])('nothing is edited %s', async (_name, options) => {
  const { click, modes } = showControls(options);
  click('.a p');
  // Nothing is expected to change here, so polling would succeed at once. The pause gives a
  // wrongly started edit the time to show up.
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(modes()).toEqual(['read', 'read']);
});

test('a click on the page closes docked details, but not if it is beside a menu above them', () => {
  const injector = makeInjector({ AuthenticationService: {}, TavrinStore: {}, TavrinConfirmService: {} });
  const isClosing = () =>
    injector.get('EntryService').shouldCloseEntryDetailsOnClickOutsideInInlineMode({ event: { target: document.body } as never });
  expect(isClosing()).toBe(true);
  // The class alone makes the page look as if a menu were open. The element has to be removed at
  // the end, as the document outlives the test.
  const menu = document.createElement('div');
  menu.className = 'tavrin-ui-dialog-window';
  document.body.append(menu);
  expect(isClosing()).toBe(false);
  menu.remove();
});

test('archiving entries with references asks with the right plural form, and can be cancelled', async () => {
  const confirm = vi.fn((_question: any) => Promise.resolve(true) as Promise<boolean>);
  const injector = makeInjector({
    AuthenticationService: {},
    TavrinStore: {},
    TavrinConfirmService: { confirm: (question: any) => injector.get('$q').when(confirm(question)) },
  });
  // Returns the last part of the text's key together with the outcome. A rejection is turned into
  // a string, so that resolved and rejected calls can be compared in the same way.
  const ask = async (counts: object) => {
    const opened = injector
      .get('EntryService')
      .openDeprecationConfirmationForEntriesContainingReferences({ list: {} as any, ...counts })
      .catch((reason) => `rejected: ${reason}`);
    // Promises of `$q` settle only during a digest, and nothing here triggers one by itself, so a
    // timer does it until the result has arrived.
    const timer = setInterval(() => injector.get('$rootScope').$digest());
    const result = await opened;
    clearInterval(timer);
    return [confirm.mock.lastCall![0].text.split('.').pop(), result];
  };
  // Zero references take the plural form, and a missing number of entries counts as a single
  // entry.
  expect(await ask({ referencesTotal: 0 })).toEqual(['SINGLE_ENTRY_MULTIPLE_REFERENCES', true]);
  // Applies to the next question only. The cancel button is an answer and gives false, while
  // Escape, used below, is passed on as a rejection.
  confirm.mockRejectedValueOnce(reasonsToCloseDialog.cancelButtonClicked);
  // Zero entries take the plural too, and a missing number of references has a text of its own, so
  // undefined and 0 must not be treated alike.
  expect(await ask({ listEntriesTotal: 0 })).toEqual(['PLURAL_ENTRIES_UNKNOWN_REFERENCES', false]);
  confirm.mockRejectedValueOnce(reasonsToCloseDialog.escKeyPress);
  expect(await ask({ listEntriesTotal: 2, referencesTotal: 1 })).toEqual([
    'PLURAL_ENTRIES_SINGLE_REFERENCE',
    `rejected: ${reasonsToCloseDialog.escKeyPress}`,
  ]);
});
