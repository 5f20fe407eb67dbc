import { getImageUrl } from '../../../binding/utils/imageUrl';
import type { Injector } from '../../../framework/injectables';

/** Resolves with the URL of the uploaded image of a list, a workspace or an organization. */
export async function loadResourceImage($injector: Injector, imageId: string, size: number): Promise<string> {
  if ($injector.get('globals').isMobileApp) {
    const phoneFiles = $injector.get('TavrinMobileFileService');
    if (phoneFiles.isSupported()) return phoneFiles.getUserImageSrc({ imageLink: imageId });
  }
  const src = getImageUrl($injector.get('TavrinUrlService'), { fileId: imageId, width: size, height: size });
  return $injector.get('TavrinUiSrcPool').load({ src, priority: 1, cacheResult: true });
}
