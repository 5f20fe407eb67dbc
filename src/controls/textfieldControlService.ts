import { debounce } from 'lodash-es';
import { ObservableValue } from '../binding/observableValue';
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import { textTypes } from '../shared/constants/texts';
import type { TextType } from '../shared/records';
import { escapeHtml } from '../shared/utils/html';
import { decodeEntities, toPlainText } from '../shared/utils/plainText';
import type { TextfieldControlService } from './contracts';
import { removeTags } from './removeTags';

const { HTML, MARKDOWN, PLAIN } = textTypes;
const options = [
  { type: PLAIN, id: 'RICH_TEXT_EDITOR.EDITOR_TYPES.PLAIN' },
  { type: HTML, id: 'RICH_TEXT_EDITOR.EDITOR_TYPES.HTML' },
  { type: MARKDOWN, id: 'RICH_TEXT_EDITOR.EDITOR_TYPES.MARKDOWN' },
];

const replaceBreakElements = (html: string, replacement: string) => html.replace(/<br\s*\/?>/g, replacement);
const replaceLineBreaks = (text: string, replacement: string) => text.replace(/\r\n|\r|\n/g, replacement);

/** Separates blocks, so that their words do not run together on a single line. */
const separateBlocks = (html: string) =>
  html.replace(/(<\/(?:p|div|h\d|[ou]l|li|blockquote|pre|table|t[rdh])>)(?=<[a-z])|(?<=[^\s>])(?=<(?:[ou]l|table)[\s>])/gi, '$1 ');
const htmlToPlain = (html: string, keepsLinebreaks: boolean) =>
  decodeEntities(removeTags(keepsLinebreaks ? replaceBreakElements(html, '\n') : replaceBreakElements(separateBlocks(html), ' ')));

module('kelbro.ui.controls').factory(
  'TextfieldControlService',
  inject(['$injector', '$q', '$translate', 'tavrinLazyLoad'], ($injector, $q, $translate, tavrinLazyLoad): TextfieldControlService => {
    /** Loaded with the first text that needs it. */
    let renderer: { render: (markdown: string, environment?: object) => string } | null = null;
    let loading: angular.IPromise<void> | null = null;
    const isMarkdownReady$ = ObservableValue(false);

    function loadMarkdown() {
      loading ??= tavrinLazyLoad
        .load('tavrin.markdown.plugins', ['makeMarkdownRenderer'])
        .then(({ makeMarkdownRenderer }) => {
          renderer = makeMarkdownRenderer();
          isMarkdownReady$.setValue(true);
        })
        .catch(() => {
          // the loader has reported the failure; the next text tries again
          loading = null;
        });
      return loading;
    }

    async function loadExtras(text: string) {
      const extras = renderer && $injector.get('loadMarkdownExtras')(text);
      if (!extras) return;
      try {
        await $q.when(extras);
        // many texts may wait for a library, but they are rendered again only once
        announceExtras();
      } catch (error) {
        // texts stay readable without the libraries, and the next one tries again
        console.error('Formulas or coloured code could not be loaded.', error);
      }
    }

    const announceExtras = debounce(() => {
      isMarkdownReady$.setValue(false);
      isMarkdownReady$.setValue(true);
    });

    /** A typeset formula has its parts in another order, so plain texts keep its source. */
    function markdownToHtml(text: string, keepsFormulas: boolean): string {
      void loadExtras(text);
      if (renderer) return renderer.render(text, { keepsFormulas });
      void loadMarkdown();
      return replaceLineBreaks(escapeHtml(text), '<br>');
    }

    const service: TextfieldControlService = {
      templateUrls: { RICH_TEXT_EDITOR: '/lazy-modules/tavrin.controls.richTextEditor/rich-text-editor' },
      isMarkdownReady$: isMarkdownReady$.readOnly(),
      loadMarkdown: (text) => (renderer ? $q.resolve() : loadMarkdown()).then(() => loadExtras(text ?? '')),
      reportMissingFilesField() {
        const ToastService = $injector.get('ToastService');
        const uniqueKey = 'RICH_TEXT_EDITOR.NO_FILES_FIELD';
        ToastService.create({ type: ToastService.WARNING, message: $translate.instant(uniqueKey), uniqueKey, showOkayButton: true });
        return new Error('The list does not have a files element.');
      },
      getTextTypeOptions: () => options.map(({ type, id }) => ({ type, displayString: $translate.instant(id) })),

      convertRichText(text, fromType, toType, keepLinebreaks = true) {
        const isKnown = (type: TextType) => type === PLAIN || type === HTML || type === MARKDOWN;
        if (!isKnown(fromType) || !isKnown(toType)) throw new Error('Cannot convert text. Editortype is missing or incorrect.');
        if (text === null || text === undefined) return '';
        if (fromType === toType) return text;

        if (fromType === HTML) {
          // for a DOM element, use its content
          const html = typeof text === 'string' ? text : ((text as Partial<Element>).innerHTML ?? '');
          if (toType === PLAIN) return htmlToPlain(html, keepLinebreaks);
          return $injector.get('convertHtmlToMarkdown')(keepLinebreaks ? html : replaceBreakElements(html, ' '));
        }
        if (fromType === MARKDOWN) {
          const html = markdownToHtml(text, toType === PLAIN);
          // cards do not show the marks until the renderer has loaded
          if (toType === PLAIN && !keepLinebreaks && !renderer) return toPlainText(text, fromType);
          if (toType === PLAIN) return htmlToPlain(html, keepLinebreaks).replace(/\n$/, '');
          return keepLinebreaks ? html : replaceBreakElements(html, ' ');
        }
        if (toType === HTML) return keepLinebreaks ? replaceLineBreaks(text, '<br>') : text;
        return keepLinebreaks ? text : replaceLineBreaks(text, ' ');
      },

      async addLateText({ text, textType }, { markdown, place }) {
        await service.loadMarkdown(markdown);
        const added = service.convertRichText(markdown, MARKDOWN, textType);
        if (!added) return text;
        if (place?.textType === textType) {
          const { findTextChanges, moveCaret } = await import('../shared/utils/texts/textChanges');
          const position = moveCaret(findTextChanges(place.text, text), place.position);
          // the picture stays in its line
          return text.slice(0, position) + (textType === HTML ? added.replace(/^<p>|<\/p>(?=\n$)/g, '') : added) + text.slice(position);
        }
        const separator = textType === HTML || !text || text.endsWith('\n') ? '' : '\n';
        return text + separator + added;
      },

      convertHtmlToPureMarkdown: (html) => htmlToPlain(service.convertRichText(html, HTML, MARKDOWN), true).trim(),
    };
    return service;
  }),
);
