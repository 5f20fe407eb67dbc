import type { List } from '../../../shared/records';
import { getListEntryNameForList } from '../../../shared/utils/text';

/** The list's names for its entries, for messages. They are empty if it has none: the page then uses the words of the user's language. */
export const entryNamesOf = (list: List | null | undefined) => ({
  entryName: getListEntryNameForList({ list: list ?? null, defaultName: '' }),
  entryNamePlural: getListEntryNameForList({ list: list ?? null, plural: true, defaultNamePlural: '' }),
});
