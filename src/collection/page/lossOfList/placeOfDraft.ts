import type { Uuid } from '../../../shared/records';

export interface PlaceOfDraft {
  listId: number;
  /** The entry, view or comment. Absent for new entries, and for comments on the list. */
  uuid?: Uuid;
  /** The field, checklist or other part of the place that the text belongs to. Absent for texts of inputs. */
  part?: string;
  isNewComment: boolean;
}

const uuid = '(?<uuid>[\\da-f]{8}(?:-[\\da-f]{4}){3}-[\\da-f]{12})';
const forms = [
  new RegExp(`^${uuid}_(?<listId>\\d+)_(?<part>.*)$`, 's'),
  new RegExp(`^tavrin-new-(?:checklist-item|subentry|tag)-${uuid}-.*?(?<listId>\\d+)$`),
  /^tavrin-new-.*-(?<listId>\d+)$/,
  new RegExp(`^tavrin-chat.*--list--(?<listId>\\d+)(?:--list-entry--${uuid})?--+message$`),
];

/** Reads from the key of a draft where its text belongs. Returns null for texts outside of lists. */
export function findPlaceOfDraft(key: string): PlaceOfDraft | null {
  for (const form of forms) {
    const found = form.exec(key)?.groups;
    if (found) return { uuid: found.uuid, part: found.part, listId: Number(found.listId), isNewComment: key.startsWith('tavrin-chat') };
  }
  return null;
}

/** Drafts of texts in entries that an earlier version has stored. No editor looks for their keys any more. */
export const namesNoList = (key: string): boolean => /^[\da-f-]{36}_[\da-f-]{36}_/.test(key);
