import type { TavrinUrlService } from '../shell/contracts';

export interface ImageUrlParameters {
  fileId: number | string;
  listId?: number | null;
  /** CSS pixels. */
  width?: number;
  height?: number;
  relative?: boolean;
}

/** The URL of an image, resized by the server when a size is given. The first screen needs it before the file service has loaded. */
export function getImageUrl(urls: Pick<TavrinUrlService, 'fileUrl'>, { fileId, listId, width, height, relative }: ImageUrlParameters) {
  const url = urls.fileUrl({ fileId, listId, relative });
  const query = Object.entries({ w: width, h: height })
    .filter(([, size]) => Number.isFinite(size))
    .map(([name, size]) => `${name}=${Math.round(size! * devicePixelRatio)}`)
    .join('&');
  return query ? `${url}/convert?${query}` : url;
}
