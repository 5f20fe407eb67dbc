const highlightClass = 'tavrin-chat-row--highlighted';

export const findRow = (container: JQLite, uuid: string) => container.find(`.tavrin-chat-row[activity-uuid="${CSS.escape(uuid)}"]`);

/** Marks one row at a time for two seconds. */
export function makeRowHighlighter() {
  let clear = () => {};
  return (row: JQLite) => {
    clear();
    row.addClass(highlightClass);
    const timer = setTimeout(() => clear(), 2000);
    clear = () => {
      clearTimeout(timer);
      row.removeClass(highlightClass);
    };
  };
}

function findScroller(element: HTMLElement) {
  for (let parent = element.parentElement; parent; parent = parent.parentElement) {
    // the chat frame's canvas is anchored at its bottom and needs no help
    if (parent.matches('.tavrin-chat__canvas')) return undefined;
    if (parent.scrollHeight > parent.clientHeight && getComputedStyle(parent).overflowY !== 'visible') return parent;
  }
  return undefined;
}

/** In a natively scrolling host, keeps a row where it is on the screen while older rows are drawn above it. */
export function makeRowHolder() {
  let release = () => {};
  return (content: HTMLElement, row: Element | undefined) => {
    // two observers would make up for the same growth twice
    release();
    const scroller = findScroller(content);
    if (!row || !scroller) return;
    const measure = () => row.getBoundingClientRect().top - content.getBoundingClientRect().top;
    let offset = measure();
    let timer: number | undefined;
    const observer = new ResizeObserver(() => {
      const moved = measure() - offset;
      offset += moved;
      scroller.scrollTop += moved;
      // attachments of the new rows take a moment to get their size
      clearTimeout(timer);
      timer = window.setTimeout(() => observer.disconnect(), 1000);
    });
    observer.observe(content);
    release = () => observer.disconnect();
  };
}
