import { onScopeEnd } from '../../binding/scopeEnd';
import type { Injector } from '../../framework/injectables';
import type { FileRecord } from '../../shared/records';
import { getEntryValue } from '../../shared/utils/entryValue';
import type { CardScope } from './cardScope';

const heightOfImage = 300;

/** The card's picture: the last one in the list's first field for files. */
export function makeCardImage({ $injector, scope }: { $injector: Injector; scope: CardScope }) {
  const { listElements$, listEntry$, list$, badgeImageSrc$, badgeImageState$ } = scope;
  const files = $injector.get('TavrinFileService');

  function findImage() {
    const elements = listElements$.getValue();
    if (!elements) return undefined;
    const categories = $injector.get('TavrinStore').getEcMap();
    const element = elements.find(({ elementcategory }) => categories[elementcategory]?.name === 'Files');
    const stored: FileRecord[] = (element && getEntryValue(listEntry$.getValue(), element, 'filesData')) ?? [];
    const file = stored.findLast((candidate) => files.canBeShownAsImage(candidate));
    return file && { file, element: element! };
  }

  let wanted: string | undefined;

  async function load() {
    const image = findImage();
    const src =
      image &&
      files.imageUrl({
        fileId: image.file.shortId,
        listId: image.file.listId ?? list$.getValue().id,
        height: heightOfImage,
        relative: true,
      });
    // other changes of the entry leave the picture alone
    if (src === wanted && badgeImageState$.getValue() !== 'failed') return;
    wanted = src;
    if (!src) {
      badgeImageState$.setValue('none');
      return;
    }
    badgeImageState$.setValue('loading');
    try {
      const source = await $injector.get('TavrinUiSrcPool').load({ src, cacheResult: true });
      if (wanted !== src) return;
      badgeImageSrc$.setValue(source);
      badgeImageState$.setValue('loaded');
    } catch {
      if (wanted === src) badgeImageState$.setValue('failed');
    }
  }
  void load();
  onScopeEnd(scope, listElements$.onChange(load));
  onScopeEnd(scope, listEntry$.onChange(load));

  return {
    onBadgeImageClick() {
      if (badgeImageState$.getValue() === 'failed') {
        void load();
        return;
      }
      const image = findImage();
      if (!image) return;
      files.openPreview({
        ...image,
        entry: listEntry$.getValue(),
        async handleAnnotations({ file, filePreviewDialog }) {
          await scope.uploadFilesForEntry([file]);
          filePreviewDialog.cancel();
        },
      });
    },
  };
}
