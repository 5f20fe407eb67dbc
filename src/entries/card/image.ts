/*
 * Finds the image of a card, loads it and opens its file on a click. Each load derives a URL from
 * the current entry and keeps it in `image.wanted`; loads may overlap, so a result counts only
 * while its URL is still the wanted one. Progress is kept in `image.state`, and each change of it
 * redraws the card.
 */
import type { Injector } from '../../framework/injectables';
import type { FileRecord } from '../../shared/records';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';
import { getEntryValue } from '../../shared/utils/entries/entryValue';
import type { CardScope } from './cardScope';

const heightOfImage = 300;
const isPrinting = () => document.documentElement.matches('.tavrin-is-drawn-for-paper, .tavrin-is-printed');

/** Loads the card's image: the last one in the list's first file field. Created once for all cards. */
export function makeCardImages({ $injector, redraw }: { $injector: Injector; redraw: (card: CardScope) => void }) {
  const files = $injector.get('TavrinFileService');

  // Only the first file field counts: if it holds nothing that can be shown, later file fields are
  // not tried and the result is undefined, as it is while the list's elements are missing.
  function findImage({ listElements$, listEntry$ }: CardScope) {
    const elements = listElements$.getValue();
    if (!elements) return undefined;
    const categories = $injector.get('TavrinStore').getEcMap();
    const element = elements.find((field) => getElementCategoryName(field, categories) === 'Files');
    const stored: FileRecord[] = (element && getEntryValue(listEntry$.getValue(), element, 'filesData')) ?? [];
    const file = stored.findLast((candidate) => files.canBeShownAsImage(candidate));
    return file && { file, element: element! };
  }

  function setState(card: CardScope, state: CardScope['image']['state']) {
    if (card.image.state === state) return;
    card.image.state = state;
    redraw(card);
  }

  async function load(card: CardScope) {
    const found = findImage(card);
    const src =
      found &&
      files.imageUrl({
        fileId: found.file.shortId,
        listId: found.file.listId ?? card.list$.getValue().id,
        height: heightOfImage,
        relative: true,
      });
    const { image } = card;
    // the image has not changed
    if (src === image.wanted && image.state !== 'failed') return;
    // Set before waiting, and also when there is no image, so that a load still under way can tell
    // that it is outdated.
    image.wanted = src;
    // before they print, browsers wait for the images in the page, but not for backgrounds or requests
    image.printed = src && isPrinting() ? Object.assign(new Image(), { src, alt: '' }) : undefined;
    if (!src) return setState(card, 'none');
    setState(card, 'loading');
    try {
      const source = await $injector.get('TavrinUiSrcPool').load({ src, cacheResult: true });
      // If the entry changes from image A to B while A is loading, A's late result is dropped
      // here.
      if (image.wanted !== src) return;
      // The source must be stored first, because `setState` redraws the card.
      image.source = source;
      setState(card, 'loaded');
    } catch {
      // A late failure of an earlier image must not mark the current one as failed.
      if (image.wanted === src) setState(card, 'failed');
    }
  }

  return {
    load: (card: CardScope) => void load(card),

    onClick(card: CardScope) {
      if (card.image.state === 'failed') {
        void load(card);
        return;
      }
      // The file is looked up anew, so the preview shows the entry as it is at the click.
      const found = findImage(card);
      if (!found) return;
      void files.openPreview({
        ...found,
        entry: card.listEntry$.getValue(),
        handleAnnotations: card.mayEdit$.getValue()
          ? async ({ file, filePreviewDialog }) => {
              await card.getTitleEdit().uploadFilesForEntry([file]);
              filePreviewDialog.cancel();
            }
          : undefined,
      });
    },
  };
}
