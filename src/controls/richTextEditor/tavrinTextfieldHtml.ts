import { onScopeEnd } from '../../binding/scopeEnd';
import { toOwnFileUrl } from '../../binding/utils/imageUrl';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { textTypes } from '../../shared/constants/texts';
import type { FileRecord } from '../../shared/records';
import { writeAttributes, writeLink } from '../embedMarkup';
import { type RichTextButtonApi, type TextEditorBindings, textEditorBindings } from './buttonApi';
import { completeUrl, type Insertion } from './insertions';
import { makeSquireEditor } from './squireEditor';

/** Height of the buttons around the source, in pixels. */
const spaceAroundSource = 60;

/** Edits formatted text. The user can switch to its HTML source. */
lazyModule('tavrin.controls.richTextEditor').directive(
  'tavrinTextfieldHtml',
  inject(
    [
      '$translate',
      'askForInsertion',
      'MarkdownService',
      'TavrinEmbedRenderService',
      'TavrinFileService',
      'TavrinUrlService',
      'tavgularComponentBindings',
      'utils',
    ],
    (
      $translate,
      askForInsertion,
      MarkdownService,
      TavrinEmbedRenderService,
      TavrinFileService,
      TavrinUrlService,
      tavgularComponentBindings,
      utils,
    ) => ({
      restrict: 'E',
      scope: {},
      template:
        '<div class="tavrin-html-editor">' +
        '<div class="tavrin-html-editor__area tavrin-rich-text" role="textbox" aria-multiline="true" dir="auto"></div>' +
        '<textarea class="tavrin-html-editor__source" spellcheck="false" hidden></textarea>' +
        '</div>',
      link(scope: angular.IScope, element: JQLite, attributes: angular.IAttributes) {
        const { placeholder$, initialValue, autofocus, onChange, onFocus, onBlur, initButtonApi, uploadFile, onLateText, start } =
          tavgularComponentBindings<TextEditorBindings>(scope, attributes, textEditorBindings);
        const area = element.find('.tavrin-html-editor__area')[0] as HTMLElement;
        const source = element.find('.tavrin-html-editor__source')[0] as HTMLTextAreaElement;
        const report = (value: string) => onChange({ value });
        const storeFile: Parameters<typeof makeSquireEditor>[1]['storeFile'] = async (file, getPosition) => {
          try {
            const stored: Partial<FileRecord> | undefined = await uploadFile?.({ file });
            if (!stored?.shortId) return undefined;
            if (!area.isConnected) {
              // the host adds images whose upload ends after the editor has been removed
              const position = getPosition();
              const place = position && { ...position, textType: textTypes.HTML };
              onLateText?.({ late: { markdown: MarkdownService.getMarkdownForInlineFile({ file: stored }), place } });
              return undefined;
            }
            // files other than images are inserted as links
            if (!file.type.startsWith('image/')) return MarkdownService.getMarkdownForInlineFile({ file: stored });
            const src = TavrinFileService.imageUrl({ fileId: stored.shortId, listId: stored.listId ?? undefined });
            return `<img ${writeAttributes({ src, alt: stored.fileName })}>`;
          } catch {
            // the upload service has reported the failure
            return undefined;
          }
        };
        const editor = makeSquireEditor(area, {
          html: utils.sanitizeHTML(initialValue),
          start,
          sanitize: utils.sanitizeHTML,
          toOwnUrl: (url) => toOwnFileUrl(TavrinUrlService, url),
          onChange: report,
          storeFile,
        });

        function toggleSource() {
          const isShown = !source.hidden;
          if (isShown) {
            editor.setHtml(utils.sanitizeHTML(source.value));
            report(editor.getHtml());
          } else {
            source.value = editor.getHtml();
            source.placeholder = $translate.instant('CONTROLS.TEXTFIELD.ENTER_A_TEXT');
            const height = element.closest('[tavrin-ui-scrollpane]').height() ?? 0;
            source.style.height = height > spaceAroundSource ? `${height - spaceAroundSource}px` : '';
          }
          source.hidden = isShown;
          area.hidden = !isShown;
          scope.$emit('tavrin-ui-scrollpane-update');
          api.focus();
        }
        // save changes in the source view, even if the user does not switch back
        source.addEventListener('input', () => report(utils.sanitizeHTML(source.value)));

        /** Remembers the selection, since the dialog takes the focus. */
        const insert =
          (kind: Parameters<typeof askForInsertion>[0], write: (insertion: Insertion) => string) =>
          async (event?: Event | JQuery.TriggeredEvent) => {
            const range = editor.getRange();
            const insertion = await askForInsertion(kind, range.toString(), event);
            if (!insertion?.linkUrl || !area.isConnected || !source.hidden) return;
            editor.insert(write(insertion), range, kind === 'image' || insertion.isImage ? 'img' : 'a');
          };
        const writeInline = ({ linkUrl, linkName }: Insertion) =>
          TavrinEmbedRenderService.buildTavrinInlineAnchorHTML({ url: completeUrl(linkUrl, 'https://'), text: linkName });
        const writeImage = ({ linkUrl, linkName }: Insertion) =>
          `<img ${writeAttributes({ src: completeUrl(linkUrl, 'https://'), alt: linkName })}>`;

        const api: RichTextButtonApi = {
          type: textTypes.HTML,
          ...editor.commands,
          source: toggleSource,
          insertLink: insert('link', ({ linkUrl, linkName }) => {
            const href = completeUrl(linkUrl, 'https://');
            return writeLink({ href, target: TavrinUrlService.isInAppUrl(href) ? null : '_blank' }, linkName?.trim() || href);
          }),
          insertImage: insert('image', writeImage),
          embedExternalLink: insert('embed', writeInline),
          insertTavrinInline: insert('inline', (insertion) => (insertion.isImage ? writeImage(insertion) : writeInline(insertion))),
          focus: (moveCaretToEnd) => (source.hidden ? editor.focus(moveCaretToEnd) : source.focus()),
          showMerged(text) {
            const html = utils.sanitizeHTML(text);
            if (source.hidden) editor.showMerged(html);
            else source.value = html;
          },
          isFocused: () => document.activeElement === area || document.activeElement === source,
        };

        element.on('focusin', ($event) => onFocus?.({ $event })).on('focusout', ($event) => onBlur?.({ $event }));
        onScopeEnd(
          scope,
          placeholder$.stream((placeholder) => {
            area.setAttribute('placeholder', placeholder ?? '');
            area.setAttribute('aria-label', placeholder ?? '');
          }),
        );
        onScopeEnd(scope, editor.destroy);
        initButtonApi({ api });
        if (autofocus) setTimeout(() => area.isConnected && api.focus());
      },
    }),
  ),
);
