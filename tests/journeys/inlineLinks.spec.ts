/*
 * Inserts links to an entry, a list, an uploaded file and an embedded page into a text field, and
 * checks both the rendered text and the stored value. The link helper opens the menu for one kind
 * of target, and the test then picks the target there. Between the steps it waits until no
 * dropdown is left, as the next locator would otherwise hit the old menu.
 */
import { expectAccessible } from '../fixtures/accessibility';
import { topDialog } from '../fixtures/dialogs';
import { expect, test } from '../fixtures/journey';
import { makeEntry, makeField, makeList } from '../fixtures/lists';
import { field, openAs } from '../fixtures/screens';
import { ask, signUp } from '../fixtures/service';

const pixel = Buffer.from('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==', 'base64');

// Runs the same steps for both storage formats, so the expectations below have to hold for HTML
// and Markdown alike.
for (const textType of ['html', 'markdown']) {
  test(`links an entry, a list, an uploaded image and a page in ${textType}`, async ({ page, service }) => {
    const ada = await signUp(service);
    const list = await makeList(ada);
    const notes = await makeField(ada, list, 'Notes', 'Textfield');
    await makeField(ada, list, 'Attachments', 'Files');
    // The title contains characters with a meaning in Markdown and in HTML. The link has to show
    // them unchanged.
    const other = await makeEntry(ada, list, 'Varnish [matt] & <b>oil</b>');
    const entry = await makeEntry(ada, list, 'Shelf', { [`${notes.uuid}_text`]: 'See', [`${notes.uuid}_textType`]: textType });
    await openAs(page, ada, `/i/${list.shortId}/${entry.shortId}`);
    const text = field(page, 'Notes');
    const menu = topDialog(page);
    const expectNoMenu = () => expect(page.locator('.tavrin-ui-dialog-window--dropdown')).toHaveCount(0);
    async function link(kind: string) {
      await expectNoMenu();
      await page.getByTitle('Link inside the app').click();
      await menu.getByRole('button', { name: kind }).click();
    }

    await text.getByText('See').click();
    await link('An entry');
    await menu.locator('input').fill('Varnish');
    await menu.getByText('Varnish').first().click();
    await link('A list');
    await menu.getByText('Errands').last().click();
    await link('A file');
    await expect(menu).toContainText('This entry has no files');
    await expectAccessible(page);
    await menu.getByRole('button', { name: 'Add files' }).click();
    await menu.locator('input[type="file"]').first().setInputFiles({ name: 'dot.png', mimeType: 'image/png', buffer: pixel });
    await expectNoMenu();
    await page.getByTitle('Embed a page').click();
    await menu.getByRole('textbox').first().fill('example.org/plan');
    await page.keyboard.press('Enter');
    await expectNoMenu();
    await page.getByText('Comments').click();

    await expect(text.locator('.tavrin-badge-heading')).toHaveText('Varnish [matt] & <b>oil</b>');
    await expect(text).toContainText('Errands');
    // The uploaded image is one pixel wide. A natural width of 1 shows that it was really loaded,
    // as a broken image would report 0.
    await expect(text.locator('img[alt="dot.png"]')).toHaveJSProperty('naturalWidth', 1);
    // Saving takes a moment, so the stored text is polled. The pattern requires the four targets
    // in the order of insertion, and its s flag lets the dots cross line breaks.
    await expect
      .poll(async () => (await ask(ada, 'GET', `lists/${list.id}/entries/${entry.id}`))[`${notes.uuid}_text`])
      .toMatch(
        new RegExp(
          `See.*/i/${list.shortId}/${other.shortId}.*/c/${list.shortId}.*/files/[a-zA-Z]\\w{9}\\b.*https?://example.org/plan`,
          's',
        ),
      );

    await text.getByTitle('Edit in a large window').click();
    await expect(page.locator('.tavrin-rich-text-dialog')).toContainText('See');
    await expectAccessible(page);
  });
}
