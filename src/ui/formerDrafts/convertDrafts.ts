import type { KeyValueStorage } from '../../binding/contracts';
import { lostTextsPrefix } from '../../shared/constants/texts';
import type { TextPlace } from '../../shared/utils/texts/textPlace';

const uuid = '[\\da-f]{8}(?:-[\\da-f]{4}){3}-[\\da-f]{12}';
/** How earlier versions have named the places of drafts. The first form that fits applies. */
const forms: readonly RegExp[] = [
  new RegExp(`^(?<uuid>${uuid})_(?<listId>\\d+)_(?<part>${uuid})_(?!text$)(?<item>.*)$`, 's'),
  new RegExp(`^(?<uuid>${uuid})_(?<listId>\\d+)_(?<part>.*)$`, 's'),
  new RegExp(`^tavrin-(?<part>new-(?:checklist-item|subentry|tag))-(?<uuid>${uuid})(?:-(?<item>${uuid})?)?-(?<listId>\\d+)$`),
  /^tavrin-(?<part>new-.*)-(?<listId>\d+)$/,
  new RegExp(`^tavrin-chat.*--list--(?<listId>\\d+)(?:--list-entry--(?<uuid>${uuid}))?--+message$`),
];

function findPlace(name: string): TextPlace | undefined {
  for (const form of forms) {
    const found = form.exec(name)?.groups;
    if (!found) continue;
    const { listId, uuid: record, part = 'new-comment', item } = found;
    return { listId: Number(listId), uuid: record, part, item, isNew: name.startsWith('tavrin-') || undefined };
  }
  return undefined;
}

/** Renames the drafts that an earlier version has stored, so that their editors find them. Those that name no list are offered for copying. */
export function convertDrafts(storage: KeyValueStorage, prefix: string) {
  for (const fullKey of storage.getKeys()) {
    const [, userId, name] = new RegExp(`^${prefix}(\\d+):([^{].*)$`, 's').exec(fullKey) ?? [];
    const place = name && findPlace(name);
    const draft = storage.getItem(fullKey) ?? '';
    if (place) storage.setItem(`${prefix}${userId}:${JSON.stringify(place)}`, draft);
    else if (name && new RegExp(`^${uuid}_${uuid}_`).test(name)) {
      const lost = [JSON.parse(draft)].flat().map(({ text }: { text: string }) => ({ name: '', text }));
      storage.setItem(
        lostTextsPrefix + userId,
        JSON.stringify([...JSON.parse(storage.getItem(lostTextsPrefix + userId) ?? '[]'), ...lost]),
      );
    } else continue;
    storage.removeItem(fullKey);
  }
}
