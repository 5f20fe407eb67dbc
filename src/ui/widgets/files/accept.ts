import { escapeRegExp } from 'lodash-es';

/** The kinds of content that a drop zone or file input accepts. */
export interface Accepted {
  isImageOnly: boolean;
  images: boolean;
  videos: boolean;
  audio: boolean;
  links: boolean;
  /** Whether a file of this MIME type is accepted. */
  accepts(mimetype: string | undefined): boolean;
}

/** The file extensions of types whose MIME names users would not understand. */
const extensions: Readonly<Record<string, string>> = {
  'application/msword': '.doc',
  'application/vnd.ms-excel': '.xls',
  'application/vnd.ms-powerpoint': '.ppt',
  'application/vnd.openxmlformats-officedocument.presentationml.presentation': '.pptx',
  'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet': '.xlsx',
  'application/vnd.openxmlformats-officedocument.wordprocessingml.document': '.docx',
};

/** Describes the accepted formats for users. */
export const describeAccept = (accept = '') => accept.replace(/[^\s,]+/g, (pattern) => extensions[pattern.toLowerCase()] ?? pattern);

type Wanted = Pick<Accepted, 'images' | 'videos' | 'audio' | 'links'>;

/** Parses a list of MIME patterns such as "image/png, audio/*". Without one, all files are accepted that the caller wants. */
export function readAccept(accept: string | undefined, wanted: Wanted): Accepted {
  if (!accept) return { ...wanted, isImageOnly: false, accepts: () => true };

  const patterns = accept
    .split(',')
    .map((pattern) => pattern.trim().toLowerCase())
    .filter((pattern) => {
      if (pattern.startsWith('.')) console.warn('File extensions are not supported by tavrin-ui-files-select.');
      return pattern !== '' && !pattern.startsWith('.');
    });
  const matchers = patterns.map((pattern) => new RegExp(escapeRegExp(pattern).replaceAll('\\*', '.*')));
  const isAnyOf = (kind: string) => patterns.some((pattern) => pattern.startsWith(`${kind}/`));

  return {
    isImageOnly: patterns.every((pattern) => pattern.startsWith('image/')),
    images: wanted.images && isAnyOf('image'),
    videos: wanted.videos && isAnyOf('video'),
    audio: wanted.audio && isAnyOf('audio'),
    links: false,
    accepts: (mimetype) => matchers.some((matcher) => matcher.test((mimetype ?? '').toLowerCase())),
  };
}
