import { listViewModi } from '../../src/shared/constants/views';
import { makeField, makeView } from '../../tests/fixtures/lists';
import { ask } from '../../tests/fixtures/service';
import type { ViewBenchmark } from '../frame/types';

const CHILDREN_PER_NODE = 6;

export default {
  async prepare(user, filledList) {
    const list = { ...filledList, titleKey: '' };
    const field = await makeField(user, list, 'Tree', 'Subentries');
    const entries: { uuid: string }[] = await ask(user, 'POST', `lists/${list.id}/entries/filter`, { skip: 0, limit: 1000 });
    // Build the tree level by level: the first entries are children of the root, and each entry gets the next free ones as children.
    for (const [index, { uuid }] of entries.entries()) {
      const children = entries.slice((index + 1) * CHILDREN_PER_NODE, (index + 2) * CHILDREN_PER_NODE).map((child) => child.uuid);
      if (children.length === 0) break;
      const values = { [`${field.uuid}_references`]: children, ...(index < CHILDREN_PER_NODE && { [`${field.uuid}_connected`]: true }) };
      await ask(user, 'PUT', `lists/${list.id}/entries/${uuid}`, values);
    }
    return makeView(user, list, listViewModi.MINDMAP_V2, 'Mind map', { subentriesElementShortId: field.shortId });
  },
  largeSize: 1000,
  scroller: '.tavrin-mindmap-view-v2__scroller',
  item: '.tavrin-mindmap-view-v2__node > .tavrin-badge',
  isDraggable: true,
  async typeTitle(page, title) {
    // Near the edge, the map would scroll to the button, away from under the pointer that makes it appear.
    await page.getByRole('button', { name: 'Add a branch' }).dispatchEvent('click');
    await page.locator('.tavrin-mindmap-view-v2__node :read-write').waitFor();
    await page.keyboard.insertText(title);
  },
} satisfies ViewBenchmark;
