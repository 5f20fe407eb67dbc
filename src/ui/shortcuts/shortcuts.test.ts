/*
 * Runs the real shortcut services against simulated key events, with the surrounding application
 * replaced by stubs. `start` builds one edition of the client for a platform and a set of feature
 * flags, and hands out helpers that bind the global shortcuts, open views and press keys. Events
 * go to the body and bubble to listeners on the document and the window, which outlive a test, so
 * the helpers register a clean-up for each listener. Requests for key access are followed by a
 * short wait before the next key is pressed.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { jQuery } from '../../framework/jquery';
import { revertErrors } from '../../shared/sdkConstants';
import { dialogKit } from '../testing/dialogs';
import { wait } from '../testing/kit';
import { bindGlobalShortcuts } from './bindGlobalShortcuts';
import './index';
import '../dialogs';
import '../testing/allWidgets';

const windows = 'Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/130.0.0.0 Safari/537.36';
const mac = 'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/605.1.15 (KHTML, like Gecko) Version/17.4 Safari/605.1.15';
const iPad =
  'Mozilla/5.0 (iPad; CPU OS 16_5 like Mac OS X) AppleWebKit/605.1.15 (KHTML, like Gecko) Version/16.5 Mobile/15E148 Safari/604.1';

/**
 * Codes for keys whose code cannot be derived from their name. Other keys fall back to the
 * character code, which is right for capital letters and the space: 'Z' gives 90. For '+' it would
 * give 43 instead of 187, hence the entry here.
 */
const codes: Record<string, number> = {
  Backspace: 8,
  Tab: 9,
  Enter: 13,
  Escape: 27,
  Home: 36,
  ArrowUp: 38,
  ArrowDown: 40,
  '+': 187,
  '-': 189,
};

/** Creates the event that a browser sends for a combination such as "Ctrl+Shift+Z". */
function keyDown(combination: string) {
  // Splits only at a plus that follows a word character, so that plus can itself be the key:
  // "Ctrl+Shift++" becomes Ctrl, Shift and +.
  const names = combination.split(/(?<=\w)\+/);
  // Taking the key off the end leaves nothing but modifiers in `names`, which `has` searches
  // afterwards.
  const key = names.pop()!;
  const has = (name: string) => names.includes(name);
  // Without `cancelable`, preventDefault would have no effect and `press` would report each key as
  // unused. Without `bubbles`, the event would never get from the body to the document and window.
  return new KeyboardEvent('keydown', {
    ...{ key, keyCode: codes[key] ?? key.charCodeAt(0), bubbles: true, cancelable: true },
    ...{ ctrlKey: has('Ctrl'), metaKey: has('Cmd'), altKey: has('Alt'), shiftKey: has('Shift') },
  } as KeyboardEventInit);
}

/**
 * Clean-ups that the current test has registered. Tests may also pop and run one early, which
 * keeps it from running a second time.
 */
const ends: (() => void)[] = [];
afterEach(() => {
  // splice(0) empties the list while returning its content, so the next test starts with none.
  for (const end of ends.splice(0)) end();
  vi.restoreAllMocks();
});

/** Starts the real shortcut services in an edition with all features, except those that the flags disable. */
function start({ on = windows, flags = {}, provide = {} }: { on?: string; flags?: Record<string, unknown>; provide?: object } = {}) {
  // Comes before the kit is created, so that services see the chosen platform from the start.
  vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue(on);
  const unchanged = (value: unknown) => value;
  const calls = { undo: vi.fn(), redo: vi.fn(), search: vi.fn(), add: vi.fn(), makeHelp: vi.fn() };
  const kit = dialogKit({
    appConfig: {
      // Settings that are functions pass their argument through, dock settings are empty, and
      // anything else counts as an enabled feature. `??` keeps a flag of false, which `||` would
      // turn into true.
      get: (key: string) => (/Middleware$|transform/.test(key) ? unchanged : key.endsWith('DockSettings') ? {} : (flags[key] ?? true)),
      getInContext: () => calls.makeHelp,
    },
    GlobalAddEntryService: { openDialog: calls.add },
    AuthenticationService: { isGuest: () => false },
    GlobalSearchService: { handleShortcut: calls.search },
    TavrinStore: { undo: calls.undo, redo: calls.redo },
    tavrinIsInsideElectron: false,
    ...provide,
  });
  const { injector } = kit;
  // `isUsed` tells whether a listener claimed the key by preventing the browser's default action.
  const press = (combination: string) => {
    const event = keyDown(combination);
    document.body.dispatchEvent(event);
    return { isUsed: event.defaultPrevented };
  };
  // The handler sits on the shared document, so it is removed by its namespace afterwards;
  // otherwise a later test would trigger this kit's services too.
  const bind = async () => {
    injector.invoke(bindGlobalShortcuts as any);
    ends.push(() => (jQuery(document as any) as any).off('keydown.globalScope'));
    await wait(0);
  };
  /** Creates a view that uses a scope, like `tavrin-shortcuts`. */
  const view = async (scope: string | null, propagates = true) => {
    // Collects just the action types, in order of arrival, so that tests can compare whole
    // sequences.
    const seen: string[] = [];
    const matcher = injector.get('TavrinShortcutLogic')(
      `view-${ends.length}`,
      () => scope,
      () => propagates,
      ({ type }) => seen.push(type),
    );
    // On the window, this runs after listeners on the body and the document, so a control can
    // claim a key first.
    window.addEventListener('keydown', matcher.handleKey);
    ends.push(() => window.removeEventListener('keydown', matcher.handleKey));
    matcher.requestExclusiveKeyAccess();
    await wait(0);
    return { seen, matcher };
  };
  return { ...kit, calls, press, bind, view, toasts: () => injector.get('ToastService').toasts$.getValue() };
}

// A null expectation means that the keys must not trigger anything. The other objects list only
// the properties of interest; further ones in the action are accepted.
test.each([
  // platform, screen and keys, and the expected action with its properties
  [windows, 'kanbanViewScope', 'Alt+Home', { type: 'REORDER', directionX: 0, directionY: -1, amount: 'AMOUNT_AS_MUCH_AS_POSSIBLE' }],
  [mac, 'kanbanViewScope', 'Alt+Home', null],
  [mac, 'kanbanViewScope', 'Cmd+Alt+ArrowUp', { type: 'REORDER', directionX: 0, directionY: -1, amount: 'AMOUNT_AS_MUCH_AS_POSSIBLE' }],
  [windows, 'listViewShortcutScope', 'Ctrl+ArrowUp', { type: 'SELECT', direction: -1, extend: false }],
  [windows, 'listViewShortcutScope', 'Ctrl+Shift+ArrowUp', { type: 'SELECT', direction: -1, extend: true }],
  [mac, 'listViewShortcutScope', 'Ctrl+ArrowUp', null],
  [iPad, 'listViewShortcutScope', 'Cmd+ArrowUp', { type: 'SELECT', direction: -1 }],
  [windows, 'mindmapViewShortcutScope', 'Cmd+A', { type: 'SELECT_ALL' }],
  [mac, 'mindmapViewShortcutScope', 'Ctrl+A', { type: 'SELECT_ALL' }],
  // many keyboards need Shift to type this character
  [windows, 'mindmapViewShortcutScopeV2', 'Ctrl+Shift++', { type: 'ZOOM', zoom: 'in' }],
  [windows, 'outlineViewShortcutScope', 'Shift+Tab', { type: 'TABULATOR', amount: -1 }],
  [windows, 'tableViewShortcutScope', 'Home', { type: 'JUMP_X', direction: -1 }],
  [windows, 'ganttViewShortcutScope', 'Home', { type: 'SELECT', directionX: -1, amount: 'AMOUNT_AS_MUCH_AS_POSSIBLE' }],
  [mac, 'globalScope', 'Cmd+Shift+Z', { type: 'REDO' }],
  [mac, 'globalScope', 'Cmd+Z', { type: 'UNDO' }],
  [windows, 'globalScope', 'Ctrl+Y', { type: 'REDO' }],
  [windows, 'globalScope', 'Ctrl+Shift+Z', null],
])('%s: in %s %s means %o', async (on, scope, keys, expected) => {
  // The events go straight to the matcher, without any listener on the page, so the result depends
  // on platform, scope and keys alone.
  const { injector } = start({ on });
  const onShortcut = vi.fn();
  const matcher = injector.get('TavrinShortcutLogic')(
    'view',
    () => scope,
    () => true,
    onShortcut,
  );
  matcher.requestExclusiveKeyAccess();
  await wait(0);
  matcher.handleKey(keyDown(keys));
  if (expected) expect(onShortcut).toHaveBeenCalledExactlyOnceWith(expect.objectContaining(expected), expect.anything());
  else expect(onShortcut).not.toHaveBeenCalled();
});

test('a view ignores arrow keys that a control has already used', async () => {
  const { view, press } = start();
  const { seen } = await view('kanbanViewScope');
  press('ArrowUp');
  // The body is the target and its listener therefore runs before the view's. `once` limits it to
  // the second key press, which is why a single SELECT is expected.
  document.body.addEventListener('keydown', (event) => event.preventDefault(), { once: true });
  press('ArrowUp');
  expect(seen).toEqual(['SELECT']);
});

test('the shortcuts dialog has names for all keys of the table, in a fixed order', () => {
  const { injector } = start({ on: mac });
  const { shortcutsByView, getReadableKeysFromVariant } = injector.get('ShortcutService');
  expect(Object.keys(shortcutsByView).slice(0, 3)).toEqual(['globalScope', 'globalListScope', 'listViewShortcutScope']);
  const variants = Object.values(shortcutsByView).flatMap(({ shortcuts }) => shortcuts.flatMap((shortcut) => shortcut.variants));
  const keys = variants.map((variant) => getReadableKeysFromVariant(variant).join('+'));
  // The kanban rows spell this combination out for Mac, while 'Cmd++' below comes from the zoom
  // row and proves that a plus key is readable.
  expect(keys).toContain('Cmd+Alt+UpArrow');
  expect(keys).toContain('Cmd++');
  expect(keys.filter((name) => name.includes('Unknown'))).toEqual([]);
  // Shows what a key without a name looks like, so the check above would really notice one.
  expect(getReadableKeysFromVariant({ ctrl: true, keyCode: 999 })).toEqual(['Ctrl', 'Unknown']);
});

test('the view that was opened last receives the keys that it supports, until it is closed', async () => {
  const { view, press, bind, calls } = start();
  await bind();
  const list = await view('listViewShortcutScope');
  const table = await view('tableViewShortcutScope');

  press('ArrowUp');
  expect([list.seen, table.seen]).toEqual([[], ['SELECT']]);
  press('Alt+ArrowUp'); // only the list supports this
  expect([list.seen, table.seen]).toEqual([['REORDER'], ['SELECT']]);
  expect(press('Ctrl+F').isUsed).toBe(true); // a global shortcut, which neither of the views handles
  expect(calls.search).toHaveBeenCalledOnce();

  // With no scope and no propagation, the keys arrive as DEFAULT, and neither the views below nor
  // the global search get them.
  const field = await view(null, false); // an edited field receives all keys
  press('ArrowUp');
  press('Ctrl+F');
  expect(field.seen).toEqual(['DEFAULT', 'DEFAULT']);
  expect(calls.search).toHaveBeenCalledOnce();

  // removing a listener from the middle of the stack does not affect those above it
  table.matcher.releaseExclusiveKeyAccess();
  await wait(0);
  press('ArrowUp');
  // Two keys from before and this one: the field keeps its access although the table beneath it
  // has gone.
  expect(field.seen).toHaveLength(3);
  field.matcher.releaseExclusiveKeyAccess();
  await wait(0);
  press('ArrowUp');
  // The table was released earlier, so the key now falls to the list and the table's record stays
  // as it was.
  expect([list.seen, table.seen]).toEqual([['REORDER', 'SELECT'], ['SELECT']]);
});

test('an open dialog blocks the keys of the view behind it, except global ones', async () => {
  const { view, press, bind, calls, open, settle, closed } = start();
  await bind();
  const list = await view('listViewShortcutScope');
  const dialog = open();
  await settle();
  press('ArrowUp');
  expect(press('Ctrl+Z').isUsed).toBe(true);
  expect(calls.undo).toHaveBeenCalledOnce();
  expect(list.seen).toEqual([]);
  press('Escape');
  await closed();
  expect(dialog.outcome.reason).toBe('escape key pressed');
  press('ArrowUp');
  expect(list.seen).toEqual(['SELECT']);
});

test('nothing is undone behind an open question', async () => {
  const { press, bind, calls, open, settle, closed } = start();
  await bind();
  open({ mode: 'alert' });
  await settle();
  // The key counts as used although nothing happens, which also keeps the browser from running its
  // own undo.
  expect(press('Ctrl+Z').isUsed).toBe(true);
  expect(calls.undo).not.toHaveBeenCalled();
  press('Escape');
  await closed();
  press('Ctrl+Z');
  expect(calls.undo).toHaveBeenCalledOnce();
});

test('undo shows whether it was successful', async () => {
  const { bind, press, calls, toasts, digest } = start();
  await bind();
  // Replaced at once by the resolver below, since a promise runs its executor immediately; the
  // test can then end the first undo when it likes.
  let finish = () => {};
  calls.undo.mockReturnValueOnce(new Promise<void>((resolve) => (finish = resolve)));
  // Queued second: the first key press gets the pending promise, the next one this rejection.
  calls.undo.mockRejectedValueOnce(new Error(revertErrors.isBusy));
  press('Ctrl+Z');
  expect(toasts()).toMatchObject([{ showSpinner: true, title: 'RICH_TEXT_EDITOR.BUTTON_BAR.UNDO' }]);
  press('Ctrl+Z');
  await vi.waitFor(() =>
    expect(toasts()).toMatchObject([
      { showSpinner: true },
      { showSpinner: false, type: 'error', title: 'UNDO_FAILED', message: 'UNDO_BUSY' },
    ]),
  );
  finish();
  await vi.waitFor(() => expect(toasts()[0]).toMatchObject({ showSpinner: false, type: 'success', showOkayButton: true }));
  // Toasts go away after a while by themselves, so this waits longer than the default and runs a
  // digest at each attempt.
  await vi.waitFor(
    () => {
      digest();
      expect(toasts()).toEqual([]);
    },
    { timeout: 10_000 },
  );
});

test('shortcuts of unavailable features are left to the browser; the desktop app adds entries through its own menu', async () => {
  const bare = start({ flags: { supportsGlobalSearchShortcut: false, supportsGlobalAddEntryShortcut: false } });
  await bare.bind();
  expect([bare.press('Ctrl+F').isUsed, bare.press('Ctrl+Shift+ ').isUsed]).toEqual([false, false]);
  expect(bare.injector.get('ShortcutService').isGlobalSearch(keyDown('Ctrl+F'))).toBe(false);
  bare.injector.get('GlobalShortcutsService').openSearchDialog();
  expect(bare.calls.search).not.toHaveBeenCalled();
  // Unbinds this edition; the next one listens on the same document, and both would react to its
  // keys.
  ends.pop()!();

  const visitor = start({ provide: { AuthenticationService: { isGuest: () => true } } });
  await visitor.bind();
  expect([visitor.press('Ctrl+F').isUsed, visitor.press('Ctrl+Shift+ ').isUsed]).toEqual([false, false]);
  ends.pop()!();

  const shell = start({ provide: { tavrinIsInsideElectron: true } });
  await shell.bind();
  // Search still works in the desktop app, while the key for adding an entry is not claimed.
  expect([shell.press('Ctrl+F').isUsed, shell.press('Ctrl+Shift+ ').isUsed]).toEqual([true, false]);
  expect(shell.calls.add).not.toHaveBeenCalled();
});

test('the help opens only once', async () => {
  const { injector, calls, service, settle, closed } = start();
  calls.makeHelp.mockImplementation(() => service.createDialog({ template: '<p>Shortcuts</p>' }));
  const { openDialog } = injector.get('ShortcutService');
  const first = openDialog();
  // A second call while the help is open returns the very same object and creates no further
  // dialog.
  expect(openDialog()).toBe(first);
  // Closing with Escape may reject the result, which would otherwise be reported as an unhandled
  // rejection.
  first.catch(() => {});
  await settle();
  expect(calls.makeHelp).toHaveBeenCalledOnce();
  document.body.dispatchEvent(keyDown('Escape'));
  await closed();
  openDialog().catch(() => {});
  expect(calls.makeHelp).toHaveBeenCalledTimes(2);
  await settle();
  document.body.dispatchEvent(keyDown('Escape'));
  await closed();
});
