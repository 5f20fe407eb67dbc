/** Maximum time between the clicks of a double or triple click, in milliseconds. */
const longestPause = 500;

/** Returns the range of the word at the position, also if the position is at its end. */
export function wordAt(text: string, position: number): [start: number, end: number] | undefined {
  const words = [...new Intl.Segmenter(undefined, { granularity: 'word' }).segment(text)].filter(({ isWordLike }) => isWordLike);
  const word = words.findLast(({ index, segment }) => index <= position && position <= index + segment.length);
  return word && [word.index, word.index + word.segment.length];
}

function selectWord(selection: Selection) {
  const { anchorNode: node, anchorOffset } = selection;
  const word = node instanceof Text && wordAt(node.data, anchorOffset);
  if (word) selection.setBaseAndExtent(node, word[0], node, word[1]);
}

/** Selects up to the nearest line breaks, or up to the ends of the element for the paragraph. */
function selectParagraph(selection: Selection, input: HTMLElement) {
  const { anchorNode: node, anchorOffset } = selection;
  if (!(node instanceof Text)) return;
  let block = node.parentElement!;
  while (block !== input && getComputedStyle(block).display.startsWith('inline')) block = block.parentElement!;
  const [start, end] = [node.data.lastIndexOf('\n', anchorOffset - 1), node.data.indexOf('\n', anchorOffset)];
  const range = document.createRange();
  range.selectNodeContents(block);
  const breaks = [...block.querySelectorAll('br')];
  const isBefore = (one: Node) => Boolean(one.compareDocumentPosition(node) & Node.DOCUMENT_POSITION_FOLLOWING);
  const [before, after] = [breaks.findLast(isBefore), breaks.find((one) => !isBefore(one))];
  if (before) range.setStartAfter(before);
  if (after) range.setEndBefore(after);
  if (anchorOffset > 0 && start >= 0) range.setStart(node, start + 1);
  if (end >= 0) range.setEnd(node, end);
  selection.removeAllRanges();
  selection.addRange(range);
}

/**
 * Call this when a click opens an editor that places the caret where the user has clicked. The editor shows the text in another place
 * or form, so the browser would select another word on a double click. This selects the word of the first click instead, and its paragraph
 * on a triple click. If the first click was not on a line of text (`isOnText`), a double click leaves the caret where it is.
 */
export function selectOnFurtherClicks(wasOnText: boolean, findInput: () => HTMLElement | null | undefined) {
  const ended = new AbortController();
  const options = { capture: true, signal: ended.signal };
  let timer = setTimeout(() => ended.abort(), longestPause);

  function select(clicks: number) {
    const [input, selection] = [findInput(), document.getSelection()];
    if (!selection || !input?.contains(document.activeElement)) return false;
    if (clicks > 2) selectParagraph(selection, input);
    else selectWord(selection);
    return true;
  }
  function take(event: MouseEvent) {
    if (event.detail < 2) {
      if (event.type === 'mousedown') ended.abort();
      return;
    }
    event.preventDefault();
    event.stopPropagation();
    if (event.type !== 'click') return;
    clearTimeout(timer);
    timer = setTimeout(() => ended.abort(), longestPause);
    if ((event.detail === 2 && !wasOnText) || select(event.detail)) return;
    // the editor is still loading, and places the caret when it gets the focus
    const waiting = new AbortController();
    const { signal } = waiting;
    document.addEventListener('focusin', () => queueMicrotask(() => select(event.detail) && waiting.abort()), { signal });
    addEventListener('mousedown', () => waiting.abort(), { signal, capture: true });
  }
  addEventListener('mousedown', take, options);
  addEventListener('click', take, options);
}
