import { addLine } from '../../tests/fixtures/screens';
import type { ViewBenchmark } from '../frame/types';

export default {
  prepare: (_user, list) => list.path,
  scroller: '.tavrin-grouped-list-entries__scroll-container',
  item: '.tavrin-grouped-list-entries__row',
  rows: '.tavrin-grouped-list-entries__rows',
  endsWithLastEntry: true,
  isDraggable: true,
  async typeTitle(page, title) {
    await addLine(page).click();
    await page.keyboard.insertText(title);
  },
} satisfies ViewBenchmark;
