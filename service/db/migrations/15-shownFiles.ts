import { automations } from '../../automations/store';
import { entriesNamingFiles } from '../../entries/store';
import { showFiles, textsOf } from '../../files/shownFiles';
import { attempt, seenBy } from '../../http/caller';
import type { Step } from '../database';
import { lists, users, views } from '../tables';

/** Pictures that were copied to other lists were only open to the people of their own one. Nobody knows who has copied them, but who might have. */
export const showCopiedPictures: Step = () => {
  const show = (listId: number | null | undefined, text: string, ...writers: (number | null | undefined)[]) => {
    for (const user of users.where({ id: writers.flatMap((id) => id ?? []) }))
      attempt(`Showing the pictures of user ${user.id} in list ${listId}`, () => seenBy(user, () => showFiles({ listId }, text)));
  };
  const creatorOf = (listId: number | null | undefined) => lists.get(listId)?.created_by;
  for (const entry of entriesNamingFiles()) show(entry.listId, textsOf(entry), entry.created_by, entry.updated_by);
  for (const list of lists.select(`data LIKE '%/files/%'`)) show(list.id, JSON.stringify(list), list.created_by);
  for (const view of views.select(`data LIKE '%/files/%'`)) show(view.listId, JSON.stringify(view), view.userId, creatorOf(view.listId));
  for (const automation of automations.select(`data LIKE '%/files/%'`))
    show(automation.watchedListId, JSON.stringify(automation), automation.ownerId);
};
