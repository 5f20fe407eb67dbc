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

/** What happened, in its order. */
let log: unknown[] = [];
let answers: Record<string, () => unknown> = {};
/** An answer of the user or the service: as the test says, else yes. */
const ask =
  (name: string) =>
  async (...values: unknown[]) => {
    log.push([name, ...values]);
    return answers[name]?.();
  };
const mayUpdate$ = ObservableValue(true);

let injector: ReturnType<typeof testInjector>;
beforeAll(async () => {
  await import('virtual:tavrin:folder:/src/entries/details/content');
  const model = (names: string[]) => Object.fromEntries(names.map((name) => [name, (payload?: unknown) => [name, payload]]));
  injector = testInjector({
    modules: ['tavgular', 'kelbro.utils'],
    provide: {
      $sanitize: (html: string) => html,
      $translate: { instant: (id: string) => id },
      AuthenticationService: {},
      CollectionService: {
        getDisplayString: () => 'Entry 7',
        getListEntryUpdateOrCreateParams: ({ text }: any) => ({ title_text: text.trim() }),
      },
      EntryService: { openDeprecationConfirmationForEntriesContainingReferences: ask('askForReferences') },
      RecurrenceService: { deleteRecurrenceRule: ask('deleteRule') },
      SharedAppLogic: { getEntryInterpolateParamsForList: () => ({}) },
      TavrinConfirmService: { confirm: ask('confirm'), confirmDelete: ask('confirm') },
      TavrinStore: {
        getEcMap: () => ecMap,
        currentUser: () => ({
          setupObservablePermissions: () => (permitted$: any) => mayUpdate$.stream((mayUpdate) => permitted$.setValue(mayUpdate)),
        }),
        entry: () => model(['update', 'deprecate', 'delete', 'restore', 'updateChecklists']),
        entries: () => model(['copy']),
        dispatch: ask('dispatch'),
      },
      TavrinUrlService: { goToEntryState: ask('goToEntryState') },
      TextfieldControlService: { isMarkdownReady$: ObservableValue(true), convertRichText: (text: string) => `<p>${text}</p>` },
      ToastService: {
        ERROR: 'error',
        create: ({ message }: any) => log.push(['toast', message]),
        createSpinner: (promise: unknown) => promise,
      },
      globals: { appType: 'fendra' },
      replaceUrlsWithLinksFilter: (text: string) => `linked: ${text}`,
      tavrinLazyLoad: { makeDialog: (_module: string, name: string) => async () => ({ open: ask(name) }) },
    },
  });
  (injector as any).loadNewModules(['tavrin.collection.entry']);
});
beforeEach(() => {
  log = [];
  answers = {};
  mayUpdate$.setValue(true);
});

test.each([
  [40, 35],
  [41, 26],
  [200, 20],
  [300, 16],
  [301, 14],
])('a title of %i characters is %i pixels high', (length, size) => {
  expect(getTitleStyles('x'.repeat(length), 'html')).toMatchObject({ fontSize: `${size}px` });
});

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

test('a plain title is edited as it is stored, and read without the entities of older records; others open their editor; nothing in the archive', async () => {
  const plain = { title_text: 'R&amp;D <b>', title_textType: 'plain' };
  const title = showTitle(plain);
  expect(title.html$.getValue()).toBe('linked: R&D <b>');
  expect(title.onPrimaryValueInlineEditStart()).toEqual({ value: 'R&amp;D <b>' });
  await title.onPrimaryValueInlineEditEnd({ newText: 'same', oldText: 'same' });
  expect(log).toEqual([]);
  await title.onPrimaryValueInlineEditEnd({ newText: 'new ', oldText: 'same' });
  expect(log).toEqual([['dispatch', ['update', { title_text: 'new' }]]]);

  expect(showTitle({ ...plain, deprecated_at: '2026-01-01' }).onPrimaryValueInlineEditStart()).toBe(false);
  mayUpdate$.setValue(false);
  expect(showTitle(plain).onPrimaryValueInlineEditStart()).toBe(false);
  mayUpdate$.setValue(true);
  expect(showTitle({}).html$.getValue()).toBe('Entry 7');

  log = [];
  const stored = { title_text: '# Plan', title_textType: 'markdown' };
  answers.RichTextEditorDialog = () => ({ text: '# Plan', textType: 'markdown' });
  expect(showTitle(stored).onPrimaryValueInlineEditStart()).toBe(false);
  await vi.waitFor(() => expect(log).toEqual([['RichTextEditorDialog']]));
  answers.RichTextEditorDialog = () => ({ text: '# Plans', textType: 'markdown' });
  showTitle(stored).onPrimaryValueInlineEditStart();
  await vi.waitFor(() => expect(log.at(-1)).toEqual(['dispatch', ['update', { title_text: '# Plans', title_textType: 'markdown' }]]));
});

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
const no = () => Promise.reject(new Error('no'));

test('archiving asks only when the entry holds references, and does what was answered', async () => {
  await actionsOf().deprecateListEntry(null, { uuid: 'e', listId: 1 } as any);
  const linked = { uuid: 'e', listId: 1, references_references: ['other'] } as any;
  answers.askForReferences = () => true;
  await actionsOf().deprecateListEntry(null, linked);
  answers.askForReferences = no;
  await actionsOf().deprecateListEntry(null, linked);
  expect(log.filter(([name]: any) => name === 'dispatch')).toEqual([
    ['dispatch', ['deprecate', { removeEntriesFromReferences: false }]],
    ['dispatch', ['deprecate', { removeEntriesFromReferences: true }]],
  ]);
});

test('what takes the entry away closes its details first, once the user has agreed', async () => {
  const steps = () => log.splice(0).map((step: any) => (step[0] === 'dispatch' ? step[1][0] : typeof step === 'string' ? step : step[0]));
  await actionsOf({ deprecated_at: '2026-01-01' }).deleteListEntry();
  expect(steps()).toEqual(['confirm', 'closed', 'delete']);
  await actionsOf({}, { offerDeleteForNonDeprecatedEntries: true }).deleteListEntry();
  expect(steps()).toEqual(['confirm', 'closed', 'deprecate', 'delete']);
  await expect(actionsOf().deleteListEntry()).rejects.toThrow('Expected entry to be deprecated');
  expect(steps()).toEqual(['confirm', 'closed']);

  await actionsOf().deleteRuleAndDeprecateEntries({ id: 3 } as any);
  expect(log.at(-1)).toEqual(['deleteRule', { listId: 1, ruleId: 3, deprecateEntries: true }]);
  expect(steps()).toEqual(['confirm', 'closed', 'deleteRule']);
  answers.confirm = no;
  await actionsOf().deleteListEntry();
  await actionsOf().deleteRuleAndDeprecateEntries({ id: 3 } as any);
  expect(steps()).toEqual(['confirm', 'confirm']);

  answers.dispatch = () => [{ uuid: 'copy', shortId: 'c' }];
  await actionsOf().copyListEntry(null, { uuid: 'e', listId: 1 } as any);
  expect(log.at(-1)).toEqual(['goToEntryState', { listShortId: 'l', entryAllId: 'c' }]);
  expect(steps()).toEqual(['closed', 'copy', 'goToEntryState']);
  answers.dispatch = no;
  await expect(actionsOf().copyListEntry(null, { uuid: 'e', listId: 1 } as any)).rejects.toThrow('no');
  expect(log.at(-1)).toEqual(['toast', 'LIST_ENTRIES.ERRORS.COPYING_ONE_ENTRY_FAILED']);
});
