import type { Page } from '@playwright/test';
import type { AppType } from '../../src/shared/records';
import type { FilledList } from '../../tests/fixtures/filledList';
import type { TestUser } from '../../tests/fixtures/service';

/** Describes a view for the benchmarks. Each file in `bench/views/` has one as its default export. */
export interface ViewBenchmark {
  /** Creates the view in a list with ten filled fields, and returns its URL. */
  prepare(user: TestUser, list: FilledList): Promise<string> | string;
  /** Set for a view that exists only in one edition and needs its own kind of list. The details of its entries are not measured. */
  edition?: { appType: AppType; makeList(user: TestUser, size: number): Promise<FilledList> };
  /** The large size, if it is less than 50,000 entries. The small size is then a tenth of it. */
  largeSize?: number;
  /** Returns the date of the entry at that index. By default, there are about five per day around today. */
  getDueDay?(index: number): string;
  /** Selectors of the scrolling element, and of an entry in it that shows its title. */
  scroller: string;
  item: string;
  /** The parent element of the items, if these are in normal flow. Static copies of them are used for comparison. */
  rows?: string;
  /** True if the last entry is at the end of the scrolling element. */
  endsWithLastEntry?: boolean;
  isDraggable?: boolean;
  /** True if items can only be moved along a time axis. */
  dragsSideways?: boolean;
  /** True for a grid without native scrolling. */
  scrollsByWheel?: boolean;
  /** The selector of the element that opens an entry, if a click on the item does not. */
  opener?: string;
  /** Types a title that is shown after pressing Enter. */
  typeTitle?(page: Page, title: string): Promise<void>;
}
