/*
 * These are Playwright journeys through a notebook outliner: a test signs up a user, seeds a
 * notebook through the service, drives the page with keys and clicks, and compares the result.
 * There are two views to compare: the rows on the screen, through expectRows, and the stored
 * notebook, through notebook.read. Both are polled, because the page shows a change before the
 * service has it. The caret is shared state inside a test, so a script of keys depends on where
 * the previous one left it. Colleagues are simulated by requests that go to the service past the
 * page under test.
 */
import { readFile } from 'node:fs/promises';
import type { Locator, Page } from '@playwright/test';
import { expectAccessible } from '../fixtures/accessibility';
import { disturb, meet } from '../fixtures/api';
import { pointOf } from '../fixtures/calendar';
import { topDialog } from '../fixtures/dialogs';
import { inEdition, openEdition, urlOf } from '../fixtures/editions';
import { expect, test } from '../fixtures/journey';
import { shareList } from '../fixtures/lists';
import { goOffline, startNetwork } from '../fixtures/network';
import { makeNotebook } from '../fixtures/notebook';
import { discardLostTexts, followRefusal, lostText, openAs, phone, signIn } from '../fixtures/screens';
import { ask, signUp } from '../fixtures/service';

/**
 * The child combinators keep this to the page in the main scroll container. The sidebar renders
 * rows with the same class, and they must not be matched by the helpers built on this locator.
 */
const main = (page: Page) => page.locator('.tavrin-outline-view__scroll-container > .tavrin-outline-view__page');
/**
 * hasText matches a part of the text and ignores case, and an action on two matching rows fails.
 * Texts in a test must therefore not contain one another, unless the call narrows the result with
 * first().
 */
const row = (page: Page, text: string) => main(page).locator('.tavrin-outline-view__row', { hasText: text });
/**
 * The textbox exists while a block is being edited, so a count of 0 is how the tests check that
 * keys now go to marked blocks and not into a text.
 */
const editor = (page: Page) => page.getByRole('textbox', { name: 'Text of the block' });
/**
 * For a string, exact demands the whole name in the same case, which keeps "Title" or "Next" from
 * matching longer names. It has no effect on a regular expression, so patterns bring their own
 * anchors.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true });
const suggestions = (page: Page) => page.locator('.tavrin-ui-autocomplete .tavrin-ui-list__row__title');

/** Compares the visible rows, which are indented by two spaces per level. */
const expectRows = (page: Page, lines: unknown[]) =>
  expect
    .poll(() =>
      main(page)
        .locator('.tavrin-outline-view__row')
        .evaluateAll((rows) =>
          rows.map((one) => {
            // A row that is being edited yields its raw source, such as "_omega_", and any other
            // row yields its rendered text. Expected lines must therefore account for where the
            // caret is.
            const text = one.querySelector('[contenteditable]') ?? one.querySelector('.tavrin-outline-view__rendered');
            // Level 1 gets no indentation and level 3 gets four spaces. trim() drops spaces at the
            // end of a text, so they can be checked only through notebook.read. On long pages just
            // the rows present in the document are seen.
            return '  '.repeat(Number(one.ariaLevel) - 1) + text?.textContent?.trim();
          }),
        ),
    )
    .toEqual(lines);

/** Types without pauses. Names in braces are keys, for example "{Enter}". */
async function write(page: Page, script: string) {
  // Splitting "a{Enter}b" at the braces gives "a", "Enter", "b", so odd positions are keys. A
  // script that begins with a key yields an empty string first, which types nothing and keeps the
  // parity. Literal braces cannot be typed this way. The awaits keep the order of the parts.
  for (const [index, part] of script.split(/[{}]/).entries()) await (index % 2 ? page.keyboard.press(part) : page.keyboard.type(part));
}

/**
 * A dispatched paste event inserts nothing by itself, so the text that appears comes from the
 * page's own paste handler. The event goes to the focused element, so a block must be in editing
 * before this is called.
 */
const paste = (page: Page, text: string) =>
  page.evaluate((pasted) => {
    const clipboardData = new DataTransfer();
    clipboardData.setData('text/plain', pasted);
    document.activeElement?.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  }, text);

/**
 * The action is looked up in the topmost dialog, not in the page, because the page behind the menu
 * can have a button of the same name.
 */
async function chooseForBlock(page: Page, text: string, action: string) {
  await row(page, text).getByRole('button', { name: 'Block actions' }).click({ button: 'right' });
  await topDialog(page).getByRole('button', { name: action, exact: true }).click();
}

/**
 * Two leading spaces in a line put a block one level deeper, the same notation that expectRows
 * uses. The returned path lets a test open the same page again as another user.
 */
async function openPage(page: Page, service: { url: string }, lines: string[], otherPages: Record<string, string[]> = {}) {
  const user = await signUp(service, 'Mara');
  const notebook = await makeNotebook(user);
  const path = await notebook.addPage('Harbour', lines);
  // The pages are added one after another, not in parallel, since their order in the notebook is
  // checked later and Harbour has to come first.
  for (const [name, blocks] of Object.entries(otherPages)) await notebook.addPage(name, blocks);
  await openEdition(page, service, user, 'quillory', path);
  // The heading appears once the page is loaded, so keys and clicks of the test cannot arrive too
  // early.
  await expect(main(page).getByRole('heading', { name: 'Harbour' })).toBeVisible();
  return { user, notebook, path };
}

test('installs the notes edition from the switcher, and writes a page of its notebook without pauses', async ({ page, service }) => {
  const user = await signUp(service, 'Mara');
  await ask(user, 'POST', 'users/me/app-instances', { appType: 'fendra' });
  await signIn(page, user);
  await button(page, 'Apps').click();
  // The wait for the new tab starts before the click that opens it. Started afterwards, it could
  // miss the event and hang until the timeout.
  const opened = page.context().waitForEvent('page');
  await page.getByRole('link', { name: /^Quillory/ }).click();
  const notes = await opened;
  await button(notes, 'Start').click();
  await notes.getByRole('link', { name: /Notes/ }).last().click();
  await expect(notes.getByText('No pages yet')).toBeVisible();
  await expectAccessible(notes);

  await button(notes, 'New page').click();
  await expect(notes.getByRole('textbox', { name: 'Title of the page' })).toBeFocused();
  // Shift+Enter starts a new block and Tab indents it. After "tugs (two)" it is pressed twice: the
  // first press adds an empty block on the second level, the second press moves that empty block
  // out, so "nets and floats" starts on the first level.
  await write(notes, 'Harbour{Enter}boats{Shift+Enter}{Tab}ferry{Shift+Enter}tugs (two){Shift+Enter}{Shift+Enter}nets and floats');
  // Six steps to the left put the caret before "floats", where the block is split. "gone" is then
  // written in a block of its own, Backspace at its start joins it to "floats", and four Deletes
  // remove its four letters before "!" is typed. ArrowUp leaves the block, which ends the edit.
  await write(
    notes,
    `${'{ArrowLeft}'.repeat(6)}{Shift+Enter}{End}{Shift+Enter}gone{Home}{Backspace}{Delete}{Delete}{Delete}{Delete}!{ArrowUp}`,
  );
  await expectRows(notes, ['boats', '  ferry', '  tugs (two)', 'nets and', 'floats!']);
  const notebook = await makeNotebook(user);
  // The split left a space at the end of "nets and ". It shows up here because notebook.read does
  // not trim, unlike the comparison of the rows above.
  await expect.poll(notebook.read).toEqual(['Harbour', '  boats', '    ferry', '    tugs (two)', '  nets and ', '  floats!']);
});

test('undo reverts one step at a time, and redo restores it in the same position', async ({ page, service }) => {
  const { notebook } = await openPage(page, service, ['one', 'twothree', 'four']);
  await row(page, 'twothree').click();
  // Each entry pairs an action with the rows expected after it, and relies on the caret left by
  // the entry before. The text is split after "two", "three" is indented, moved up past its parent
  // to the first level, joined to "one", and joined with "two" by Delete at the end. The paste
  // then adds three blocks in one step.
  const steps: [() => Promise<unknown>, string[]][] = [
    [() => write(page, '{Home}{ArrowRight}{ArrowRight}{ArrowRight}{Shift+Enter}'), ['one', 'two', 'three', 'four']],
    [() => write(page, '{Tab}'), ['one', 'two', '  three', 'four']],
    [() => write(page, '{Alt+ArrowUp}'), ['one', 'three', 'two', 'four']],
    [() => write(page, '{Home}{Backspace}'), ['onethree', 'two', 'four']],
    [() => write(page, '{End}{Delete}'), ['onethreetwo', 'four']],
    [() => paste(page, '- a\n    - b\n- c'), ['onethreetwo', 'a', '  b', 'c', 'four']],
  ];
  // Six steps give seven states, the first being the page as it was opened. Undo has to walk back
  // through the first six, and redo forward through the last six.
  const states = [['one', 'twothree', 'four'], ...steps.map(([, lines]) => lines)];
  const expectSaved = async (lines: string[]) => {
    await expectRows(page, lines);
    // notebook.read lists the title at the margin and the blocks of the page one level below it,
    // hence the two additional spaces.
    await expect.poll(notebook.read).toEqual(['Harbour', ...lines.map((line) => `  ${line}`)]);
  };
  // Waiting for the rows and the stored notebook after each step makes sure that a change is saved
  // before the next one begins.
  for (const [run, lines] of steps) {
    await run();
    await expectSaved(lines);
  }
  // The last state is left out because it is already on the screen. slice returns a copy, so
  // reverse() does not turn around the array that the redo loop still needs.
  for (const lines of states.slice(0, -1).reverse()) {
    await write(page, '{Control+z}');
    await expectSaved(lines);
  }
  for (const lines of states.slice(1)) {
    await write(page, '{Control+Shift+z}');
    await expectSaved(lines);
  }
});

test('Tab puts a new line below the right block while the line that a colleague has added above is not there yet', async ({
  page,
  service,
}) => {
  const { user, notebook } = await openPage(page, service, ['budget', 'rooms', 'summer', 'other']);
  const ben = await signUp(service, 'Ben');
  await shareList(user, notebook, ben);
  await row(page, 'rooms').click();
  await write(page, '{End}');
  // The row carries the identifier of its entry as an attribute, which is how the tests address a
  // block in requests to the service.
  const uuid = await row(page, 'budget').getAttribute('outline-list-entry-uuid');
  const [{ uuid: tree }] = (await ask(inEdition(ben, 'quillory'), 'GET', `lists/${notebook.id}/elements`)).filter(
    ({ resourceTags }: { resourceTags: { tag: string }[] }) => resourceTags.some(({ tag }) => tag === 'subpages'),
  );
  // The entry keeps its parents under a key made from the identifier of the "subpages" element.
  // The parent of "budget" is needed to add a sibling next to it.
  const {
    [`${tree}_parents`]: [parent],
  } = await ask(user, 'GET', `lists/${notebook.id}/entries/${uuid}`);
  // Synchronisation is held up for four seconds, so the page goes on working without knowing the
  // line that is added next.
  await disturb(service, [{ request: `lists/${notebook.id}/entries/sync`, kind: 'late', delay: 4000 }]);
  // The anchor is the block that precedes the new one: with "budget" as anchor, "from Ben" ends up
  // between "budget" and "rooms", as the expected lines below show.
  await ask(
    inEdition(ben, 'quillory'),
    'POST',
    `lists/${notebook.id}/entries/${parent}/elements/${tree}/subentries?beforeAnchorUuid=${uuid}`,
    {
      uuid: crypto.randomUUID(),
      [notebook.titleKey]: 'from Ben',
    },
  );
  // The promise is not awaited here, because it has to follow the queue before the key is pressed.
  // It is awaited after the key.
  const isSaved = page.evaluate(() => {
    type Store = { onQueueChange(follow: (queue: unknown[]) => void): void };
    const store = (window as any).angular.element(document.documentElement).injector().get('TavrinStore') as Store;
    return new Promise<void>((resolve) => {
      // An empty queue means "saved" only after something was in it. Without this flag, a call
      // with the still empty queue would resolve the promise before the new line was sent.
      let wasSent = false;
      store.onQueueChange((queue) => {
        if (wasSent && queue.length === 0) resolve();
        wasSent ||= queue.length > 0;
      });
    });
  });
  await write(page, '{Shift+Enter}');
  await isSaved;
  // Tab comes when the new line is stored but "from Ben" is still unknown to the page. In the
  // notebook "rooms" is now the third block, on the screen it is the second, so a position counted
  // from the rows would be off by one.
  await write(page, '{Tab}first{Shift+Enter}second{ArrowUp}');
  // An empty list of disturbances lifts the delay, so that the page can catch up and show the line
  // from Ben.
  await disturb(service, []);
  const lines = ['budget', 'from Ben', 'rooms', '  first', '  second', 'summer', 'other'];
  await expect.poll(notebook.read).toEqual(['Harbour', ...lines.map((line) => `  ${line}`)]);
  await expectRows(page, lines);
});

test('redo restores typed text that was undone together with older changes', async ({ page, service }) => {
  const { notebook } = await openPage(page, service, ['one', 'four']);
  await row(page, 'one').click();
  await write(page, '{End}{Shift+Enter}two{Shift+Enter}');
  // The two new blocks have to be on the screen before "three" is typed, which separates the
  // typing from the creation of the blocks.
  await expectRows(page, ['one', 'two', '', 'four']);
  await write(page, 'three');
  // The first undo empties the block of "three", the second removes the empty block. Redo then
  // goes through the same states in the other direction and must end with the typed text.
  const states = [
    ['one', 'two', '', 'four'],
    ['one', 'two', 'four'],
  ];
  for (const lines of states) {
    await write(page, '{Control+z}');
    await expectRows(page, lines);
  }
  for (const lines of [states[0], ['one', 'two', 'three', 'four']]) {
    await write(page, '{Control+y}');
    await expectRows(page, lines);
  }
  await expect.poll(notebook.read).toEqual(['Harbour', '  one', '  two', '  three', '  four']);
  // One more undo after the redo takes back just the typed text, which shows that the redone steps
  // are still separate.
  await write(page, '{Control+z}');
  await expectRows(page, states[0]);
});

test('suggests references to pages, blocks and tasks, follows them, and keeps their titles up to date', async ({ page, service }) => {
  const { notebook } = await openPage(page, service, [], {
    'Light test': ['At most **150** lux'],
    Catalogue: ['The essay on the harbour comes first'],
  });
  await button(page, 'Start writing').click();
  await write(page, 'See [[Li');
  await expect(suggestions(page)).toHaveText(['Light test']);
  // Enter accepts the suggestion, and the space before "and" comes with it, as the script has
  // none. "((" refers to a block, found by its word "lux", and "!((" yields a row with a checkbox.
  // "/bo" picks bold, and End moves the caret behind the closing marks, so the next block starts
  // outside them.
  await write(
    page,
    '{Enter}and #tides {Shift+Enter}{Tab}Rule: ((lux{Enter}{Shift+Enter}!((Confirm the loan{Enter} soon{Shift+Enter}/bo{Enter}done{End}{Shift+Enter}',
  );
  // The paste replaces the empty block started just before. The tab in front of the second dash
  // becomes one level of indentation.
  await paste(page, '- from [[Catalogue]]\n\t- and [[Archive]]');
  // Ending the edit renders the last block. Otherwise its row would be compared with its brackets.
  await write(page, '{Escape}');
  const lines = [
    'See Light test and tides',
    '  Rule: At most 150 lux',
    '  Confirm the loan soon',
    '  done',
    '  from Catalogue',
    '    and Archive',
  ];
  await expectRows(page, lines);
  await expect(row(page, 'done').locator('strong')).toHaveText('done');
  // Neither page was created by the test: writing "#tides" and "[[Archive]]" was enough.
  // arrayContaining leaves their place in the notebook open.
  await expect.poll(notebook.read).toEqual(expect.arrayContaining(['tides', 'Archive']));

  await button(page, '1 task').click();
  await expect(button(page, 'Confirm the loan')).toBeVisible();
  await expectAccessible(page);
  await page.keyboard.press('Escape');
  // Ticking the task takes the number off the button, whose name changes from "1 task" to "Tasks".
  await row(page, 'Confirm').locator('.tavrin-checkboxes').click();
  await expect(button(page, 'Tasks')).toBeVisible();

  await button(page, '1 unlinked reference').click();
  // The mention is written in lower case in Catalogue, while the page is called Harbour, so
  // mentions are found regardless of case.
  await expect(page.locator('.tavrin-highlight-match')).toHaveText('harbour');
  await expectAccessible(page);
  // Connecting turns the mention into a link, which is why the next button counts one linked
  // reference.
  await button(page, 'Connect all').click();
  await button(page, '1 linked reference').click();
  await page.getByRole('searchbox', { name: 'Find in references' }).fill('nothing');
  // The search for a word that does not occur comes first. The match for "essay" afterwards then
  // proves that the filter reacts to a new word and does not just show the initial list.
  await expect(page.locator('.tavrin-collapsible-outline')).toHaveCount(0);
  await page.getByRole('searchbox', { name: 'Find in references' }).fill('essay');
  await expect(page.locator('.tavrin-highlight-match')).toHaveText('essay');

  await main(page).getByRole('link', { name: 'Light test' }).click();
  await expect(button(page, '1 linked reference')).toBeVisible();
  await main(page).getByRole('heading', { name: 'Light test' }).click();
  // "catalogue" differs from the existing Catalogue only in case and is refused, whether the title
  // is left with ArrowDown, as here, or with Enter, as below. The refused title stays in its
  // textbox, so it can be corrected.
  await write(page, '{Control+a}catalogue{ArrowDown}');
  await expect(page.getByText('There is already a page called')).toBeVisible();
  await main(page).getByRole('heading', { name: 'Light test' }).click();
  await write(page, '{Control+a}catalogue{Enter}');
  await expect(main(page).getByRole('textbox', { name: 'Title of the page' })).toHaveText('catalogue');
  await write(page, '{Control+a}Light tests{ArrowDown}');
  // Renaming the page has rewritten the reference inside the block on Harbour, which is what the
  // stored text proves.
  await expect.poll(notebook.read).toContain('  See [[Light tests]] and #tides');

  await button(page, 'Show in the graph').click();
  await expect(page.getByRole('list', { name: 'Referenced by' })).toHaveText('Harbour');
  await button(page, 'Show the whole notebook').click();
  // The five pages are Harbour, Light tests, Catalogue, tides and Archive. The refused title has
  // not added a sixth.
  await expect(page.getByRole('heading', { level: 3 })).toHaveCount(5);
  await expectAccessible(page);
  await page.getByRole('heading', { name: 'Harbour' }).getByRole('link').click();
  await expectRows(page, ['See Light tests and tides', ...lines.slice(1)]);

  // the search renders the text of a block like the outline does
  await page.locator('.tavrin-navigation-sidebar').getByTitle('Search').first().click();
  // The field is accepted whether it is exposed as a searchbox named "Search" or can be found only
  // by its placeholder.
  await page
    .getByRole('searchbox', { name: 'Search', exact: true })
    .or(page.getByPlaceholder('Search', { exact: true }))
    .first()
    .fill('Rule');
  await expect(page.locator('.tavrin-global-resource-search-results__result', { hasText: 'Rule: At most 150 lux' })).toBeVisible();
});

test('selects, moves, drags and collapses blocks, and changes them through their menu', async ({ page, service }) => {
  await page.emulateMedia({ colorScheme: 'dark' });
  const { notebook } = await openPage(page, service, ['alpha', 'beta', 'gamma', '  delta', 'omega'], { Elsewhere: [] });
  await row(page, 'beta').click();
  // Shift and a click extend the marked range from the edited block to this one and close the
  // editor. From then on keys such as Tab and Delete act on blocks.
  await row(page, 'gamma').click({ modifiers: ['Shift'] });
  await expect(editor(page)).toHaveCount(0);
  await write(page, '{Tab}');
  // "delta" was not clicked, but moves along as the child of "gamma". The same holds for the move
  // and the deletion below.
  await expectRows(page, ['alpha', '  beta', '  gamma', '    delta', 'omega']);
  await write(page, '{Shift+Tab}');
  await expectRows(page, ['alpha', 'beta', 'gamma', '  delta', 'omega']);
  await write(page, '{Shift+Alt+ArrowDown}');
  await expectRows(page, ['alpha', 'omega', 'beta', 'gamma', '  delta']);
  await write(page, '{Delete}');
  await expectRows(page, ['alpha', 'omega']);
  await expect.poll(notebook.read).toEqual(['Harbour', '  alpha', '  omega', 'Elsewhere']);
  await write(page, '{Control+z}');
  await expectRows(page, ['alpha', 'omega', 'beta', 'gamma', '  delta']);

  // Both boxes are measured before the mouse is pressed, since dragging can shift the rows.
  // boundingBox gives null for an element that is not visible, which the next line turns into a
  // clear message.
  const [from, to] = [await row(page, 'gamma').locator('.tavrin-outline-view__dot').boundingBox(), await row(page, 'omega').boundingBox()];
  if (!from || !to) throw new Error('The rows are not on the screen.');
  await page.mouse.move(from.x + 10, from.y + 10);
  await page.mouse.down();
  // The pointer goes from 10 to 42, which is 32 pixels to the right, and to the upper edge of
  // "omega". The height places "gamma" between "alpha" and "omega", the shift to the right makes
  // it a child of "alpha". The twelve steps produce intermediate mouse moves, as a real drag does.
  await page.mouse.move(from.x + 42, to.y + 4, { steps: 12 });
  await page.mouse.up();
  await expectRows(page, ['alpha', '  gamma', '    delta', 'omega', 'beta']);
  await row(page, 'alpha').getByRole('button', { name: 'Collapse' }).click();
  await expectRows(page, ['alpha', 'omega', 'beta']);
  // "gamma" is needed again below, and a row inside a collapsed block is not in the list.
  await chooseForBlock(page, 'alpha', 'Expand all');

  await row(page, 'omega').click();
  // Shift+Home selects from the caret back to the start, so "_omega_" as a whole is expected only
  // because the click has put the caret at the end of the word.
  await write(page, '{Shift+Home}');
  await button(page, 'Italic').click();
  await expect(editor(page)).toHaveText('_omega_');
  await chooseForBlock(page, 'beta', 'Turn into a task');
  await expect(row(page, 'beta').getByRole('checkbox')).toHaveCount(1);
  await chooseForBlock(page, 'omega', 'Move block');
  await topDialog(page).getByText('Elsewhere').click();
  await chooseForBlock(page, 'gamma', 'Turn into a page');
  // The task is now a reference that starts with "!((", and the identifier after it differs in
  // each run, hence the partial match. "gamma" has become a page that took "delta" along and left
  // a link under "alpha", and "_omega_" lies on Elsewhere.
  await expect
    .poll(notebook.read)
    .toEqual(['Harbour', '  alpha', '    [[gamma]]', expect.stringContaining('!(('), 'gamma', '  delta', 'Elsewhere', '  _omega_']);

  await main(page)
    .getByRole('link', { name: 'gamma' })
    .click({ modifiers: ['Shift'] });
  // The sidebar is searched directly, because row() sees the main page only.
  await expect(page.locator('.tavrin-outline-sidebar .tavrin-outline-view__row')).toHaveText('delta');
  await chooseForBlock(page, 'alpha', 'Focus on this block');
  await expectRows(page, ['alpha', '  gamma']);
  await row(page, 'gamma').getByRole('button', { name: 'Block actions' }).click();
  await expectAccessible(page);
});

test('the menu of a block opens by keyboard while its text is edited', async ({ page, service }) => {
  await openPage(page, service, ['Crane', 'Ferry']);
  await row(page, 'Crane').click();
  // The menu opens while " 7" is freshly typed. The checks that follow make sure that this text
  // survives the menu.
  await write(page, '{End} 7{Alt+Enter}');
  await expect(topDialog(page)).toContainText('Focus on this block');
  await page.keyboard.press('Escape');
  // After Escape the focus is on the row and not in its editor, so Enter is needed to go back to
  // editing.
  await expect(row(page, 'Crane 7')).toBeFocused();
  await write(page, '{Enter}{Alt+Enter}');
  await topDialog(page).getByRole('button', { name: 'Focus on this block' }).press('Enter');
  await expect(row(page, 'Ferry')).toHaveCount(0);
  await expect(main(page)).toContainText('Crane 7');
});

test('a dialog returns the focus to the block from which it was opened by keyboard', async ({ page, service }) => {
  await openPage(page, service, ['Crane', 'Ferry', 'Pier']);
  await row(page, 'Ferry').click();
  await write(page, '{Escape}');
  await expect(row(page, 'Ferry')).toBeFocused();
  await write(page, '{Control+f}');
  await expect(topDialog(page).getByRole('searchbox')).toBeFocused();
  await write(page, '{Escape}');
  await expect(row(page, 'Ferry')).toBeFocused();

  // Two dialogs follow each other here, the menu and then the choice of a target. The button that
  // opened the second one is gone when it closes, so the focus has to return to the row.
  await write(page, '{Enter}{Alt+Enter}');
  await topDialog(page).getByRole('button', { name: 'Move block' }).press('Enter');
  await expect(topDialog(page)).toContainText('Harbour');
  await write(page, '{Escape}');
  await expect(row(page, 'Ferry')).toBeFocused();
});

test('Escape marks the edited block, the arrow keys go on from there, and Tab leaves the blocks', async ({ page, service }) => {
  await openPage(page, service, ['alpha', 'beta', 'gamma', 'omega']);
  const list = main(page).getByRole('list', { name: 'Blocks' });
  await row(page, 'beta').click();
  await write(page, '{Escape}');
  await expect(row(page, 'beta')).toBeFocused();
  // The focus ring has to be visible on the marked row, and not around the whole list.
  await expect(row(page, 'beta')).not.toHaveCSS('outline-style', 'none');
  await expect(list).toHaveCSS('outline-style', 'none');
  // From "beta" the keys lead to "gamma", "omega" and back to "gamma".
  await write(page, '{ArrowDown}{ArrowDown}{ArrowUp}');
  await expect(row(page, 'gamma')).toBeFocused();
  // Enter edits the marked block with the caret at its end, so "!" gives "gamma!". ArrowUp carries
  // the edit on to "beta", and Escape marks that block.
  await write(page, '{Enter}!{ArrowUp}{Escape}');
  await expect(row(page, 'beta')).toBeFocused();
  await expectRows(page, ['alpha', 'beta', 'gamma!', 'omega']);

  await write(page, '{Shift+Tab}');
  const title = main(page).getByRole('heading', { name: 'Harbour' }).locator('[tabindex]');
  await expect(title).toBeFocused();
  await write(page, '{Enter}{Escape}');
  await expect(title).toBeFocused();
  // The list is a single tab stop that remembers its block: Tab from the title returns to "beta",
  // not to the first row, and the next Tab leaves the page altogether.
  await write(page, '{Tab}');
  await expect(row(page, 'beta')).toBeFocused();
  await write(page, '{Tab}');
  await expect(main(page).locator(':focus')).toHaveCount(0);

  // after a deletion, the arrow keys go on from the block that has taken its place
  await row(page, 'beta').click();
  await row(page, 'gamma').click({ modifiers: ['Shift'] });
  await write(page, '{Delete}');
  await expectRows(page, ['alpha', 'omega']);
  await expect(page.getByText('2 selected')).toHaveCount(0);
  await write(page, '{ArrowDown}');
  await expect(row(page, 'omega')).toBeFocused();
});

test('a key pressed immediately after the click that selects blocks applies to them', async ({ page, service }) => {
  await openPage(page, service, ['alpha', 'beta', 'gamma', 'omega']);
  await row(page, 'beta').click();
  await expect(editor(page)).toBeFocused();
  // Raw input goes through the DevTools protocol, because the usual calls wait for the page
  // between events. This ties the test to Chromium.
  const devices = await page.context().newCDPSession(page);
  // In this protocol 8 stands for the Shift key, so the click extends the range from "beta" to
  // "gamma". The position is determined beforehand, as measuring it in between would pull the
  // events apart.
  const click = { ...(await pointOf(row(page, 'gamma'))), button: 'left', clickCount: 1, modifiers: 8 } as const;
  const key = { key: 'Delete', code: 'Delete', windowsVirtualKeyCode: 46 };
  // send all events at once, as if the browser were busy
  await Promise.all([
    devices.send('Input.dispatchMouseEvent', { type: 'mousePressed', ...click }),
    devices.send('Input.dispatchMouseEvent', { type: 'mouseReleased', ...click }),
    devices.send('Input.dispatchKeyEvent', { type: 'keyDown', ...key }),
    devices.send('Input.dispatchKeyEvent', { type: 'keyUp', ...key }),
  ]);
  // If Delete were handled before the selection, it would act on the text of "beta", and both rows
  // would still be there.
  await expectRows(page, ['alpha', 'omega']);
});

test('"Next" leads to the last page, where it is disabled, without losing the focus', async ({ page, service }) => {
  await openPage(page, service, ['ropes'], { Yard: ['wood'] });
  await button(page, 'Next').press('Enter');
  await expect(main(page).getByRole('heading', { name: 'Yard' })).toBeVisible();
  await expect(button(page, 'Next')).toBeDisabled();
  // A disabled button cannot keep the focus. It has to move to the first block, otherwise someone
  // who works by keyboard would have to start over.
  await expect(row(page, 'wood')).toBeFocused();
});

test('the dialogs of a block and of a page, and the table of pages', async ({ page, service }) => {
  // The first block holds markup and a template expression. Both have to appear as the literal
  // characters, which is why "{{1+1}}" is looked for in the copy of the page later on.
  const { notebook } = await openPage(page, service, ['<img alt=x src=x onerror=alert(1)> {{1+1}}', 'last'], { Archive: ['old papers'] });
  await row(page, 'last').click();
  await write(page, ' /link{Enter}');
  await expect(topDialog(page).locator('input:focus')).toBeVisible();
  await write(page, '{Escape}');
  await expect(page.getByRole('dialog')).toHaveCount(0);
  await expect(editor(page)).toBeFocused();
  // Five Backspaces remove the five characters of "/link", which closing the dialog has left in
  // the text. The space typed before it stays, so the image follows "last " with one space in
  // between.
  await write(page, `${'{Backspace}'.repeat(5)}/upload{Enter}`);
  const pixel = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';
  await expect(page.getByRole('dialog', { name: 'Upload a file' })).toBeVisible();
  await topDialog(page)
    .locator('input[type=file]')
    .first()
    .setInputFiles({ name: 'dot.png', mimeType: 'image/png', buffer: Buffer.from(pixel, 'base64') });
  await expect(editor(page)).toContainText('last ![dot.png](');
  await write(page, '{Shift+Enter}/table{Enter}');
  await topDialog(page).locator('.tavrin-button-primary').click();
  await main(page).getByRole('columnheader', { name: 'B' }).click();
  await expect(button(page, 'Cancel')).toBeVisible();
  await expectAccessible(page);
  await button(page, 'Cancel').click();

  await button(page, 'Comments').click();
  await page.locator('tavrin-chat').getByRole('textbox').click();
  await write(page, 'Looks good{Enter}');
  await expect(button(page, '1 comment')).toBeVisible();
  await expectAccessible(page);
  await main(page).click({ position: { x: 4, y: 4 } });
  await button(page, 'Favourites').click();
  await page.locator('.tavrin-user-tags-control').click();
  await expect(topDialog(page).getByRole('button', { name: 'Harbour' })).toBeVisible();
  await write(page, '{Escape}');

  await button(page, 'More actions').click();
  await button(page, 'Export as Markdown').click();
  // As with a new tab, the wait for the download must begin before the click that triggers it.
  const download = page.waitForEvent('download');
  await button(page, /^Save as a text file/).click();
  // The export turns the title into a heading and the blocks into list items, and keeps the markup
  // of the first block as it was typed.
  expect(await readFile(await (await download).path(), 'utf8')).toContain('# Harbour\n\n- <img');
  await button(page, 'More actions').click();
  await button(page, 'Duplicate').click();
  await expect(main(page).getByRole('heading', { name: 'Harbour (copy)' })).toBeVisible();
  await expect(row(page, '{{1+1}}')).toBeVisible();
  await write(page, '{Control+p}');
  await expect(button(page, /^Print or save as PDF/)).toBeVisible();
  await expectAccessible(page);
  await write(page, '{Escape}');

  await button(page, 'All pages').click();
  const titles = page.locator('.tavrin-outline-table__title');
  await expect(titles).toHaveText(['Harbour', 'Archive', 'Harbour (copy)']);
  // Dropping at the upper edge of the first title, at a height of 0, puts the page before it and
  // not after it.
  await titles.last().dragTo(titles.first(), { steps: 10, targetPosition: { x: 2, y: 0 } });
  await expect.poll(async () => (await notebook.read())[0]).toBe('Harbour (copy)');
  await write(page, '{Control+z}');
  await expect(titles).toHaveText(['Harbour', 'Archive', 'Harbour (copy)']);
  await button(page, 'Title').click();
  await expect(titles).toHaveText(['Archive', 'Harbour', 'Harbour (copy)']);
  await expectAccessible(page);
  await button(page, 'Show as cards').click();
  // "papers" finds Archive through its block "old papers". Enter still creates a page, because no
  // page has that title.
  await page.getByRole('searchbox', { name: 'Find or add a page' }).fill('papers');
  await expect(titles).toHaveText(['Archive']);
  await write(page, '{Enter}');
  await expect(main(page).getByRole('heading', { name: 'papers' })).toBeVisible();
  await expect(main(page).getByRole('list', { name: 'Blocks' })).toBeFocused();
  await expect(button(page, 'Start writing')).not.toHaveCSS('outline-style', 'none');
  // The new page is empty and its list has the focus, so typing begins the first block without a
  // click.
  await write(page, 'first line');
  await expectRows(page, ['first line']);
  await button(page, 'All pages').click();
  await expect(page.getByRole('searchbox', { name: 'Find or add a page' })).toBeFocused();
  // There is no wait between Enter and the text. The letters typed while the new page is still
  // opening must end up in its first block, and in the right order.
  await write(page, 'ideas{Enter}typed before the page is shown');
  await expectRows(page, ['typed before the page is shown']);
});

test('a long page renders few rows, shows the changes of a second user, and can be edited offline', { tag: '@offline' }, async ({
  page,
  service,
}) => {
  const network = await startNetwork(service.url);
  const lines = Array.from({ length: 400 }, (_, index) => `line ${index}.`);
  // The page talks to the service through this network, while Ben and the checks use the service
  // directly. Cutting the connection therefore affects the page alone.
  const { user, notebook } = await openPage(page, network, lines);
  const ben = await signUp(service, 'Ben');
  await shareList(user, notebook, ben);
  await row(page, 'line 1.').click();
  const uuid = await row(page, 'line 1.').getAttribute('outline-list-entry-uuid');
  await ask(inEdition(ben, 'quillory'), 'PUT', `lists/${notebook.id}/entries/${uuid}`, { [notebook.titleKey]: 'from Ben' });
  // Ben changes the very block that is open in the editor. As nothing was typed there, his text
  // simply takes its place.
  await expect(row(page, 'from Ben')).toHaveCount(1);
  await write(page, '{ArrowUp}{End}');
  await expect(row(page, 'from Ben')).toBeVisible();

  await page.locator('.tavrin-outline-view__scroll-container').evaluate((scroller) => scroller.scrollTo(0, scroller.scrollHeight));
  await expect(row(page, 'line 399.')).toBeInViewport();
  // Just a part of the 400 rows may be in the document, so anything that counts rows has to scroll
  // first or use notebook.read.
  expect(await main(page).locator('.tavrin-outline-view__row').count()).toBeLessThan(100);
  await goOffline(page, network);
  // The caret is still in the first line, although the view was scrolled to the end. Typing has to
  // bring the edited block back into view.
  await write(page, ' more{Shift+Enter}offline{Shift+Enter}{Tab}deeper{ArrowDown}');
  await expect(row(page, 'deeper')).toBeInViewport();
  // the new blocks have moved all blocks below them
  const firstRows = main(page).locator('.tavrin-outline-view__row:nth-child(-n+4)');
  await expect(firstRows).toContainText(['line 0. more', 'offline', 'deeper', 'from Ben']);
  // The connection is still down during the reload, so the new blocks can come only from what the
  // browser has kept. They reach the service after mend().
  await page.reload();
  await expect(row(page, 'deeper')).toBeVisible();
  network.mend();
  await expect.poll(async () => (await notebook.read()).slice(1, 5)).toEqual(['  line 0. more', '  offline', '    deeper', '  from Ben']);
  network.close();
});

test('blocks that were packed to save memory can be edited like all others', async ({ page, service }) => {
  const { user, notebook } = await openPage(
    page,
    service,
    Array.from({ length: 300 }, (_, index) => `line ${index}.`),
  );
  const ben = await signUp(service, 'Ben');
  await shareList(user, notebook, ben);
  const countUnpacked = () =>
    page.evaluate(() => {
      const { angular } = window as unknown as { angular: angular.IAngularStatic };
      const injector = angular.element(document.documentElement).injector();
      const entries = injector
        .get<{ connectedListEntries$: { getValue(): object[] } }>('QuilloryEntriesService')
        .connectedListEntries$.getValue();
      // A packed entry has a getter for uuid, an unpacked one a plain value. Entries without a
      // property of their own count as unpacked too, so the number can be too high but hides
      // nothing.
      return entries.filter((entry) => !Object.getOwnPropertyDescriptor(entry, 'uuid')?.get).length;
    });
  // Packing happens some time after loading, so the test waits until fewer than 50 of the 300
  // entries are left unpacked. Editing sooner would not touch packed blocks.
  await expect.poll(countUnpacked).toBeLessThan(50);
  const uuid = await row(page, 'line 2.').first().getAttribute('outline-list-entry-uuid');
  await ask(inEdition(ben, 'quillory'), 'PUT', `lists/${notebook.id}/entries/${uuid}`, { [notebook.titleKey]: 'from Ben' });
  await expect(row(page, 'from Ben')).toBeVisible();

  await row(page, 'line 0.').first().click();
  await write(page, '{End} more{Shift+Enter}new{Shift+Enter}{Tab}deeper{ArrowDown}{End}!');
  // Starting an edit scrolls to its block.
  await expect(editor(page)).toHaveText('line 1.!');
  await page.locator('.tavrin-outline-view__scroll-container').evaluate((scroller) => scroller.scrollTo(0, scroller.scrollHeight));
  await row(page, 'line 299.').click();
  await write(page, '{End} last{Shift+Enter}end{ArrowUp}');
  await expect
    .poll(async () => (await notebook.read()).filter((line) => !/^ {2}line \d+\.$/.test(line)))
    .toEqual(['Harbour', '  line 0. more', '  new', '    deeper', '  line 1.!', '  from Ben', '  line 299. last', '  end']);
});

test('typed text is not lost by a click, an input method or a colleague who deletes the block', async ({ page, service }) => {
  // The address has 200 characters from the repeated part alone. It takes several lines while the
  // block is edited and shrinks to "quay" when it is rendered.
  const link = `[quay](https://example.org/${'long/'.repeat(40)})`;
  const { user, notebook, path } = await openPage(page, service, [link, 'second', 'third', 'fourth']);
  await row(page, 'quay').click();
  await expect(editor(page)).toContainText('long/');
  // the first block becomes shorter, so the others move up during the click
  await row(page, 'second').click();
  await expect(editor(page)).toHaveText('second');

  const devices = await page.context().newCDPSession(page);
  await write(page, '{End}{Shift+Enter}');
  const compose = (text: string) =>
    devices.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length });
  // These are the intermediate states of an input method, which replace one another. The insertion
  // that follows commits the word, so none of them may remain in the text.
  for (const text of ['k', 'か', 'かn']) await compose(text);
  await devices.send('Input.insertText', { text: '漢' });
  await write(page, '字');
  // Safari ends the composition before the Enter that confirms the word
  await editor(page).evaluate((input) =>
    input.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', keyCode: 229, bubbles: true, cancelable: true })),
  );
  await write(page, '{ArrowDown}{End} and');
  // The key code 229 marks a keydown that belongs to the input method. Had it been taken for a
  // normal Enter, "漢字" would be followed by a line break or another block.
  await expectRows(page, ['quay', 'second', '漢字', 'third and', 'fourth']);

  const uuid = await row(page, 'third').getAttribute('outline-list-entry-uuid');
  // The block is deleted while " and" is typed in it. Its row disappears, the editor keeps its
  // text, and leaving it with ArrowUp stores the text again in the same place.
  await ask(inEdition(user, 'quillory'), 'DELETE', `lists/${notebook.id}/entries/${uuid}`);
  await expect(main(page).locator(`[outline-list-entry-uuid="${uuid}"]`)).toHaveCount(0);
  await write(page, ' more{ArrowUp}');
  await expect.poll(notebook.read).toEqual(['Harbour', `  ${link}`, '  second', '  漢字', '  third and more', '  fourth']);

  // Undoing a paste restores the block that it has replaced.
  await write(page, '{End}{Shift+Enter}');
  await paste(page, '- a\n- b\n- c');
  await write(page, '!');
  await expectRows(page, ['quay', 'second', '漢字', 'a', 'b', 'c!', 'third and more', 'fourth']);
  // The first undo takes back "!", the second the paste. The empty block is then in editing again,
  // so "on" can be typed without a click.
  await write(page, '{Control+z}{Control+z}on');
  await expectRows(page, ['quay', 'second', '漢字', 'on', 'third and more', 'fourth']);

  // If the page is deleted during an edit, the text continues in a new page without interruption.
  await expect(editor(page)).toHaveText('on');
  await write(page, '{Home}on ');
  // The last part of the path identifies the page itself, so this deletes the page with the block
  // that is being edited.
  await ask(inEdition(user, 'quillory'), 'DELETE', `lists/${notebook.id}/entries/${path.split('/').at(-1)}`);
  await expect(page.getByText('Your text is in a new page.')).toBeVisible();
  await write(page, 'and ');
  // The caret stood after the first "on " and must still be there in the new page: "and " lands
  // between the two words and not at the end.
  await expectRows(page, ['on and on']);
  await write(page, '{ArrowUp}');
  await expect(main(page).getByRole('heading', { name: 'Harbour' })).toBeVisible();
  await write(page, '{Escape}');
  await button(page, 'Save').click();
  await expect.poll(notebook.read).toEqual(['Harbour', '  on and on']);
});

test('typed text stays in its page if a colleague deletes the block and then its parent', async ({ page, service }) => {
  const { user, notebook } = await openPage(page, service, ['one', 'two', '  three']);
  async function removeAsColleague(text: string) {
    const uuid = await row(page, text).getAttribute('outline-list-entry-uuid');
    await ask(inEdition(user, 'quillory'), 'DELETE', `lists/${notebook.id}/entries/${uuid}`);
    // Typing goes on only after the old row has gone, so the page already knows of the deletion
    // when the next letters arrive.
    await expect(main(page).locator(`[outline-list-entry-uuid="${uuid}"]`)).toHaveCount(0);
  }
  await row(page, 'three').click();
  await write(page, '{End} and');
  // The child goes first and its parent second. After the second deletion the place where the text
  // was put back is gone as well, and the block moves to the first level.
  for (const text of ['three', 'two']) {
    await removeAsColleague(text);
    await write(page, ' more');
  }
  await expectRows(page, ['one', 'three and more more']);

  // an edit that has changed nothing does not bring a removed block back
  await row(page, 'one').click();
  // The block is opened but nothing is typed. Only typed text is a reason to bring a block back,
  // so this deletion has to stand.
  await row(page, 'three').click();
  await expect(editor(page)).toHaveText('three and more more');
  await removeAsColleague('three');
  await expectRows(page, ['one']);
  await expect.poll(notebook.read).toEqual(['Harbour', '  one']);
});

test('links in an edited text follow a renamed page, and undo restores a title that Escape has reset', async ({ page, service }) => {
  const { user, notebook } = await openPage(page, service, ['see #Quay', 'sent'], { Quay: [] });
  const quillory = inEdition(user, 'quillory');
  // The entries are read once, before any change. rename() therefore finds a block by its original
  // text, even after it was renamed.
  const entries: Record<string, string>[] = await ask(quillory, 'POST', `lists/${notebook.id}/entries/filter`, {});
  const rename = (from: string, to: string) => {
    const { uuid } = entries.find((entry) => entry[notebook.titleKey] === from)!;
    return ask(quillory, 'PUT', `lists/${notebook.id}/entries/${uuid}`, { [notebook.titleKey]: to });
  };
  await row(page, 'see').click({ position: { x: 60, y: 14 } });
  await write(page, '{End} at noon');
  // what the client of a colleague sends
  await rename('Quay', 'Pier');
  // This version lacks " at noon", which is typed but not sent. The page has to take over the new
  // link and keep the typed words around the caret.
  await rename('see #Quay', 'see #Pier');
  await rename('sent', 'received');
  // "received" is sent last, so its appearance shows that the page has had the chance to process
  // the renaming before the typing goes on.
  await expect(row(page, 'received')).toBeVisible();
  // The shortcut marks the blocks and thereby ends the edit, which saves it and renders the row.
  await write(page, ' or later{Control+Shift+a}');
  await expectRows(page, ['see Pier at noon or later', 'received']);
  await expect.poll(notebook.read).toEqual(['Harbour', '  see #Pier at noon or later', '  received', 'Pier']);

  const title = main(page).getByRole('heading', { name: 'Harbour' });
  await title.click();
  await write(page, '{End} master{Escape}');
  await expect(title).toHaveText('Harbour');
  // Escape has discarded the typed title, but the undo history still holds it. Undo opens the
  // title again with the text, and Enter then saves it.
  await write(page, '{Control+z}');
  await expect(main(page).getByRole('textbox', { name: 'Title of the page' })).toHaveText('Harbour master');
  await write(page, '{Enter}');
  await expect.poll(async () => (await notebook.read())[0]).toBe('Harbour master');
});

test('an open table shows what a colleague changes in its block, and Escape keeps its changes', async ({ page, service }) => {
  // The result is a table with one column. The heading counts as row 1, so the first cell passed
  // here is "Row 2, column 1".
  const table = (...cells: string[]) => ['| Boat |', '| --- |', ...cells.map((cell) => `| ${cell} |`)].join('\n');
  const { user, notebook } = await openPage(page, service, [`In port:\n\n${table('Ada', 'Eve')}`, 'sent']);
  const quillory = inEdition(user, 'quillory');
  const entries: Record<string, string>[] = await ask(quillory, 'POST', `lists/${notebook.id}/entries/filter`, {});
  // In this test the name stands for a change through the service and hides the helper that types.
  // Keys are sent with page.keyboard instead.
  const write = (start: string, text: string) => {
    const { uuid } = entries.find((entry) => entry[notebook.titleKey].startsWith(start))!;
    return ask(quillory, 'PUT', `lists/${notebook.id}/entries/${uuid}`, { [notebook.titleKey]: text });
  };
  await main(page).getByRole('cell', { name: 'Ada' }).click();
  await expect(page.getByLabel('Row 2, column 1')).toBeFocused();
  await write('In port', `In port today:\n\n${table('Ada', 'Eva')}`);
  await expect(page.getByLabel('Row 3, column 1')).toHaveValue('Eva');
  await page.keyboard.press('End');
  await page.keyboard.type(' and ');
  // This version adds "Cleo" above and does not know the typed " and ". "Ada" moves from row 2 to
  // row 3, and the typed text has to move along with it.
  await write('In port', `In port today:\n\n${table('Cleo', 'Ada', 'Eva and Tom')}`);
  await expect(page.getByLabel('Row 4, column 1')).toHaveValue('Eva and Tom');
  // the caret has moved with its row
  await page.keyboard.type('Ben');
  const cell = page.getByLabel('Row 3, column 1');
  await expect(cell).toBeFocused();
  await expect(cell).toHaveValue('Ada and Ben');
  await page.keyboard.press('Escape');
  await expect(page.getByRole('alertdialog')).toBeVisible();
  // The second Escape answers the question and not the table, so the table stays open with its
  // changes.
  await page.keyboard.press('Escape');
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
  await expect(cell).toHaveValue('Ada and Ben');
  // a key that is pressed while the question is still closing does nothing
  await expect(async () => {
    await page.keyboard.press('Escape');
    await expect(page.getByRole('alertdialog')).toBeVisible({ timeout: 1000 });
  }).toPass();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Save' }).click();
  // The stored text combines both sides: the new first line, "Cleo" and "Eva and Tom" from the
  // colleague, and "Ada and Ben" from the open table.
  await expect.poll(async () => (await notebook.read())[1]).toBe(`  In port today:\n\n${table('Cleo', 'Ada and Ben', 'Eva and Tom')}`);
  await expect(row(page, 'In port today')).toContainText('Ada and Ben');
});

test('typed text can be copied if its block was removed while a table was open, or while the user was away', async ({ page, service }) => {
  const table = '| Boat |\n| --- |\n| Ada |';
  const { user, notebook } = await openPage(page, service, [table, 'one', 'two']);
  // The identifier is read at once and the deletion is left to the returned function. By then the
  // row may have changed its text, or the page may be closed.
  const remove = async (shown: Locator) => {
    const uuid = await shown.getAttribute('outline-list-entry-uuid');
    return () => ask(inEdition(user, 'quillory'), 'DELETE', `lists/${notebook.id}/entries/${uuid}`, {});
  };
  const removeTable = await remove(row(page, 'Ada'));
  await main(page).getByRole('cell', { name: 'Ada' }).click();
  await page.getByLabel('Row 2, column 1').fill('Ada and Ben');
  await removeTable();
  await expect(row(page, 'Boat')).toHaveCount(0);
  await button(page, 'Done').click();
  await expect(lostText(page, 'Ada and Ben')).toHaveCount(1);

  const removeBlock = await remove(row(page, 'two'));
  await row(page, 'two').click();
  await write(page, '{End} or three');
  const readDrafts = () => page.evaluate(() => JSON.stringify(localStorage));
  // The draft has to be in the storage before the page is left, otherwise there would be nothing
  // to offer on return.
  await expect.poll(readDrafts).toContain('two or three');
  const url = page.url();
  // With the page closed, the client cannot learn of the removal while it happens, and finds out
  // at the next start.
  await page.goto('about:blank');
  await removeBlock();
  // the client looks for lost texts before it knows about the removal
  await disturb(service, [{ request: `lists/${notebook.id}/entries/sync`, kind: 'late', delay: 1500 }]);
  await page.goto(urlOf(service, 'quillory'));
  await expect(lostText(page, 'two or three')).toHaveCount(1);
  await page.goto(url);
  await expectRows(page, ['one']);
  // The draft survives both page loads and goes away only when the user discards it.
  await discardLostTexts(page);
  await expect.poll(readDrafts).not.toContain('two or three');
});

test('if the right to edit ends during an edit, the user is told which text was refused, and no draft remains', async ({
  page,
  service,
}) => {
  const [ada, ben] = [await signUp(service, 'Ada'), await signUp(service, 'Ben')];
  const notebook = await makeNotebook(ada);
  const path = await notebook.addPage('Harbour', ['one', 'two']);
  const access = await shareList(ada, notebook, ben);
  await openEdition(page, service, ben, 'quillory', path);
  await row(page, 'two').click();
  await write(page, ' typed');
  await ask(ada, 'PUT', `lists/${notebook.id}/accesses/${access.uuid}`, { roleId: 'readOnlyListUser' });
  // The button disappears when the page has learned of the new role. Leaving the block before that
  // would test a different case.
  await expect(button(page, 'Automations')).toHaveCount(0);
  await row(page, 'one').click();
  await expect(lostText(page, 'two typed')).toHaveCount(1);
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
  await expectRows(page, ['one', 'two']);
  // A draft that remained would be offered again at the next start, although the user has already
  // been told about the text.
  expect(await page.evaluate(() => Object.keys(localStorage).filter((key) => key.startsWith('tavrin-text-draft')))).toEqual([]);
});

test('if the right to edit has ended while the user was away, the typed text is offered until it was copied', async ({ page, service }) => {
  const [ada, ben] = [await signUp(service, 'Ada'), await signUp(service, 'Ben')];
  const notebook = await makeNotebook(ada);
  const path = await notebook.addPage('Harbour', ['one', 'two']);
  const access = await shareList(ada, notebook, ben);
  await openEdition(page, service, ben, 'quillory', path);
  await row(page, 'two').click();
  await write(page, '{End} or three');
  const readDrafts = () => page.evaluate(() => JSON.stringify(localStorage));
  await expect.poll(readDrafts).toContain('two or three');
  const url = page.url();
  await page.goto('about:blank');
  await ask(ada, 'PUT', `lists/${notebook.id}/accesses/${access.uuid}`, { roleId: 'readOnlyListUser' });
  await page.goto(url);
  const offer = lostText(page, 'two or three');
  await expect(offer).toHaveCount(1);
  // The reload shows that merely displaying the offer does not use it up. Copying does, as the
  // check of the storage below confirms.
  await page.reload();
  await offer.getByRole('button', { name: 'Copy' }).click();
  await expect.poll(readDrafts).not.toContain('two or three');
});

test('if the access ends while a table is open, its changed cells can be copied, and no second message follows', async ({
  page,
  service,
}) => {
  const [ada, ben] = [await signUp(service, 'Ada'), await signUp(service, 'Ben')];
  const notebook = await makeNotebook(ada);
  const path = await notebook.addPage('Harbour', ['| Boat | Port |\n| --- | --- |\n| Elbe | Kiel |']);
  const access = await shareList(ada, notebook, ben);
  await openEdition(page, service, ben, 'quillory', path);
  await main(page).getByRole('cell', { name: 'Elbe' }).click();
  await page.getByLabel('Row 2, column 1').fill('Elbe and Oder');
  // Watching begins before the access is withdrawn, since the refusal could otherwise pass
  // unnoticed. The result is awaited after the table was closed.
  const isRefusedAndDropped = followRefusal(page);
  await ask(ada, 'DELETE', `lists/${notebook.id}/accesses/${access.uuid}`, {});
  await expect(lostText(page, 'Elbe and Oder')).toHaveCount(1);
  await button(page, 'Done').click();
  expect(await isRefusedAndDropped).toBe(true);
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
});

test('the other keyboard shortcuts, colours, the date of a diary page, and the rights of a read-only member', async ({ page, service }) => {
  const { user, notebook, path } = await openPage(page, service, ['one', '  two', 'three'], { 'March 3, 2026': [] });
  await button(page, 'More actions').click();
  // The setting swaps the two keys of the other tests: here Enter starts a block, and Shift+Enter
  // breaks the line inside it.
  await page.getByText('Enter starts a new block').click();
  await write(page, '{Escape}');
  await expect(page.getByText('Enter starts a new block')).toHaveCount(0);
  await main(page).getByRole('list', { name: 'Blocks' }).focus();
  // "a" and "b" end up in one block with a line break between them. The bracket and its Backspace
  // must leave nothing behind, not even a closing bracket, and Control+b puts "c" between the
  // marks for bold text.
  await write(page, '{Enter}{Control+Alt+ArrowUp}{Enter}a{Shift+Enter}b[{Backspace}{Control+b}c{Escape}');
  await button(page, 'Save').click();
  await expect.poll(notebook.read).toEqual(['Harbour', '  one', '    two', '  a\nb**c**', '  three', 'March 3, 2026']);

  await row(page, 'three').click();
  await write(page, '{Shift+Home}');
  await button(page, 'Text colour').click();
  await topDialog(page).locator('[style*="background"]').first().click();
  await expect(editor(page)).toContainText(/^<span style="color: rgba\(.*;">three<\/span>$/);
  await write(page, '{Control+Shift+a}');
  await expect(main(page).locator('.tavrin-outline-view__row--selected')).toHaveCount(3);
  await expect(editor(page)).toHaveCount(0);
  await row(page, 'three').click();
  await write(page, '{Control+Shift+Period}');
  await expectRows(page, [expect.stringContaining('three')]);
  await write(page, '{Control+Shift+Comma}');
  await expect(main(page).getByRole('heading', { name: 'Harbour' })).toBeVisible();

  await button(page, 'Next').click();
  await button(page, 'Diary date').click();
  await topDialog(page).getByText('15', { exact: true }).first().click();
  await topDialog(page).locator('.tavrin-button-primary').click();
  // The month is left open in the pattern, so the check concerns the chosen day alone.
  await expect(main(page).getByRole('heading', { name: /^\w+ 15, / })).toBeVisible();
  // the button now shows the date, and opens the dialog with it
  await page.getByTitle('Diary date').click();
  await topDialog(page).getByText('16', { exact: true }).first().click();
  await topDialog(page).locator('.tavrin-button-primary').click();
  await expect(main(page).getByRole('heading', { name: /^\w+ 16, / })).toBeVisible();

  const ben = await signUp(service, 'Ben');
  await ask(user, 'POST', `lists/${notebook.id}/accesses`, {
    uuid: crypto.randomUUID(),
    userUUID: await meet(user, ben),
    roleId: 'readOnlyListUser',
  });
  await page.goto(`${urlOf(service, 'quillory')}/logout`);
  await expect(page).toHaveURL(/login|register/);
  await openEdition(page, service, ben, 'quillory', path);
  await row(page, 'three').click();
  await row(page, 'three').getByRole('button', { name: 'Block actions' }).click();
  // The open menu is awaited first. Without that, the count of 0 on the next line could pass
  // before the menu has appeared.
  await expect(button(page, 'Copy block reference')).toBeVisible();
  // The two locators are joined, so neither an editor nor the button for deleting may exist for a
  // read-only member.
  await expect(editor(page).or(button(page, 'Delete'))).toHaveCount(0);
});

test.describe('on a phone', () => {
  test.use(phone);
  test('the toolbar above the on-screen keyboard adds and indents blocks', async ({ page, service }) => {
    const user = await signUp(service, 'Mara');
    const notebook = await makeNotebook(user);
    const path = await notebook.addPage('Harbour', ['boats']);
    await openAs(page, user, urlOf(service, 'quillory') + path);
    await row(page, 'boats').tap();
    await button(page, 'New block').tap();
    await write(page, 'ferry');
    await button(page, 'Indent').tap();
    await expectRows(page, ['boats', '  ferry']);
    await expectAccessible(page);

    // the size that remains above the on-screen keyboard
    await page.setViewportSize({ width: 390, height: 440 });
    // Twelve new lines are more than the reduced height can show together with the toolbar, so the
    // page has to scroll to keep up with the caret.
    await write(page, '{Enter}line'.repeat(12));
    // The result is the distance from the lower edge of the caret to the upper edge of the
    // toolbar. With the bar at 390 and the caret ending at 380 it is 10, and a negative value
    // means that the bar covers the line.
    const roomBelowCaret = () =>
      page.evaluate(() => {
        const bar = document.querySelector('.tavrin-outline__accessory-bar')!.getBoundingClientRect();
        return bar.top - getSelection()!.getRangeAt(0).getBoundingClientRect().bottom;
      });
    await expect.poll(roomBelowCaret, 'the bar does not cover the line being written').toBeGreaterThanOrEqual(0);
  });
});
