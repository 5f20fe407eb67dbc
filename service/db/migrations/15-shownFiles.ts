import { isEqual, mapValues, pickBy } from 'lodash-es';
import { grantOf } from '../../access/rights';
import { automations } from '../../automations/store';
import { isWithheld } from '../../entries/responses';
import { entriesNamingFiles } from '../../entries/store';
import { files } from '../../files/files';
import { showFiles, textsOf } from '../../files/shownFiles';
import { attempt, seenBy } from '../../http/caller';
import type { Step } from '../database';
import { lists, users, views } from '../tables';
import { makeEntryWriter } from './changeEntry';

const numbered = /(\/lists\/[\w-]+\/files\/)(\d+)(?![\w-])/g;

/**
 * Pictures that were chosen among the files of a list were named by their number. That shows them to nobody else, because anybody can guess it. So
 * they get their short id, if the writers see all of that list.
 */
function nameByShortId(text: string, writers: readonly (number | null | undefined)[]): string {
  const seesList = (listId: number) =>
    writers.every((userId) => {
      const grant = userId ? grantOf({ userId }, 'list', listId) : null;
      return grant?.permissions.includes('getListFiles') && !isWithheld(grant) && !grant.elementRestrictions;
    });
  return text.replace(numbered, (whole, start, id) => {
    const file = files.get(Number(id));
    return file?.isImage && file.listId && seesList(file.listId) ? start + file.shortId : whole;
  });
}

/** Pictures that were copied to other lists were only open to the people of their own one. Nobody knows who has copied them, but who might have. */
export const showCopiedPictures: Step = (database) => {
  const write = makeEntryWriter(database);
  for (const entry of entriesNamingFiles()) {
    const texts = pickBy(entry, (value, key) => typeof value === 'string' && key.endsWith('_text')) as Record<string, string>;
    const named = mapValues(texts, (text) => nameByShortId(text, [entry.created_by, entry.updated_by]));
    if (!isEqual(named, texts)) write(entry.id, named);
  }
  for (const { id, userId, settings } of views.select(`data LIKE '%/files/%'`)) {
    const [text, user] = [JSON.stringify(settings ?? null), users.get(userId)];
    const named = nameByShortId(text, [userId]);
    if (user && named !== text) seenBy(user, () => views.update(id, { settings: JSON.parse(named) }));
  }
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
