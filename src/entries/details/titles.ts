import type { TavrinTitleService } from '../../shell/contracts';

/**
 * The browser's title while details are open: that of the newest ones. Those that follow each other overlap for a moment, so
 * each remembers no title of its own to go back to.
 */
export function makeTitles(service: TavrinTitleService) {
  /** Of the details that are open, the newest last. */
  const open: { title?: string }[] = [];
  let titleOfPage = '';

  return () => {
    if (open.length === 0) titleOfPage = service.currentTitle;
    const own: { title?: string } = {};
    open.push(own);
    return {
      show(...parts: string[]) {
        service.setTitle(...parts);
        own.title = service.currentTitle;
      },
      end() {
        open.splice(open.indexOf(own), 1);
        // the next page may have its own already
        if (service.currentTitle === own.title) service.setTitle(open.at(-1)?.title ?? titleOfPage);
      },
    };
  };
}
