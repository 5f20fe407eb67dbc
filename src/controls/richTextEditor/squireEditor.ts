import Squire from 'squire-rte';
import { type CaretPlace, rangeAt } from '../../binding/texts/caretPlace';
import { compareLines, movedLine } from '../../shared/utils/texts/compareLines';
import { insertPlaceholders, restoreOriginals } from './placeholders';

interface PositionInText {
  text: string;
  position: number;
}

interface Options {
  html: string;
  /** Where the caret is at first. */
  start?: CaretPlace;
  /** Returns markup that is safe to insert into the page. */
  sanitize: (html: string) => string;
  /** Returns the URL that loads a picture on this page. The text keeps the given one. */
  toOwnUrl: (url: string) => string;
  onChange: (html: string) => void;
  /**
   * Uploads a file and returns the markup of its image or link. Undefined if the upload has failed, or if the editor has been removed
   * meanwhile. The file then belongs at the position that `getPosition` returns.
   */
  storeFile: (file: File, getPosition: () => PositionInText | undefined) => PromiseLike<string | undefined>;
}

/** Removes proprietary tags of office applications. "o:p" is a paragraph, unless it only ends one. */
const withoutOfficeTags = (html: string) => html.replace(/<o:p\b[^<>]*>((?:\s|&nbsp;)*)<\/o:p>/gi, '$1').replace(/(<\/?)o:(?=\w)/gi, '$1');

/** Matches black, white and similar greys. These are the text colours of the source page, and unreadable in the opposite theme. */
function isColorOfPage(color: string): boolean {
  if (/^(?:black|white|windowtext|canvastext)$/i.test(color)) return true;
  const channels = /^rgba?\((\d+), (\d+), (\d+)/.exec(color)?.slice(1).map(Number);
  if (!channels) return false;
  const [lowest, highest] = [Math.min(...channels), Math.max(...channels)];
  return highest - lowest < 24 && (highest < 90 || lowest > 200);
}

/**
 * Removes the colours of the source page, so that pasted text uses those of the theme. Highlighted text keeps its background and
 * text colour.
 */
function dropColorsOfPage(root: ParentNode) {
  const elements = [...root.querySelectorAll<HTMLElement>('[style]')];
  const nearest = (element: HTMLElement | null, property: 'color' | 'backgroundColor'): string => {
    for (let at = element; at; at = at.parentElement) if (at.style[property]) return at.style[property];
    return '';
  };
  for (const { style } of elements) {
    const ground = style.backgroundColor;
    if (ground && (isColorOfPage(ground) || /^(?:transparent|initial|inherit|rgba\(.*, 0\))$/.test(ground)))
      style.removeProperty('background');
  }
  const marked = elements.filter(({ style }) => style.backgroundColor);
  for (const element of marked) element.style.color = nearest(element, 'color') || 'black';
  for (const element of elements)
    if (isColorOfPage(element.style.color) && !nearest(element, 'backgroundColor')) element.style.removeProperty('color');
  for (const element of root.querySelectorAll('font[color]'))
    if (/^(?:#?0{6}|black|#?f{6}|white)$/i.test(element.getAttribute('color')!)) element.removeAttribute('color');
}

/** Word copies the items of a list as indented paragraphs, whose level and marker are in the style attributes. */
function makeListsOfWordParagraphs(root: ParentNode) {
  const styleOf = (element: Element) => element.getAttribute('style') ?? '';
  let open: { list: Element; level: number }[] = [];
  for (const paragraph of root.querySelectorAll('[style*="mso-list"]')) {
    const level = Number(/mso-list:[^;]*\blevel(\d+)/i.exec(styleOf(paragraph))?.[1]);
    const marker = [...paragraph.querySelectorAll('span')].find((span) => /mso-list:\s*ignore/i.test(styleOf(span)));
    if (!level || !marker) continue;
    const [, number] = /^\s*\(?(\w+)[.)]/.exec(marker.textContent ?? '') ?? [];
    const name = number ? 'ol' : 'ul';
    marker.remove();

    if (open[0]?.list !== paragraph.previousElementSibling) open = [];
    open = open.filter((each) => each.level < level || (each.level === level && each.list.localName === name));
    const parent = open.at(-1);
    if (parent?.level !== level) {
      const list = document.createElement(name);
      if (Number(number) > 1) list.setAttribute('start', number);
      if (parent) parent.list.lastElementChild!.append(list);
      else paragraph.before(list);
      open.push({ list, level });
    }
    const item = document.createElement('li');
    item.append(...paragraph.childNodes);
    open.at(-1)!.list.append(item);
    paragraph.remove();
  }
}

const withoutText = 'iframe, link, meta, noscript, script, style, template, title, xml';

/** Word processors copy a single picture with the path of a temporary file. Together with text they copy a picture of both. */
function isPictureOfDevice(html: string) {
  const { content } = Object.assign(document.createElement('template'), { innerHTML: html });
  for (const element of content.querySelectorAll(withoutText)) element.remove();
  const pictures = [...content.querySelectorAll('img')];
  return (
    pictures.length > 0 && pictures.every((picture) => /^file:/i.test(picture.getAttribute('src') ?? '')) && !content.textContent?.trim()
  );
}

/**
 * Other applications copy whole documents, and web pages contain elements that are not allowed in texts. The sanitizer would show
 * their tags as text, so they are replaced by their content.
 */
function readForeignMarkup(html: string, sanitize: Options['sanitize'], isPasted: boolean) {
  const { body } = new DOMParser().parseFromString(`<body>${withoutOfficeTags(restoreOriginals(html))}`, 'text/html');
  if (isPasted) {
    makeListsOfWordParagraphs(body);
    dropColorsOfPage(body);
  }
  for (const element of body.querySelectorAll(withoutText)) element.remove();
  const elements = [...body.querySelectorAll('*')];
  const names = new Set(elements.map(({ localName }) => localName));
  const unknown = new Set([...names].filter((name) => sanitize(`<${name}>`).startsWith('&lt;')));
  for (const element of elements) if (unknown.has(element.localName)) element.replaceWith(...element.childNodes);
  return body.innerHTML;
}

/**
 * Adds line breaks between blocks. They do not change how the text looks, but keep the lines apart where the tags are removed: in
 * searches, on cards and in plain text.
 */
const withLineBreaks = (html: string) =>
  html.replace(
    /(?<!<br>)(<\/(?:div|p|h\d|[uo]l|li|blockquote|pre|table|t[rdh])>)(?=<(?:div|p|h\d|[uo]l|li|blockquote|pre|table|t[rdh])\b)/gi,
    '$1\n',
  );

const isBlank = (range: Range) => !/[^\u200b]/.test(range.toString()) && !range.cloneContents().querySelector('img');

/** Moves the ends of the range out of the element if it only touches that. Browsers put the text cursor behind a link into the link. */
function leaveIfTouching(range: Range, element: Element) {
  const part = document.createRange();
  part.selectNodeContents(element);
  if (element.contains(range.startContainer)) {
    part.setStart(range.startContainer, range.startOffset);
    if (isBlank(part)) range.setStartAfter(element);
  }
  part.selectNodeContents(element);
  if (element.contains(range.endContainer)) {
    part.setEnd(range.endContainer, range.endOffset);
    if (isBlank(part)) range.setEndBefore(element);
  }
}

const formats = {
  bold: ['B', 'bold', 'removeBold'],
  italic: ['I', 'italic', 'removeItalic'],
  underline: ['U', 'underline', 'removeUnderline'],
  unorderedList: ['UL', 'makeUnorderedList', 'removeList'],
  orderedList: ['OL', 'makeOrderedList', 'removeList'],
} as const;

const paragraphTags = 'blockquote, dd, div, dt, h1, h2, h3, h4, h5, h6, li, p, pre, td, th';

/** Creates an editing area for HTML. It keeps its selection while another element has the focus. */
export function makeSquireEditor(root: HTMLElement, { html, start, sanitize, toOwnUrl, onChange, storeFile }: Options) {
  let isPasted = false;
  const editor = new Squire(root, {
    addLinks: false,
    sanitizeToDOMFragment(markup) {
      // a template does not load the pictures inside it
      const template = document.createElement('template');
      template.innerHTML = sanitize(readForeignMarkup(markup, sanitize, isPasted));
      insertPlaceholders(template.content, toOwnUrl);
      return document.importNode(template.content, true);
    },
    didError: (error) => console.error(error),
  });
  const getHtml = () => withLineBreaks(restoreOriginals(editor.getHTML()));
  let lastHtml = '';
  const showWhetherEmpty = () =>
    root.classList.toggle('tavrin-html-editor__area--empty', !root.textContent && !root.querySelector('img, li'));

  function setHtml(markup: string) {
    isPasted = false;
    editor.setHTML(markup);
    isPasted = true;
    lastHtml = getHtml();
    showWhetherEmpty();
  }
  setHtml(html);
  if (start) editor.setSelection(rangeAt(root, start));
  else editor.moveCursorToEnd();

  /** Returns the text nodes of each paragraph. The text of an item does not include the list below it. */
  function readParagraphs() {
    const paragraphs = new Map<Node, Text[]>([...root.querySelectorAll(paragraphTags)].map((element) => [element, []]));
    const texts = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
    for (let text = texts.nextNode() as Text | null; text; text = texts.nextNode() as Text | null) {
      paragraphs.get(text.parentElement!.closest(paragraphTags) ?? root)?.push(text);
    }
    return [...paragraphs].map(([element, nodes]) => ({ element, nodes, text: nodes.map(({ data }) => data).join('') }));
  }
  type Paragraphs = ReturnType<typeof readParagraphs>;

  /** Returns a position as the index of its paragraph, and the number of characters before it in the paragraph. */
  function findPlace(paragraphs: Paragraphs, node: Node, offset: number): [paragraph: number, characters: number] {
    const own = (node instanceof Element ? node : node.parentElement)?.closest(paragraphTags);
    const index = paragraphs.findIndex(({ element }) => element === own);
    const before = document.createRange();
    before.setStart(root, 0);
    before.setEnd(node, offset);
    let characters = 0;
    for (const text of paragraphs[index]?.nodes ?? []) {
      if (text === node) characters += offset;
      else if (before.comparePoint(text, text.length) <= 0) characters += text.length;
    }
    return [index, characters];
  }

  function setBoundary(range: Range, side: 'setStart' | 'setEnd', { element, nodes }: Paragraphs[number], characters: number) {
    let left = characters;
    for (const text of nodes) {
      if (left <= text.length) return range[side](text, left);
      left -= text.length;
    }
    const last = nodes.at(-1);
    if (last) range[side](last, last.length);
    else range[side](element, 0);
  }

  /** Where files belong that are still being uploaded. A range ends with the editor, and becomes a position in the text. */
  const reserved = new Map<Range, PositionInText | undefined>();

  /**
   * Shows a text that contains the changes of others. The caret and the reserved places stay in their paragraphs. Undo no longer reverts to
   * the text before.
   */
  function showMerged(markup: string) {
    const former = readParagraphs();
    const selection = editor.getSelection().cloneRange();
    const ranges = [selection, ...reserved.keys()].map((range) => ({
      range,
      start: findPlace(former, range.startContainer, range.startOffset),
      end: findPlace(former, range.endContainer, range.endOffset),
    }));
    setHtml(markup);
    const present = readParagraphs();
    const [before, after] = [former, present].map((paragraphs) => paragraphs.map(({ text }) => text));
    const changes = compareLines(before, after);
    for (const { range, start, end } of ranges) {
      const [first, last] = [start, end].map(([paragraph]) => present[movedLine(changes, paragraph)]);
      if (first) setBoundary(range, 'setStart', first, start[1]);
      if (last) setBoundary(range, 'setEnd', last, end[1]);
    }
    editor.setSelection(selection);
  }

  function readPosition(place: Range): PositionInText {
    const marker = document.createTextNode('\ue000');
    place.insertNode(marker);
    const html = getHtml();
    marker.remove();
    return { text: html.replace(marker.data, ''), position: html.indexOf(marker.data) };
  }

  editor.addEventListener('input', () => {
    showWhetherEmpty();
    const changed = getHtml();
    if (changed === lastHtml) return;
    lastHtml = changed;
    onChange(changed);
  });

  /** Keeps the reserved places in the text while its nodes are moved. */
  function keepPlaces(move: () => void) {
    const markers = [...reserved.keys()].map((place) => {
      const marker = document.createTextNode('');
      place.insertNode(marker);
      return { place, marker };
    });
    move();
    for (const { place, marker } of markers) {
      place.selectNode(marker);
      marker.remove();
    }
  }

  function splitLine(lineBreak: ChildNode) {
    let line = lineBreak.parentElement!.closest(paragraphTags)!;
    if (line.matches('blockquote, dd, dt, li')) {
      const only = editor.createDefaultBlock([...line.childNodes]);
      line.append(only);
      line = only;
    }
    const next = document.createRange();
    next.setStartAfter(lineBreak);
    next.setEnd(line, line.childNodes.length);
    // browsers show an empty line at the end of a paragraph only if it contains a line break
    if (isBlank(next) && !next.cloneContents().querySelector('br')) next.insertNode(document.createElement('br'));
    if (line === root || line.matches('p, pre, td, th')) return;
    next.setEndAfter(line);
    line.after(next.extractContents());
    if (line.textContent || line.querySelector('img')) lineBreak.remove();
    // Firefox keeps bold and other formats only for a caret inside their elements
    let start = line.nextSibling!;
    while (start.firstChild?.hasChildNodes()) start = start.firstChild;
    next.setStart(start, 0);
    next.collapse(true);
    editor.setSelection(next);
  }

  // The editor makes a paragraph of each line when it shows a text or inserts something, which then loses its place. So each line becomes one
  // as soon as the editor has inserted a line break, except where it keeps line breaks.
  editor.addEventListener('beforeinput', (event) => {
    const { startContainer: node, startOffset } = editor.getSelection();
    const lineBreak = node instanceof Text ? node.previousSibling : node.childNodes[startOffset - 1];
    if (!/^insert(?:LineBreak|Paragraph)$/.test((event as InputEvent).inputType) || lineBreak?.nodeName !== 'BR') return;
    keepPlaces(() => splitLine(lineBreak));
  });

  /** Returns the lines of the item around the node, without the list below them. */
  const readItem = (node: Node) => {
    const item = (node instanceof Element ? node : node.parentElement)?.closest('li');
    return [...(item?.children ?? [])].filter((line) => line.matches(paragraphTags));
  };
  // Each line of an item is a paragraph. The editor would change only those in the selection, and so tear the item apart.
  for (const name of ['makeOrderedList', 'makeUnorderedList', 'removeList'] as const) {
    const change = editor[name].bind(editor);
    editor[name] = () => {
      const { startContainer, startOffset, endContainer, endOffset } = editor.getSelection();
      const [first, last] = [readItem(startContainer)[0], readItem(endContainer).at(-1)];
      if (!first && !last) return change();
      // undo also restores the caret
      editor.saveUndoState();
      const selection = editor.getSelection();
      if (first) selection.setStart(first, 0);
      if (last) selection.setEnd(last, last.childNodes.length);
      editor.setSelection(selection);
      change();
      selection.setStart(startContainer, startOffset);
      selection.setEnd(endContainer, endOffset);
      return editor.setSelection(selection);
    };
  }

  // images that are copied from a web page are also in the clipboard as files, but their markup can be inserted right away
  editor.addEventListener('pasteImage', (event) => {
    const { clipboardData } = (event as CustomEvent<{ clipboardData: DataTransfer }>).detail;
    editor.insertHTML(clipboardData.getData('text/html'), true);
  });

  /** Inserts the images and links at the caret's position, even if the user continues typing during the upload. */
  async function insertFiles(files: File[]) {
    const place = editor.getSelection().cloneRange();
    place.collapse(false);
    reserved.set(place, undefined);
    // one after the other, so that they keep their order, and `storeFile` handles those that are left when the editor is removed
    for (const file of files) {
      const markup = await storeFile(file, () => reserved.get(place));
      if (!markup || !root.contains(place.startContainer)) continue;
      const caret = editor.getSelection();
      const isWaiting = caret.collapsed && caret.compareBoundaryPoints(Range.START_TO_START, place) === 0;
      place.insertNode(document.createRange().createContextualFragment(sanitize(markup)));
      place.collapse(false);
      if (isWaiting) editor.setSelection(place.cloneRange());
    }
    reserved.delete(place);
  }
  /** Pasted files belong to this text. The editor would drop them if there is also a text, and other listeners must not handle them. */
  function pasteFiles(event: ClipboardEvent) {
    const files = [...(event.clipboardData?.files ?? [])];
    const html = event.clipboardData?.getData('text/html');
    if (files.length === 0 || (html && !isPictureOfDevice(html)) || !root.contains(event.target as Node)) return;
    event.preventDefault();
    event.stopPropagation();
    // file managers also copy the names of the files
    const names = new Set(files.map(({ name }) => name));
    const text = event.clipboardData!.getData('text/plain');
    if (text.split(/[\r\n]+/).some((line) => line.trim() && !names.has(line))) editor.insertPlainText(text, true);
    void insertFiles(files);
  }
  root.parentElement?.addEventListener('paste', pasteFiles, true);

  // refuse drops of plain text, which would lose its line breaks, and of files, which would replace the page
  let isOwnDrag = false;
  root.addEventListener('dragstart', () => {
    isOwnDrag = true;
  });
  root.addEventListener('dragend', () => {
    isOwnDrag = false;
  });
  const refuseDrop = (event: DragEvent) => {
    // the source view accepts text
    if (root.hidden || isOwnDrag || event.dataTransfer?.types.includes('text/html')) return;
    event.preventDefault();
    event.stopPropagation();
  };
  root.parentElement?.addEventListener('drop', refuseDrop, true);
  root.addEventListener('click', (event) => {
    if ((event.target as Element).closest('a')) event.preventDefault();
  });

  const toggle = (name: keyof typeof formats) => () => {
    const [tag, add, remove] = formats[name];
    editor[editor.hasFormat(tag) ? remove : add]().focus();
  };
  const align = (side: string) => () => void editor.setTextAlignment(side).focus();

  return {
    getHtml,
    setHtml,
    showMerged,
    getRange: () => editor.getSelection().cloneRange(),
    focus(moveCaretToEnd = false) {
      if (moveCaretToEnd) editor.moveCursorToEnd();
      editor.focus();
    },
    /** Replaces the selection, and all elements with the given tag in or around it. */
    insert(markup: string, range: Range, replacedTag: 'a' | 'img') {
      // this changes the text nodes around the range, and only the range itself stays valid
      editor.saveUndoState(range);
      for (const element of root.querySelectorAll(replacedTag)) {
        leaveIfTouching(range, element);
        if (range.intersectsNode(element)) element.remove();
      }
      editor.setSelection(range).insertHTML(markup).focus();
    },
    commands: {
      bold: toggle('bold'),
      italic: toggle('italic'),
      underline: toggle('underline'),
      alignLeft: align('left'),
      alignCenter: align('center'),
      alignRight: align('right'),
      removeFormat: () => void editor.removeAllFormatting().focus(),
      unorderedList: toggle('unorderedList'),
      orderedList: toggle('orderedList'),
      undo: () => void editor.undo(),
      redo: () => void editor.redo(),
    },
    destroy() {
      for (const place of reserved.keys()) reserved.set(place, readPosition(place));
      editor.destroy();
    },
  };
}
