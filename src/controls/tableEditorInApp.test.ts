import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { startApp } from '../../tests/fixtures/app';

const app = await startApp();

test('a Markdown table can be edited in the grid, and is converted back to Markdown', async () => {
  const { TavrinTableEditorService } = await app.get('tavrinLazyLoad').load('tavrin.dialogs', ['TavrinTableEditorService']);
  const edited = TavrinTableEditorService.modifyMarkdownTable({ markdownTable: '|A|B|\n|---|--:|\n|1<br>2| |' });
  await page.getByLabelText('Row 2, column 2').fill('x | y');
  await page
    .getByRole('dialog')
    .getByRole('button', { name: /^(Save|Done|OK)$/ })
    .click();
  expect(await edited).toBe('| A | B |\n| --- | ---: |\n| 1<br>2 | x &#124; y |');
});
