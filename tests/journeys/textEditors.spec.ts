import type { Locator, Page } from '@playwright/test';
import { listViewModi } from '../../src/shared/constants/views';
import { password } from '../fixtures/api';
import { calendarDay, makeCalendar } from '../fixtures/calendar';
import { row, topDialog } from '../fixtures/dialogs';
import { inEdition, openEdition } from '../fixtures/editions';
import { makeForm, primaryField } from '../fixtures/forms';
import { expect, test } from '../fixtures/journey';
import { makeEntry, makeField, makeList, makeView, shareList, type TestList } from '../fixtures/lists';
import { goOffline, startNetwork } from '../fixtures/network';
import { makeNotebook } from '../fixtures/notebook';
import { addLine, details, discardLostTexts, field, lostTexts, openAs, phone, titles } from '../fixtures/screens';
import { ask, logIn, signUp, type TestService, type TestUser } from '../fixtures/service';

/**
 * Every editor of text follows the same rules when a colleague changes the text, on Escape, and when the page ends. A new editor joins
 * by a row in `editors`.
 */
interface Editor {
  /** Opens the place of a text that is not in a list. */
  start?(page: Page, service: TestService, users: Record<'ada' | 'ben', TestUser>, url: string): Promise<Place>;
  /** Titles and other values of one line. Their text is "two". */
  isOneLine?: boolean;
  /** The place has to be shown again after a reload. */
  hasNoUrl?: boolean;
  /** Adds an entry whose text has the lines "one" and "two". Returns functions that read and write the stored lines. */
  prepare(user: TestUser, list: TestList): Promise<StoredText>;
  /** Shows the place of the text, but does not open the editor. */
  show(page: Page): Promise<void>;
  /** Starts to edit, with the caret at the end of the text. */
  open(page: Page): Promise<void>;
  /** The element in which the user types. */
  find(page: Page): Locator;
  /** Ends the edit as users do. */
  leave(page: Page): Promise<void>;
}

interface Place {
  stored: StoredText;
  /** Waits until the page has all changes that Ben has made. */
  receiveChanges(): Promise<void>;
}

interface StoredText {
  read(): Promise<string[]>;
  write(user: TestUser, lines: string[]): Promise<void>;
  /** Only for texts of an entry. */
  archiveEntry?(user: TestUser): Promise<unknown>;
  /** Waits until the page has all changes. By default, it waits for a change of another entry. */
  receive?(page: Page, user: TestUser): Promise<void>;
}

const linesOf = (text: string) =>
  text
    .replace(/<\/div>\n?|<br>/g, '\n')
    .replace(/<[^<>]*>/g, '')
    .trim()
    .split('\n');

async function storeInEntry(user: TestUser, list: TestList, key: string, textType: string, first = ['one', 'two']): Promise<StoredText> {
  const toValues = (lines: string[]) => ({
    [key]: textType === 'html' ? lines.map((line) => `<div>${line}</div>`).join('\n') : lines.join('\n'),
    [`${key}Type`]: textType,
  });
  const { uuid } = await makeEntry(user, list, 'Clock', toValues(first));
  const path = `lists/${list.id}/entries/${uuid}`;
  return {
    read: async () => linesOf((await ask(user, 'GET', path))[key] ?? ''),
    write: (other, lines) => ask(other, 'PUT', path, toValues(lines)),
    archiveEntry: (other) => ask(other, 'DELETE', path),
  };
}

const textField = (textType: string): Editor => ({
  async prepare(user, list) {
    const { uuid } = await makeField(user, list, 'Notes', 'Textfield');
    return storeInEntry(user, list, `${uuid}_text`, textType);
  },
  show: (page) => titles(page).first().click(),
  async open(page) {
    await field(page, 'Notes').getByText('two').click();
    await expect(this.find(page)).toBeFocused();
  },
  find: (page) => field(page, 'Notes').locator('[contenteditable="true"]'),
  leave: (page) => page.keyboard.press('Control+Enter'),
});

const outline = (page: Page) => page.locator('.tavrin-outline-view__scroll-container > .tavrin-outline-view__page');
const block: Editor = {
  async start(page, service, users) {
    const [ada, ben] = [inEdition(users.ada, 'quillory'), inEdition(users.ben, 'quillory')];
    const notebook = await makeNotebook(ada);
    const path = await notebook.addPage('Harbour', ['one\ntwo', 'other']);
    await shareList(ada, notebook, ben);
    const entries: Record<string, string>[] = await ask(ada, 'POST', `lists/${notebook.id}/entries/filter`, {});
    const pathOf = (text: string) => {
      const { uuid } = entries.find((entry) => entry[notebook.titleKey]?.startsWith(text))!;
      return `lists/${notebook.id}/entries/${uuid}`;
    };
    const [own, other] = ['one', 'other'].map(pathOf);
    await openEdition(page, service, users.ada, 'quillory', path);
    await expect(outline(page).getByText('two')).toBeVisible();
    return {
      stored: {
        read: async () => linesOf((await ask(ada, 'GET', own))[notebook.titleKey]),
        write: (_user, lines) => ask(ben, 'PUT', own, { [notebook.titleKey]: lines.join('\n') }),
      },
      async receiveChanges() {
        const signal = `Signal ${Math.random()}`;
        await ask(ben, 'PUT', other, { [notebook.titleKey]: signal });
        await expect(outline(page).getByText(signal)).toBeVisible();
      },
    };
  },
  prepare: () => Promise.reject(new Error('A block is not in a list.')),
  show: (page) => expect(outline(page).getByText('two')).toBeVisible(),
  async open(page) {
    await outline(page).getByText('two').click();
    await expect(this.find(page)).toBeFocused();
    await page.keyboard.press('Control+End');
  },
  find: (page) => outline(page).getByRole('textbox', { name: 'Text of the block' }),
  leave: (page) => page.keyboard.press('Control+Shift+a'),
};

const textsOf = (page: Page) => page.locator('.tavrin-rich-text-dialog, .tavrin-entry-details__field').locator('[contenteditable="true"]');

const largeEditor: Editor = {
  ...textField('markdown'),
  async open(page) {
    await field(page, 'Notes').hover();
    await field(page, 'Notes').getByTitle('Edit in a large window').click();
    await expect(this.find(page)).toBeFocused();
    await page.keyboard.press('Control+End');
  },
  // after the page has ended, the text is in the field
  find: textsOf,
  async leave(page) {
    // right after a question, the dialog still shows a spinner instead of its button
    const dialog = page.locator('.tavrin-rich-text-dialog');
    await ((await dialog.isVisible()) ? dialog.getByRole('button', { name: 'Done' }).click() : page.keyboard.press('Control+Enter'));
  },
};

const navigation = (page: Page) => page.getByRole('navigation', { name: 'Pages', exact: true });

/**
 * Returns a function that waits until the page has all changes so far. It changes another entry, because new entries are shown before the
 * changes that arrive with them.
 */
async function makeSignal(ben: TestUser, list: TestList, find: (title: string) => Locator) {
  const { uuid } = await makeEntry(ben, list, 'Signal');
  return async () => {
    const title = `Signal ${Math.random()}`;
    await ask(ben, 'PUT', `lists/${list.id}/entries/${uuid}`, { [list.titleKey]: title });
    await expect(find(title)).toBeAttached();
  };
}

const wiki = (place: 'page' | 'start page'): Editor => ({
  ...textField('markdown'),
  async start(page, _service, { ada, ben }, url) {
    const list = await makeList(ada);
    await shareList(ada, list, ben);
    const { uuid } = await makeField(ada, list, 'Text', 'Textfield');
    const settings = place === 'page' ? {} : { mainTextData: { text: 'one\ntwo', textType: 'markdown' } };
    const view = await ask(ada, 'POST', `users/me/lists/${list.id}/views`, {
      uuid: crypto.randomUUID(),
      type: 13,
      name: 'Wiki',
      isPublic: true,
      settings,
    });
    const entry = await storeInEntry(ada, list, `${uuid}_text`, 'markdown');
    const pathOfView = `lists/${list.id}/views/${view.uuid}`;
    const startPage: StoredText = {
      async read() {
        const views: { uuid: string; settings: typeof settings }[] = await ask(ada, 'GET', `users/me/lists/${list.id}/views`);
        return linesOf(views.find(({ uuid: id }) => id === view.uuid)!.settings.mainTextData!.text);
      },
      write: async (user, lines) =>
        ask(user, 'PUT', pathOfView, { settings: { ...settings, mainTextData: { text: lines.join('\n'), textType: 'markdown' } } }),
    };
    await openAs(page, ada, `${url}${list.path}?v=${view.shortId}`);
    if (place === 'page') await navigation(page).getByText('Clock').click();
    return {
      stored: place === 'page' ? entry : startPage,
      receiveChanges: await makeSignal(ben, list, (title) => navigation(page).getByText(title)),
    };
  },
  show: (page) => expect(page.locator('.tavrin-wiki-view__body')).toContainText('two'),
  async open(page) {
    await page.locator('.tavrin-wiki-view__body').getByText('two').click();
    await expect(this.find(page)).toBeFocused();
    await page.keyboard.press('Control+End');
  },
  find: (page) => page.locator('.tavrin-wiki-view__editor').getByRole('textbox'),
  leave: (page) => page.getByRole('button', { name: 'Save' }).click(),
});

const findInlineEdit = (page: Page) => page.locator('.tavrin-inline-edit-input');

const checklistItem: Editor = {
  async prepare(user, list) {
    const { uuid } = await makeEntry(user, list, 'Clock');
    const path = `lists/${list.id}/entries/${uuid}`;
    const checklist = { uuid: crypto.randomUUID(), name: 'Steps', shouldCheckedItemsBeHidden: false };
    const write = (other: TestUser, lines: string[]) => {
      const items = ['before', lines.join('\n'), 'after'].map((text) => ({ text, checked: false }));
      return ask(other, 'PUT', `${path}/checklists`, { checklists: [{ ...checklist, items }] });
    };
    await write(user, ['one', 'two']);
    return { write, read: async () => (await ask(user, 'GET', path)).checklists[0].items[1].text.split('\n') };
  },
  show: (page) => titles(page).first().click(),
  open: (page) => details(page).locator('.tavrin-entry-details-checklist-item-text').nth(1).click(),
  find: findInlineEdit,
  leave: (page) => page.keyboard.press('Enter'),
};

const comment: Editor = {
  async prepare(user, list) {
    const [entry, uuid] = [await makeEntry(user, list, 'Clock'), crypto.randomUUID()];
    await ask(user, 'POST', `users/me/lists/${list.id}/entries/${entry.uuid}/activities`, { uuid, message: 'one\ntwo' });
    async function read(): Promise<string[]> {
      const { activities } = await ask(user, 'GET', `lists/${list.id}/activities?filter=1`);
      return activities.find((activity: { uuid: string }) => activity.uuid === uuid).message.split('\n');
    }
    return {
      read,
      // only the author may change it, here on another device
      write: (_other, lines) => ask(user, 'PUT', `lists/${list.id}/activities/${uuid}`, { message: lines.join('\n') }),
      async receive(page) {
        // the editor hides the comment, which still shows what is stored
        await expect(details(page).locator('.tavrin-activity__text').first()).toHaveText((await read()).join('\n'));
      },
    };
  },
  show: (page) => titles(page).first().click(),
  async open(page) {
    await details(page).getByText('two').hover();
    await page.getByRole('button', { name: 'Actions of the comment' }).last().click();
    await topDialog(page).getByText('Edit', { exact: true }).click();
    await expect(this.find(page)).toBeFocused();
  },
  find: findInlineEdit,
  leave: (page) => page.keyboard.press('Enter'),
};

const titleOf = (place: Pick<Editor, 'show' | 'open'> & Partial<Editor>): Editor => ({
  isOneLine: true,
  prepare: (user, list) => storeInEntry(user, list, list.titleKey, 'plain', ['two']),
  find: findInlineEdit,
  leave: (page) => page.keyboard.press('Enter'),
  ...place,
});

const tableCell: Editor = {
  async start(page, _service, { ada, ben }) {
    const list = await makeList(ada);
    await shareList(ada, list, ben);
    const { uuid } = await makeField(ada, list, 'Notes', 'Textfield');
    const stored = await storeInEntry(ada, list, `${uuid}_text`, 'plain');
    const receiveChanges = await makeSignal(ben, list, (name) => page.getByRole('gridcell', { name }));
    await openAs(page, ada, await makeView(ada, list, listViewModi.TABLE, 'Table'));
    return { stored, receiveChanges };
  },
  prepare: () => Promise.reject(new Error('The list is already open.')),
  show: (page) => expect(page.getByRole('gridcell', { name: 'two' })).toBeVisible(),
  async open(page) {
    await page.getByRole('gridcell', { name: 'two' }).click();
    await expect(this.find(page)).toBeFocused();
    await page.keyboard.press('Control+End');
  },
  find: (page) => page.locator('.tavrin-rich-text-dialog [contenteditable="true"]'),
  leave: (page) =>
    page
      .locator('.tavrin-rich-text-dialog')
      .getByRole('button', { name: /^(Save|Done)$/ })
      .click(),
};

const wikiTitle: Editor = {
  ...titleOf({
    show: (page) => expect(page.locator('.tavrin-wiki-view__title')).toBeVisible(),
    open: (page) => page.locator('.tavrin-wiki-view__title').getByText('two').click(),
  }),
  async start(page, _service, { ada, ben }) {
    const list = await makeList(ada);
    await shareList(ada, list, ben);
    await makeField(ada, list, 'Text', 'Textfield');
    const stored = await storeInEntry(ada, list, list.titleKey, 'plain', ['two']);
    await openAs(page, ada, await makeView(ada, list, listViewModi.WIKI, 'Wiki'));
    await navigation(page).getByText('two').click();
    return {
      stored,
      receiveChanges: await makeSignal(ben, list, (title) => navigation(page).getByText(title)),
    };
  },
};

const formTitle: Editor = {
  ...titleOf({
    show: (page) => expect(page.getByRole('group', { name: 'Page 1' })).toBeVisible(),
    open: (page) => page.getByRole('group', { name: 'Page 1' }).locator('.tavrin-form-editable-text').first().click(),
  }),
  async start(page, _service, { ada, ben }) {
    const list = await makeList(ada);
    await shareList(ada, list, ben);
    const form = await makeForm(ada, list, { pages: [{ key: 'first', title: 'two', controls: [] }] });
    async function change(values: { title?: string; text?: string }) {
      const { pages, ...settings } = await form.readSettings(ben);
      await ask(ben, 'PUT', `lists/${list.id}/views/${form.uuid}`, { settings: { ...settings, pages: [{ ...pages[0], ...values }] } });
    }
    await openAs(page, ada, form.path);
    return {
      stored: { read: async () => [(await form.readSettings()).pages[0].title], write: (_user, [title]) => change({ title }) },
      async receiveChanges() {
        const text = `Signal ${Math.random()}`;
        await change({ text });
        await expect(page.getByText(text)).toBeVisible();
      },
    };
  },
};

const description: Editor = {
  hasNoUrl: true,
  async prepare(user, list) {
    const path = `lists/${list.id}`;
    const write = (other: TestUser, lines: string[]) => ask(other, 'PUT', path, { description: lines.join('\n') });
    await write(user, ['one', 'two']);
    return {
      write,
      read: async () => (await ask(user, 'GET', path)).description.split('\n'),
      async receive(page, other) {
        const name = `Signal ${Math.random()}`;
        await ask(other, 'PUT', path, { name });
        await expect(topDialog(page).getByRole('textbox', { name: 'Name' })).toHaveValue(name);
      },
    };
  },
  async show(page) {
    await page.getByRole('button', { name: 'List settings' }).click();
    await expect(topDialog(page).getByLabel('Description')).toContainText('two');
  },
  async open(page) {
    await page.getByLabel('Description').click();
    await page.keyboard.press('Control+End');
  },
  // the field is always there, and is used while it has the focus
  find: (page) => page.getByLabel('Description').and(page.locator(':focus')),
  leave: (page) => page.keyboard.press('Enter'),
};

/** The card is above the page until the edit has ended. */
const findLiftedTitle = (page: Page) => page.locator('tavrin-badge-edit-shadow .tavrin-badge-heading:visible');

const editors: Record<string, Editor> = {
  'a text in the table': tableCell,
  'a block of the outline': block,
  'a plain text in the details': textField('plain'),
  'a Markdown text in the details': textField('markdown'),
  'a formatted text in the details': textField('html'),
  'the large editor': largeEditor,
  'a page of the wiki': wiki('page'),
  'the start page of the wiki': wiki('start page'),
  'an item of a checklist': checklistItem,
  'a comment': comment,
  'the description of a list': description,
  'a title in the details': titleOf({
    show: (page) => titles(page).first().click(),
    open: (page) => details(page).getByRole('heading').click(),
    // and not in the card behind them
    find: (page) => findInlineEdit(page).and(details(page).locator('*')),
  }),
  'the title of a form': formTitle,
  'a title in the wiki': wikiTitle,
  'a title on a card': titleOf({
    show: (page) => expect(titles(page).first()).toBeVisible(),
    async open(page) {
      await titles(page).first().click({ button: 'right' });
      // Escape and Ctrl+Z would otherwise both be pressed before the card has been lifted
      await expect(findLiftedTitle(page)).toBeFocused();
    },
    find: findLiftedTitle,
  }),
};

async function start(page: Page, service: TestService, editor: Editor, url = '') {
  const [ada, ben] = [await signUp(service, 'Ada'), await signUp(service, 'Ben')];
  if (editor.start) return { ada, ben, ...(await editor.start(page, service, { ada, ben }, url)) };
  const list = await makeList(ada);
  await shareList(ada, list, ben);
  const stored = await editor.prepare(ada, list);
  const receiveChanges = stored.receive
    ? () => stored.receive!(page, ben)
    : await makeSignal(ben, list, (title) => titles(page).filter({ hasText: title }));
  await openAs(page, ada, url + list.path);
  await editor.show(page);
  return { ada, ben, stored, receiveChanges };
}

/** Ada types at the end of the line with the caret, which Ben changes too. */
async function changeSameLine(page: Page, { ben, stored, receiveChanges }: Awaited<ReturnType<typeof start>>) {
  await page.keyboard.press('End');
  await page.keyboard.type(' by Ada');
  await stored.write(ben, ['one', 'two by Ben']);
  await receiveChanges();
}

/** Ends the page without a warning, as phones do, and opens it again. Others may change something in between. */
async function endPage(page: Page, typed: string, changeMeanwhile?: () => Promise<void>) {
  await expect.poll(() => page.evaluate(() => JSON.stringify(localStorage))).toContain(typed);
  const [context, url] = [page.context(), page.url()];
  await page.close();
  await changeMeanwhile?.();
  const later = await context.newPage();
  await later.goto(url);
  return later;
}

const rows = Object.entries(editors);

for (const [name, editor] of rows.filter(([, { isOneLine }]) => isOneLine)) {
  test(`${name}: the later change wins, and Escape and the end of the page lose nothing`, async ({ page, service }) => {
    const { ben, stored, receiveChanges } = await start(page, service, editor);
    await test.step('an untouched editor follows, and writes nothing', async () => {
      await editor.open(page);
      await stored.write(ben, ['two by Ben']);
      await expect(editor.find(page)).toHaveText('two by Ben');
      await editor.leave(page);
      await expect(editor.find(page)).toHaveCount(0);
      expect(await stored.read()).toEqual(['two by Ben']);
    });
    await test.step('if both have typed, the later change wins', async () => {
      await editor.open(page);
      await page.keyboard.press('End');
      await page.keyboard.type(' and Ada');
      await stored.write(ben, ['two']);
      await receiveChanges();
      await editor.leave(page);
      await expect.poll(stored.read).toEqual(['two by Ben and Ada']);
    });
    await test.step('Escape restores the title, and Ctrl+Z brings the typed one back', async () => {
      await expect(editor.find(page)).toHaveCount(0);
      await editor.open(page);
      await page.keyboard.press('End');
      await page.keyboard.type(' typed');
      await page.keyboard.press('Escape');
      await expect(editor.find(page)).toHaveCount(0);
      await page.keyboard.press('Control+z');
      await expect(editor.find(page)).toHaveText('two by Ben and Ada typed');
      expect(await stored.read()).toEqual(['two by Ben and Ada']);
    });
    await test.step('what was typed when the page ended is there again, unless a colleague has changed the title since', async () => {
      const later = await endPage(page, 'Ada typed');
      await expect(editor.find(later)).toHaveText('two by Ben and Ada typed');
      await expect(editor.find(later)).toBeFocused();
      await editor.leave(later);
      await expect.poll(stored.read).toEqual(['two by Ben and Ada typed']);
      await expect(editor.find(later)).toHaveCount(0);
      await editor.open(later);
      await later.keyboard.press('End');
      await later.keyboard.type(' long ago');
      const last = await endPage(later, 'long ago', () => stored.write(ben, ['newer']));
      await expect(last.locator('.tavrin-ui-toast', { hasText: 'typed long ago' })).toBeVisible();
      await expect(last.getByText('newer').filter({ visible: true }).first()).toBeVisible();
      await expect(editor.find(last)).toHaveCount(0);
      expect(await stored.read()).toEqual(['newer']);
    });
  });
}

for (const [name, editor] of rows.filter(([, { isOneLine }]) => !isOneLine)) {
  test(`${name}: nothing is lost if a colleague changes the text during an edit`, async ({ page, service }) => {
    const { ben, stored, receiveChanges } = await start(page, service, editor);
    await test.step('an untouched editor follows, and writes nothing', async () => {
      await editor.open(page);
      await stored.write(ben, ['one', 'two', 'three']);
      await expect(editor.find(page)).toContainText('three');
      await editor.leave(page);
      await expect(editor.find(page)).toHaveCount(0);
      expect(await stored.read()).toEqual(['one', 'two', 'three']);
    });
    await test.step('different lines are merged, and the caret stays in its line', async () => {
      await editor.open(page);
      await page.keyboard.press('End');
      await page.keyboard.type(' and');
      await stored.write(ben, ['zero', 'one', 'two', 'three']);
      await expect(editor.find(page)).toContainText('zero');
      await page.keyboard.type(' more');
      await editor.leave(page);
      await expect(editor.find(page)).toHaveCount(0);
      const readLines = async () => (await stored.read()).join();
      await expect.poll(readLines).toMatch(/^zero,one,two( and more,three|,three and more)$/);
    });
    await test.step('of a line that both have changed, the user chooses a version', async () => {
      await stored.write(ben, ['one', 'two']);
      await receiveChanges();
      await editor.open(page);
      await page.keyboard.press('End');
      await page.keyboard.type(' by Ada');
      await stored.write(ben, ['ONE', 'two by Ben']);
      await receiveChanges();
      await editor.leave(page);
      await expect(topDialog(page)).toContainText('two by Ben');
      const replace = page.getByRole('button', { name: 'Replace it with your text' });
      await page.keyboard.press('Escape');
      await expect(editor.find(page)).toBeFocused();
      await page.keyboard.type(' again');
      await expect(editor.find(page)).toContainText('two by Ada again');
      await editor.leave(page);
      await replace.click();
      await expect(editor.find(page)).toHaveCount(0);
      await expect.poll(stored.read).toEqual(['ONE', 'two by Ada again']);
    });
  });

  test(`${name}: what was typed survives Escape and the end of the page`, async ({ page, service }) => {
    const { stored } = await start(page, service, editor);
    await editor.open(page);
    await page.keyboard.press('End');
    await page.keyboard.type(' typed');
    await page.keyboard.press('Escape');
    await expect(topDialog(page)).toContainText('Save');
    await page.keyboard.press('Escape');
    await expect(editor.find(page)).toContainText('two typed');
    const later = await endPage(page, 'two typed');
    if (editor.hasNoUrl) await editor.show(later);
    await expect(editor.find(later)).toContainText('two typed');
    await expect(editor.find(later)).toBeFocused();
    await later.keyboard.type(' on');
    expect(await stored.read()).toEqual(['one', 'two']);
    await editor.leave(later);
    await expect.poll(stored.read).toEqual(['one', 'two typed on']);
    await later.reload();
    await editor.show(later);
    await expect(editor.find(later)).toHaveCount(0);
  });
}

for (const name of ['a page of the wiki', 'a comment', 'a title in the details'])
  test(`${name}: two tabs of one user keep their drafts apart`, async ({ page, service, context }) => {
    const editor = editors[name];
    const { stored } = await start(page, service, editor);
    const typeAtStart = async (tab: Page, text: string) => {
      await editor.open(tab);
      await tab.keyboard.press('Control+Home');
      await tab.keyboard.type(text);
      await expect.poll(() => tab.evaluate(() => JSON.stringify(localStorage))).toContain(text);
    };
    const second = await context.newPage();
    // it hears too late that another tab has stored a draft
    await second.addInitScript(() => {
      const query = navigator.locks.query.bind(navigator.locks);
      let openTabs: ReturnType<typeof query> | undefined;
      navigator.locks.query = () => (openTabs ??= query());
    });
    // the click on the entry changes the URL after a moment
    await expect(page).toHaveURL(/\/i\//);
    await second.goto(page.url());
    await expect(second.getByText('two').first()).toBeVisible();
    await typeAtStart(page, 'first ');
    await typeAtStart(second, 'second ');
    await expect(editor.find(second)).not.toContainText('first');
    await second.reload();
    await expect(editor.find(second)).toContainText('second');
    await expect(editor.find(second)).not.toContainText('first');
    await expect(editor.find(second)).toBeFocused();
    await page.close();
    await editor.leave(second);
    await expect(editor.find(second)).toHaveCount(0);
    await expect.poll(async () => (await stored.read())[0]).toMatch(/^second (one|two)$/);
    const third = await context.newPage();
    await third.goto(second.url());
    // the title has been changed since
    await expect(editor.isOneLine ? third.locator('.tavrin-ui-toast') : editor.find(third)).toContainText('first');
  });

test('inputs in the table follow others until something is typed, and Ctrl+Z brings back what Escape has discarded', async ({
  page,
  service,
}) => {
  const [ada, ben] = [await signUp(service, 'Ada'), await signUp(service, 'Ben')];
  const list = await makeList(ada);
  await shareList(ada, list, ben);
  const { uuid } = await makeField(ada, list, 'Amount', 'Number');
  const amount = `${uuid}_number`;
  const entry = await makeEntry(ada, list, 'Clock', { [amount]: 5 });
  const path = `lists/${list.id}/entries/${entry.uuid}`;
  await openAs(page, ada, await makeView(ada, list, listViewModi.TABLE, 'Table'));
  const input = page.getByRole('gridcell').getByRole('textbox');
  // the cell waits for typing
  const hasEnded = () => expect(input).toHaveValue('');
  const cellOf = (value: string | number) => page.getByRole('gridcell', { name: new RegExp(`^${value}(\\.00)?$`) });
  for (const [key, values, typed] of [
    [list.titleKey, ['Clock', 'Watch', 'Sundial'], ' typed'],
    // the click has selected the number
    [amount, [5, 6, 7], '1'],
  ] as const) {
    await cellOf(values[0]).click();
    await expect(input).toHaveValue(String(values[0]));
    await ask(ben, 'PUT', path, { [key]: values[1] });
    await expect(input).toHaveValue(String(values[1]));
    await page.keyboard.type(typed);
    await page.keyboard.press('Escape');
    await hasEnded();
    await page.keyboard.press('Control+z');
    await expect(input).toHaveValue(key === amount ? typed : values[1] + typed);
    await page.keyboard.press('Escape');
    await hasEnded();
    expect((await ask(ada, 'GET', path))[key]).toBe(values[1]);
    await ask(ben, 'PUT', path, { [key]: values[2] });
    await expect(cellOf(values[2])).toBeVisible();
  }
});

for (const name of ['a Markdown text in the details', 'a formatted text in the details'])
  test(`${name}: what is typed before the editor has loaded is added at the end`, async ({ page, service }) => {
    let load = () => {};
    const loading = new Promise<void>((resolve) => {
      load = resolve;
    });
    await page.route(/richTextEditor-[^.]*\.js/, (route) => loading.then(() => route.continue()));
    const editor = editors[name];
    await start(page, service, editor);
    await field(page, 'Notes').getByText('two').click();
    await page.keyboard.type(' early words');
    load();
    await expect(editor.find(page)).toContainText('two early words');
  });

for (const type of ['plain', 'markdown', 'html'])
  test(`a ${type} text is continued where its draft was written`, async ({ page, service }) => {
    const editor = textField(type);
    const { stored } = await start(page, service, editor);
    await editor.open(page);
    await page.keyboard.press('Control+Home');
    await page.keyboard.press('End');
    await page.keyboard.type(' typed');
    const later = await endPage(page, 'one typed');
    await expect(editor.find(later)).toBeFocused();
    await later.keyboard.type(' on');
    await editor.leave(later);
    await expect.poll(stored.read).toEqual(['one typed on', 'two']);
  });

test('a click on the card of the open entry saves its text', async ({ page, service }) => {
  const editor = textField('plain');
  const { stored } = await start(page, service, editor);
  await editor.open(page);
  await page.keyboard.press('End');
  await page.keyboard.type(' typed');
  await titles(page).first().click();
  await expect(editor.find(page)).toHaveCount(0);
  await expect.poll(stored.read).toEqual(['one', 'two typed']);
  await expect(field(page, 'Notes')).toContainText('two typed');
});

for (const [name, editor] of rows.filter(([name]) => ['a plain text in the details', 'an item of a checklist'].includes(name))) {
  test(`${name}: the user continues at its end after a question about versions, also if a click has ended the edit`, async ({
    page,
    service,
  }) => {
    const place = await start(page, service, editor);
    await editor.open(page);
    await changeSameLine(page, place);
    await details(page).getByText('Activity', { exact: true }).first().click();
    const replace = page.getByRole('button', { name: 'Replace it with your text' });
    await expect(replace).toBeVisible();
    await page.keyboard.press('Escape');
    await expect(editor.find(page)).toBeFocused();
    await page.keyboard.type(' again');
    await expect(editor.find(page)).toContainText('two by Ada again');
  });
}

for (const name of ['a text in the table', 'a page of the wiki', 'a title in the wiki', 'a title on a card']) {
  test(`${name}: what was typed can be copied if a colleague archives the entry`, async ({ page, service }) => {
    const { ben, stored } = await start(page, service, editors[name]);
    await editors[name].open(page);
    await page.keyboard.press('End');
    await page.keyboard.type(' typed');
    await stored.archiveEntry?.(ben);
    const offer = lostTexts(page);
    await expect(offer).toContainText('two typed');
    await expect(offer.getByRole('button', { name: 'Copy' })).toBeVisible();
  });
}

test('what was typed in an item of a checklist can be copied if somebody else has changed the item since', async ({ page, service }) => {
  const { ben, stored } = await start(page, service, checklistItem);
  await checklistItem.open(page);
  await page.keyboard.press('End');
  await page.keyboard.type(' by Ada');
  const later = await endPage(page, 'by Ada', () => stored.write(ben, ['three']));
  await expect(lostTexts(later)).toContainText('by Ada');
  await lostTexts(later).getByText('Discard').click();
  await expect.poll(() => later.evaluate(() => JSON.stringify(localStorage))).not.toContain('by Ada');
});

test('a click beside the details closes them, but the user still chooses between two versions of a line', async ({ page, service }) => {
  const editor = textField('plain');
  const place = await start(page, service, editor);
  await editor.open(page);
  await changeSameLine(page, place);
  // dialogs ignore clicks outside just after they have opened, and a fast computer gets here in that time
  await page.waitForTimeout(500);
  await page.mouse.click(500, 700);
  await page.getByRole('button', { name: 'Replace it with your text' }).click();
  await expect.poll(place.stored.read).toEqual(['one', 'two by Ada']);
  await expect(details(page)).toHaveCount(0);
});

test.describe('on a phone', () => {
  test.use(phone);

  test('closing the question about versions returns to the typed text', async ({ page, service }) => {
    const editor = textField('plain');
    const list = { ...editor, show: () => titles(page).first().tap() };
    const place = await start(page, service, list);
    await field(page, 'Notes').getByText('two').tap();
    await expect(editor.find(page)).toBeFocused();
    await changeSameLine(page, place);
    const done = () => page.getByRole('button', { name: 'Done' }).tap();
    await done();
    const replace = page.getByRole('button', { name: 'Replace it with your text' });
    await expect(replace).toBeVisible();
    await topDialog(page).getByRole('button', { name: 'Close' }).tap();
    await expect(replace).toHaveCount(0);
    await editor.find(page).tap();
    await expect(editor.find(page)).toHaveText('one\ntwo by Ada', { useInnerText: true });
    await done();
    await replace.tap();
    await expect.poll(place.stored.read).toEqual(['one', 'two by Ada']);
  });

  test('the place in a long text that is shown whole stays in sight after "Done"', async ({ page, service }) => {
    const ada = await signUp(service, 'Ada');
    const list = await makeList(ada);
    const notes = await makeField(ada, list, 'Notes', 'Textfield');
    const lines = Array.from({ length: 150 }, (_, index) => `line ${index}.`);
    await storeInEntry(ada, list, `${notes.uuid}_text`, 'markdown', [lines.join('\n\n')]);
    await openAs(page, ada, list.path);
    await titles(page).first().tap();
    await field(page, 'Notes').getByText('Show more').tap();
    const line = field(page, 'Notes').getByText('line 100.');
    await line.scrollIntoViewIfNeeded();
    await line.tap();
    await expect(textsOf(page)).toBeFocused();
    await page.keyboard.type('typed');
    await page.getByRole('button', { name: 'Done' }).tap();
    await expect(field(page, 'Notes').getByText('Show less')).toBeAttached();
    await expect(field(page, 'Notes').getByText('typed')).toBeInViewport();
  });

  for (const type of ['plain', 'markdown', 'html'])
    test(`the caret of a long ${type} text is where the user has tapped, and stays in sight`, async ({ page, service }) => {
      const ada = await signUp(service, 'Ada');
      const list = await makeList(ada);
      const notes = await makeField(ada, list, 'Notes', 'Textfield');
      const lines = Array.from({ length: 60 }, (_, index) => (index === 9 ? 'tap here' : `line ${index}`));
      const separator = type === 'markdown' ? '\n\n' : '\n';
      const stored = await storeInEntry(ada, list, `${notes.uuid}_text`, type, [lines.join(type === 'html' ? '</div>\n<div>' : separator)]);
      await openAs(page, ada, list.path);
      await titles(page).first().tap();
      // once the details have stopped sliding in, which would move the text under the finger
      await expect(topDialog(page)).toContainText('tap here');
      const end = await field(page, 'Notes').evaluate((element) => {
        const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
        while (texts.nextNode()) {
          const position = texts.currentNode.textContent!.indexOf(' here');
          if (position < 0) continue;
          const range = document.createRange();
          range.setStart(texts.currentNode, position);
          range.setEnd(texts.currentNode, position + ' here'.length);
          const { right, bottom } = range.getBoundingClientRect();
          const { left, top } = element.getBoundingClientRect();
          return { x: right + 5 - left, y: bottom - 5 - top };
        }
        throw new Error('The text is not shown.');
      });
      await field(page, 'Notes').tap({ position: end });
      await expect(textsOf(page)).toBeFocused();
      await page.keyboard.type(' typed');
      await page.getByRole('button', { name: 'Done' }).tap();
      await expect.poll(async () => (await stored.read()).includes('tap here typed')).toBe(true);
      await expect(field(page, 'Notes').getByTitle('Edit in a large window')).toBeInViewport();

      await field(page, 'Notes').getByTitle('Edit in a large window').tap();
      await expect(textsOf(page)).toBeFocused();
      const isCaretInSight = () =>
        page.evaluate(() => {
          const { focusNode, focusOffset } = getSelection()!;
          const before = document.createRange();
          before.setStart(focusNode!, 0);
          before.setEnd(focusNode!, focusOffset);
          const { left, bottom } = before.getBoundingClientRect();
          return Boolean(document.elementFromPoint(left + 1, bottom - 5)?.closest('[contenteditable]'));
        });
      for (const viewport of [
        { width: 390, height: 500 },
        { width: 844, height: 180 },
      ]) {
        await page.setViewportSize(viewport);
        await expect.poll(isCaretInSight).toBe(true);
        await page.keyboard.press('Control+End');
        for (let line = 0; line < 40; line++) await page.keyboard.press('ArrowUp');
        await page.keyboard.press('End');
        await expect.poll(isCaretInSight).toBe(true);

        // the on-screen keyboard opens while the caret is further down
        await page.setViewportSize(phone.viewport);
        for (let line = 0; line < 20; line++) await page.keyboard.press('ArrowDown');
        await page.setViewportSize(viewport);
        await expect.poll(isCaretInSight).toBe(true);
      }
    });
});

/** The user leaves for another app. The field keeps the focus. */
const hidePage = (page: Page) =>
  page.evaluate(() => {
    Object.defineProperty(document, 'hidden', { value: true });
    document.dispatchEvent(new Event('visibilitychange'));
  });

test('what was typed into a form is not offered while its tab is open', async ({ page, service }) => {
  const ada = await signUp(service, 'Ada');
  const list = await makeList(ada, { titles: ['Boiler'] });
  await openAs(page, ada, list.path);
  await page.getByRole('button', { name: 'List settings' }).click();
  await row(page, 'Fields').click();
  await row(page, 'Add a field').click();
  await topDialog(page).getByRole('textbox', { name: 'Description' }).fill('Serviced in May');
  await hidePage(page);
  const other = await page.context().newPage();
  const offer = other.locator('.tavrin-ui-toast', { hasText: 'Serviced in May' });
  await other.goto(page.url());
  await expect(titles(other)).toHaveText('Boiler');
  await expect(offer).toHaveCount(0);
  await page.close();
  await other.reload();
  await expect(offer).toBeVisible();
});

test.describe('on a phone that ends hidden pages', () => {
  test.use(phone);

  test('what was typed into a form can be copied, and a name without a form is saved', async ({ page, service }) => {
    const ada = await signUp(service, 'Ada');
    const list = await makeList(ada);
    await makeField(ada, list, 'Notes', 'Textfield');
    await openAs(page, ada, list.path);
    const openSettings = (tab: Page) => tab.getByRole('button', { name: 'List settings' }).tap();
    async function describeField(tab: Page, text: string) {
      await openSettings(tab);
      await row(tab, 'Fields').tap();
      await row(tab, 'Notes').tap();
      await topDialog(tab).getByRole('textbox', { name: 'Description' }).tap();
      await tab.keyboard.type(text);
      await hidePage(tab);
      return endPage(tab, text);
    }
    const later = await describeField(page, 'What the customer said');
    const offer = lostTexts(later);
    await offer.getByText('What the customer said').tap();
    await openSettings(later);
    await topDialog(later).getByRole('textbox', { name: 'Name' }).tap();
    await later.keyboard.press('End');
    await later.keyboard.type(' in May');
    await hidePage(later);
    await expect.poll(async () => (await ask(ada, 'GET', `lists/${list.id}`)).name).toBe('Errands in May');
    await later.reload();
    await expect(offer).toBeVisible();
    const last = await describeField(later, 'Call back on Monday');
    const both = last.locator('.tavrin-ui-toast', { hasText: 'Call back on Monday' });
    await expect(both).toContainText('What the customer said');
    await discardLostTexts(last);
    await expect.poll(() => last.evaluate(() => JSON.stringify(localStorage))).not.toContain('What the customer said');
  });

  test('a new entry and the answers to a form are there again', async ({ page, service }) => {
    const ada = await signUp(service, 'Ada');
    const list = await makeList(ada);
    const control = { key: 'what', type: 'textInput', title: 'What?', elementId: (await primaryField(ada, list)).id };
    const form = await makeForm(ada, list, { pages: [{ key: 'first', title: 'Start', controls: [control] }] });
    await openAs(page, ada, list.path);
    await page.getByRole('button', { name: 'Add', exact: true }).tap();
    await expect(addLine(page)).toBeFocused();
    await page.keyboard.type('Buy a clock');
    const later = await endPage(page, 'Buy a clock');
    await expect(addLine(later)).toHaveText('Buy a clock');
    await later.goto(form.publicPath);
    await later.getByRole('textbox').fill('A long answer');
    const last = await endPage(later, 'A long answer');
    await expect(last.getByRole('textbox')).toHaveValue('A long answer');
    await last.getByRole('button', { name: 'Submit' }).tap();
    await expect.poll(() => last.evaluate(() => JSON.stringify(localStorage))).not.toContain('A long answer');
  });
});

test('what is typed into an input of the table is there again after the page has ended', async ({ page: first, service }) => {
  const ada = await signUp(service, 'Ada');
  const list = await makeList(ada);
  const { uuid } = await makeField(ada, list, 'Amount', 'Number');
  const amount = `${uuid}_number`;
  const entry = await makeEntry(ada, list, 'Clock', { [amount]: 5 });
  await openAs(first, ada, await makeView(ada, list, listViewModi.TABLE, 'Table'));
  let page = first;
  const findInput = () => page.getByRole('gridcell').getByRole('textbox');
  for (const [key, cell, typed, saved] of [
    [list.titleKey, 'Clock', 'Clock1', 'Clock1'],
    [amount, '5.00', '1', 1],
  ] as const) {
    await page.getByRole('gridcell', { name: cell, exact: true }).click();
    await expect(findInput()).toBeFocused();
    await page.keyboard.type('1');
    page = await endPage(page, `\\"${typed}\\"`);
    await expect(findInput()).toHaveValue(typed);
    await page.keyboard.press('Enter');
    await expect.poll(async () => (await ask(ada, 'GET', `lists/${list.id}/entries/${entry.uuid}`))[key]).toBe(saved);
    await page.reload();
    await expect(page.getByRole('gridcell', { name: /^Clock/ })).toBeVisible();
    await expect(findInput()).toHaveCount(0);
  }
});

test('the dialogs for the questions and pages of a form keep what was typed', async ({ page: first, service }) => {
  const ada = await signUp(service, 'Ada');
  const list = await makeList(ada);
  const controls = [{ key: 'lead', type: 'textOutput', text: 'one' }];
  const form = await makeForm(ada, list, { pages: [{ key: 'first', title: 'Start', controls }] });
  await openAs(first, ada, form.path);
  let page = first;
  const press = (name: string) => page.getByRole('button', { name }).click();
  const findTitle = () => topDialog(page).getByRole('textbox', { name: 'Title' });
  const findText = () => topDialog(page).locator('.cm-content');
  const readField = (field: Locator) =>
    field.evaluate((element) => (element instanceof HTMLInputElement ? element.value : element.textContent));
  const dialogs: [open: () => Promise<void>, find: () => Locator, typed: string][] = [
    [() => press('Page settings'), findTitle, 'Welcome'],
    [() => press('Edit: Paragraph'), findText, 'A long text'],
    [
      async () => {
        await press('Add a question or a text');
        await topDialog(page).getByText('Number', { exact: true }).click();
      },
      findTitle,
      'How many?',
    ],
  ];
  for (const [open, find, typed] of dialogs) {
    await open();
    await find().click();
    await page.keyboard.press('ControlOrMeta+a');
    await page.keyboard.type(typed);
    await page.keyboard.press('Escape');
    await expect(topDialog(page)).toContainText('Save your changes?');
    await page.keyboard.press('Escape');
    await expect.poll(() => readField(find())).toBe(typed);
    page = await endPage(page, typed);
    await expect.poll(() => readField(find())).toBe(typed);
    await topDialog(page).getByRole('button', { name: 'Done' }).click();
    await expect.poll(async () => JSON.stringify(await form.readSettings())).toContain(typed);
    await expect(topDialog(page)).toHaveCount(0);
    await page.reload();
    await expect(page.getByRole('group', { name: 'Page 1' })).toBeVisible();
    await expect(topDialog(page)).toHaveCount(0);
  }
});

test('the title of a new task ends with its dialog, unless the page ends or the user undoes that', async ({ page: first, service }) => {
  const ada = await signUp(service, 'Ada');
  const today = new Date().toISOString().slice(0, 10);
  const { path, expectDate } = await makeCalendar(ada, 'month', { Tour: { date: today } });
  const other = await makeList(ada, { titles: ['Boiler'] });
  await openAs(first, ada, path);
  let page = first;
  const title = () => topDialog(page).getByRole('textbox').first();
  async function openNew() {
    await calendarDay(page, today).hover();
    await calendarDay(page, today).locator('.tavrin-calendar-add-button').click();
    await expect(title()).toBeFocused();
  }
  const ways = {
    Escape: () => page.keyboard.press('Escape'),
    Cancel: () => topDialog(page).getByRole('button', { name: 'Cancel' }).click(),
    // a dialog ignores clicks outside just after it has opened
    'a click outside': () =>
      expect(async () => {
        await page.mouse.click(5, 5);
        await expect(title()).toHaveCount(0, { timeout: 500 });
      }).toPass(),
  };
  for (const [way, leave] of Object.entries(ways))
    await test.step(way, async () => {
      await openNew();
      await expect(title()).toHaveValue('');
      await page.keyboard.type('Dentist');
      await leave();
      await expect(title()).toHaveCount(0);
    });
  await page.keyboard.press('Control+z');
  await expect(title()).toHaveValue('Dentist');
  page = await endPage(page, 'Dentist');
  const url = page.url();
  await page.goto(other.path);
  await expect(titles(page)).toHaveText('Boiler');
  await page.keyboard.press('Control+Shift+Space');
  await expect(title()).toHaveValue('');
  await page.goto(url);
  await openNew();
  await expect(title()).toHaveValue('Dentist');
  await page.keyboard.type('Lunch');
  await page.keyboard.press('Enter');
  await expectDate('Lunch', { date: today });
  expect(await page.evaluate(() => JSON.stringify(localStorage))).not.toContain('Dentist');
});

test('typed texts that were not sent are kept for the same user, until they sign out', async ({ page, service }) => {
  const [ada, ben] = [await signUp(service, 'Ada'), await signUp(service, 'Ben')];
  const list = await makeList(ada, { titles: ['Clock'] });
  await shareList(ada, list, ben);
  await openAs(page, ada, list.path);
  await addLine(page).click();
  await page.keyboard.type('Buy a present for B');
  await addLine(page).blur();
  const title = (tab: Page) => topDialog(tab).getByRole('textbox').first();
  // the list ignores shortcuts until it has noticed that the input was left
  await expect(async () => {
    await page.keyboard.press('Control+Shift+Space');
    await expect(title(page)).toBeVisible({ timeout: 2000 });
  }).toPass();
  await title(page).fill('Wind the clock');
  const later = await endPage(page, 'Wind the clock');
  await expect(addLine(later)).toHaveText('Buy a present for B');
  await later.keyboard.press('Control+Shift+Space');
  await expect(title(later)).toHaveValue('Wind the clock');
  await topDialog(later).getByRole('button', { name: 'Cancel' }).click();
  await expect(title(later)).toHaveCount(0);
  await later.keyboard.press('Control+Shift+Space');
  await expect(title(later)).toHaveValue('');
  await later.keyboard.press('Escape');

  const signOut = () => later.goto('/logout');
  await signOut();
  await topDialog(later).getByRole('button', { name: 'Cancel' }).click();
  await later.goto(list.path);
  await expect(addLine(later)).toHaveText('Buy a present for B');
  await signOut();
  await topDialog(later).getByRole('button', { name: 'Sign out' }).click();
  await later.waitForURL(/login/);
  expect(await later.evaluate(() => JSON.stringify([localStorage, sessionStorage]))).not.toContain('present');
  await openAs(later, ben, list.path);
  await expect(titles(later)).toHaveText('Clock');
  await expect(addLine(later)).toHaveText('');
});

/** Ends the session on the server. The same user signs in again on the page that says so. Returns their e-mail address. */
async function endSession(page: Page, user: TestUser): Promise<string> {
  const { body } = await user.request('GET', '/api/v1/auth/currentuser');
  await user.request('POST', '/api/v1/auth/logout', {});
  await page.getByRole('button', { name: 'Sign in again' }).click();
  await page.getByLabel('E-mail or user name').fill(body.emails[0].email);
  await page.getByRole('textbox', { name: 'Password' }).fill(password);
  await page.keyboard.press('Enter');
  return body.emails[0].email;
}

test('what is typed when the session ends is there again, and saved, after the next sign-in', async ({ page, service }) => {
  const ada = await signUp(service, 'Ada');
  const list = await makeList(ada, { titles: ['Clock'] });
  await openAs(page, ada, list.path);
  await titles(page).first().click();
  const comment = details(page).getByRole('textbox', { name: 'Write a comment' });
  await comment.fill('Half a comment');
  await details(page).getByRole('heading').click();
  await page.keyboard.type(' typed');
  await endSession(page, ada);
  await expect(titles(page)).toHaveText('Clock typed');
  await expect(comment).toHaveText('Half a comment');
});

test('the name of an automation that is typed when the session ends is there after the next sign-in', async ({ page, service }) => {
  const ada = await signUp(service, 'Ada');
  const list = await makeList(ada);
  await openAs(page, ada, list.path);
  // the list behind the dialog has a field with this name as well
  const name = page.getByRole('dialog', { name: 'New automation' }).getByRole('textbox', { name: 'Name' });
  async function openNew() {
    await page.getByRole('button', { name: 'Automations' }).click();
    await expect(topDialog(page).getByText('No automations yet.')).toBeVisible();
    await row(page, 'New automation').click();
  }
  await openNew();
  await name.fill('Book the van');
  await endSession(page, ada);
  await openNew();
  await expect(name).toHaveValue('Book the van');
});

test('what is typed into a form when the session ends can be copied after the next sign-in', async ({ page, service }) => {
  const ada = await signUp(service, 'Ada');
  const list = await makeList(ada, { titles: ['Clock'] });
  await makeField(ada, list, 'Notes', 'Textfield');
  await openAs(page, ada, list.path);
  await titles(page).first().click();
  await field(page, 'Notes').getByText('Notes').first().click();
  await topDialog(page).getByRole('textbox', { name: 'Name' }).fill('Notes of the harbour');
  await endSession(page, ada);
  const offer = page.locator('.tavrin-ui-toast', { hasText: 'Notes of the harbour' });
  await expect(offer.getByRole('button', { name: 'Copy' })).toBeVisible();
  await page.goto(list.path);
  await expect(offer).toBeVisible();
  await discardLostTexts(page);
  await expect.poll(() => page.evaluate(() => JSON.stringify(localStorage))).not.toContain('Notes of the harbour');
});

test('a name of a view that is typed when the session ends is saved after the next sign-in', async ({ page, service }) => {
  const ada = await signUp(service, 'Ada');
  const list = await makeList(ada);
  await openAs(page, ada, await makeView(ada, list, listViewModi.TABLE, 'Stock'));
  await page.getByRole('button', { name: 'View options' }).click();
  await topDialog(page).getByRole('textbox').first().fill('Stock in May');
  await endSession(page, ada);
  await expect(page.getByRole('button', { name: 'Stock in May' })).toBeVisible();
  await page.reload();
  await expect(page.getByRole('button', { name: 'Stock in May' })).toBeVisible();
});

for (const name of [
  'a page of the wiki',
  'an item of a checklist',
  'a title in the details',
  'the title of a form',
  'the description of a list',
]) {
  test(`${name}: what is typed when the session ends is there after the next sign-in, and leaves no draft`, async ({ page, service }) => {
    const editor = editors[name];
    const { ada, ben, stored } = await start(page, service, editor);
    await editor.open(page);
    await page.keyboard.press('End');
    await page.keyboard.type(' typed');
    Object.assign(ada, await logIn(service, await endSession(page, ada)));
    // the description is only shown in the settings of the list
    if (name === 'the description of a list') await editor.show(page);
    const findText = (text: string) => page.getByText(text).filter({ visible: true }).last();
    await expect(findText('two typed')).toBeVisible();
    if (name === 'a page of the wiki') await editor.leave(page);
    await expect(editor.find(page)).toHaveCount(0);
    await expect.poll(() => page.evaluate(() => JSON.stringify(localStorage))).not.toContain('two typed');
    await expect.poll(stored.read).toContain('two typed');
    await stored.write(ben, editor.isOneLine ? ['by Ben'] : ['one', 'by Ben']);
    await expect(findText('by Ben')).toBeVisible();
    await expect(page.locator('.tavrin-ui-toast')).toHaveCount(0);
  });
}

const changedOffline = {
  'a text': textField('plain'),
  'the description of a list': description,
  'the start page of a wiki': wiki('start page'),
};
for (const [name, editor] of Object.entries(changedOffline))
  test(`${name} that was changed offline has both versions of a line, and the user is told`, { tag: '@offline' }, async ({
    page,
    service,
  }) => {
    const network = await startNetwork(service.url);
    const { ben, stored } = await start(page, service, editor, network.url);
    await goOffline(page, network);
    await editor.open(page);
    await page.keyboard.press('End');
    await page.keyboard.type(' by Ada');
    await editor.leave(page);
    await expect(editor.find(page)).toHaveCount(0);
    await stored.write(ben, ['ONE', 'two by Ben']);
    await network.mend();
    await expect(page.getByText('The text has both versions')).toBeVisible();
    expect(await stored.read()).toEqual(['ONE', 'two by Ben', 'two by Ada']);
    await expect(page.getByText('two by Ben').first()).toBeVisible();
  });

test('a double click selects the word of the first click, or places the caret beside the line, and a triple click selects the paragraph', async ({
  page,
  service,
}) => {
  const user = await signUp(service);
  const list = await makeList(user);
  const { uuid } = await makeField(user, list, 'Notes', 'Textfield');
  const stored = await storeInEntry(user, list, `${uuid}_text`, 'html', ['Ask Tom', 'keys today', 'Friday']);
  await openAs(page, user, list.path);
  await titles(page).first().click();
  const getSelected = () => page.evaluate(() => String(getSelection()));
  // the toolbar of the editor moves the text down
  const preview = field(page, 'Notes').locator('.tavrin-control-textfield__preview');
  const line = preview.getByText('keys today');
  const position = { x: 8, y: 8 };
  await line.dblclick({ position });
  await expect.poll(getSelected).toBe('keys');
  await page.keyboard.press('Control+Enter');
  await line.click({ clickCount: 3, position });
  await expect.poll(getSelected).toBe('keys today');
  await page.keyboard.press('Control+Enter');

  const editor = field(page, 'Notes').locator('[contenteditable="true"]');
  const beside = { x: 120, y: 8 };
  await line.dblclick({ position: beside });
  await expect(editor).toBeFocused();
  await page.keyboard.type(' at noon');
  await page.keyboard.press('Control+Enter');
  // below the text
  const { x, y, height } = (await preview.boundingBox())!;
  await page.mouse.dblclick(x + 20, y + height + 3);
  await expect(editor).toBeFocused();
  await page.keyboard.type(' or later');
  await page.keyboard.press('Control+Enter');
  await expect.poll(stored.read).toEqual(['Ask Tom', 'keys today at noon', 'Friday or later']);

  // the editor of a block shows the source of its text
  const notebook = await makeNotebook(user);
  const path = await notebook.addPage('Harbour', ['meet **Ada** on **Monday**']);
  await openEdition(page, service, user, 'quillory', path);
  const word = outline(page).getByText('Monday', { exact: true });
  await word.dblclick();
  await expect.poll(getSelected).toBe('Monday');
  await page.keyboard.press('Escape');
  const { width } = (await word.boundingBox())!;
  await word.dblclick({ position: { x: width + 60, y: 8 }, force: true });
  await page.keyboard.type(' at noon');
  await expect(block.find(page)).toHaveText('meet **Ada** on **Monday** at noon');
});
