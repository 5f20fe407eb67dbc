/*
 * Tests the title component, the title sizes and the entry actions against a stubbed injector. The
 * stubs write their calls into one shared `log`, so a test can compare the order of confirmations,
 * closing and store updates, while `results` lets it decide what a recorded call returns or
 * whether it fails. Both are replaced before each test, and the update right is granted again,
 * because the injector itself is built only once.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { ecMap } from '../../../shared/testing/ecMap';
import '../../../binding/testing/all';
import { ObservableValue } from '../../../binding/observableValue';
import { draw, testInjector } from '../../../framework/testing';
import { ELEMENT_CATEGORIES, type ElementCategoryName } from '../../../shared/records';
import type { EntryActions } from './entryActions';
import { getTitleStyles } from './title';

const fieldOf = (name: ElementCategoryName, values: object = {}): any => ({
  uuid: name.toLowerCase(),
  name,
  elementcategory: ELEMENT_CATEGORIES.find((category) => category.name === name)!.id,
  businessData: {},
  elementData: {},
  ...values,
});

/** All recorded calls, in order. */
let log: unknown[] = [];
/**
 * Keyed by the name given to `record`. A function here gets the first argument of the call;
 * without one the call resolves with undefined.
 */
let results: Record<string, (parameters?: any) => unknown> = {};
/** Records the call, and returns the result that the test has set, if any. */
const record =
  (name: string) =>
  async (...values: unknown[]) => {
    // The call is logged before its result is computed, so a call that is made to reject still
    // appears in the log.
    log.push([name, ...values]);
    return results[name]?.(values[0]);
  };
const mayUpdate$ = ObservableValue(true);

let injector: ReturnType<typeof testInjector>;
beforeAll(async () => {
  await import('virtual:tavrin:folder:/src/entries/details/content');
  // Each model method returns its own name and payload instead of a real store action, so an
  // update is logged as ['dispatch', ['update', payload]].
  const model = (names: string[]) => Object.fromEntries(names.map((name) => [name, (payload?: unknown) => [name, payload]]));
  injector = testInjector({
    modules: ['tavgular', 'kelbro.utils'],
    provide: {
      $sanitize: (html: string) => html,
      $translate: { instant: (id: string) => id },
      AuthenticationService: {},
      TextEditing: { resume: () => {}, start: (_scope: unknown, options: object) => options },
      CollectionService: {
        getDisplayString: () => 'Entry 7',
        getListEntryUpdateOrCreateParams: ({ text }: any) => ({ title_text: text.trim() }),
      },
      EntryService: { openDeprecationConfirmationForEntriesContainingReferences: record('askForReferences') },
      RecurrenceService: { deleteRecurrenceRule: record('deleteRule') },
      SharedAppLogic: { getEntryInterpolateParamsForList: () => ({}) },
      TavrinConfirmService: { confirm: record('confirm'), confirmDelete: record('confirm') },
      TavrinStore: {
        getEcMap: () => ecMap,
        currentUser: () => ({
          // Whatever right is asked for follows `mayUpdate$`, so setting that one value switches
          // all permissions of the tests.
          setupObservablePermissions: () => (permitted$: any) => mayUpdate$.stream((mayUpdate) => permitted$.setValue(mayUpdate)),
        }),
        entry: () => model(['update', 'deprecate', 'delete', 'restore', 'updateChecklists']),
        entries: () => model(['copy']),
        dispatch: record('dispatch'),
      },
      TavrinUrlService: { goToEntryState: record('goToEntryState') },
      TextfieldControlService: { isMarkdownReady$: ObservableValue(true), convertRichText: (text: string) => `<p>${text}</p>` },
      ToastService: {
        ERROR: 'error',
        create: ({ message }: any) => log.push(['toast', message]),
        createSpinner: (promise: unknown) => promise,
      },
      globals: { appType: 'fendra' },
      replaceUrlsWithLinksFilter: (text: string) => `linked: ${text}`,
      tavrinLazyLoad: {
        // Opening a dialog records its name with the parameters it was made with. A test can
        // therefore play the dialog by setting a result under that name.
        makeDialog: (_module: string, name: string) => async (parameters: object) => ({ open: () => record(name)(parameters) }),
      },
    },
  });
  // The module is lazy and not among those the injector starts with, so it has to be loaded before
  // `makeEntryActions` or the component can be used.
  (injector as any).loadNewModules(['tavrin.collection.entry']);
});
beforeEach(() => {
  log = [];
  results = {};
  mayUpdate$.setValue(true);
});

// The pairs 40/41 and 300/301 lie on either side of a limit: one character more makes the title
// drop from 35 to 26 pixels, or from 16 to 14.
test.each([
  [40, 35],
  [41, 26],
  [200, 20],
  [300, 16],
  [301, 14],
])('a title of %i characters is %i pixels high', (length, size) => {
  expect(getTitleStyles('x'.repeat(length), 'html')).toMatchObject({ fontSize: `${size}px` });
});

/**
 * Draws the title of an entry and returns the component's isolate scope, whose members the tests
 * call directly. The passed values override the defaults, and the primary field has the uuid
 * `title`, which is why its value is stored under `title_text`.
 */
function showTitle(entry: object) {
  const values = { uuid: 'e', listId: 1, id: 7, ...entry };
  const page = draw(
    injector,
    '<div><tavrin-entry-details-dialog-display-string list="list$" list-entry="listEntry$" list-elements="elements$"></tavrin-entry-details-dialog-display-string></div>',
    {
      list$: ObservableValue({ id: 1, workspaceId: 1 }),
      listEntry$: ObservableValue(values),
      elements$: ObservableValue([fieldOf('Textfield', { uuid: 'title', isPrimary: true })]),
    },
  );
  const scope = (page.element.children() as any).isolateScope();
  page.release();
  return scope;
}

test('plain titles are edited as stored, and read without the entities of older records; other titles open their editor; archived entries are read-only', async () => {
  const plain = { title_text: 'R&amp;D <b>', title_textType: 'plain' };
  const title = showTitle(plain);
  // The displayed title has the entity decoded and has passed through the link filter stub,
  // whereas the value to be edited keeps `&amp;` as it is stored.
  expect(title.html$.getValue()).toBe('linked: R&D <b>');
  expect(title.onPrimaryValueInlineEditStart().stored$.getValue()).toBe('R&amp;D <b>');
  // Equal old and new text must not reach the store.
  await title.onPrimaryValueInlineEditEnd({ newText: 'same', oldText: 'same' });
  expect(log).toEqual([]);
  // The trailing space disappears in the stubbed `getListEntryUpdateOrCreateParams`, so 'new ' is
  // dispatched as 'new'.
  await title.onPrimaryValueInlineEditEnd({ newText: 'new ', oldText: 'same' });
  expect(log).toEqual([['dispatch', ['update', { title_text: 'new' }]]]);

  expect(showTitle({ ...plain, deprecated_at: '2026-01-01' }).onPrimaryValueInlineEditStart()).toBe(false);
  mayUpdate$.setValue(false);
  expect(showTitle(plain).onPrimaryValueInlineEditStart()).toBe(false);
  mayUpdate$.setValue(true);
  // An entry without a value of its own for the title falls back to the display string of the
  // collection.
  expect(showTitle({}).html$.getValue()).toBe('Entry 7');

  log = [];
  const stored = { title_text: '# Plan', title_textType: 'markdown' };
  const formatted = showTitle(stored);
  // Plays the rich text editor: it starts the edit through the function the dialog receives, then
  // saves new text along with the stored value as the former one.
  results.RichTextEditorDialog = ({ startEdit }) => {
    const edit = startEdit(formatted, () => {});
    return edit.save({ text: '# Plans', textType: 'markdown' }, edit.stored$.getValue());
  };
  // False means that no inline edit starts, although the editor dialog opens. That happens
  // asynchronously, hence the wait for the dispatch below.
  expect(formatted.onPrimaryValueInlineEditStart()).toBe(false);
  const change = ['update', { title_text: '# Plans', title_textType: 'markdown' }];
  await vi.waitFor(() => expect(log.at(-1)).toEqual(['dispatch', change, { formerValues: stored }]));
});

/**
 * Builds the actions for one entry of a list with a single References field. Closing the details
 * is logged as the plain string 'closed', unlike recorded calls, which are arrays.
 */
function actionsOf(entry: object = {}, options: object = {}): EntryActions {
  const listEntry: any = { uuid: 'e', listId: 1, id: 7, ...entry };
  return injector.get('makeEntryActions')({
    list$: ObservableValue<any>({ id: 1, shortId: 'l' }),
    listElements$: ObservableValue([fieldOf('References')]),
    listEntry$: ObservableValue(listEntry),
    $dialog: { cancel: () => void log.push('closed') },
    ...options,
  });
}
/**
 * A function rather than a ready promise, so the rejection only comes into being when the stub is
 * called and cannot go unhandled before that.
 */
const no = () => Promise.reject(new Error('no'));

test('archiving asks only if the entry has references, and respects the choice', async () => {
  await actionsOf().deprecateListEntry(null, { uuid: 'e', listId: 1 } as any);
  // The key joins the field's uuid, `references`, with the property of the same name. A non-empty
  // array there makes the action ask.
  const linked = { uuid: 'e', listId: 1, references_references: ['other'] } as any;
  results.askForReferences = () => true;
  await actionsOf().deprecateListEntry(null, linked);
  results.askForReferences = no;
  await actionsOf().deprecateListEntry(null, linked);
  // Three calls give two dispatches: the first without asking, the second with the confirmed
  // choice, and none for the cancelled third.
  expect(log.filter(([name]: any) => name === 'dispatch')).toEqual([
    ['dispatch', ['deprecate', { removeEntriesFromReferences: false }]],
    ['dispatch', ['deprecate', { removeEntriesFromReferences: true }]],
  ]);
});

test('actions that remove the entry close its details first, once the user has confirmed', async () => {
  // Empties the log while reading it, so each expectation sees only the steps since the previous
  // one. A dispatch is shown by the name of its model method.
  const steps = () => log.splice(0).map((step: any) => (step[0] === 'dispatch' ? step[1][0] : typeof step === 'string' ? step : step[0]));
  await actionsOf({ deprecated_at: '2026-01-01' }).deleteListEntry();
  expect(steps()).toEqual(['confirm', 'closed', 'delete']);
  await actionsOf({}, { offerDeleteForNonDeprecatedEntries: true }).deleteListEntry();
  expect(steps()).toEqual(['confirm', 'closed', 'deprecate', 'delete']);
  // The check for an archived entry comes after confirming and closing, so both steps are logged
  // although nothing is dispatched.
  await expect(actionsOf().deleteListEntry()).rejects.toThrow('Expected entry to be deprecated');
  expect(steps()).toEqual(['confirm', 'closed']);

  await actionsOf().deleteRuleAndDeprecateEntries({ id: 3 } as any);
  expect(log.at(-1)).toEqual(['deleteRule', { listId: 1, ruleId: 3, deprecateEntries: true }]);
  expect(steps()).toEqual(['confirm', 'closed', 'deleteRule']);
  results.confirm = no;
  await actionsOf().deleteListEntry();
  await actionsOf().deleteRuleAndDeprecateEntries({ id: 3 } as any);
  // Two cancelled confirmations leave only themselves in the log: the details stay open and
  // nothing is deleted.
  expect(steps()).toEqual(['confirm', 'confirm']);

  results.dispatch = () => [{ uuid: 'copy', shortId: 'c' }];
  await actionsOf().copyListEntry(null, { uuid: 'e', listId: 1 } as any);
  expect(log.at(-1)).toEqual(['goToEntryState', { listShortId: 'l', entryAllId: 'c' }]);
  expect(steps()).toEqual(['closed', 'copy', 'goToEntryState']);
  results.dispatch = no;
  // The failure still reaches the caller, and there is no navigation because no copy exists.
  await expect(actionsOf().copyListEntry(null, { uuid: 'e', listId: 1 } as any)).rejects.toThrow('no');
  // the store reports the failure
  expect(steps()).toEqual(['closed', 'copy']);
});
