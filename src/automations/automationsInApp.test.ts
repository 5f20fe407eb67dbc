/*
 * Tests the automation dialogs in a real browser, against one running app and its API. The app, a
 * list with three extra fields and a few expressions are created once at the top and shared by the
 * tests, so each test has to close its dialogs. Most tests open a dialog through `open`, act as a
 * user would, and then check the page or the value with which the dialog closes. Changes by others
 * are imitated with direct API requests that bypass the open dialog.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { ask } from '../../tests/fixtures/api';
import { startApp } from '../../tests/fixtures/app';
import { makeField, makeList } from '../../tests/fixtures/lists';
import { ignoreCancel } from '../binding/ignoreCancel';
import * as x from '../shared/automations/expressions';
import * as steps from '../shared/automations/steps';
import type { Activity, AutomationExpression } from '../shared/records';
import type { DialogHandle } from '../ui/contracts';

const app = await startApp();
await app.open('/');
// The dialogs and services of this module are requested by name below, which requires that it has
// been loaded first.
await app.get('tavrinLazyLoad').load('tavrin.automations');
const { organizationId } = await ask(app.user, 'GET', 'users/me');
const list = await makeList(app.user);
const cost = await makeField(app.user, list, 'Cost', 'Number');
const due = await makeField(app.user, list, 'Due', 'Date');
// A field whose type cannot be used in a template. It is there to be absent from the placeholders
// that a later test expects.
await makeField(app.user, list, 'Papers', 'Files');

const trigger = steps.buildCreatedEntryTrigger({ listId: list.id });
const entryIdentifiers = x.buildAutomationTriggerEntryExpression();
/**
 * The key of the title starts with the uuid of its element. A uuid in text form has 36 characters,
 * so the slice cuts off whatever follows it.
 */
const title = x.buildFormatTextElementValueExpression(
  x.buildEntryElementValueExpression({ element: { uuid: list.titleKey.slice(0, 36) }, entryIdentifiers }),
);
/**
 * Strings become constant pieces and expressions stay as they are, so `template(title, '!')` is a
 * placeholder followed by plain text.
 */
const template = (...pieces: (string | AutomationExpression)[]) =>
  x.buildTemplateExpression(pieces.map((piece) => (typeof piece === 'string' ? x.buildConstantExpression(piece) : piece)));
/**
 * The automation has no actions, so an expression that refers to the result of an action cannot be
 * resolved in it.
 */
const context = { automation: { organizationId, trigger, actions: [] } };
/** Searches in the dialog on top, because the same text can also be in the page or in a dialog behind it. */
const text = (name: string) => page.getByRole('dialog').last().getByText(name, { exact: true }).last();

/**
 * Opens the dialog and registers its cleanup, which also runs if the test fails. The cleanup
 * cancels each dialog still open, including those opened from the first one, and waits until the
 * last window is gone. Otherwise a leftover dialog could be found by the queries of the next test.
 * A null dialog is passed on as null.
 */
function open<Result>(dialog: DialogHandle<Result> | null) {
  onTestFinished(async () => {
    for (const { controller } of app.get('TavrinUiDialogService').openDialogContainers$.getValue()) controller.onCancelButtonClicked();
    await expect.poll(() => document.querySelector('.tavrin-ui-dialog-window')).toBeNull();
  });
  return dialog && ignoreCancel(dialog.open());
}

/**
 * Opens the settings of a comment action and returns its editor with a way to save. `result` is
 * created before any typing, and `save` submits the dialog first and then waits for that promise,
 * which yields the message as it would be stored.
 */
async function editComment(message: AutomationExpression) {
  const action = steps.buildCreatedEntryCommentAction({ entryIdentifiers, message });
  const dialog = app.get('AutomationActionDialog')({ organizationId, expressionContext: context, action });
  const result = open(dialog);
  const editor = page.getByRole('textbox', { name: 'Comment' });
  await editor.click();
  async function save() {
    dialog.submit();
    return (await result)?.inputs.message;
  }
  return { editor, save };
}

test('the template editor keeps the caret when it reports a change, supports undo, and reports the last characters', async () => {
  const { editor, save } = await editComment(template('ad'));
  // The caret goes between the two letters, so that typing gives "abd". Had it been at the end, a
  // caret that jumps there after a reported change would go unnoticed.
  await userEvent.keyboard('{End}{ArrowLeft}b');
  // longer than the debounce of the change event and the grouping of undo steps
  await new Promise((resolve) => setTimeout(resolve, 600));
  // The pause has closed the previous undo step, so undo removes only the X and leaves "abd". The
  // c then has to land after the b, which gives "abcd".
  await userEvent.keyboard('X{Control>}z{/Control}c{Escape}');
  await expect.element(editor).not.toHaveFocus();
  await editor.click();
  // Shift and Enter insert a line break within the text. Saving follows at once, with no pause for
  // the debounce, so the last characters arrive only if the editor reports them on submit.
  await userEvent.keyboard('{End}{Shift>}{Enter}{/Shift}e');
  expect(await save()).toEqual(template('abcd\ne'));
});

test('a chip is copied with its expression; a chip without one is shown as invalid and not saved', async () => {
  const { editor, save } = await editComment(template(title, '!'));
  // A copy of the clipboard data is kept in an object of the test, because the data of a clipboard
  // event can be read only while that event is handled.
  const copied = new DataTransfer();
  const keepCopy = ({ clipboardData }: ClipboardEvent) => copied.setData('text/html', clipboardData?.getData('text/html') ?? '');
  // Listening on the document lets the handlers of the editor run first, as the event bubbles up
  // to it, so the HTML they set is already there.
  document.addEventListener('copy', keepCopy, { once: true });
  await editor.getByText('Title').click();
  await text('Copy').click();
  await expect.poll(() => copied.getData('text/html')).toContain('data-model');

  const broken = new DataTransfer();
  // Looks like a chip but lacks the `data-model` attribute, which the check above expects in a
  // real copy.
  broken.setData('text/html', '<span data-type="template-placeholder">?</span>');
  for (const clipboardData of [copied, broken])
    editor.element().dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true }));
  await expect.element(editor.getByText('No longer available')).toBeVisible();
  // The title occurs twice, once from the start and once from the paste. The broken chip was
  // visible in the editor but is left out of the saved message.
  expect(await save()).toEqual(template(title, title, '!'));
});

test('an action is not saved while one of its numbers cannot be read', async () => {
  const elementValues = [
    { elementUUID: x.buildConstantExpression(cost.uuid), value: x.buildNumberElementValueExpression(5) },
    { elementUUID: x.buildConstantExpression(due.uuid), value: x.buildAutomationTriggerTimestampDateElementExpression() },
  ];
  const entryPrototype = x.buildEntryPrototypeExpression(elementValues);
  const action = steps.buildCreateEntryAction({ listId: list.id, entryPrototype });
  const dialog = app.get('AutomationActionDialog')({ organizationId, expressionContext: context, action });
  const result = open(dialog);
  const input = page.getByRole('textbox', { name: 'Cost' });
  // Not readable as a number, unlike "1,000" below, whose comma is accepted as a separator of
  // thousands.
  await input.fill('1:30');
  await page.getByRole('textbox', { name: 'moved by' }).fill('1,000');
  dialog.submit();
  // The first submit must leave the dialog open and lead the user to the faulty input. `result` is
  // still pending at this point, so the second submit can settle it.
  await expect.element(input).toHaveFocus();
  await expect.element(page.getByRole('alert')).toHaveTextContent('That is not a number.');
  await input.fill('90');
  dialog.submit();
  // The values come back in the order in which they were passed in: first the cost, then the due
  // date.
  const [number, date] = x.getElementValues((await result)?.inputs.entryPrototype);
  expect(number.value).toEqual(x.buildNumberElementValueExpression(90));
  // The test types only the amount. The unit is the one that the date expression had from the
  // start.
  expect(date.value).toMatchObject({ duration: { value: { amount: 1000, unit: 'day' } } });
});

test('steps offer their texts, numbers and dates, and an invalid stored placeholder shows the reason', async () => {
  const AutomationService = app.get('AutomationService');
  const titles = async (placeholders: Promise<{ title: string }[]>) => (await placeholders).map((placeholder) => placeholder.title);
  const action = steps.buildDeprecateEntryAction({ entryIdentifiers });
  const offered = AutomationService.getTemplateExpressionPlaceholdersForTrigger({ trigger, context });
  // The trigger offers its own time and the fields of its entry that can be written as text.
  // 'Papers' holds files and is missing.
  expect(await titles(offered)).toEqual(['Time of the trigger', 'Title', 'Cost', 'Due']);
  expect(await titles(AutomationService.getDateElementExpressionPlaceholdersForAction({ action, context }))).toEqual(['Due']);
  expect(await AutomationService.getEntryExpressionPlaceholdersForAction({ action, context })).toEqual([]);
  // The entry of the trigger belongs to `list`, so asking for entries of a list with another id
  // leaves nothing to offer.
  expect(await AutomationService.getEntryExpressionPlaceholdersForTrigger({ trigger, context, validListId: list.id + 1 })).toEqual([]);

  // Builds a text placeholder for a field, by default of the entry of the trigger, and looks up
  // how it would be shown.
  const asText = (uuid: string, entry = entryIdentifiers) =>
    AutomationService.getTemplateExpressionPlaceholder({
      expression: x.buildFormatTextElementValueExpression(
        x.buildEntryElementValueExpression({ element: { uuid }, entryIdentifiers: entry }),
      ),
      context,
    });
  // Three ways in which a stored placeholder can be wrong: a number field read as text, a uuid
  // that no field has, and an entry from an action that is not part of the automation in
  // `context`.
  const broken = Promise.all([
    asText(cost.uuid),
    asText(crypto.randomUUID()),
    asText(cost.uuid, x.buildAutomationActionEntryExpression(action)),
  ]);
  expect(await titles(broken)).toEqual(['Field of another type', 'Unknown field', 'No longer available']);
});

test('a filter can be created without an open list, and is removed when another list is selected', async () => {
  const other = await makeList(app.user, { name: 'Garden' });
  // The new list reaches the app through the live cache. The dialog is opened only after that, so
  // that the list can be chosen later on.
  await expect.poll(() => app.get('WorkspacesAndListsLiveCache').listsById$.getValue()[other.id]).toBeDefined();
  void open(app.get('AutomationTriggerDialog')({ organizationId, trigger: steps.buildMatchedEntryTrigger({ listId: list.id }) }));
  // The click is repeated until the condition button appears, but skipped once it is there. The
  // short inner timeout leaves room for several attempts within the 15 seconds.
  await vi.waitFor(async () => {
    if (!text('Add a condition').query()) await text('After the change').click();
    await expect.element(text('Add a condition'), { timeout: 1000 }).toBeVisible();
  }, 15_000);
  await text('Add a condition').click();
  await text('Cost').click();
  await expect.element(text('Filter by')).not.toBeInTheDocument();
  await page.getByRole('dialog', { name: 'Filter' }).getByRole('textbox').first().fill('milk');
  await page.getByTitle('Close').click();
  // The dot in the pattern stands for one character of any kind, so the test does not depend on
  // the style of the quotation mark.
  await expect.element(page.getByText(/Title contains .milk/)).toBeVisible();

  await text('Errands').click();
  await text('Garden').click();
  // The filter referred to fields of the former list. With the new list both places read 'Any
  // entry' again, and the trigger cannot be confirmed until it has a condition.
  await expect.element(page.getByRole('button', { name: 'Done' })).toBeDisabled();
  await expect.poll(() => page.getByText('Any entry').all()).toHaveLength(2);
});

test('creating an automation from a suggestion closes the suggestions, and adds it to the list', async () => {
  const appConfig = app.get('appConfig');
  // Taken before the spy is installed, so that the replacement can pass other requests to the real
  // function without calling itself.
  const { getInContext } = appConfig;
  const automation = { name: 'Tidy up', trigger, actions: [steps.buildDeprecateEntryAction({ entryIdentifiers })] };
  const spy = vi
    .spyOn(appConfig, 'getInContext')
    .mockImplementation((...asked) =>
      asked[0] === 'getAutomationSuggestionsForList' ? () => [{ automation }] : getInContext(...(asked as ['canListBeShared', any])),
    );
  // The app is shared by the tests, so the replacement must not outlast this one.
  onTestFinished(() => spy.mockRestore());

  void open(app.get('ListAutomationsDialog')({ listId: list.id }));
  await text('New automation').click();
  await text('Tidy up').click();
  await page.getByRole('button', { name: 'Create', exact: true }).click();
  await expect.element(text('On')).toBeVisible();
  await expect.element(text('Suggestions')).not.toBeInTheDocument();
});

test('the next page of runs skips those already shown, and can be requested again after a failure', async () => {
  // Makes a page of 50 runs whose uuids count up from `first`, so an overlap between pages follows
  // from the numbers: `runs(0)` ends at 49 and `runs(48)` repeats 48 and 49.
  const runs = (first: number, thereAreMoreResults: boolean) => ({
    activities: Array.from({ length: 50 }, (_, index) => ({ uuid: `${first + index}`, created_at: '2027-01-01T00:00:00Z' }) as Activity),
    thereAreMoreResults,
  });
  // Opening the dialog uses the first answer, and each click on the button uses the next. The
  // third request fails, and the fourth delivers the page that it should have brought.
  const loadActivities = vi
    .fn()
    .mockResolvedValueOnce(runs(0, true))
    .mockResolvedValueOnce(runs(48, true))
    .mockRejectedValueOnce({})
    .mockResolvedValueOnce(runs(98, false));
  void open(app.get('AutomationActivitiesDialog')({ loadActivities }));
  for (const calls of [2, 3, 4]) {
    await text('Load more').click();
    // Waits for each request before the next click, as the calls are counted one by one.
    await expect.poll(() => loadActivities.mock.calls).toHaveLength(calls);
  }
  // The runs 0 to 147 are each shown once. The offsets count received runs, repeats included, so
  // they go from 50 to 100, and the failed request is repeated with 100.
  await expect.poll(() => document.querySelectorAll('.tavrin-automation__time')).toHaveLength(148);
  expect(loadActivities.mock.calls.map(([{ skip }]) => skip)).toEqual([0, 50, 100, 100]);
});

test('the list of automations updates when other users change them', async () => {
  void open(app.get('OrganizationAutomationsDialog')({ organizationId }));
  const actions = [steps.buildCreatedEntryCommentAction({ entryIdentifiers, message: template('Hello') })];
  // Waits until the dialog is shown before the automation is created, so that its name has to
  // arrive as an update and not with the first load.
  await expect.element(text('New automation')).toBeVisible();
  const { automation } = await ask(app.user, 'POST', `organizations/${organizationId}/automations`, { name: 'Greet', trigger, actions });
  await expect.element(text('Greet')).toBeVisible();
  await ask(app.user, 'DELETE', `organizations/${organizationId}/automations/${automation.uuid}`);
  await expect.element(text('Greet')).not.toBeInTheDocument();
});

test('an open automation applies changes by other users, and keeps local edits', async () => {
  const path = `organizations/${organizationId}/automations`;
  const actions = [
    { ...steps.buildCreatedEntryCommentAction({ entryIdentifiers, message: template('Hello') }), uuid: crypto.randomUUID() },
  ];
  const { automation } = await ask(app.user, 'POST', path, { name: 'Greet', description: 'Old', trigger, actions });
  const dialog = app.get('AutomationDetailsDialog')({ organizationId, automation });
  const result = open(dialog);
  const [name, description] = [page.getByRole('textbox', { name: 'Name' }), page.getByRole('textbox', { name: 'Description' })];
  // The name is edited locally before the request below changes both fields, which makes it the
  // one with a conflict.
  await name.fill('Greet everybody');
  await ask(app.user, 'PUT', `${path}/${automation.uuid}`, { name: 'Welcome', description: 'New' });
  // Checked before the name, because the new description proves that the update has arrived. The
  // name alone would also look right if nothing had been received yet.
  await expect.element(description).toHaveValue('New');
  await expect.element(name).toHaveValue('Greet everybody');
  dialog.submit();
  // The saved result combines both sides: the local name and the description from the update.
  expect(await result).toMatchObject({ name: 'Greet everybody', description: 'New' });
});

test('a user who edits an automation is told that somebody else has deleted it', async () => {
  const path = `organizations/${organizationId}/automations`;
  const actions = [steps.buildCreatedEntryCommentAction({ entryIdentifiers, message: template('Hello') })];
  const { automation } = await ask(app.user, 'POST', path, { name: 'Remind', trigger, actions });
  void open(app.get('AutomationDetailsDialog')({ organizationId, automation }));
  // An unsaved edit, whose text serves to recognize the message after the deletion.
  await page.getByRole('textbox', { name: 'Description' }).fill('Every morning');
  await ask(app.user, 'DELETE', `${path}/${automation.uuid}`);
  // `getByText` looks at the text of elements and not at the value typed into a field, so a match
  // means that the unsaved description is shown outside its input.
  await expect.element(page.getByText('Every morning')).toBeVisible();
});
