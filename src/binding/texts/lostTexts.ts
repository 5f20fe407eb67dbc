import { groupBy } from 'lodash-es';
import type { Injector } from '../../framework/injectables';
import { lostTextsPrefix } from '../../shared/constants/texts';
import type { ToastRow } from '../../ui/contracts';

/** A text that could not be saved where the user will look for it. */
interface LostText {
  /** What the user calls the place of the text: the title of an entry, the name of a list. */
  name: string;
  /** The UUID of that record, if it has one, since names repeat. */
  record?: string;
  text: string;
  /** It was saved, but in an entry that somebody else has archived. */
  isInArchive?: boolean;
}

/** Texts that do not fit into the browser's storage stay in the message until the page ends. */
const notStored = new Map<string, LostText[]>();

const withoutSurplusBlanks = (text: string) => text.trim().replace(/\s+/g, ' ');

/** The texts of the signed-in user, in all tabs, or those of the visitor of this tab. */
function openStore($injector: Injector) {
  const userId = $injector.get('AuthenticationService').getCurrentUserId();
  const storage = $injector.get(userId === undefined ? 'SessionStorageService' : 'LocalStorageService');
  const key = lostTextsPrefix + (userId ?? '');
  return {
    read: (): LostText[] => notStored.get(key) ?? JSON.parse(storage.getItem(key) ?? '[]'),
    write(texts: LostText[]) {
      notStored.delete(key);
      try {
        if (texts.length > 0) storage.setItem(key, JSON.stringify(texts));
        else storage.removeItem(key);
      } catch (error) {
        console.warn('Unsaved texts could not be stored, because the storage is full:', error);
        notStored.set(key, texts);
      }
    },
  };
}

const following = new WeakSet<Injector>();
/** Other tabs may offer further texts, and the user may copy them there. After the session has ended, they wait for the next one. */
function follow($injector: Injector) {
  if (following.has($injector)) return;
  following.add($injector);
  addEventListener('storage', ({ key }) => key?.startsWith(lostTextsPrefix) && showLostTexts($injector));
  $injector.get('AuthenticationService').isAuthenticated$.onChange(() => showLostTexts($injector));
}

export const readLostTexts = ($injector: Injector): readonly LostText[] => openStore($injector).read();

/** Shows the texts that could not be saved, also those of earlier pages, until the user has copied or discarded each of them. */
export function showLostTexts($injector: Injector) {
  const { getCurrentUserId, isAuthenticated } = $injector.get('AuthenticationService');
  const read = () => (getCurrentUserId() === undefined || isAuthenticated() ? openStore($injector).read() : []);
  const isNewPage = !following.has($injector);
  follow($injector);
  if (isNewPage && read().length === 0) return;
  const ToastService = $injector.get('ToastService');
  const { instant } = $injector.get('$translate');

  const toRow = (texts: LostText[]): ToastRow => {
    const { name } = texts[0];
    const text = texts.map((lost) => lost.text).join('\n');
    const discard = () => {
      const { read: readStored, write } = openStore($injector);
      write(readStored().filter((lost) => !texts.some((shown) => shown.text === lost.text)));
      showLostTexts($injector);
    };
    return {
      title: name === text ? '' : name,
      text,
      buttons: [
        {
          text: instant('BUTTONS.COPY_TO_CLIPBOARD'),
          onClick: async () => {
            if (await $injector.get('utils').copyToClipboardWithToast(text)) discard();
          },
        },
        { text: instant('BUTTONS.DISCARD'), onClick: discard },
      ],
    };
  };
  const rows = Object.values(groupBy(read(), ({ name, record, text }) => record ?? (name || text))).map(toRow);
  const title = instant(read().every(({ isInArchive }) => isInArchive) ? 'TEXTS_IN_ARCHIVE' : 'LOST_TEXTS');
  const shown = ToastService.toasts$.getValue().find(({ uniqueKey }) => uniqueKey === lostTextsPrefix);
  if (rows.length === 0) shown?.dismiss();
  else if (shown) shown.update({ title, rows });
  else {
    ToastService.create({
      type: ToastService.WARNING,
      title,
      uniqueKey: lostTextsPrefix,
      rows,
      waitsForTyping: true,
      onClick: false,
      onClose: () => read().length === 0,
    });
  }
}

/**
 * Lets the user copy texts that can no longer be saved where they were typed. `name` is that record or dialog. A text that is offered already
 * is not offered again, because the page, a dialog and the data SDK may all notice the loss. Returns whether there was any text.
 */
export function offerLostTexts(
  $injector: Injector,
  name: string,
  typed: string | readonly string[],
  record?: string,
  isInArchive?: boolean,
): boolean {
  const texts = [typed].flat().filter((text) => text.trim());
  if (texts.length === 0) return false;
  const { read, write } = openStore($injector);
  const offered = read();
  for (const text of texts) {
    const isOffered = offered.some((lost) => withoutSurplusBlanks(lost.text) === withoutSurplusBlanks(text));
    if (!isOffered) offered.push({ name, record, text: text.trim(), isInArchive });
  }
  write(offered);
  showLostTexts($injector);
  return true;
}
