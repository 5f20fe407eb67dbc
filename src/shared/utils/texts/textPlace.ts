/** Where a text in a list belongs. Texts with the same place share one draft. */
export interface TextPlace {
  listId?: number | null;
  /** The entry, view, field or comment. Absent for something new in the list. */
  uuid?: string;
  /** The part of that record that the text belongs to, such as a field, a checklist or a page of a form. */
  part: string;
  /** Tells several texts of a part apart. An item of a checklist has no id, so its stored text names it. */
  item?: string;
  /** Set if the text is for something that does not exist yet, such as a comment or a subentry. */
  isNew?: boolean;
}

/** Names a text for `TextDrafts`. Those outside of lists, such as the description of a workspace, only have a name. */
export type TextKey = TextPlace | string;

export const textPlaceIn = ({ uuid, listId }: { uuid: string; listId?: number | null }, part: string): TextPlace => ({
  listId,
  uuid,
  part,
});

/** Names a text that belongs to a part of another place, such as the title of a page. */
export const partOf = (place: TextPlace, part: string): TextPlace => ({ ...place, part: `${place.part}_${part}` });

/** Names the title of an entry that is still to be added to a list. */
export const newEntryPlace = (listId: number, part = 'new-entry'): TextPlace => ({ listId, part, isNew: true });

/** Whether a text belongs to the record with this UUID. */
export const isTextOf = (key: TextKey, uuid: string) => typeof key !== 'string' && key.uuid === uuid;

export const newCommentPart = 'new-comment';
