import { isEmpty } from 'lodash-es';
import { textTypes } from '../../src/shared/constants/texts';
import type { Uuid } from '../../src/shared/records';
import { isOfNotebook, toNoteTitle } from '../../src/shared/utils/entries/noteTitle';
import { toPlainText } from '../../src/shared/utils/plainText';
import { lists } from '../db/tables';
import { visibleOf } from './responses';
import { entriesByUuid, type StoredEntry } from './store';

export const markdownToPlain = (markdown: string) => toPlainText(markdown, textTypes.MARKDOWN);

const titleOf = (uuid: Uuid) => entriesByUuid([uuid]).flatMap((entry) => visibleOf(entry.listId, [entry]))[0]?.displayString;

/** For a permanently deleted entry, only the title is known. */
type Named = Pick<StoredEntry, 'displayString' | 'listId'> & Partial<StoredEntry>;

const isPage = (entry: Named) =>
  Boolean(entry.uuid) && !Object.entries(entry).some(([key, value]) => key.endsWith('_parents') && !isEmpty(value));

/**
 * Returns the text of an entry without markup. A block of a notebook refers to other entries by UUID: these are replaced by their
 * titles, as far as the caller may see them.
 */
export const toReadableText = (text: string, entry: Named): string =>
  text && isOfNotebook(lists.get(entry.listId)) && !isPage(entry) ? toNoteTitle(text, { titleOf, markdownToPlain }) : text;

/** Returns the name of an entry for use in a sentence. */
export const nameInSentence = (entry: Named): string => toReadableText(entry.displayString, entry);
