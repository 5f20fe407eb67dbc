/** Names a text of an entry, a view or a comment for `TextDrafts`. The list tells later whether its place still exists. */
export const textKeyIn = ({ uuid, listId }: { uuid: string; listId?: number | null }, part: string) => `${uuid}_${listId}_${part}`;
