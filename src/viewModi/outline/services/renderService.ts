/*
 * Renders the texts of entries as HTML or plain text, and builds the links to them. `prepare`
 * replaces the references by numbered marks, `toHtml` renders and caches the markdown, and only
 * then are the marks filled with labels or links. Cached HTML therefore stays valid when a
 * referenced entry changes its title or state. When extras for the markdown arrive later, the
 * cache is emptied and `version$` goes up, so that observers can render again.
 */
import { ObservableValue } from '../../../binding/observableValue';
import { useOwnFileUrls } from '../../../binding/utils/imageUrl';
import { inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';
import { moment } from '../../../shared/dateTime';
import type { ListEntry } from '../../../shared/records';
import { getEntryValue } from '../../../shared/utils/entries/entryValue';
import { type ReferenceMatch, replaceReferences } from '../../../shared/utils/entries/noteReferences';
import { formatSubentryPath } from '../../../shared/utils/entries/subentryPaths';
import { findByResourceTag } from '../../../shared/utils/entries/tasks';
import { escapeMarkup } from '../../../shared/utils/html';
import { shorten } from '../../../shared/utils/text';
import { type Filled, keepWhileUsed } from '../../packing/restingMemory';
import type { OutlineRenderService, TitleOptions } from '../contracts';

/**
 * References pass through the markdown parser and the sanitizer as a number between two private-use characters. They are replaced
 * by their markup afterwards, so that no text can imitate it.
 */
const MARK = /\ue000(\d+)\ue001/g;
/** Matches all tags except those of simple markdown. Text without such tags skips the sanitizer, which is by far the slowest step. */
const OTHER_TAG = /<(?!\/?(?:p|strong|em|s|code|ul|ol|li|br)>)/;
/**
 * For example, "~old~" becomes "~~old~~", while "~~old~~", "a~b~" and "1 ~ 2 ~ 3" stay as they
 * are.
 */
const SINGLE_TILDES = /(?<![~\w\\])~([^~\s](?:[^~\n]{0,500}[^~\s])?)~(?![~\w])/g;
const CACHE_SIZE = 2000;
/** The number of rendered texts to keep in the cache when idle, about as many as fit on the screen. */
const KEPT_AT_REST = 100;
const LONGEST_REFERENCED_TEXT = 1000;

function toElement(html: string) {
  // A template does not load the images inside it.
  const template = document.createElement('template');
  template.innerHTML = html;
  return template;
}

/**
 * Collects the nodes in advance, because callers replace them, which would disturb a walker that
 * is still on its way.
 */
function getTextNodes(root: Node) {
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
  const nodes: Text[] = [];
  while (walker.nextNode()) nodes.push(walker.currentNode as Text);
  return nodes;
}

lazyModule('tavrin.viewModi.outline').factory(
  'OutlineRenderService',
  inject(
    [
      '$injector',
      '$translate',
      'highlightMultipleFilter',
      'OutlineService',
      'QuilloryCurrentNotebookService',
      'QuilloryEntriesService',
      'TavrinUrlService',
      'utils',
    ],
    ($injector, $translate, highlight, OutlineService, notebook, entries, TavrinUrlService, utils): OutlineRenderService => {
      const renderer = $injector.get('makeMarkdownRenderer')();
      const version$ = ObservableValue(0);
      // Keys and values contain the marks instead of the references, so two texts that differ only
      // in what they refer to share one entry.
      const cache = new Map<string, string>();
      const scrolledPast: Filled = {
        wasUsed: true,
        release() {
          // A Map lists its keys in the order of insertion, so this keeps the 100 newest: of 250
          // texts, the first 150 go. Reading a text does not make it newer.
          for (const markdown of [...cache.keys()].slice(0, -KEPT_AT_REST)) cache.delete(markdown);
        },
      };

      async function loadExtras(markdown: string) {
        const loading = $injector.get('loadMarkdownExtras')(markdown);
        if (!loading) return;
        await loading;
        // The cache has to be empty before `version$` changes, or observers would get the old HTML
        // again.
        cache.clear();
        version$.setValue(version$.getValue() + 1);
      }

      function toHtml(markdown: string) {
        const cached = cache.get(markdown);
        scrolledPast.wasUsed = true;
        // Compares with undefined, because an empty string is a valid cached result.
        if (cached !== undefined) return cached;
        // Without formulas and colours, the text is still readable.
        loadExtras(markdown).catch(console.warn);
        const written = renderer.render(markdown);
        const rendered = (
          markdown.includes('<') || OTHER_TAG.test(written) ? useOwnFileUrls(TavrinUrlService, utils.sanitizeHTML(written)) : written
        ).trim();
        // A single paragraph loses its tags, so "<p>Hi</p>" becomes "Hi". With two paragraphs, the
        // last "<p>" is not at position 0 and the tags stay.
        const isOneParagraph = rendered.lastIndexOf('<p>') === 0 && rendered.endsWith('</p>');
        const html = isOneParagraph ? rendered.slice(3, -4) : rendered;
        if (cache.size >= CACHE_SIZE) cache.clear();
        cache.set(markdown, html);
        if (cache.size > KEPT_AT_REST) keepWhileUsed(scrolledPast);
        return html;
      }

      /* ------------------------------------------------------------------- references */

      function findTarget({ kind, title, uuid }: ReferenceMatch) {
        if (kind === 'task') return entries.taskListEntriesByUuid$.getValue().get(uuid);
        return kind === 'page' ? entries.findPageByTitle(title) : entries.find(uuid);
      }

      /**
       * Returns the label of a reference. Blocks can refer to each other in a circle, so references inside a referenced block are shown as
       * an ellipsis.
       */
      function getLabel(match: ReferenceMatch, isNested: boolean): string {
        const target = findTarget(match);
        // An alias is shown even if the target is missing.
        if (match.alias) return match.alias;
        if (match.kind === 'page') return match.title;
        if (!target) return $translate.instant(match.kind === 'task' ? 'OUTLINE.MISSING_TASK' : 'OUTLINE.MISSING_BLOCK');
        if (match.kind === 'task') return entries.getTaskTitle(target);
        // Only references to blocks without an alias get the ellipsis, since the others have
        // returned their label above. Passing true here ends the recursion after one level.
        return isNested ? '…' : shorten(toPlainText(target, true), LONGEST_REFERENCED_TEXT);
      }

      // The label goes into the markup as it is, so the caller must have escaped it.
      function writeTask(task: ListEntry, label: string) {
        const isDone = entries.isTaskDone(task);
        const dueDateElement = findByResourceTag(entries.taskListElements$.getValue(), { appType: 'quillory', tag: 'dueDate' });
        const dueDate = getEntryValue(task, dueDateElement, 'date');
        const boxName = escapeMarkup($translate.instant('OUTLINE.TASK_IS_DONE', { title: entries.getTaskTitle(task) }));
        const href = escapeMarkup(getHref(task));
        return `<span class="tavrin-outline-reference--task" outline-task-uuid="${task.uuid}" tavrin-outline-ignore-clicks-for-inline-edit><span
          class="tavrin-ui-task-checkbox${isDone ? ' tavrin-ui-task-checkbox-checked' : ''}"><span class="tavrin-checkboxes"><input
          type="checkbox" aria-label="${boxName}"${isDone ? ' checked' : ''}><label></label></span></span><a href="${href}"${
            isDone ? ' class="tavrin-color-muted"' : ''
          }>${label}</a>${dueDate ? `<span class="tavrin-outline-reference__date">${moment(dueDate).format('ll')}</span>` : ''}</span>`;
      }

      function writeReference(match: ReferenceMatch, asLink: boolean) {
        const [target, label] = [findTarget(match), escapeMarkup(getLabel(match, false))];
        if (!asLink) return label;
        if (!target) return `<span class="tavrin-color-muted">${label}</span>`;
        if (match.kind === 'task') return writeTask(target, label);
        const href = escapeMarkup(getHref(target));
        return `<a class="tavrin-outline-reference--${match.kind}" href="${href}" outline-reference-uuid="${target.uuid}">${label}</a>`;
      }

      /* ------------------------------------------------------------------------ texts */

      function prepare(entry: ListEntry) {
        const references: ReferenceMatch[] = [];
        // Private-use characters are removed before the marks are added, so the marks in the
        // result all belong to references. `push` returns the new length, so the first reference
        // gets number 0. Tildes are doubled only outside the references, which must keep their
        // exact titles.
        const markdown = replaceReferences(
          OutlineService.getLatestText(entry)
            .replace(/[\ue000\ue001]/g, '')
            .trimEnd()
            .replace(/^ +/, ''),
          (match) => `\ue000${references.push(match) - 1}\ue001`,
          (plain) => plain.replace(SINGLE_TILDES, '~~$1~~'),
        );
        const fillIn = (text: string, write: (match: ReferenceMatch) => string) =>
          text.replace(MARK, (_mark, index) => (references[index] ? write(references[index]) : ''));
        return { markdown, fillIn, hasReferences: references.length > 0 };
      }

      function toPlainText(entry: ListEntry, isNested = false) {
        // References contain the exact title of a page, so it is not formatted.
        if (entries.isListEntryAPage(entry)) return OutlineService.getLatestText(entry);
        const { markdown, fillIn } = prepare(entry);
        const html = toHtml(markdown.replaceAll('$$', '`'));
        // Parsing is needed only for tags and entities. Line breaks become spaces first, or
        // "a<br>b" would end up as "ab".
        const text = /[<&]/.test(html) ? (toElement(html.replaceAll('<br>', ' ')).content.textContent ?? '') : html;
        // The marks are filled in after the parsing, so that a label containing "<" is not taken
        // for a tag.
        return fillIn(text, (match) => getLabel(match, isNested))
          .replace(/\s+/g, ' ')
          .trim();
      }

      const getUntitled = (): string => $translate.instant('UNTITLED_PAGE');

      function getHtmlTitleForListEntry({ listEntry, renderLinks = false, renderMarkdown = false, ...options }: TitleOptions) {
        const { markdown, fillIn, hasReferences } = prepare(listEntry);
        if (!markdown && options.showPlaceholderForUntitled)
          return `<span class="tavrin-color-muted">${escapeMarkup(getUntitled())}</span>`;
        if (!renderMarkdown) return highlight(escapeMarkup(toPlainText(listEntry)), options.highlightTerms, { htmlIsAlreadyEscaped: true });

        const html = toHtml(options.renderLatex ? markdown : markdown.replaceAll('$$', '`'));
        // Returns early if there is nothing to fill in, highlight or unwrap, which saves building
        // a DOM. The test for "<a" may also match other tags, but that only costs time.
        if (!hasReferences && !options.highlightTerms?.length && (renderLinks || !html.includes('<a'))) return html;
        const template = toElement(html);
        const { content } = template;
        if (!renderLinks) for (const link of content.querySelectorAll('a')) link.replaceWith(...link.childNodes);
        // Attributes hold plain text, so their marks are replaced by labels without markup or
        // escaping.
        for (const element of content.querySelectorAll('[alt], [title]')) {
          for (const attribute of element.attributes) attribute.value = fillIn(attribute.value, (match) => getLabel(match, false));
        }
        for (const node of getTextNodes(content).filter(({ data }) => data.includes('\ue000'))) {
          // A reference inside a link is written as its label only, because links cannot be
          // nested.
          const asLink = renderLinks && !node.parentElement?.closest('a');
          // `node.data` is decoded text that is parsed as HTML again, so it has to be escaped
          // first.
          node.replaceWith(toElement(fillIn(escapeMarkup(node.data), (match) => writeReference(match, asLink))).content);
        }
        // Collects the nodes anew, because filling in the references has replaced some of them.
        // Highlighting comes last, so that it also covers the labels.
        for (const node of options.highlightTerms?.length ? getTextNodes(content) : []) {
          node.replaceWith(toElement(highlight(node.data, options.highlightTerms)).content);
        }
        return template.innerHTML;
      }

      function getHref(entry: ListEntry, { absolute = false } = {}) {
        const taskList = entries.taskList$.getValue();
        // Tasks belong to a list of their own, so their links must name that list instead of the
        // notebook. The view is included only in relative links to entries outside the task list.
        const list = entry.listId === taskList?.id ? taskList : notebook.list$.getValue();
        const target = { listShortId: list?.shortId, entryAllId: entry.shortId || entry.uuid };
        return TavrinUrlService.getEntryHref({ ...target, absolute, includeView: !absolute && list !== taskList });
      }

      return {
        version$,
        getHref,
        getHtmlTitleForListEntry,
        getPlainDisplayStringForEntry: ({ entry }) => toPlainText(entry),
        getName: (entry) =>
          toPlainText(entry) || (entries.isListEntryAPage(entry) ? getUntitled() : $translate.instant('OUTLINE.EMPTY_BLOCK')),
        getPathPrefix(entry) {
          const tree = entries.subentriesElement$.getValue();
          // Entries with a diary date get no prefix even if the tree shows paths. The space after
          // the path is part of the prefix, so callers can put the title right behind it.
          const isShown = tree?.elementData.showPath && !getEntryValue(entry, entries.diaryDateElement$.getValue(), 'date');
          return isShown ? `${formatSubentryPath(getEntryValue(entry, tree, 'path'))} ` : '';
        },
      };
    },
  ),
);
