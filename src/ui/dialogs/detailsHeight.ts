import { wait } from '../../shared/utils/wait';

interface Needs {
  area: HTMLElement;
  awaitTransition(element: HTMLElement): PromiseLike<void>;
}

/** Animates the height of the dialog when its page changes. Call this before the change. */
export function makeHeightAnimation({ area, awaitTransition }: Needs) {
  let run = 0;

  return async ({ pagesWereRemoved }: { pagesWereRemoved: boolean }) => {
    run += 1;
    const thisRun = run;
    const before = area.offsetHeight;
    area.style.height = `${before}px`;
    // wait until the content of the new page is rendered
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
