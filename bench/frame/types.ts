import type { Page } from '@playwright/test';
import type { AppType } from '../../src/shared/records';
import type { FilledList } from '../../tests/fixtures/filledList';
import type { TestUser } from '../../tests/fixtures/service';

/** What the benchmark frame must know of a view. Each file in `bench/views/` exports one as its default. */
export interface ViewBenchmark {
  /** Creates the view in a list with ten filled fields, and returns its URL. */
  prepare(user: TestUser, list: FilledList): Promise<string> | string;
  /** For a view that only one edition shows, in a list of its own kind. Its entries have no details to open. */
  edition?: { appType: AppType; makeList(user: TestUser, size: number): Promise<FilledList> };
  /** The large size, where it is less than 50,000 entries. The small size is then a tenth of it. */
  largeSize?: number;
  /** The day in the date field of the entry at that index, where about five a day around today will not do. */
  getDueDay?(index: number): string;
  /** Selectors: the element that scrolls, and one entry in it, which shows the entry's title. */
  scroller: string;
  item: string;
  /** Where the items stand in normal flow below each other: their parent. Copies of them are the static page to compare with. */
  rows?: string;
  /** Whether the last entry stands at the end of the scroller. */
  endsWithLastEntry?: boolean;
  isDraggable?: boolean;
  /** For items that only move along a time axis. */
  dragsSideways?: boolean;
  /** For a grid that does not scroll natively. */
  scrollsByWheel?: boolean;
  /** Selector of what opens an entry, where a click on the item does not. */
  opener?: string;
  /** Types a title that Enter will put on the screen. */
  typeTitle?(page: Page, title: string): Promise<void>;
}
