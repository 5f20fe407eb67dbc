import { CODES, type FileRecord } from '../shared/records';

type File = Partial<FileRecord>;

const { BOX, DROPBOX, ONE_DRIVE, GOOGLE_DRIVE, LINK } = CODES.fileProviders;
const providerIcons: Readonly<Record<string | number, string>> = {
  [BOX]: 'fa fa-square',
  [DROPBOX]: 'fa fa-dropbox',
  [ONE_DRIVE]: 'fa fa-windows',
  [GOOGLE_DRIVE]: 'fa fa-google',
  [LINK]: 'fa fa-external-link',
};

/** The first that matches. */
const icons: [mimetype: RegExp, icon: string][] = [
  [/^text\/plain$/, 'fa fa-file-text-o'],
  [/^image\//, 'fa fa-file-image-o'],
  [/^audio\//, 'fa fa-file-audio-o'],
  [
    /^application\/(x-)?(xls|ms-?excel|excel|vnd\.ms-excel|dos_ms_excel|vnd\.openxmlformats-officedocument\.spreadsheetml\.sheet)$/,
    'fa fa-file-excel-o',
  ],
  [/^application\/vnd\.(ms-powerpoint|openxmlformats-officedocument\.presentationml)/, 'fa fa-file-powerpoint-o'],
  [/^application\/(msword|vnd\.ms-word|vnd\.openxmlformats-officedocument\.wordprocessingml)/, 'fa fa-file-word-o'],
  [/^application\/(x-)?pdf$/, 'fa fa-file-pdf-o'],
  [/^video\//, 'tvi tvi-play2'],
];

export const getIconForFile = ({ provider, mimetype }: File): string =>
  provider ? (providerIcons[provider] ?? 'fa fa-file-o') : (icons.find(([kind]) => kind.test(mimetype ?? ''))?.[1] ?? 'fa fa-file-o');

/** The service keeps a small picture of these. */
export const hasThumbnail = ({ id, provider, mimetype }: File): boolean =>
  Boolean(id) && !provider && /^(image\/(jpeg|png|webp|tiff|gif)$|video\/)/.test(mimetype ?? '');

/** A link to somebody else's service is only followed. */
export const canBePreviewed = (file: File | null | undefined): boolean => Boolean(file) && !file!.provider;

export const canBeShownAsImage = (file: File): boolean => canBePreviewed(file) && /^image\//.test(file.mimetype ?? '');
