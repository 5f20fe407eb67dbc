import { randomUUID } from 'node:crypto';
import { ask } from '../../tests/fixtures/service';
import type { ViewBenchmark } from '../frame/types';

const COLUMN_COUNT = 20;
const PAGE_SIZE = 1000;

export default {
  async prepare(user, list) {
    const { fields } = list;
    const path = `lists/${list.id}`;
    const predefinedCategories = Array.from({ length: COLUMN_COUNT }, (_, index) => ({
      uuid: randomUUID(),
      name: `Room ${index + 1}`,
      colorHex: '#3a6ea5',
    }));
    const uuid = randomUUID();
    const elementcategory = Reflect.get(fields.Stage, 'elementcategory');
    await ask(user, 'POST', `${path}/elements`, { uuid, name: 'Room', elementcategory, elementData: { predefinedCategories } });
    const room = (await ask(user, 'GET', `${path}/elements`)).find((element: { uuid: string }) => element.uuid === uuid);

    for (let skip = 0, count = PAGE_SIZE; count === PAGE_SIZE; skip += PAGE_SIZE) {
      const entries: { uuid: string }[] = await ask(user, 'POST', `${path}/entries/filter`, { skip, limit: PAGE_SIZE });
      count = entries.length;
      for (const [index, entry] of entries.entries()) {
        const { id } = room.elementData.predefinedCategories[index % COLUMN_COUNT];
        await ask(user, 'PUT', `${path}/entries/${entry.uuid}`, { [`${uuid}_categories`]: [id] });
      }
    }
    const settings = { sortByX: room.shortId, aggregateBy: 'COUNT' };
    const view = await ask(user, 'POST', `users/me/${path}/views`, {
      uuid: randomUUID(),
      type: 3,
      name: 'Board',
      isPublic: true,
      settings,
    });
    return `${list.path}?v=${view.shortId}`;
  },
  largeSize: 10_000,
  scroller: '.tavrin-kanban-view__list-entries-scroll-container',
  item: '.tavrin-kanban-view__entry',
  scrollsByWheel: true,
  isDraggable: true,
  /** Adds the card at the top. A card at the bottom would scroll the column to its end, and leave nothing to scroll. */
  async typeTitle(page, title) {
    await page.getByTitle('Add at the top').first().click();
    await page.keyboard.insertText(title);
  },
} satisfies ViewBenchmark;
