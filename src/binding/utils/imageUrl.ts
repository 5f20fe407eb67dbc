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
