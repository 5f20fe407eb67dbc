import { listViewModi } from '../../src/shared/constants/views';
import { makeField, makeView } from '../../tests/fixtures/lists';
import { addLine } from '../../tests/fixtures/screens';
import { ask } from '../../tests/fixtures/service';
import type { ViewBenchmark } from '../frame/types';

/** The size of a top-level entry including its children. */
const BRANCH_SIZE = 200;

export default {
  async prepare(user, filledList) {
    const list = { ...filledList, titleKey: '' };
    const field = await makeField(user, list, 'Tree', 'Subentries');
    for (let skip = 0; ; skip += BRANCH_SIZE) {
      const page: { uuid: string }[] = await ask(user, 'POST', `lists/${list.id}/entries/filter`, { skip, limit: BRANCH_SIZE });
      const [root, ...children] = page.map(({ uuid }) => uuid);
      if (!root) break;
      const values = { [`${field.uuid}_connected`]: true, [`${field.uuid}_sortOrder`]: skip + 1, [`${field.uuid}_references`]: children };
      await ask(user, 'PUT', `lists/${list.id}/entries/${root}`, values);
    }
    return makeView(user, list, listViewModi.HIERARCHY, 'Hierarchy', { subentriesElementShortId: field.shortId });
  },
  largeSize: 10_000,
  scroller: '.tavrin-hierarchy-view__scroller',
  item: '.tavrin-hierarchy-view-item',
  scrollsByWheel: true,
  isDraggable: true,
  async typeTitle(page, title) {
    await addLine(page).last().click();
    await page.keyboard.insertText(title);
  },
} satisfies ViewBenchmark;
