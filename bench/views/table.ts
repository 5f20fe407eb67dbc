import { randomUUID } from 'node:crypto';
import { listViewModi } from '../../src/shared/constants/views';
import { makeField } from '../../tests/fixtures/lists';
import { ask } from '../../tests/fixtures/service';
import type { ViewBenchmark } from '../frame/types';

export default {
  /** Uses thirty fields, of which the first ten are filled. */
  async prepare(user, list) {
    for (let index = 1; index <= 20; index += 1) {
      await makeField(user, list, `Field ${index}`, index % 2 ? 'Number' : 'Textfield');
    }
    const view = await ask(user, 'POST', `users/me/lists/${list.id}/views`, { uuid: randomUUID(), type: listViewModi.TABLE });
    return `${list.path}?v=${view.shortId}`;
  },
  scroller: '.tavrin-collection-body-container',
  item: '.tavrin-table-view-canvas > .tavrin-collection-row-container--data',
  opener: '.tavrin-collection-details',
  scrollsByWheel: true,
  endsWithLastEntry: true,
  async typeTitle(page, title) {
    await page.locator('.tavrin-collection-control-primary').nth(2).click();
    await page.getByRole('grid').getByRole('textbox').fill(title);
  },
} satisfies ViewBenchmark;
