/*
 * Works on the rows of a list as users do: typing, pasting, dragging, pressing keys, scrolling and
 * touching. Where a change has to reach somebody else, a second browser context shows the same
 * list, and both pages are compared, so the change must have passed through the service. Many
 * checks compare all titles as an array, which fails on a wrong order as well as on a missing or
 * surplus row. Helpers that click or measure inside the page exist because round trips from the
 * test would be too slow for the moments in question. The last group repeats parts of this with
 * the settings of a phone.
 */
import type { Browser, Page } from '@playwright/test';
import { viewTypes } from '../../src/shared/constants/views';
import { urlOf } from '../fixtures/editions';
import { publish } from '../fixtures/forms';
import { expect, test } from '../fixtures/journey';
import { makeEntry, makeField, makeList, makeView, shareList, type TestList } from '../fixtures/lists';
import { addLine, details, field, openAs, pasteLines, phone, revert, signIn, titles } from '../fixtures/screens';
import { signUp, type TestUser } from '../fixtures/service';
import { delaySdk, holdLoads } from '../fixtures/slowSdk';

/** Browser storage belongs to a browser context, so each user needs a separate one. */
async function open(page: Page, user: TestUser, { path }: TestList) {
  await openAs(page, user, path);
}
/**
 * The path of a list has no host, so the new context needs the base URL to resolve it. The caller
 * closes the context, which it reaches through the returned page.
 */
const openElsewhere = async (browser: Browser, url: string, user: TestUser, list: TestList) => {
  const page = await (await browser.newContext({ baseURL: url })).newPage();
  await open(page, user, list);
  return page;
};

test('types and pastes entries, which other users see immediately and which survive a reload', async ({ page, browser, service }) => {
  const [ada, grace] = [await signUp(service, 'Ada'), await signUp(service, 'Grace')];
  const list = await makeList(ada);
  await shareList(ada, list, grace);
  await open(page, ada, list);
  const elsewhere = await openElsewhere(browser, service.url, grace, list);
  // The other page must be ready first, so that the entries typed below reach it as changes and
  // not with its first load.
  await expect(addLine(elsewhere)).toBeVisible();

  await addLine(page).click();
  // Enter saves and leaves the focus in the line, so the next title can follow without a click.
  // Each new entry goes above the former one, which reverses the order. The title with markup must
  // appear as plain text.
  for (const title of ['Bread', 'Milk', 'R&D <b>tea</b>', 'Apples', 'Rice']) {
    await page.keyboard.type(title);
    await page.keyboard.press('Enter');
  }
  await expect(titles(page)).toHaveText(['Rice', 'Apples', 'R&D <b>tea</b>', 'Milk', 'Bread']);
  await expect(titles(elsewhere)).toHaveText(['Rice', 'Apples', 'R&D <b>tea</b>', 'Milk', 'Bread']);

  // Pasted lines lose their list markers and, unlike typed ones, keep their order: Salt, the first
  // line, ends up on top.
  await pasteLines(page, '- Salt\n- Pepper\n- Oil\n- Flour\n- Sugar');
  await page.getByRole('button', { name: 'Create 5' }).click();
  const all = ['Salt', 'Pepper', 'Oil', 'Flour', 'Sugar', 'Rice', 'Apples', 'R&D <b>tea</b>', 'Milk', 'Bread'];
  await expect(titles(page)).toHaveText(all);
  await expect(titles(elsewhere)).toHaveText(all);

  const started = Date.now();
  // Typed without a click, so the focus has to be back in the line for new entries once the dialog
  // has closed.
  await page.keyboard.type('Yeast');
  await page.keyboard.press('Enter');
  await expect(titles(elsewhere).first()).toHaveText('Yeast');
  // Goes into the report and is not checked against a limit. The time includes the typing.
  test.info().annotations.push({ type: 'seen by others after', description: `${Date.now() - started} ms` });

  await page.reload();
  await expect(titles(page)).toHaveText(['Yeast', ...all]);
  await elsewhere.context().close();
});

test('one undo takes back all lines that were pasted together', async ({ page, service }) => {
  const ada = await signUp(service, 'Ada');
  const list = await makeList(ada, { titles: ['Bread'] });
  await open(page, ada, list);
  await addLine(page).fill('Milk');
  await page.keyboard.press('Enter');
  await expect(titles(page)).toHaveText(['Milk', 'Bread']);
  await pasteLines(page, '- Salt\n- Pepper\n- Oil');
  await page.getByRole('button', { name: 'Create 3' }).click();
  await expect(titles(page)).toHaveText(['Salt', 'Pepper', 'Oil', 'Milk', 'Bread']);
  // Leaves the line for new entries, so that Control+z applies to the list and not to the text in
  // that line.
  await page.keyboard.press('Escape');
  // The three pasted entries go, return and go again as one step. The last undo then takes back
  // Milk, which was typed before. Bread was made through the service, so it is not among the steps
  // of this page.
  await revert(page, 'Control+z', ['Milk', 'Bread']);
  await revert(page, 'Control+y', ['Salt', 'Pepper', 'Oil', 'Milk', 'Bread']);
  await revert(page, 'Control+z', ['Milk', 'Bread']);
  await revert(page, 'Control+z', ['Bread']);
});

test('moves an entry by dragging, and edits a title inside the list', async ({ page, browser, service }) => {
  const ada = await signUp(service, 'Ada');
  const list = await makeList(ada, { titles: ['One', 'Two', 'Three', 'Four'] });
  await open(page, ada, list);
  const elsewhere = await openElsewhere(browser, service.url, ada, list);
  await expect(titles(elsewhere)).toHaveText(['One', 'Two', 'Three', 'Four']);

  await titles(page).nth(0).hover();
  await page.mouse.down();
  // Measured while the button is already down, so the target is the row as it lies at the start of
  // the drag.
  const target = (await titles(page).nth(2).boundingBox())!;
  // Drags in small moves, as a hand does, instead of one jump. The pointer enters the third row
  // near its upper edge and then goes further down, so that One lands behind Three.
  await page.mouse.move(target.x + 60, target.y + 4, { steps: 8 });
  await page.mouse.move(target.x + 60, target.y + 18, { steps: 4 });
  await page.mouse.up();
  await expect(titles(page)).toHaveText(['Two', 'Three', 'One', 'Four']);
  await expect(titles(elsewhere)).toHaveText(['Two', 'Three', 'One', 'Four']);

  // A right click opens the menu and also starts editing the title with the caret at its end.
  // Typing must neither close the menu nor be swallowed by it.
  await titles(page).nth(1).click({ button: 'right' });
  await page.keyboard.type('!');
  await expect(page.getByText('Duplicate', { exact: true })).toBeVisible();
  // Pasted characters that look like markup have to stay text, giving “Three! <b>&”.
  await pasteLines(page, ' <b>&', page.locator('.tavrin-inline-edit-input'));
  await page.keyboard.press('Enter');
  await expect(titles(elsewhere)).toHaveText(['Two', 'Three! <b>&', 'One', 'Four']);
  await page.reload();
  await expect(titles(page)).toHaveText(['Two', 'Three! <b>&', 'One', 'Four']);
  await elsewhere.context().close();
});

test('keys pressed after a click apply to the clicked entry, even before it has opened', async ({ page, service }) => {
  const ada = await signUp(service, 'Ada');
  const list = await makeList(ada, { titles: ['One', 'Two', 'Three'] });
  await makeField(ada, list, 'Notes', 'Textfield');
  // Slows the responses, so that the keys below arrive before the clicked entry has opened.
  await delaySdk(page, 300);
  await open(page, ada, list);
  await titles(page).nth(0).click();
  await expect(details(page)).toContainText('One');
  // Puts the pointer in place beforehand. Pressing, releasing and Enter can then be sent together,
  // without the checks that `click` would make first.
  await titles(page).nth(1).hover();
  // without waiting for the response to the click
  await Promise.all([page.mouse.down(), page.mouse.up(), page.keyboard.press('Enter')]);
  // Eleven characters at 60 ms each take about 660 ms, so the typing is still going on while the
  // details change. None of the characters may be lost or end up in entry One.
  await page.keyboard.type(' and a half', { delay: 60 });
  await page.keyboard.press('Enter');
  await expect(titles(page)).toHaveText(['One', 'Two and a half', 'Three']);
  await expect(details(page)).toContainText('Two and a half');

  // also while a text of the former entry is open
  await field(page, 'Notes').click();
  // Waits until the text can be edited. Keys pressed earlier would go to the list.
  await expect(field(page, 'Notes').locator(':read-write:focus')).toHaveCount(1);
  await page.keyboard.type('Nearly');
  await titles(page).nth(2).hover();
  await Promise.all([page.mouse.down(), page.mouse.up(), page.keyboard.press('Enter')]);
  await page.keyboard.type(' and more', { delay: 60 });
  await page.keyboard.press('Enter');
  await expect(titles(page)).toHaveText(['One', 'Two and a half', 'Three and more']);
  // Back to the entry whose text was open during the switch: “Nearly” must have been saved there,
  // although nothing confirmed it.
  await titles(page).nth(1).click();
  await expect(field(page, 'Notes').locator('.tavrin-control-textfield__preview')).toHaveText('Nearly');
});

test('a click right after a colleague has moved the rows opens none, but one after the user has moved them does', async ({
  page,
  browser,
  service,
}) => {
  const [ada, ben] = [await signUp(service, 'Ada'), await signUp(service, 'Ben')];
  const list = await makeList(ben, { titles: ['One', 'Two', 'Three'] });
  await shareList(ben, list, ada);
  await open(page, ada, list);
  await expect(titles(page)).toHaveText(['One', 'Two', 'Three']);
  /** Clicks on the row in the first place as soon as it has this title, since Playwright may take too long. */
  const clickAsSoonAsFirst = (title: string, at = page) =>
    at.evaluate(async (wanted) => {
      // Measured once, so the point of the click stays the same while the rows move beneath it.
      const place = document.querySelector('.tavrin-grouped-list-entries__row')!.getBoundingClientRect();
      const findFirst = () => document.elementFromPoint(place.left + 100, place.top + 15) as HTMLElement;
      // Looks again in each frame, so the click follows within about a frame of the row's arrival
      // at this point.
      while (!findFirst().closest('[role="row"]')?.textContent?.includes(wanted)) await new Promise(requestAnimationFrame);
      findFirst().dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, detail: 1 }));
    }, title);

  // Left pending on purpose. Awaiting it here would block, since Zero does not exist until the
  // next line has run.
  let clicked = clickAsSoonAsFirst('Zero');
  await makeEntry(ben, list, 'Zero', { sortOrder: 'lowest' });
  await clicked;
  // a card opens in less time
  await page.waitForTimeout(500);
  // A card that has not opened yet counts as hidden too, so this check means something just
  // because of the wait before it.
  await expect(details(page)).toBeHidden();
  // An ordinary click somewhat later opens the same row, so clicks are ignored for a short time
  // and not for good.
  await titles(page).getByText('Zero').click();
  await expect(details(page)).toContainText('Zero');
  await page.keyboard.press('Escape');

  // Ben was the last to change this entry
  clicked = clickAsSoonAsFirst('One');
  // Zero is still selected from the click above. Moving it down brings One to the first place,
  // this time through the user's own action.
  await page.keyboard.press('Alt+ArrowDown');
  await clicked;
  await expect(details(page)).toContainText('One');

  // The role lets visitors without an account move rows, which the rest of the test needs.
  await publish(ben, list, 'listUser');
  const visitor = await browser.newPage();
  await visitor.goto(urlOf(service, 'public') + list.path);
  await titles(visitor).getByText('One').click();
  await expect(details(visitor)).toContainText('One');
  await visitor.keyboard.press('Escape');
  // The rows now begin with One and Zero. The visitor has selected One, so moving it down brings
  // Zero to the top.
  clicked = clickAsSoonAsFirst('Zero', visitor);
  await visitor.keyboard.press('Alt+ArrowDown');
  await clicked;
  await expect(details(visitor)).toContainText('Zero');
  await visitor.close();
});

/** The rows in the middle of the pane. Contains null where no row is rendered. */
const findRow = (page: Page) =>
  page.evaluate(() => {
    const pane = document.querySelector('.tavrin-grouped-list-entries__scroll-container')!.getBoundingClientRect();
    // Takes what is painted at a point a third of the way across. In a pane 700 px high, the three
    // shares below lie 70, 350 and 630 px from its top.
    const at = (share: number) => document.elementFromPoint(pane.left + pane.width / 3, pane.top + pane.height * share);
    return [0.1, 0.5, 0.9].map((share) => at(share)?.closest('.tavrin-grouped-list-entries__row')?.textContent?.trim() ?? null);
  });

test('a list of 10,000 entries opens, scrolls without gaps and can be filtered', async ({ page, service }) => {
  const ada = await signUp(service, 'Ada');
  const list = await makeList(ada, { titles: Array.from({ length: 10_000 }, (_, index) => `Entry ${index + 1}`) });
  await open(page, ada, list);
  await expect(titles(page).first()).toHaveText('Entry 1');

  const pane = page.locator('.tavrin-grouped-list-entries__scroll-container');
  await pane.hover();
  // Twenty turns of 600 px cover 12,000 px, or roughly 315 rows of 38 px, far more than one screen
  // shows.
  for (let turn = 0; turn < 20; turn += 1) {
    await page.mouse.wheel(0, 600);
    // the missing rows must be rendered within one frame
    await page.evaluate(() => new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve))));
    // Read once and not polled: a row that appears any later counts as a gap.
    expect(await findRow(page)).not.toContain(null);
  }
  // Jumps over thousands of rows that have not been scrolled through, so the last ones have to be
  // found without those between.
  await pane.evaluate((element) => element.scrollTo(0, element.scrollHeight));
  await expect(page.getByText('Entry 10000', { exact: true })).toBeVisible();
  expect(await findRow(page)).not.toContain(null);

  // scroll back past the first entries that the jump has loaded, and check the position of every row
  for (let top = 9900; top > 9500; top -= 40) {
    // Rows are 38 px high, so this brings the row with the zero-based index `top` to the upper
    // edge: 9900 stands for Entry 9901.
    await pane.evaluate((element, index) => element.scrollTo(0, index * 38), top);
    // The first sample lies a tenth of the pane further down, which is one or two rows below that
    // edge. For 9900 it must therefore be Entry 9902 or 9903. Rows placed at a wrong offset would
    // show another number.
    await expect.poll(() => findRow(page).then(([first]) => first)).toMatch(new RegExp(`^Entry (${top + 2}|${top + 3})$`));
  }
  await page.getByText('Entry 9530', { exact: true }).click();
  // The position has to count from the start of the whole list, not from the first loaded row. The
  // thousands separator may be missing.
  await expect(details(page)).toContainText(/9,?530 of 10,?000/);
  // Home and End have to reach the ends of the whole list, although the rows there are far from
  // those on the screen.
  await page.keyboard.press('Home');
  await expect(page.getByRole('row', { selected: true })).toHaveText('Entry 1');
  await page.keyboard.press('End');
  await expect(page.getByRole('row', { selected: true })).toHaveText('Entry 10000');
  await page.keyboard.press('Escape');

  await page.locator('tavrin-list-filter-toggle').getByRole('button').click();
  await page.locator('tavrin-filter-terms input').first().fill('Entry 77');
  await expect(titles(page).first()).toHaveText('Entry 77');
  await expect(titles(page).nth(1)).toHaveText('Entry 770');
  // Matches are 77, then 770 to 779 and 7700 to 7799: 1 + 10 + 100 = 111.
  await expect(page.locator('tavrin-list-filter-toggle')).toContainText('111 of 10,000 entries');
});

test.describe('on a phone', () => {
  test.use(phone);

  test('the plus button focuses the line for new entries, and "Cancel" drops what was typed there', async ({ page, service }) => {
    const ada = await signUp(service, 'Ada');
    const list = await makeList(ada, { titles: ['Bread'] });
    await open(page, ada, list);
    await expect(titles(page)).toHaveText(['Bread']);
    // On a phone the line is absent until the plus button asks for it.
    await expect(addLine(page)).toHaveCount(0);
    await page.locator('.tavrin-floating-plus-button').tap();
    await expect(addLine(page)).toBeFocused();
    await page.keyboard.type('Milk');
    await page.keyboard.press('Enter');
    await expect(titles(page)).toHaveText(['Milk', 'Bread']);
    // The line stays open after Milk was saved, so Butter is text that has not been saved when
    // Cancel is tapped.
    await page.keyboard.type('Butter');
    await page.getByRole('button', { name: 'Cancel' }).tap();
    await expect(addLine(page)).toHaveCount(0);
    // After a reload, a draft that had merely been hidden would show up again.
    await page.reload();
    await expect(titles(page)).toHaveText(['Milk', 'Bread']);
    await expect(addLine(page)).toHaveCount(0);
  });

  test('the plus button also focuses that line if it is tapped while the entries are loading', async ({ page, service }) => {
    const ada = await signUp(service, 'Ada');
    const list = await makeList(ada, { titles: ['Bread'] });
    await signIn(page, ada);
    // Set after the sign-in, which may load entries too, and before the list opens, so that its
    // entries are the ones held back.
    const loading = await holdLoads(page, 'GLOBAL_ENTRIES');
    await page.goto(list.path);
    await page.locator('.tavrin-floating-plus-button').tap();
    // The button is gone, so the tap has been accepted, yet the line cannot appear before the
    // entries do. The wish to focus it has to outlast the loading.
    await expect(page.locator('.tavrin-floating-plus-button')).toHaveCount(0);
    await expect(addLine(page)).toHaveCount(0);
    await loading.release();
    await expect(addLine(page)).toBeFocused();
    await page.keyboard.type('Milk');
    await page.keyboard.press('Enter');
    await expect(titles(page)).toHaveText(['Milk', 'Bread']);
  });

  test('a long name of the view leaves room for the filter and the members', async ({ page, service }) => {
    const ada = await signUp(service, 'Ada');
    const list = await makeList(ada);
    await openAs(page, ada, await makeView(ada, list, viewTypes.LIST, 'Everything that the exhibition needs before winter'));
    // A ratio of 1 demands that the whole button is visible. One pushed partly over the edge by
    // the long name would fail.
    await expect(page.locator('tavrin-list-filter-toggle button').first()).toBeInViewport({ ratio: 1 });
    await expect(page.locator('tavrin-list-users-dialog-toggle button')).toBeInViewport({ ratio: 1 });
  });

  test('a card that is held to drag it keeps its look', async ({ page, service }) => {
    const ada = await signUp(service, 'Ada');
    const list = await makeList(ada);
    const notes = await makeField(ada, list, 'Notes', 'Textfield');
    const due = await makeField(ada, list, 'Due', 'Date');
    const more = {
      [`${notes.uuid}_text`]: 'Wholemeal, from the baker',
      [`${due.uuid}_date`]: '2031-05-05',
      [`${due.uuid}_hasTime`]: false,
    };
    await makeEntry(ada, list, 'Bread', more);
    await open(page, ada, list);
    // Measured before the touch, as the size that the dragged copy has to match.
    const card = await titles(page).boundingBox();
    // `tap` lifts the finger at once. Holding it down takes raw touch events, which are sent
    // through the DevTools protocol and so need Chromium.
    const session = await page.context().newCDPSession(page);
    const finger = { x: card!.x + 10, y: card!.y + 10 };
    await session.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [finger] });
    const copy = page.locator('.gu-mirror .tavrin-badge-heading');
    // The copy appears only after the card has been held for a while, hence the polling. Until
    // then the width is undefined and does not match. A precision of 0 allows a difference of less
    // than half a pixel.
    await expect.poll(async () => (await copy.boundingBox())?.width).toBeCloseTo(card!.width, 0);
    await session.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
  });
});
