/*
 * Provides the Markdown for files in a text and for pasted content. Images that are embedded in
 * the text as data URLs are decoded to files, uploaded through the caller's `uploadFile`, and
 * replaced with the Markdown that `getMarkdownForInlineFile` builds for the stored file. Clipboard
 * content is converted from HTML only if it comes from a spreadsheet.
 */
import { inject } from '../framework/injectables';
import { lazyModule } from '../framework/modules';
import type { FileRecord } from '../shared/records';
import type { MarkdownService } from './contracts';
// registers the conversion to Markdown for TextfieldControlService
import './htmlToMarkdown.dialogs';

/**
 * Captures the name and the data URL. `matchAll` requires the `g` flag.
 */
const imageInText = /!\[([^\]]{0,500})\]\((data:image\/[^;)]{1,100};base64,[^()]+)\)/gi;

/** Throws if the data URL contains no valid base64. */
function decodeDataUrl(url: string, name: string): File {
  const [head, data] = url.split(',', 2);
  const type = /^data:([^;]+)/i.exec(head)?.[1] ?? '';
  return new File([Uint8Array.from(atob(data), (character) => character.charCodeAt(0))], name, { type });
}

const isFromSpreadsheet = (html: string) => html.includes('<meta name=ProgId content=Excel.Sheet>');

lazyModule('tavrin.dialogs').factory(
  'MarkdownService',
  inject(
    ['$q', '$translate', 'TavrinEmbedRenderService', 'TavrinFileService', 'TavrinUrlService', 'TextfieldControlService'],
    ($q, $translate, TavrinEmbedRenderService, TavrinFileService, TavrinUrlService, TextfieldControlService): MarkdownService => {
      function getMarkdownForInlineFile({ file }: { file: Partial<FileRecord> }): string {
        const { id, shortId, listId, fileName, mimetype } = file;
        // A file without a MIME type is treated like any other file that is not an image, and
        // becomes a link.
        if (!mimetype?.startsWith('image/')) {
          const url = TavrinUrlService.fileUrl({ listId, fileId: id as number });
          return TavrinEmbedRenderService.buildTavrinInlineAnchorHTML({ url, text: fileName });
        }
        const url = TavrinFileService.imageUrl({ fileId: shortId as string, listId: listId ?? undefined });
        // Backslashes and brackets are escaped, so that `a]b.png` becomes `a\]b.png` and does not
        // end the name early.
        return `![${(fileName ?? '').replace(/[\\[\]]/g, '\\$&')}](${url})`;
      }

      async function replaceImages(text: string, uploadFile: (file: File) => PromiseLike<Partial<FileRecord>>): Promise<string> {
        let result = text;
        // start from the end, so that the positions of the other matches stay valid
        for (const match of [...text.matchAll(imageInText)].reverse()) {
          const name = match[1] || 'Image';
          const file = decodeDataUrl(match[2], name);
          let replacement: string;
          try {
            replacement = getMarkdownForInlineFile({ file: await uploadFile(file) });
          } catch (error) {
            console.error('File upload failed.', error);
            // A failed upload leaves a note in italics in place of its image, and the remaining
            // images are still processed.
            replacement = `_${$translate.instant('STORE.ERROR_MESSAGES.UPLOAD_FILE_FAILED', { file: name })}_`;
          }
          // `match.index` is a position in `text`. Up to the end of this match, `result` is still
          // identical to it.
          result = result.slice(0, match.index) + replacement + result.slice(match.index + match[0].length);
        }
        return result;
      }

      return {
        getMarkdownForInlineFile,
        // `$q.when` turns the native promise into one that triggers a digest when it settles.
        uploadAndReplaceInlinedImages: ({ text, uploadFile }) => $q.when(replaceImages(text, uploadFile)),
        extractMarkdownFromClipboard(clipboardData) {
          const html = clipboardData.getData('text/html');
          return isFromSpreadsheet(html) ? TextfieldControlService.convertHtmlToPureMarkdown(html) : clipboardData.getData('text/plain');
        },
      };
    },
  ),
);
