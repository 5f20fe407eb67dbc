import type { TavrinTitleService } from '../../shell/contracts';

/**
 * Sets the browser's title while details are open, to that of the newest ones. When one entry replaces another, both are open for a
 * moment, so details cannot simply restore the title that they found.
 */
export function makeTitles(service: TavrinTitleService) {
  /** The open details, newest last. */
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
        // the next page may have set its own title already
        if (service.currentTitle === own.title) service.setTitle(open.at(-1)?.title ?? titleOfPage);
      },
    };
  };
}
