import type { EditorView } from '@codemirror/view';
import { onScopeEnd } from '../../binding/scopeEnd';
import { isTextField } from '../../binding/utils/focus';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { textTypes } from '../../shared/constants/texts';
import type { FileRecord } from '../../shared/records';
import { type RichTextButtonApi, type TextEditorBindings, textEditorBindings } from './buttonApi';
import { makeCodeMirrorEditor } from './codeMirrorEditor';
import { completeUrl, type Insertion } from './insertions';

/** Minimum distance of the cursor from the top and bottom edges, in pixels. */
const margin = 10;
/** Maximum duration of the opening animation of a dialog, in milliseconds. */
const longestTransition = 500;

/** The whole image is the only group, so that `split` returns it as every second part. */
const inlinedImage = /(!\[[^\]]{0,500}\]\(data:image\/[^;)]{1,100};base64,[^()]+\))/i;

/** Escapes brackets without a counterpart, which would end the link too early or not at all. */
function escapeBrackets(text: string, open: string, close: string): string {
  let depth = 0;
  for (const character of text) {
    if (character === open) depth += 1;
    if (character === close) depth -= 1;
    if (depth < 0) break;
  }
  return depth === 0 ? text : text.replaceAll(open, `\\${open}`).replaceAll(close, `\\${close}`);
}
const writeLink = ({ linkUrl, linkName }: Insertion) =>
  `[${escapeBrackets(linkName, '[', ']')}](${escapeBrackets(linkUrl.replace(/\s/g, '%20'), '(', ')')})`;
const writeImage = (insertion: Insertion) => `!${writeLink(insertion)}`;

lazyModule('tavrin.controls.richTextEditor').directive(
  'tavrinTextfieldMarkdown',
  inject(
    [
      '$q',
      'askForInsertion',
      'MarkdownService',
      'TavrinEmbedRenderService',
      'TavrinFileService',
      'TavrinGlobalEventService',
      'tavgularComponentBindings',
      'tavrinIsOnMobile',
    ],
    (
      $q,
      askForInsertion,
      MarkdownService,
      TavrinEmbedRenderService,
      TavrinFileService,
      TavrinGlobalEventService,
      tavgularComponentBindings,
      tavrinIsOnMobile,
    ) => ({
      restrict: 'E',
      scope: {},
      template: '<div class="tavrin-markdown-editor"></div>',
      link(scope: angular.IScope, element: JQLite, attributes: angular.IAttributes) {
        const { placeholder$, initialValue, autofocus, onChange, onFocus, onBlur, initButtonApi, uploadFile, onLateText, start } =
          tavgularComponentBindings<TextEditorBindings>(scope, attributes, textEditorBindings);
        let isDestroyed = false;
        const findPane = (): HTMLElement | null => element[0].closest('[tavrin-ui-scrollpane]');
        const updateScrollbar = () => scope.$emit('tavrin-ui-scrollpane-update');

        function keepCursorInView(view: EditorView) {
          if (tavrinIsOnMobile) return;
          view.requestMeasure({
            read: () => view.coordsAtPos(view.state.selection.main.head),
            write(cursor) {
              const pane = findPane();
              if (!cursor || !pane || !view.hasFocus) return;
              const { top, bottom } = pane.getBoundingClientRect();
              if (cursor.top < top) pane.scrollTop -= top - cursor.top + margin;
              else if (cursor.bottom > bottom) pane.scrollTop += cursor.bottom - bottom + margin;
              else return;
              updateScrollbar();
            },
          });
        }

        async function upload(file: File): Promise<Partial<FileRecord>> {
          const stored = await uploadFile?.({ file });
          if (!stored) throw new Error('The file has not been stored. The host may not support files.');
          return stored;
        }

        /**
         * Inserts text immediately, so that it is not lost when the user leaves. Images are inserted at their positions when they
         * have been uploaded. If the editor has been removed by then, they are passed to the host.
         */
        function insertParts(parts: readonly (string | PromiseLike<string>)[]) {
          for (const part of parts) {
            if (typeof part === 'string') {
              editor.insert(part);
              continue;
            }
            const { fill, getPosition } = editor.reservePlace();
            void part.then((text) => {
              if (!text) return;
              if (!isDestroyed) return fill(text);
              const place = { text: editor.getText(), textType: textTypes.MARKDOWN, position: getPosition() };
              onLateText?.({ late: { markdown: text, place } });
            });
          }
        }

        async function storeFiles(files: File[]): Promise<string> {
          // skip files whose upload has failed, which has been reported already
          const stored = await Promise.all(files.map((file) => upload(file).catch(() => null)));
          const links = stored.filter((file) => file !== null).map((file) => `${MarkdownService.getMarkdownForInlineFile({ file })}\n`);
          return links.join('');
        }

        /** Images are uploaded one after the other, since they are large. */
        let lastImage: PromiseLike<unknown> = $q.resolve();
        function storeImage(text: string): PromiseLike<string> {
          const image = lastImage
            .then(() => MarkdownService.uploadAndReplaceInlinedImages({ text, uploadFile: upload }))
            .then(null, (error) => {
              console.error(error);
              return text;
            });
          lastImage = image;
          return image;
        }

        function onPaste(event: ClipboardEvent) {
          const { clipboardData } = event;
          if (!clipboardData) return;
          const text = MarkdownService.extractMarkdownFromClipboard(clipboardData);
          const files = [...clipboardData.files];
          // office applications also copy text as a picture
          if (files.length && (!text.trim() || !TavrinFileService.shouldPastedFilesBeIgnored(clipboardData))) {
            // pasted files belong to this text, so no other listener must handle them
            event.stopPropagation();
            insertParts([text.trim() && `${text}\n`, storeFiles(files)]);
          } else insertParts(text.split(inlinedImage).map((part, index) => (index % 2 ? storeImage(part) : part)));
        }

        const editor = makeCodeMirrorEditor({
          parent: element.find('.tavrin-markdown-editor')[0],
          text: initialValue ?? '',
          start,
          onPaste,
          onCursorMoved: keepCursorInView,
          onChange(value) {
            onChange({ value });
            if (value) return;
            findPane()?.scrollTo({ top: 0 });
            updateScrollbar();
          },
        });

        const insert =
          (kind: Parameters<typeof askForInsertion>[0], write: (insertion: Insertion) => string) =>
          async (event?: Event | JQuery.TriggeredEvent) => {
            const insertion = await askForInsertion(kind, editor.getSelectedText(), event);
            if (!insertion?.linkUrl || typeof insertion.linkName !== 'string' || !element[0].isConnected) return;
            const linkUrl = kind === 'inline' ? insertion.linkUrl : completeUrl(insertion.linkUrl, 'http://');
            editor.insert(write({ ...insertion, linkUrl }));
            editor.focus();
          };
        const writeInline = ({ linkUrl, linkName }: Insertion) =>
          TavrinEmbedRenderService.buildTavrinInlineAnchorHTML({ url: linkUrl, text: linkName });
        const press = (name: string) => () => {
          editor.run(name);
          editor.focus();
        };

        const api: RichTextButtonApi = {
          type: textTypes.MARKDOWN,
          bold: press('bold'),
          italic: press('italic'),
          code: press('code'),
          unorderedList: press('unorderedList'),
          orderedList: press('orderedList'),
          table: press('table'),
          insertLink: insert('link', writeLink),
          insertImage: insert('image', writeImage),
          embedExternalLink: insert('embed', writeInline),
          insertTavrinInline: insert('inline', (insertion) => (insertion.isImage ? writeImage(insertion) : writeInline(insertion))),
          focus: editor.focus,
          isFocused: () => editor.view.hasFocus,
          showMerged: editor.showMerged,
          execCommand: (command) => command && editor.run(command),
          forceMinHeight(height, spacing) {
            if (height !== 'clear' && typeof height !== 'number') return;
            const isSet = height !== 'clear';
            const minHeight = isSet ? `${height - (spacing ? spacing.paddingTop + spacing.paddingBottom : 0)}px` : '';
            for (const part of document.querySelectorAll<HTMLElement>('.tavrin-markdown-editor :is(.cm-editor, .cm-scroller)')) {
              part.style.minHeight = minHeight;
              if (part.matches('.cm-scroller')) part.style.overflow = isSet ? 'hidden' : '';
            }
            if (isSet) return;
            editor.view.requestMeasure();
            updateScrollbar();
          },
        };

        element.on('focusin', ($event) => onFocus?.({ $event })).on('focusout', ($event) => onBlur?.({ $event }));
        onScopeEnd(
          scope,
          placeholder$.stream((placeholder) => editor.setPlaceholder(placeholder ?? '')),
        );
        onScopeEnd(scope, () => {
          isDestroyed = true;
          editor.view.destroy();
        });
        initButtonApi({ api });

        let hasHadFocus = false;
        element.one('focusin', () => {
          hasHadFocus = true;
        });
        async function focusWhenShown() {
          const dialog = element.closest('.tavrin-ui-dialog');
          if (dialog.length) {
            const eventFilter = ({ target }: { target: EventTarget }) => target === dialog[0];
            await TavrinGlobalEventService.awaitTransitionEnd({ element: dialog, eventFilter, maxTransitionTime: longestTransition });
          }
          const { activeElement } = document;
          const isElsewhere = hasHadFocus && isTextField(activeElement) && !element[0].contains(activeElement);
          // the user may already write in another field
          if (!element[0].isConnected || isElsewhere) return;
          editor.focus();
          editor.view.dispatch({ scrollIntoView: true });
        }
        // the template is linked, but not inserted into the page yet
        if (autofocus) setTimeout(focusWhenShown);
      },
    }),
  ),
);
