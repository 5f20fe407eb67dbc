import { inDigest } from '../../binding/digest';
import { printingEvent } from '../../binding/directives/observeSize';
import { inject } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import { runBlock } from '../../framework/runBlocks';

const getScrolled = (page: Element) =>
  [...page.querySelectorAll('*')].flatMap((element) => {
    const { scrollLeft: left, scrollTop: top } = element;
    return left || top ? [{ element, left, top }] : [];
  });

/** The parts of tables, timelines, hierarchies and galleries that scroll. */
const scrollers =
  '.tavrin-table-view > .virtual-scroller-container, .tavrin-gantt-view__scroller, .tavrin-hierarchy-view__scroller, .tavrin-badge-view__scroller';
/** The button that loads further entries of a gallery. */
const showMore = '.tavrin-badge-view__more';

/**
 * Prepares the page for paper, whose size browsers do not tell. Views that place their content by pixels keep the width that they have on
 * the screen, and are scaled. Before that, views that only draw what is visible draw as much as the longest sheet shows, and lists all
 * loaded entries.
 */
runBlock(
  'tavrin.ui',
  'printing',
  inject(['$rootScope', 'VirtualScroller'], ($rootScope, VirtualScroller) => {
    const root = document.documentElement;
    let scrolled: ReturnType<typeof getScrolled> = [];
    let grids: { grid: JQuery; left: number; top: number }[] = [];
    const restore = () => {
      for (const { element, left, top } of scrolled) element.scrollTo({ left, top, behavior: 'instant' });
    };
    const measure = () =>
      inDigest($rootScope, () => {
        dispatchEvent(new Event(printingEvent));
        // what is as high as its content is no longer scrolled
        for (const { element } of scrolled) element.dispatchEvent(new Event('scroll'));
      });

    addEventListener('beforeprint', () => {
      const page = document.getElementById('tavrin-main');
      if (!page?.clientWidth) return;
      root.style.setProperty('--printed-width', `${page.clientWidth}px`);
      scrolled = getScrolled(page);
      grids = [...page.querySelectorAll(`.${VirtualScroller.CLASSES.container}`)].map((element) => {
        const grid = jQuery(element);
        return { grid, left: VirtualScroller.scrollLeft(grid), top: VirtualScroller.scrollTop(grid) };
      });
      root.classList.add('tavrin-is-drawn-for-paper');
      measure();
      root.classList.replace('tavrin-is-drawn-for-paper', 'tavrin-is-printed');
    });
    addEventListener('afterprint', () => {
      root.classList.remove('tavrin-is-printed');
      measure();
      restore();
      measure();
      for (const { grid, left, top } of grids) {
        VirtualScroller.scrollLeft(grid, left);
        VirtualScroller.scrollTop(grid, top);
      }
    });
    // called while the page has the size of the paper: an element that is scaled loses its offsets
    matchMedia('print').addEventListener('change', ({ matches }) => {
      if (matches) restore();
      const shown = matches ? document.querySelector(scrollers) : null;
      const hasRowsBelow = shown !== null && (shown.scrollHeight > shown.clientHeight + 1 || shown.querySelector(showMore) !== null);
      root.classList.toggle('tavrin-has-rows-below', hasRowsBelow);
      root.classList.toggle('tavrin-has-columns-beside', shown !== null && shown.scrollWidth > shown.clientWidth + 1);
    });
  }),
);
