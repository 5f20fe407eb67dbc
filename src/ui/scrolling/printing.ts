import { detectBrowser } from '../../binding/browser';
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
    const paper = matchMedia('print');
    let scrolled: ReturnType<typeof getScrolled> = [];
    let grids: { grid: JQuery; left: number; top: number }[] = [];
    const moved: HTMLElement[] = [];
    const restore = () => {
      for (const { element, left, top } of scrolled) element.scrollTo({ left, top, behavior: 'instant' });
    };
    /**
     * Moves the content of scrolled elements by their offsets. Firefox prints a copy of the page in which nothing is scrolled, and elements may
     * be higher. Other browsers print the page itself.
     */
    const moveContent = () => {
      for (const { element } of scrolled) {
        const { scrollLeft, scrollTop, scrollHeight, firstElementChild: content } = element;
        if (!(content instanceof HTMLElement) || (!scrollLeft && !scrollTop)) continue;
        const top = `max(${-scrollTop}px, min(0px, 100% - ${scrollHeight}px))`;
        Object.assign(content.style, { position: 'relative', left: `${-scrollLeft}px`, top });
        moved.push(content);
      }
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
    const finish = () => {
      root.classList.remove('tavrin-is-printed');
      for (const { style } of moved.splice(0)) Object.assign(style, { position: '', left: '', top: '' });
      // views follow the offsets when they are measured, and Firefox has scaled these
      restore();
      measure();
      restore();
      measure();
      for (const { grid, left, top } of grids) {
        VirtualScroller.scrollLeft(grid, left);
        VirtualScroller.scrollTop(grid, top);
      }
    };
    addEventListener('afterprint', () => {
      // in Firefox, the page still has the size of the paper
      if (paper.matches) paper.addEventListener('change', finish, { once: true });
      else finish();
    });
    paper.addEventListener('change', ({ matches }) => {
      // an element that is scaled loses its offsets
      if (matches) restore();
      const shown = matches ? document.querySelector(scrollers) : null;
      const hasRowsBelow = shown !== null && (shown.scrollHeight > shown.clientHeight + 1 || shown.querySelector(showMore) !== null);
      root.classList.toggle('tavrin-has-rows-below', hasRowsBelow);
      root.classList.toggle('tavrin-has-columns-beside', shown !== null && shown.scrollWidth > shown.clientWidth + 1);
      if (matches && detectBrowser().engine === 'gecko') moveContent();
    });
  }),
);
