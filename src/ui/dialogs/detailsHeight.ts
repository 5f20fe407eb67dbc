import { wait } from '../../shared/utils/wait';

interface Needs {
  area: HTMLElement;
  awaitTransition(element: HTMLElement): PromiseLike<void>;
}

/** The box grows and shrinks smoothly from page to page. Call it before the page changes. */
export function makeHeightAnimation({ area, awaitTransition }: Needs) {
  let run = 0;

  return async ({ pagesWereRemoved }: { pagesWereRemoved: boolean }) => {
    run += 1;
    const thisRun = run;
    const before = area.offsetHeight;
    area.style.height = `${before}px`;
    // the content of a new page takes a moment to render
    await wait(pagesWereRemoved ? 0 : 100);
    if (thisRun !== run) return;

    area.style.height = 'auto';
    const after = area.offsetHeight;
    area.style.height = `${before}px`;
    area.getBoundingClientRect();
    area.style.height = `${after}px`;
    if (after !== before) await awaitTransition(area);
    if (thisRun === run) area.style.height = '';
  };
}
