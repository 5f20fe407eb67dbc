/*
 * Drives the dialogs for creating, listing, converting and restoring fields through a dialog kit
 * with a stubbed store. Before each test the module-level variables are reset and a new kit is
 * built whose stubs read them, so a test steers the store by assigning to `fails`, `confirmed`,
 * `misfits` or `views`. `open` renders a dialog and hands back its scope; the tests then call what
 * the controller exposed there, submit or cancel, and compare the actions collected in `sent`.
 * Tests end by waiting for the dialog to be closed.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { ObservableValue } from '../../binding/observableValue';
import { viewTypes } from '../../shared/constants/views';
import type { ElementCategoryName, ListElement } from '../../shared/records';
import { ecMap } from '../../shared/testing/ecMap';
import '../../ui/dialogs';
import '../../ui/shortcuts';
import { dialogKit } from '../../ui/testing/dialogs';
import '../../ui/testing/allWidgets';
import '../../workspaces/lists/listElementGenerator';
import { makeField } from '../testing/controlKit';
import './createListElementDialog.dialogs';
import './deprecatedListElementsDialog.dialogs';
import './listElementsDialog.dialogs';
import './migrateListElementDialog.dialogs';

const list = { id: 1, workspaceId: 2 } as never;
/**
 * Throws for a name that is missing from `ecMap`, so a misspelt category fails at once instead of
 * comparing with undefined.
 */
const idOf = (name: ElementCategoryName) => Object.values(ecMap).find((category) => category.name === name)!.id;
let kit: ReturnType<typeof dialogKit>;
let elements: ListElement[];
let views: object[];
/**
 * The dispatched actions in order, including those that were then refused.
 */
let sent: any[];
/**
 * The name of the action that the store refuses, or 'load' to make loading the removed fields
 * fail. With null everything succeeds.
 */
let fails: string | null;
/**
 * The answer to the questions before removing or deleting a field: resolved means yes, rejected
 * means no.
 */
let confirmed: Promise<unknown>;
let misfits: { total: number; count: number; examples: string[]; hasFittingValues: boolean };
let confirmAsBoolean: ReturnType<typeof vi.fn>;

beforeEach(() => {
  sent = [];
  views = [];
  fails = null;
  confirmed = Promise.resolve();
  misfits = { total: 3, count: 0, examples: [], hasFittingValues: true };
  confirmAsBoolean = vi.fn(async () => false);
  // The tests rely on these positions: 0 is the title, 1 and 2 are ordinary fields that also serve
  // as the removed ones, and 3 is a timestamp that cannot be removed.
  elements = [
    makeField('Textfield', { isPrimary: true }),
    makeField('Date', { uuid: 'date' as never }),
    makeField('Subentries'),
    makeField('Created_at'),
  ];
  // An action is reduced to its name and payload, so that tests can compare what was sent without
  // a real store.
  const action = (name: string) => (payload?: object) => ({ name, payload });
  const actions = (...names: string[]) => Object.fromEntries(names.map((name) => [name, action(name)]));
  kit = dialogKit({
    TavrinStore: {
      getEcMap: () => ecMap,
      currentUser: () => ({
        setupObservablePermissions: () => (permitted$: any) => ObservableValue(true).stream((isOn) => permitted$.setValue(isOn)),
      }),
      elements: () => ({
        load: async () => elements,
        async loadDeprecated() {
          if (fails === 'load') throw new Error('offline');
          return elements.slice(1, 3);
        },
        subscribe: () => () => {},
        ...actions('create', 'sort'),
      }),
      // The uuid matters for `setAsPrimary` alone; the other actions carry just the payload they
      // were called with.
      element: ({ uuid }: any) => ({
        ...actions('migrate', 'deprecate', 'restore', 'delete'),
        setAsPrimary: () => ({ name: 'setAsPrimary', payload: uuid }),
      }),
      // The action is recorded before it may be refused. A failed attempt therefore counts in
      // `sent`, which the tests on repeated submits depend on.
      async dispatch(sentAction: any) {
        sent.push(sentAction);
        if (fails === sentAction.name) throw new Error('refused');
        return { answered: true };
      },
      listViews: () => ({ load: async () => views }),
      getQueue: () => [],
      onQueueChange: () => () => {},
      onConnectionChanged: () => () => {},
    },
    AuthenticationService: { isGuest: () => false, getUserSettings: () => ({}), updateUserSettings: vi.fn() },
    CollectionService: { getIconClassNamesForListElement: () => 'icon' },
    TavrinConfirmService: { confirmDeleteElement: () => confirmed, confirmDeprecateElement: () => confirmed, confirmAsBoolean },
    TavrinRest: { post: async () => misfits },
    getSelectedLanguage: () => null,
    tavrinLazyLoad: { load: async () => ({}), makeDialog: () => vi.fn() },
  });
  (kit.injector as any).loadNewModules(['kelbro.list', 'tavrin.dialogs']);
  // Without task data no field counts as the task category, so that rule never prevents a removal
  // in these tests.
  kit.injector.get('utils').getTaskData = () => null;
});

async function open(
  name: 'CreateListElementDialog' | 'ListElementsDialog' | 'MigrateListElementDialog' | 'DeprecatedListElementsDialog',
  parameters: object,
) {
  const dialog = (kit.injector.get(name) as any)(parameters);
  const outcome: { result?: unknown; reason?: unknown } = {};
  // The promise is not awaited, because it settles when the dialog closes. Until then `outcome`
  // stays empty, and the rejection handler keeps a cancelled dialog from causing an unhandled
  // rejection.
  dialog.open().then(
    (result: unknown) => Object.assign(outcome, { result }),
    (reason: unknown) => Object.assign(outcome, { reason }),
  );
  // Every attempt digests first, since AngularJS renders new values during a digest; polling alone
  // could wait in vain.
  await vi.waitFor(() => {
    kit.digest();
    expect(kit.boxes().find('tavrin-ui-dialog-content, .tavrin-ui-dialog__content').length).toBeGreaterThan(0);
  });
  // The scope is taken from rendered content, because the values that the controller exposes are
  // reached from there.
  const scope = kit.boxes().find('.tavrin-ui-list, .tavrin-ui-content-placeholder').first().scope() as any;
  return { dialog, outcome, scope };
}

const names = () => sent.map(({ name }) => name);

test('offers the types of fields that can be created, and keeps the input when the type changes', async () => {
  const { scope, dialog, outcome } = await open('CreateListElementDialog', { list, elements });
  const keys = scope.selectableElementTypes$.getValue().map(({ key }: any) => key);
  expect(keys).toEqual(expect.arrayContaining(['references', 'formula', 'custom-type-aggregation']));
  // excludes timestamps and the field of the legacy mind map
  expect(keys.filter((key: string) => /created|hierarchy/.test(key))).toEqual([]);

  // The uuid has to survive each change of type, so that it stays the same field being edited.
  const { uuid } = scope.element$.getValue();
  scope.elementDescription$.setValue('Why');
  const choose = (key: string) => scope.selectType(scope.selectableElementTypes$.getValue().find((type: any) => type.key === key));
  // The name has not been edited yet, so it follows the new type. After 'Mine' is typed, the next
  // change of type leaves it alone.
  choose('date');
  expect(scope.element$.getValue()).toMatchObject({ uuid, name: 'ELEMENTCATEGORIES.DATE 2', elementcategory: idOf('Date') });
  scope.elementName$.setValue('Mine');
  choose('number');
  expect(scope.element$.getValue()).toMatchObject({ uuid, name: 'Mine', description: 'Why', elementcategory: idOf('Number') });

  // An empty name shows the error, sends nothing and leaves the dialog open.
  scope.elementName$.setValue('');
  dialog.submit();
  await kit.settle();
  expect([scope.showNameError$.getValue(), sent, outcome]).toEqual([true, [], {}]);

  // The first submit is refused and the dialog stays open with its input. The second one succeeds,
  // so `sent` holds two attempts and index 1 is the accepted one.
  scope.elementName$.setValue('Seats');
  fails = 'create';
  dialog.submit();
  await kit.settle();
  expect([names(), outcome]).toEqual([['create'], {}]);
  fails = null;
  dialog.submit();
  await kit.closed();
  expect(outcome).toEqual({ result: { answered: true } });
  expect(sent[1].payload).toMatchObject({ uuid, name: 'Seats', description: 'Why', elementcategory: idOf('Number') });
});

test('fields can be sorted, used as the title and removed, except for the title and timestamps', async () => {
  const { scope, dialog } = await open('ListElementsDialog', { list$: ObservableValue(list) });
  // Four fields are loaded, but the timestamp is static and filtered out, which leaves three.
  await vi.waitFor(() => expect(scope.groupedListElements$.getValue().all).toHaveLength(3));
  const { primary, withoutPrimary } = scope.groupedListElements$.getValue();
  const { canBeDeprecated, deprecate, setAsPrimary } = scope.listElementHandler;
  expect([primary, withoutPrimary[0], elements[3]].map(canBeDeprecated)).toEqual([false, true, false]);
  // Both calls must return early: the title cannot be removed, and a Date field cannot become the
  // title.
  deprecate(primary);
  setAsPrimary(withoutPrimary[0]);
  expect(sent).toEqual([]);

  // The handler is called directly, without real dragging. Index 0 has no field before it and
  // gives the anchor -1; index 1 gives the id of the first field.
  const drop = scope.listElementsDndConfig.on['drop-model'];
  drop({}, 'element', { target: withoutPrimary, targetIndex: 0 });
  drop({}, 'element', { target: withoutPrimary, targetIndex: 1 });
  const [first, second] = withoutPrimary;
  expect(sent.map(({ payload }) => payload)).toEqual([
    { toSortId: first.id, beforeAnchorId: -1 },
    { toSortId: second.id, beforeAnchorId: first.id },
  ]);
  // Removal goes through a confirmation first, so its action arrives later, after the two sort
  // actions.
  deprecate(first);
  await vi.waitFor(() => expect(names().at(-1)).toBe('deprecate'));
  dialog.cancel();
  await kit.closed();
});

// The columns are the title, the action to refuse, the actions expected in order, and the outcome.
// A refused action is still listed, which is why 'migrate' appears in the second case.
test.each([
  ['the old field goes after the new one is there', null, ['migrate', 'deprecate'], { result: undefined }],
  ['the old field stays when the conversion fails', 'migrate', ['migrate'], {}],
  ['the conversion is not made twice when the old field cannot go', 'deprecate', ['migrate', 'deprecate'], { result: undefined }],
])('%s', async (_, failing, expectedNames, expected) => {
  const listElement = elements[1];
  const { scope, dialog, outcome } = await open('MigrateListElementDialog', {
    list,
    listElement,
    listElements: elements,
    elementCategory: ecMap[listElement.elementcategory],
  });
  // Textfield is preselected as the first type that a Date can be converted to.
  expect([scope.selectedElementCategory$.getValue().name, scope.needsMigration$.getValue()]).toEqual(['Textfield', true]);
  scope.toggleDeprecateOriginalElement();
  const name = scope.newElementName$.getValue();
  // A name of blanks counts as empty, so nothing is sent until the former name is put back.
  scope.newElementName$.setValue(' ');
  dialog.submit();
  await kit.settle();
  expect([scope.showNameError$.getValue(), sent]).toEqual([true, []]);
  scope.newElementName$.setValue(name);
  fails = failing;
  dialog.submit();
  await kit.settle();
  expect([names(), outcome]).toEqual([expectedNames, expected]);
  // The settings come from the defaults of the new type, not from the Date field.
  expect(sent[0].payload.newElementPrototype).toMatchObject({ elementcategory: idOf('Textfield'), businessData: { textType: 'plain' } });
  dialog.cancel();
  await kit.closed();
});

test('a conversion names the forms that nobody can fill in without the old field', async () => {
  const listElement = elements[1];
  const asksFor = (name: string, { id }: ListElement) => ({
    name,
    type: viewTypes.FORM,
    settings: { pages: [{ controls: [{ elementId: id }] }] },
  });
  // Each form asks for a different field, so just one of them may appear in the warning.
  views = [asksFor('Registration', listElement), asksFor('Feedback', elements[0])];
  const { scope, dialog } = await open('MigrateListElementDialog', {
    list,
    listElement,
    listElements: elements,
    elementCategory: ecMap[listElement.elementcategory],
  });
  // Translations now return nothing but the form names they were given, which makes the warning's
  // text easy to compare.
  kit.injector.get('$translate').instant = (_id, values?: any) => values?.forms ?? '';
  await kit.settle();
  const warning = () => kit.boxes().find('tavrin-ui-list-row-sub-title[warning]').text();
  expect(warning()).toBe('');
  // The warning concerns the removal of the old field, so it stays empty until that option is
  // switched on.
  scope.toggleDeprecateOriginalElement();
  await kit.settle();
  expect(warning()).toBe('Registration');
  dialog.cancel();
  await kit.closed();
});

test('a conversion that loses values needs a confirmation', async () => {
  // each entry has two names, of which one is known
  misfits = { total: 3, count: 3, examples: ['Maria'], hasFittingValues: true };
  const listElement = elements[1];
  const { dialog, outcome } = await open('MigrateListElementDialog', {
    list,
    listElement,
    listElements: elements,
    elementCategory: ecMap[listElement.elementcategory],
  });
  // The first answer is false: nothing is sent and the dialog stays open. The same dialog can then
  // be submitted again and accepted.
  dialog.submit();
  await vi.waitFor(() => expect(confirmAsBoolean).toHaveBeenCalledOnce());
  await kit.settle();
  expect([sent, outcome]).toEqual([[], {}]);
  confirmAsBoolean.mockResolvedValue(true);
  dialog.submit();
  await vi.waitFor(() => expect(names()).toEqual(['migrate']));
  await kit.closed();
});

test('removed fields can be restored or permanently deleted, one at a time', async () => {
  const { scope, dialog } = await open('DeprecatedListElementsDialog', { list$: ObservableValue(list) });
  const [first, second] = elements.slice(1, 3);
  // The restoration is deliberately not awaited yet, so the deletion starts while it is in
  // progress and must be ignored.
  const work = scope.restoreListElement(first);
  scope.deleteListElement(second);
  await work;
  expect(names()).toEqual(['restore']);

  // Declining the question sends nothing, and the progress marker must return to null so that
  // further actions are possible.
  confirmed = Promise.reject(new Error('no'));
  await scope.deleteListElement(second);
  expect([names(), scope.listElementUpdateInProgress$.getValue()]).toEqual([['restore'], null]);
  dialog.cancel();
  await kit.closed();
});

test('if removed fields fail to load, the list is not shown as empty', async () => {
  // Has to be set before opening, because the dialog loads the removed fields on its own.
  fails = 'load';
  const { dialog } = await open('DeprecatedListElementsDialog', { list$: ObservableValue(list) });
  await vi.waitFor(() => {
    kit.digest();
    expect(kit.boxes().find('.tavrin-ui-content-placeholder__text').text()).toBe('LIST_ELEMENTS.ERRORS.LOADING_FAILED');
  });
  dialog.cancel();
  await kit.closed();
});
