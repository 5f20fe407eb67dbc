import type { TavrinUrlService } from '../../shell/contracts';

export interface ImageUrlParameters {
  fileId: number | string;
  listId?: number | null;
  /** In CSS pixels. */
  width?: number;
  height?: number;
  relative?: boolean;
}

/**
 * Returns the URL of an image. The server resizes it if a size is given. This is a separate function, because the first screen needs
 * it before the file service is loaded.
 */
export function getImageUrl(urls: Pick<TavrinUrlService, 'fileUrl'>, { fileId, listId, width, height, relative }: ImageUrlParameters) {
  const url = urls.fileUrl({ fileId, listId, relative });
  const query = Object.entries({ w: width, h: height })
    .filter(([, size]) => Number.isFinite(size))
    .map(([name, size]) => `${name}=${Math.round(size! * devicePixelRatio)}`)
    .join('&');
  return query ? `${url}/convert?${query}` : url;
}

type Urls = Pick<TavrinUrlService, 'getAbsolutePath' | 'isAppUrl'>;

/**
 * Returns the URL of a file from a text for the host of the page. Texts contain the host where the file was added, which may be that of another
 * edition, and browsers do not send the cookies of this page there.
 */
export function toOwnFileUrl(urls: Urls, url: string): string {
  const [, origin, path] = /^(https?:\/\/[^/?#]+)(\/api\/v1\/(?:lists\/\w+\/)?files\/.*)$/.exec(url) ?? [];
  return origin && urls.isAppUrl(origin) ? urls.getAbsolutePath(path) : url;
}

/** Makes the files of this server in sanitized HTML load from the host of the page. */
export const useOwnFileUrls = (urls: Urls, html: string): string =>
  html.replace(/="(https?:\/\/[^"/]+\/api\/v1\/[^"]*)"/g, (_, url) => `="${toOwnFileUrl(urls, url)}"`);
