/*
 * Journeys through the view that shows a list's files as tiles, starting from an empty list. Files
 * are uploaded through the page from in-memory buffers, and checks mostly read the tile names in
 * their displayed order. The second journey makes the service refuse an upload and follows the
 * file through a reload until a retry succeeds.
 */
import { listViewModi } from '../../src/shared/constants/views';
import { expectAccessible } from '../fixtures/accessibility';
import { topDialog } from '../fixtures/dialogs';
import { expect, test } from '../fixtures/journey';
import { makeList, makeView } from '../fixtures/lists';
import { openAs } from '../fixtures/screens';
import { disturb, signUp } from '../fixtures/service';

const picture = '<svg xmlns="http://www.w3.org/2000/svg" width="90" height="60"><circle cx="45" cy="30" r="30" fill="teal"/></svg>';
/**
 * Builds the in-memory form that setInputFiles accepts, so no file is needed on disk.
 */
const file = (name: string, mimeType: string, content: string) => ({ name, mimeType, buffer: Buffer.from(content) });

test.use({ viewport: { width: 1440, height: 900 } });

test('uploads, sorts, groups, searches and previews files', async ({ page, service }) => {
  const user = await signUp(service);
  const list = await makeList(user);
  await openAs(page, user, await makeView(user, list, listViewModi.FILES, 'Files'));
  await expect(page.getByText('No files found')).toBeVisible();
  const names = page.locator('.tavrin-file-tile__name');
  // Waits until no dialog is left, so the next click or check does not meet a menu that is still
  // closing.
  const choose = async (button: string, option: string) => {
    await page.getByRole('button', { name: button }).click();
    await topDialog(page).getByText(option, { exact: true }).click();
    await expect(page.getByRole('dialog')).toHaveCount(0);
  };

  // The name contains an image tag. Further down, the tiles must contain no img element, which
  // shows that the name was rendered as text.
  const hostile = 'a <img src=x onerror=alert(1)> with a very long name.txt';
  await page.getByRole('button', { name: 'Upload files' }).click();
  await page
    .locator('.tavrin-ui-files-select__file-row input')
    .setInputFiles([
      file('notes.txt', 'text/plain', 'Salt and sail'),
      file('circle.svg', 'image/svg+xml', picture),
      file(hostile, 'text/plain', 'x'),
    ]);
  await expect(names).toHaveCount(3);
  await expect(page.getByRole('dialog')).toHaveCount(0);
  await choose('Sorted by', 'Name');
  await expect(names).toHaveText([/^\s*a .*name\.txt/, 'circle.svg', 'notes.txt']);
  await expect(names.locator('img')).toHaveCount(0);
  await choose('Not grouped', 'Type');
  await expect(page.locator('.tavrin-generic-files-view__title-row')).toHaveText(['Images', 'Other']);
  await expect(page.locator('tavrin-list-filter-toggle')).toBeHidden();
  await expectAccessible(page);

  await page.reload();
  // Sorting and grouping must both survive the reload. By name alone the long name would come
  // first, but circle.svg leads because Images stands before Other.
  await expect(names).toHaveText(['circle.svg', /name\.txt/, 'notes.txt']);
  await page.getByRole('searchbox', { name: 'Find a file' }).fill('note');
  await expect(names).toHaveText(['notes.txt']);
  await names.click();
  await expect(page.locator('.tavrin-file-preview-dialog__content')).toHaveText('Salt and sail');
});

test('a refused upload is kept until the user retries it', async ({ page, service }) => {
  const owner = await signUp(service);
  const list = await makeList(owner);
  // The refusal is set up before the upload, so the first attempt is bound to meet it.
  await disturb(service, [{ request: `POST /api/v1/lists/${list.id}/files`, kind: 'refuse', error: 'BAD_REQUEST' }]);
  await openAs(page, owner, await makeView(owner, list, listViewModi.FILES, 'Files'));
  await page.getByRole('button', { name: 'Upload files' }).click();
  await page.locator('.tavrin-ui-files-select__file-row input').setInputFiles(file('notes.txt', 'text/plain', 'Salt and sail'));
  const refusal = page.getByRole('alertdialog', { name: 'A change could not be saved' });
  await expect(refusal).toContainText('“notes.txt” could not be uploaded.');

  await disturb(service, []);
  await page.reload();
  // The service is reachable again, yet the file is still absent: reloading alone must not send
  // it. The refusal dialog has to outlast the reload too, because its button starts the retry.
  await expect(page.getByText('No files found')).toBeVisible();
  await refusal.getByRole('button', { name: 'Try again' }).click();
  // The file is not chosen again, so the retry has to work from what the browser kept.
  await expect(page.locator('.tavrin-file-tile__name')).toHaveText('notes.txt');
});
