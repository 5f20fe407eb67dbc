import { inject } from '../../framework/injectables';
import { runBlock } from '../../framework/runBlocks';

const getScrolled = (page: Element) =>
  [...page.querySelectorAll('*')].flatMap((element) => {
    const { scrollLeft: left, scrollTop: top } = element;
    return left || top ? [{ element, left, top }] : [];
  });

/**
 * Tells the style sheet for paper how wide the page is on the screen. Browsers do not report the size of the paper to scripts, so views
 * that place their content by pixels keep this width, and are scaled. Since their height changes, they would also scroll.
 */
runBlock(
  'tavrin.ui',
  'printing',
  inject([], () => {
    let scrolled: ReturnType<typeof getScrolled> = [];
    const restore = () => {
      for (const { element, left, top } of scrolled) element.scrollTo({ left, top, behavior: 'instant' });
    };
    addEventListener('beforeprint', () => {
      const page = document.getElementById('tavrin-main');
      if (!page?.clientWidth) return;
      document.documentElement.style.setProperty('--printed-width', `${page.clientWidth}px`);
      scrolled = getScrolled(page);
    });
    addEventListener('afterprint', restore);
    // called while the page has the size of the paper
    matchMedia('print').addEventListener('change', ({ matches }) => {
      if (matches) restore();
    });
  }),
);
