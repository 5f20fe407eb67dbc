const highlightClass = 'tavrin-chat-row--highlighted';

export const findRow = (container: JQLite, uuid: string) => container.find(`.tavrin-chat-row[activity-uuid="${CSS.escape(uuid)}"]`);

/** Returns a function that highlights a row for two seconds. Only one row is highlighted at a time. */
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
    // the canvas of a chat is anchored at its bottom, so it keeps its position anyway
    if (parent.matches('.tavrin-chat__canvas')) return undefined;
    if (parent.scrollHeight > parent.clientHeight && getComputedStyle(parent).overflowY !== 'visible') return parent;
  }
  return undefined;
}

/** If the host scrolls natively, keeps a row at its position on the screen while older rows are added above it. */
export function makeRowHolder() {
  let release = () => {};
  return (content: HTMLElement, row: Element | undefined) => {
    // two observers would compensate for the same growth twice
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
      // attachments in the new rows take a moment to get their size
      clearTimeout(timer);
      timer = window.setTimeout(() => observer.disconnect(), 1000);
    });
    observer.observe(content);
    release = () => observer.disconnect();
  };
}
