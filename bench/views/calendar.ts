import { randomUUID } from 'node:crypto';
import { ask } from '../../tests/fixtures/service';
import type { ViewBenchmark } from '../frame/types';

export default {
  async prepare(user, list) {
    const month = { uuid: randomUUID(), name: 'Month', type: 2, settings: { view: 'month' }, isPublic: true };
    const view = await ask(user, 'POST', `users/me/lists/${list.id}/views`, month);
    return `${list.path}?v=${view.shortId}`;
  },
  largeSize: 1000,
  // all entries are within four weeks from today
  getDueDay: (index) => new Date(Date.now() + (index % 28) * 86_400_000).toISOString().slice(0, 10),
  scroller: '.tavrin-calendar-month__scroll-container',
  item: '.tavrin-calendar-event',
  isDraggable: true,
} satisfies ViewBenchmark;
