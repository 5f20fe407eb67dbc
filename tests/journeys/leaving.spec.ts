import { randomUUID } from 'node:crypto';
import { expect, test } from '../fixtures/journey';
import { makeList } from '../fixtures/lists';
import { addLine, field, signIn, titles } from '../fixtures/screens';
import { ask, signUp } from '../fixtures/service';

test('what is half typed survives a reload', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeList(ada, { titles: ['Boiler'] });
  const [textfield] = await ask(ada, 'GET', 'elementcategories');
  await ask(ada, 'POST', `lists/${list.id}/elements`, { uuid: randomUUID(), name: 'Notes', elementcategory: textfield.id });
  await signIn(page, ada);
  await page.goto(list.path);

  await addLine(page).click();
  await page.keyboard.type('Pressure ga');
  await titles(page).first().click();
  await field(page, 'Notes').locator('.tavrin-control').click();
  await expect(field(page, 'Notes').getByRole('textbox')).toBeFocused();
  await page.keyboard.type('Serviced in Ma');
  await page.reload();
  await expect(field(page, 'Notes')).toContainText('Serviced in Ma');
  await expect(addLine(page)).toHaveText('Pressure ga');
  await addLine(page).click();
  await page.keyboard.type('uge');
  await page.keyboard.press('Enter');
  await expect(titles(page)).toHaveText(['Pressure gauge', 'Boiler']);
});
