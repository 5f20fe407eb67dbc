import { listViewModi } from '../../src/shared/constants/views';
import { makeField, makeView } from '../../tests/fixtures/lists';
import { ask } from '../../tests/fixtures/service';
import type { ViewBenchmark } from '../frame/types';

/** The size of a top-level entry including its children. */
const BRANCH_SIZE = 100;

export default {
  async prepare(user, filledList) {
    const list = { ...filledList, titleKey: '' };
    const path = `lists/${list.id}`;
    const { uuid: childListUUID } = await ask(user, 'GET', path);
    const tree = await makeField(user, list, 'Tree', 'Subentries', { childListUUID });
    const links = await makeField(user, list, 'After', 'Dependencies', { childListUUID });
    for (let skip = 0; ; skip += BRANCH_SIZE) {
      const page: { uuid: string }[] = await ask(user, 'POST', `${path}/entries/filter`, { skip, limit: BRANCH_SIZE });
      const uuids = page.map(({ uuid }) => uuid);
      const [root, ...children] = uuids;
      if (!root) break;
      const values = { [`${tree.uuid}_connected`]: true, [`${tree.uuid}_sortOrder`]: skip + 1, [`${tree.uuid}_references`]: children };
      await ask(user, 'PUT', `${path}/entries/${root}`, values);
      // two of every five entries depend on the previous one
      for (const [index, uuid] of uuids.entries()) {
        if (index % 5 >= 3) await ask(user, 'PUT', `${path}/entries/${uuid}`, { [`${links.uuid}_references`]: [uuids[index - 1]] });
      }
    }
    return makeView(user, list, listViewModi.GANTT, 'Timeline');
  },
  largeSize: 5000,
  // all bars are within the days that are visible at first
  getDueDay: (index) => new Date(Date.now() + ((index % 9) - 4) * 86_400_000).toISOString().slice(0, 10),
  scroller: '.tavrin-gantt-view__scroller',
  item: '.tavrin-gantt-view__badge-container',
  endsWithLastEntry: true,
  isDraggable: true,
  dragsSideways: true,
  async typeTitle(page, title) {
    await page
      .getByRole('row')
      .nth(3)
      .locator('.tavrin-gantt-view__column')
      .first()
      .click({ position: { x: 320, y: 16 } });
    await page.locator('.tavrin-gantt-view__rows').getByRole('textbox').fill(title);
  },
} satisfies ViewBenchmark;
