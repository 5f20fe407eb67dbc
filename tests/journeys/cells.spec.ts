import type { Page } from '@playwright/test';
import { dateFormats, decimalFormats } from '../../src/shared/constants/formats';
import { listViewModi } from '../../src/shared/constants/views';
import { openDialogs } from '../fixtures/dialogs';
import { expect, test } from '../fixtures/journey';
import { makeEntry, makeField, makeList, makeView } from '../fixtures/lists';
import { openAs } from '../fixtures/screens';
import { ask, signUp } from '../fixtures/service';

test.use({ viewport: { width: 1800, height: 800 }, permissions: ['clipboard-read', 'clipboard-write'] });

const formats = {
  point: { decimalFormat: decimalFormats.DECIMAL_POINT, dateFormat: dateFormats.MDY_SLASH },
  comma: { decimalFormat: decimalFormats.DECIMAL_COMMA, dateFormat: dateFormats.DMY_DOT },
};

/**
 * What is typed and what is stored for it, for three values of each field. The second one is typed with a superfluous letter. "old" is in the
 * cells before.
 */
const written = {
  Number: { part: 'number', typed: ['12.5', '125', '7'], stored: [12.5, 125, 7], old: 10, commas: true },
  Link: { part: 'link', typed: ['a.de', 'b.de', 'c.de/?d=e&f'], stored: ['a.de', 'b.de', 'c.de/?d=e&f'], old: 'old.de' },
  Date: {
    part: 'date',
    typed: ['25/12/2027', '12/31/2028', '2029-01-30'],
    stored: ['2027-12-25', '2028-12-31', '2029-01-30'],
    old: '2031-03-04',
  },
  Textfield: { part: 'text', typed: ['R&D', 'a < b', '=5+3'], stored: ['R&D', 'a < b', '=5+3'], old: 'old' },
};

/** Types the text, in which keys such as {Enter} are pressed. */
async function play(page: Page, keys: string, delay: number) {
  for (const part of keys.split(/(\{[^}]+\})/).filter(Boolean)) {
    if (part.startsWith('{')) await page.keyboard.press(part.slice(1, -1));
    else await page.keyboard.type(part, { delay });
    if (delay) await page.waitForTimeout(delay);
  }
}

for (const [grid, format, delay] of [
  ['table', 'point', 0],
  ['table', 'comma', 60],
  ['timeline', 'comma', 0],
  ['timeline', 'point', 60],
] as const)
  test(`what is typed stands where it was typed: ${grid}, decimal ${format}, ${delay} ms a key`, async ({ page, service }) => {
    const ada = await signUp(service);
    await ask(ada, 'PUT', 'users/me/settings', formats[format]);
    const list = await makeList(ada);
    const { uuid: childListUUID } = await ask(ada, 'GET', `lists/${list.id}`);
    const tree = await makeField(ada, list, 'Steps', 'Subentries', { childListUUID });
    await makeField(ada, list, 'After', 'Dependencies', { childListUUID });
    const fields = Object.entries(written).map(async ([name, { part }]) => {
      const { uuid } = await makeField(ada, list, name, name);
      return [name, { uuid, key: `${uuid}_${part}` }] as const;
    });
    const columns = Object.fromEntries(await Promise.all(fields)) as Record<string, { uuid: string; key: string }>;
    const old = Object.entries(written).map(([name, field]) => [columns[name].key, field.old]);
    const entries: { id: number }[] = [];
    for (let row = 1; row <= 8; row++) {
      const place = { [`${tree.uuid}_connected`]: true, [`${tree.uuid}_sortOrder`]: row };
      entries.push(await makeEntry(ada, list, `Entry ${row}`, { ...place, ...Object.fromEntries(old) }));
    }
    const settings = Object.fromEntries(Object.values(columns).map(({ uuid }) => [uuid, { isHidden: false }]));
    await openAs(page, ada, await makeView(ada, list, grid === 'table' ? listViewModi.TABLE : listViewModi.GANTT, 'Sheet', settings));

    for (const [name, field] of Object.entries(written)) {
      const { uuid, key } = columns[name];
      const [first, second, third] = field.typed.map((text) => ('commas' in field && format === 'comma' ? text.replace('.', ',') : text));
      const cells = page.locator(`[role="gridcell"][list-element-uuid="${uuid}"]`);
      await cells.first().click();
      await expect(page.locator('input:focus, [contenteditable]:focus')).toHaveCount(1);
      await page.keyboard.press('Escape');
      await expect(openDialogs(page)).toHaveCount(0);
      await page.evaluate((text) => navigator.clipboard.writeText(text), third);
      await play(page, `${first}{Enter}${second}1{Backspace}{Enter}{Control+v}{ArrowDown}{Control+v}{ArrowDown}`, delay);
      await play(page, `{Delete}{ArrowDown}{Backspace}{ArrowDown}${first}{Control+z}{Escape}{ArrowDown}${second}{Tab}`, delay);

      const [one, two, three] = field.stored;
      const read = async () =>
        Promise.all(entries.map(async ({ id }) => (await ask(ada, 'GET', `lists/${list.id}/entries/${id}`))[key] || null));
      await expect.poll(read, { message: name }).toEqual([one, two, three, three, null, null, field.old, two]);
      await expect(openDialogs(page)).toHaveCount(0);
    }
  });
