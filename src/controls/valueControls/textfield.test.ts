/*
 * Runs the textfield control in a real browser, with clicks and keys, and checks what it writes to
 * the store. One kit of stubbed services is built before the tests and shared by them; each test
 * draws its own control with `show`. A stored text enters through the observable list entry, and
 * what the control dispatches ends up in the `saved` array, which the tests compare with the
 * expected values. Dispatching does not change the list entry, so a test that needs a newly stored
 * text has to set it there itself.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { ecMap } from '../../shared/testing/ecMap';
import '../../binding/testing/all';
import { ObservableValue } from '../../binding/observableValue';
import '../../entries/arrowNavigation';
import '../../entries/details/entryEventHandling.dialogs';
import { makeStorage } from '../../binding/storage';
import { draw } from '../../framework/testing';
import { sanitize } from '../../shell/localization/sanitizer';
import * as patterns from '../../shell/url/patterns';
import '../../ui/shortcuts';
import '../../ui/testing/allWidgets';
import '../../ui/textDrafts';
import '../../ui/textEditing/later';
import '../controlService';
import '../embedRenderService';
import '../markdownService.dialogs';
import { makeField } from '../testing/controlKit';
import { editorKit } from '../testing/editorKit';
import '../textfieldControlService';

let kit: Awaited<ReturnType<typeof editorKit>>;
/**
 * Stands for the question that Escape asks about a changed text. The tests let it resolve to
 * 'save', 'discard' or 'stay'.
 */
const confirm = vi.fn();
const uploadFilesForEntry = vi.fn();
/**
 * The dispatched changes, oldest first. The last one also serves as the stored entry when the
 * control loads it again to add an image.
 */
const saved: object[] = [];
const text = makeField('Textfield', { name: 'Notes' });
const files = makeField('Files');
/**
 * Read anew at each load of the elements, so a test can take the Files field away by assigning
 * another array.
 */
let elements = [text, files];

beforeAll(async () => {
  await Promise.all([
    import('virtual:tavrin:folder:/src/controls/valueControls'),
    import('virtual:tavrin:folder:/src/controls/richTextEditor'),
    import('virtual:tavrin:folder:/src/controls/markdown'),
  ]);
  kit = await editorKit(
    { $sanitize: sanitize, ...patterns },
    {
      TavrinStore: {
        getEcMap: () => ecMap,
        withOwnChanges: (entry: object) => entry,
        currentUser: () => ({
          hasPermissions: async () => true,
          setupObservablePermissions: () => (permitted$: any) => {
            permitted$.setValue(true);
            return [];
          },
        }),
        elements: () => ({ load: async () => elements }),
        // `update` returns the bare values as the action, so `saved` holds plain objects of keys
        // and values. `load` gives the latest save, on which a late addition is then based.
        entry: () => ({ update: (values: object) => values, load: async () => saved.at(-1) }),
        // The former values, which the control passes as a second argument, are not recorded.
        dispatch: async (action: object) => saved.push(action),
      },
      TavrinConfirmService: { askToSave: confirm },
      TavrinFileUploadService: { uploadFilesForEntry },
      LocalStorageService: makeStorage(() => localStorage, 'probe'),
      ReminderService: {},
      ReminderTemplateService: {},
      ElementsTextTemplates: {},
    },
  );
  (kit.injector as any).loadNewModules(['tavrin.controls.values']);
});

let release = () => {};
beforeEach(() => {
  // Emptying the arrays in place matters, because the stubs and the kit keep hold of these same
  // arrays.
  saved.length = 0;
  kit.opened.length = 0;
  kit.results.length = 0;
  // Also removes the answer that an earlier test has set. `uploadFilesForEntry` is not reset here,
  // so its calls add up over the tests.
  confirm.mockReset();
});
// Releases only the control that was drawn last. A test that draws two has to release the first
// one itself.
afterEach(() => release());

/**
 * Prefixes each name with the element's uuid, as in the stored entry: `{ text: 'one' }` becomes `{
 * '<uuid>_text': 'one' }`.
 */
const keysOf = (values: object) => Object.fromEntries(Object.entries(values).map(([name, value]) => [`${text.uuid}_${name}`, value]));

/** Shows the control with the directive that turns clicks and keys into its modes, as in the entry details. */
function show(values: object) {
  const listEntry$ = ObservableValue<any>({ uuid: 'entry', id: 5, listId: 1, ...keysOf(values) });
  const page = draw(
    kit.injector,
    `<div entry-event-handling tavrin-ui-scrollpane style="height: 600px; overflow: auto">
      <tavrin-ui-list><tavrin-ui-list-section>
        <kelbro-ui-textfield list="list$" list-element="element$" list-entry="listEntry$"></kelbro-ui-textfield>
      </tavrin-ui-list-section></tavrin-ui-list>
      <p class="elsewhere">elsewhere</p>
    </div>`,
    { list$: ObservableValue({ id: 1, workspaceId: 1 }), element$: ObservableValue(text), listEntry$ },
  );
  release = page.release;
  const control = page.element.find('.tavrin-control').data('control-scope');
  return {
    ...page,
    control,
    listEntry$,
    find: (selector: string) => page.element.find(selector)[0],
    // Waits until the focus is inside the editor. Keys pressed before that are held back and take
    // another path, which the tests of early typing cover.
    async edit() {
      await userEvent.click(page.element.find('.tavrin-ui-list__row')[0]);
      await vi.waitFor(() => expect(page.element.find('rich-text-editor :focus').length).toBe(1));
    },
    isAtRest: () => vi.waitFor(() => expect(control.controlMode$.getValue()).toBe('read')),
  };
}

// In the HTML case the words go behind the last text that is not blank. The line break after
// `</ul>` is skipped, so ' two', a `<br>` and 'three' follow '1 &lt; 2' inside the list item.
test.each([
  ['plain', 'one\n', 'one\n two\nthree'],
  ['markdown', 'one', 'one two\nthree'],
  ['html', '<div>one</div>\n<ul><li>1 &lt; 2</li></ul>\n', '<div>one</div>\n<ul><li>1 &lt; 2 two<br>three</li></ul>\n'],
])('words that are typed into a %s text are saved if the user leaves before the editor has loaded', async (textType, text, written) => {
  // This promise never settles, so the editor never counts as loaded and the keys stay held back.
  // Only the next call is replaced.
  vi.spyOn(kit.injector.get('tavrinLazyLoad'), 'load').mockReturnValueOnce(kit.injector.get('$q')(() => {}));
  const control = show({ text, textType });
  await userEvent.click(control.element.find('.tavrin-ui-list__row')[0]);
  await vi.waitFor(() => expect(control.control.controlMode$.getValue()).toBe('edit'));
  // The Backspace has to work on the held words too: ' twoo' becomes ' two' before Enter adds the
  // line break.
  await userEvent.keyboard(' twoo{Backspace}{Enter}three');
  await userEvent.click(control.find('.elsewhere'));
  await control.isAtRest();
  expect(saved).toEqual([keysOf({ text: written, textType })]);
});

test('Escape discards what was typed before the editor has loaded', async () => {
  vi.spyOn(kit.injector.get('tavrinLazyLoad'), 'load').mockReturnValueOnce(kit.injector.get('$q')(() => {}));
  const control = show({ text: 'one', textType: 'plain' });
  await userEvent.click(control.element.find('.tavrin-ui-list__row')[0]);
  await vi.waitFor(() => expect(control.control.controlMode$.getValue()).toBe('edit'));
  // Escape sets the mode to read before the wait for the editor ends. The held words are added
  // only while the mode is still edit, so they are dropped here.
  await userEvent.keyboard(' two{Escape}');
  await control.isAtRest();
  // Leaving the control afterwards must not bring the dropped words back as a late save.
  await userEvent.click(control.find('.elsewhere'));
  expect(saved).toEqual([]);
});

test.each<[answer: string, written: object[]]>([
  ['save', [{ text: 'one two', textType: 'plain' }]],
  ['discard', []],
])('Escape asks whether to save the text: %s', async (answer, written) => {
  const control = show({ text: 'one', textType: 'plain' });
  confirm.mockResolvedValue(answer);
  await control.edit();
  await userEvent.keyboard(' two{Escape}');
  await control.isAtRest();
  // Comparing both in one array shows the number of questions and the saves together when the test
  // fails.
  expect([confirm.mock.calls.length, saved]).toEqual([1, written.map(keysOf)]);
});

test('Escape on that question continues the edit', async () => {
  const control = show({ text: 'one', textType: 'plain' });
  confirm.mockResolvedValue('stay');
  await control.edit();
  await userEvent.keyboard(' two{Escape}');
  await vi.waitFor(() => expect(confirm).toHaveBeenCalledOnce());
  // Typed without another click, so the focus must be back in the editor, with the caret still
  // behind ' two'.
  await userEvent.keyboard(' three');
  expect([control.control.controlMode$.getValue(), saved]).toEqual(['edit', []]);
  await userEvent.click(control.find('.elsewhere'));
  await control.isAtRest();
  expect(saved).toEqual([keysOf({ text: 'one two three', textType: 'plain' })]);
});

// Traced for plain text: the caret is behind 'b' when others insert 'zero' above. The typed '.'
// gives 'zero\na\nb.'. Their next version ends with '\nend' but lacks the '.', and merging keeps
// both: 'zero\na\nb.\nend'.
test.each([
  ['plain', 'a\nb', 'zero\na\nb', '\nend', 'zero\na\nb.\nend'],
  ['markdown', 'a\nb', 'zero\na\nb', '\nend', 'zero\na\nb.\nend'],
  ['html', '<div>a</div><div>b</div>', '<p>0</p><div>a</div><div>b</div>', '<p>1</p>', '<p>0</p>\n<div>a</div>\n<div>b.</div>\n<p>1</p>'],
])('an open %s text takes over the changes of others, and the caret stays in its line', async (textType, text, changed, more, written) => {
  const control = show({ text, textType });
  // Sets a new entry object, as when another user's change arrives. The spread keeps the uuid and
  // the ids, which the control needs for saving.
  const store = (stored: string) =>
    control.listEntry$.setValue({ ...control.listEntry$.getValue(), ...keysOf({ text: stored, textType }) });
  await control.edit();
  store(changed);
  await userEvent.keyboard('.');
  store(changed + more);
  await userEvent.click(control.find('.elsewhere'));
  await control.isAtRest();
  expect(saved).toEqual([keysOf({ text: written, textType })]);
});

test('without a change, Escape neither asks nor saves; a click elsewhere saves the text', async () => {
  const control = show({ text: '<b>one</b>', textType: 'html' });
  await control.edit();
  await userEvent.keyboard('{Escape}');
  await control.isAtRest();
  expect([confirm.mock.calls.length, saved]).toEqual([0, []]);

  await control.edit();
  await userEvent.keyboard(' two{Enter}three');
  // Enter without Ctrl or Meta is left to the editor, so it adds a line and the edit goes on.
  expect(control.control.controlMode$.getValue()).toBe('edit');
  await userEvent.click(control.find('.elsewhere'));
  await control.isAtRest();
  // The `s` flag lets the dot match line breaks too, since the markup between the two lines is not
  // fixed here.
  expect(saved).toEqual([keysOf({ text: expect.stringMatching(/one two.*three/s), textType: 'html' })]);
});

test.each(['plain', 'html'])('Ctrl+Enter ends editing a %s text without adding a line', async (textType) => {
  const control = show({ text: 'one', textType });
  await control.edit();
  await userEvent.keyboard('!{Control>}{Enter}{/Control}');
  await control.isAtRest();
  // The anchors make an added line fail the test, while the wrapping `<div>` and one `<br>` that
  // an HTML editor may produce are accepted.
  expect(saved).toEqual([keysOf({ text: expect.stringMatching(/^(<div>)?one!(<br>)?(<\/div>)?$/), textType })]);
});

test('Ctrl+Enter ends the edit, and changing only the text type is saved', async () => {
  const control = show({ text: 'one', textType: 'markdown' });
  await control.edit();
  await userEvent.keyboard('!{Control>}{Enter}{/Control}');
  await control.isAtRest();
  expect(saved).toEqual([keysOf({ text: 'one!', textType: 'markdown' })]);
  // The list entry still holds 'one', because the save above did not change it. The new edit
  // therefore starts from 'one', and the second save has that text with only the type changed.
  control.control.controlMode$.setValue('edit');
  control.control.richTextApi.setTextType('plain');
  await control.control.update();
  expect(saved[1]).toEqual(keysOf({ text: 'one', textType: 'plain' }));
});

// The third column is the visible text and the fourth an element that must exist. A text without a
// type is rendered like HTML.
test.each([
  ['plain', 'a <b> www.x.test', 'a <b> www.x.test', 'a[href="https://www.x.test"]'],
  ['markdown', '**a** <img src=x onerror=alert(1)>', 'a ', 'strong'],
  ['html', '<i>a</i><script>alert(1)</script>', 'a<script>alert(1)</script>', 'i'],
  [undefined, '<i>a</i>', 'a', 'i'],
])('a text of the type %s is rendered without running scripts', async (textType, stored, shown, selector) => {
  // Without a type the key is left out altogether, instead of being stored as undefined.
  const control = show({ text: stored, ...(textType && { textType }) });
  const preview = control.find('.tavrin-rich-text');
  expect(preview.textContent?.trimEnd()).toBe(shown.trimEnd());
  expect(preview.querySelector(selector)).toBeTruthy();
  expect(preview.querySelector('script, [onerror]')).toBe(null);
  control.listEntry$.setValue({ ...control.listEntry$.getValue(), ...keysOf({ text: '' }) });
  // The entry was changed from outside AngularJS, so a digest is needed before the page shows the
  // empty message.
  control.digest();
  expect([control.find('.tavrin-rich-text'), Boolean(control.find('.tavrin-control-empty-message'))]).toEqual([undefined, true]);
});

test('a long text is collapsed until the user expands it', async () => {
  // A fixed height makes the measurement exact. 400 is the limit itself and still counts as
  // fitting, since only a greater height is collapsed.
  const show400 = (height: number) => show({ text: `<div style="height: ${height}px">a</div>`, textType: 'html' });
  const fits = show400(400);
  await vi.waitFor(() => expect(fits.control.heightOfRenderedText$.getValue()).toBe(400));
  expect(fits.control.isPreviewLarge$.getValue()).toBe(false);
  fits.release();
  const long = show400(900);
  await vi.waitFor(() => expect(long.element.text()).toContain('CONTROLS.TEXTFIELD.SHOW_MORE_TEXT'));
  expect(long.find('.tavrin-control-textfield__preview').offsetHeight).toBe(400);
  // The second row is the one that expands the text. A click on the first would start an edit,
  // hence the check of the mode below.
  await userEvent.click(long.element.find('.tavrin-ui-list__row')[1]);
  await vi.waitFor(() => expect(long.find('.tavrin-control-textfield__preview').offsetHeight).toBe(900));
  expect(long.control.controlMode$.getValue()).toBe('read');
  // The height of a removed text is no longer measured and may stay at 900, so the button has to
  // disappear because the text is empty.
  long.listEntry$.setValue({ ...long.listEntry$.getValue(), ...keysOf({ text: '' }) });
  await vi.waitFor(() => expect(long.element.text()).not.toContain('CONTROLS.TEXTFIELD.SHOW_'));
});

test('the full-size window continues with the typed text, which is saved once or not at all', async () => {
  const control = show({ text: 'one', textType: 'plain' });
  await control.edit();
  await userEvent.keyboard(' two');
  // The pushed function plays the part of the window: it receives the options the control passes
  // to the dialog, and `startEdit` hands it the edit that is already open.
  kit.results.push(async ({ startEdit }) => {
    const edit = startEdit(control.control, () => {});
    expect(edit.getText().text).toBe('one two');
    edit.discard();
  });
  await control.control.openFullscreen(new Event('click'));
  await control.isAtRest();
  expect(saved).toEqual([]);
  const showMerged = vi.fn();
  kit.results.push(async ({ startEdit }) => {
    const edit = startEdit(control.control, showMerged);
    edit.setText({ text: '*three*' });
    // Both sides changed the text since 'one': the window replaced the first line and others
    // appended 'more'. The merged '*three*\nmore' is shown in the window and then saved once.
    control.listEntry$.setValue({ ...control.listEntry$.getValue(), ...keysOf({ text: 'one\nmore' }) });
    await edit.end();
  });
  await control.control.openFullscreen();
  expect(showMerged.mock.calls).toEqual([[{ text: '*three*\nmore', textType: 'plain' }]]);
  expect(saved).toEqual([keysOf({ text: '*three*\nmore', textType: 'plain' })]);
});

test('words that are typed while the full-size window is loading are in it, also if the user clicks meanwhile', async () => {
  const control = show({ text: 'one', textType: 'markdown' });
  kit.results.push(async ({ startEdit }) => {
    const edit = startEdit(control.control, () => {});
    // Keys are still held back for the window at this point. The pointer press of the next click
    // moves ' two' into the edit, behind 'one'.
    await userEvent.keyboard(' two');
    await userEvent.click(control.find('.elsewhere'));
    expect(edit.getText().text).toBe('one two');
    await edit.end();
  });
  await control.control.openFullscreen();
  expect(saved).toEqual([keysOf({ text: 'one two', textType: 'markdown' })]);
});

test('the full-size window opens with the stored text, not with that of the last edit', async () => {
  const control = show({ text: 'one', textType: 'plain' });
  await control.edit();
  await userEvent.keyboard(' two{Control>}{Enter}{/Control}');
  await control.isAtRest();
  // The control still remembers its finished edit with 'one two'. In read mode it must start a new
  // one from the stored text instead.
  control.listEntry$.setValue({ ...control.listEntry$.getValue(), ...keysOf({ text: 'changed by others' }) });
  kit.results.push(async ({ startEdit }) => {
    const edit = startEdit(control.control, () => {});
    expect(edit.getText().text).toBe('changed by others');
    await edit.end();
  });
  await control.control.openFullscreen();
  // Still only the first save, because ending the second edit without a change writes nothing.
  expect(saved).toEqual([keysOf({ text: 'one two', textType: 'plain' })]);
});

test('the typed text is saved if the full-size window fails to load', async () => {
  const { get } = kit.injector;
  // Has to come before `show`, because the control makes its dialog opener once, while it is being
  // created.
  vi.spyOn(get('tavrinLazyLoad'), 'makeDialog').mockReturnValueOnce(() => get('$q').reject(new Error('offline')));
  const control = show({ text: 'one', textType: 'plain' });
  await control.edit();
  await userEvent.keyboard(' two');
  await control.control.openFullscreen();
  expect(saved).toEqual([keysOf({ text: 'one two', textType: 'plain' })]);
});

test('pasted files are added to the Files field', async () => {
  const { control } = show({ text: '', textType: 'markdown' });
  const file = new File(['x'], 'x.png');
  uploadFilesForEntry.mockResolvedValue([{ id: 2 }]);
  expect(await control.uploadFile({ file })).toEqual({ id: 2 });
  // Reads the first call ever recorded by this mock, so no earlier test may upload a file.
  expect(uploadFilesForEntry.mock.calls[0][0]).toMatchObject({ elementUUID: files.uuid, entryUUID: 'entry', files: [file] });
  elements = [text];
  const createToast = vi.spyOn(kit.injector.get('ToastService'), 'create');
  await expect(control.uploadFile({ file })).rejects.toThrow('The list does not have a files element.');
  expect(createToast).toHaveBeenCalledOnce();
  // The array is shared, and later tests expect the Files field to be there.
  elements = [text, files];
});

test('text that is pasted with an image is kept even if the edit ends first, and the image is later added where it was pasted', async () => {
  const control = show({ text: 'one \nend', textType: 'markdown' });
  let finish = (_records: object[]) => {};
  // The promise runs its function at once, so `finish` is already the real resolver when the paste
  // happens, and the test decides when the upload ends.
  uploadFilesForEntry.mockReturnValue(new Promise((resolve) => (finish = resolve)));
  await control.edit();
  // Moves the caret from the end of 'end' to the end of the first line, behind 'one '.
  await userEvent.keyboard('{ArrowUp}{End}');
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/plain', 'two');
  clipboardData.items.add(new File(['x'], 'x.png', { type: 'image/png' }));
  control.find('.cm-content').dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  await userEvent.click(control.find('.elsewhere'));
  await control.isAtRest();
  expect(saved).toEqual([keysOf({ text: 'one two\n\nend', textType: 'markdown' })]);

  control.digest();
  finish([{ id: 1, shortId: 'x', listId: 1, fileName: 'x.png', mimetype: 'image/png' }]);
  // The image is added to the text of the latest save and written as a second one. It takes the
  // place kept for it below 'one two', not the end of the text.
  await expect.poll(() => saved[1]).toEqual(keysOf({ text: 'one two\n![x.png](/files/x)\n\nend', textType: 'markdown' }));
});

test('two images that are pasted into a formatted text stay there in their order, also if the edit ends before their upload', async () => {
  const control = show({ text: '<div>one</div>\n<div>end</div>', textType: 'html' });
  const finish: ((records: object[]) => void)[] = [];
  uploadFilesForEntry.mockImplementation(() => new Promise((resolve) => finish.push(resolve)));
  await control.edit();
  await userEvent.keyboard('{Control>}{Home}{/Control}{End}');
  const clipboardData = new DataTransfer();
  for (const name of ['x', 'y']) clipboardData.items.add(new File([name], `${name}.png`, { type: 'image/png' }));
  const area = control.find('.tavrin-html-editor__area');
  area.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  await userEvent.keyboard(' more');
  await userEvent.click(control.find('.elsewhere'));
  await control.isAtRest();
  control.digest();
  for (const [index, name] of ['x', 'y'].entries()) {
    // The upload must have begun before it can be resolved, as each call adds its own resolver to
    // `finish`.
    await vi.waitFor(() => expect(finish).toHaveLength(index + 1));
    finish[index]([{ id: index, shortId: name, listId: 1, fileName: `${name}.png`, mimetype: 'image/png' }]);
  }
  // One save at the end of the edit and one for each image. The images are added one after the
  // other, each to the result of the previous save.
  await expect.poll(() => saved.length).toBe(3);
  // `[^<>]*` cannot run past the end of a tag, so the pattern proves the order: image x, image y,
  // then the words typed after the paste, all in the first block.
  expect(Object.values(saved[2])[0]).toMatch(
    /^<div>one<img [^<>]*files\/x"[^<>]*>\n<img [^<>]*files\/y"[^<>]*>\n more<\/div>\n<div>end<\/div>$/,
  );
});
