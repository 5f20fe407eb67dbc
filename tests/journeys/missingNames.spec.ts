/*
 * Checks in a table with two rows that typed names without a match stay visible as not saved, even
 * after a reload, and that settling such a name in one cell settles it in the other row too. Both
 * rows get the same texts by keyboard. Then just the first cell of each field is opened: a person
 * is chosen for Team, a category is created for Label and a list entry for Goods.
 */
import { randomUUID } from 'node:crypto';
import { listViewModi } from '../../src/shared/constants/views';
import { topDialog } from '../fixtures/dialogs';
import { expect, test } from '../fixtures/journey';
import { makeField, makeList, makeView, shareList } from '../fixtures/lists';
import { openAs } from '../fixtures/screens';
import { ask, signUp } from '../fixtures/service';

test.use({ viewport: { width: 1800, height: 800 } });

test('what is chosen or created for a mistyped name goes to all cells with this name', async ({ page, service }) => {
  const [ada, ben] = [await signUp(service, 'Ada'), await signUp(service, 'Ben')];
  const list = await makeList(ada, { titles: ['One', 'Two'] });
  const { uuid: childListUUID } = await ask(ada, 'GET', `lists/${(await makeList(ada, { name: 'Goods', titles: ['Lamp'] })).id}`);
  await shareList(ada, list, ben);
  const predefinedCategories = [{ uuid: randomUUID(), name: 'Paid', colorHex: '#8a5aa8' }];
  const team = await makeField(ada, list, 'Team', 'Persons', { multiple: true });
  const label = await makeField(ada, list, 'Label', 'Categories', { predefinedCategories });
  const goods = await makeField(ada, list, 'Goods', 'References', { childListUUID, allowSearch: true, allowCreation: true });
  await openAs(page, ada, await makeView(ada, list, listViewModi.TABLE, 'Table'));

  const cells = ({ uuid }: { uuid: string }) => page.locator(`[role="gridcell"][list-element-uuid="${uuid}"]`);
  await expect(cells(goods)).toHaveCount(2);
  await page.getByRole('grid').focus();
  await page.keyboard.press('ArrowUp');
  // Tab leads from the last column to the next row
  const keys = ['Tab', 'Tab', 'Tab', 'Tab', 'Tab', 'Tab', 'Tab', 'ArrowUp'];
  for (const [index, names] of ['', 'Bem, Ada', 'Open', 'Lamp, Sofa', '', 'Bem, Ada', 'Open', 'Lamp, Sofa'].entries()) {
    // Index 1 types into Team, 2 into Label and 3 into Goods, and 5 to 7 do the same in the second
    // row. The key pressed after each text leaves the cell, which ends its editing.
    await page.keyboard.type(names);
    await page.keyboard.press(keys[index]);
  }
  const areIn = async (field: { uuid: string }, text: string) => {
    // The array demands exactly two cells with this text, so the second row must have changed
    // although it was never opened.
    await expect(cells(field)).toHaveText([text, text]);
    await expect(cells(field).getByTitle('Not saved')).toHaveCount(0);
  };
  // Ada and Lamp exist and are matched at once, which leaves three names per row, listed row by
  // row.
  await expect(page.getByTitle('Not saved')).toHaveText(['Bem', 'Open', 'Sofa', 'Bem', 'Open', 'Sofa']);
  await page.reload();
  await expect(page.getByTitle('Not saved')).toHaveText(['Bem', 'Open', 'Sofa', 'Bem', 'Open', 'Sofa']);

  const search = topDialog(page).getByRole('textbox');
  await cells(team).first().click();
  await expect(search).toHaveValue('Bem');
  await search.fill('Ben');
  await page.keyboard.press('Enter');
  await areIn(team, 'AAdaBBen');
  await page.keyboard.press('Escape');
  await page.keyboard.press('Escape');

  await cells(label).first().click();
  await expect(search).toHaveValue('Open');
  await page.keyboard.press('Enter');
  await expect(topDialog(page)).toContainText('Open');
  await page.keyboard.press('Enter');
  await areIn(label, 'Open');

  await cells(goods).first().click();
  await expect(search).toHaveValue('Sofa');
  await topDialog(page).getByText('New entry “Sofa”').click();
  await areIn(goods, 'LampSofa');
});
