/*
 * Classifies files by MIME type, extension and provider, and derives from that how they are
 * previewed and which icon they get. The predicates in mimetypeIs are the common base: preview
 * mode, icons, thumbnails and the media checks all ask them. Extensions matter for the preview
 * only when the MIME type is not specific enough. A file with a provider is a link, which rules
 * out thumbnails and media display and gives it the icon of its provider.
 */
import { CODES } from '../shared/records';
import type { FileLike, MimetypeGroup, PreviewMode } from './contracts';

type Mimetype = string | null | undefined;

/** "svg" intentionally does not have the standard type. A blob with that type would run its scripts in our origin when opened in a tab. */
const mimetypesByExtension = new Map(
  Object.entries({
    bmp: 'image/bmp',
    psp: 'image/bmp',
    gif: 'image/gif',
    jpeg: 'image/jpeg',
    jpg: 'image/jpeg',
    jpe: 'image/jpeg',
    jp2: 'image/jp2',
    png: 'image/png',
    svg: 'image/svg',
    pdf: 'application/pdf',
    txt: 'text/plain',
    csv: 'text/csv',
    doc: 'application/msword',
    docx: 'application/msword',
    xls: 'application/vnd.ms-excel',
    xlsx: 'application/vnd.ms-excel',
    mp4: 'video/mp4v-es',
    mp3: 'audio/mpeg',
    zip: 'application/zip',
  }),
);

/**
 * Splitting on any whitespace lets the list span two lines. Entries must be lower case, as
 * getFileExtension returns them that way. The empty string is not among them, so a file without an
 * extension is not taken for code.
 */
const codeExtensions = new Set(
  `js jsx ts tsx json html xml css sass scss php sql dart coffee java kt py go scala lua erl elm swift rb
   a b c d e f fs p m j cpp r rs sh bash groovy lisp delphi clj adb pl hs`.split(/\s+/),
);

/**
 * A missing type is compared as an empty string, which none of the groups below contains, so the
 * result is false.
 */
const oneOf =
  (...mimetypes: string[]) =>
  (mimetype: Mimetype) =>
    mimetypes.includes(mimetype ?? '');
const startsWith = (prefix: string) => (mimetype: Mimetype) => mimetype?.startsWith(prefix) ?? false;

/**
 * Groups may overlap: image/gif belongs to both gif and image. The text group matches text/plain
 * alone, so text/html or text/csv is not text here.
 */
export const mimetypeIs: Readonly<Record<MimetypeGroup, (mimetype: Mimetype) => boolean>> = {
  text: oneOf('text/plain'),
  image: startsWith('image/'),
  audio: startsWith('audio/'),
  video: startsWith('video/'),
  gif: oneOf('image/gif'),
  excel: oneOf(
    'application/xls',
    'application/x-xls',
    'application/msexcel',
    'application/x-excel',
    'application/x-msexcel',
    'application/x-ms-excel',
    'application/vnd.ms-excel',
    'application/x-dos_ms_excel',
    'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
  ),
  powerpoint: oneOf(
    'application/vnd.ms-powerpoint',
    'application/vnd.ms-powerpoint.addin.macroEnabled.12',
    'application/vnd.ms-powerpoint.template.macroEnabled.12',
    'application/vnd.ms-powerpoint.slideshow.macroEnabled.12',
    'application/vnd.ms-powerpoint.presentation.macroEnabled.12',
    'application/vnd.openxmlformats-officedocument.presentationml.template',
    'application/vnd.openxmlformats-officedocument.presentationml.slideshow',
    'application/vnd.openxmlformats-officedocument.presentationml.presentation',
  ),
  word: oneOf(
    'application/msword',
    'application/vnd.ms-word.document.macroEnabled.12',
    'application/vnd.ms-word.template.macroEnabled.12',
    'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
    'application/vnd.openxmlformats-officedocument.wordprocessingml.template',
  ),
  pdf: oneOf('application/pdf', 'application/x-pdf'),
  markdown: oneOf('text/markdown', 'text/x-markdown'),
  zip: oneOf('application/zip', 'application/x-zip-compressed', 'application/zip-compressed'),
};

/**
 * Covers each mode that getPreviewModeOfType can return. A new mode there needs an entry here as
 * well.
 */
export const supportedFileTypesForPreview: readonly PreviewMode[] = [
  'image',
  'zip',
  'text',
  'csv',
  'word',
  'excel',
  'video',
  'audio',
  'pdf',
  'markdown',
  'code',
];

/** Accepts an extension or a whole file name. */
export const fileExtensionToMimetype = (text: string) => mimetypesByExtension.get(text.trim().toLowerCase().split('.').at(-1)!);

export function getFileExtension({ fileName }: FileLike): string | null {
  const pieces = fileName?.split('.') ?? [];
  // Only the part after the last dot counts: "a.tar.GZ" gives "gz". A name without a dot gives
  // null, whereas "name." gives an empty string.
  return pieces.length > 1 ? pieces.at(-1)!.toLowerCase() : null;
}

/** Uses the MIME type first, and then the extension. The caller has to check whether the platform supports the preview. */
export function getPreviewModeOfType(file: FileLike | null | undefined): PreviewMode | null {
  // Without a MIME type there is no preview, even if the extension is known: "notes.md" with an
  // empty type gives null.
  if (!file?.mimetype) return null;
  const { mimetype } = file;
  if (mimetype === 'text/csv') return 'csv';
  // A match here ends the search, so the extension cannot override a specific type. For example,
  // "data.csv" sent as application/vnd.ms-excel is previewed as excel, and "script.py" sent as
  // text/plain as text.
  const group = (['image', 'audio', 'video', 'pdf', 'excel', 'word', 'text', 'markdown'] as const).find((name) =>
    mimetypeIs[name](mimetype),
  );
  if (group) return group;
  // Reached by types such as application/octet-stream or text/html, for which the extension
  // decides.
  const extension = getFileExtension(file) ?? '';
  if (extension === 'md') return 'markdown';
  if (codeExtensions.has(extension)) return 'code';
  // Zip is tested after the extension, so "library.a" with the type application/zip counts as
  // code. PowerPoint files match nothing and end up with null.
  return mimetypeIs.zip(mimetype) ? 'zip' : null;
}

const plainIcon = 'fa fa-file-o';
const { BOX, DROPBOX, ONE_DRIVE, GOOGLE_DRIVE, LINK } = CODES.fileProviders;
/**
 * The key type is unknown so that any provider string can be looked up, including ones that are
 * not in the map.
 */
const providerIcons = new Map<unknown, string>([
  [BOX, 'fa fa-square'],
  [DROPBOX, 'fa fa-dropbox'],
  [ONE_DRIVE, 'fa fa-windows'],
  [GOOGLE_DRIVE, 'fa fa-google'],
  [LINK, 'fa fa-external-link'],
]);
/**
 * The first matching group wins. Archives and Markdown have no entry and get the plain icon; GIFs
 * get the icon for images.
 */
const groupIcons: [MimetypeGroup, string][] = [
  ['text', 'fa fa-file-text-o'],
  ['image', 'fa fa-file-image-o'],
  ['audio', 'fa fa-file-audio-o'],
  ['excel', 'fa fa-file-excel-o'],
  ['powerpoint', 'fa fa-file-powerpoint-o'],
  ['word', 'fa fa-file-word-o'],
  ['pdf', 'fa fa-file-pdf-o'],
  ['video', 'tvi tvi-play2'],
];

export const getIconForProvider = (provider: string | null | undefined) => providerIcons.get(provider) ?? plainIcon;

/**
 * A provider takes precedence over the MIME type. A linked image shows the icon of its provider,
 * and an unrecognized provider leads to the plain icon without a look at the type.
 */
export const getIconForFile = ({ provider, mimetype }: FileLike): string =>
  provider ? getIconForProvider(provider) : (groupIcons.find(([group]) => mimetypeIs[group](mimetype))?.[1] ?? plainIcon);

/**
 * Narrower than the image group: SVG and BMP files are images but are not expected to have a
 * thumbnail.
 */
const isThumbnailedImage = oneOf('image/jpeg', 'image/png', 'image/webp', 'image/tiff', 'image/gif');

/** Returns whether the server has a thumbnail of the file. */
export const hasThumbnail = ({ id, provider, mimetype }: FileLike): boolean =>
  Boolean(id) && !provider && (isThumbnailedImage(mimetype) || mimetypeIs.video(mimetype));

/** Files with a provider are only links, which are opened and never downloaded. */
export const canBePreviewed = (file: FileLike | null | undefined): file is FileLike => Boolean(file) && !file!.provider;

/**
 * The checks with "canBe" also reject missing files and files with a provider. By contrast,
 * isVideoFile and isGifFile look at the type alone, so they are true for linked files as well.
 */
export const canBeShownAsImage = (file: FileLike | null | undefined) => canBePreviewed(file) && mimetypeIs.image(file.mimetype);
export const canBePlayedAsAudio = (file: FileLike | null | undefined) => canBePreviewed(file) && mimetypeIs.audio(file.mimetype);
export const canBePlayedAsVideo = (file: FileLike | null | undefined) => canBePreviewed(file) && mimetypeIs.video(file.mimetype);
export const isVideoFile = ({ mimetype }: FileLike) => mimetypeIs.video(mimetype);
export const isGifFile = ({ mimetype }: FileLike) => mimetypeIs.gif(mimetype);
