/*
 * Puts the same keys through both functions: which list and entry a draft key leads to, and
 * whether it has the older form that names no list.
 */
import { expect, test } from 'vitest';
import { textKeyIn } from '../../../shared/utils/texts/textKey';
import { findPlaceOfDraft, namesNoList } from './placeOfDraft';

const [entry, field] = ['0958cc39-303b-422d-b757-f1f3531a6a1d', '82139161-07eb-4386-b9f3-f586cb669855'];

test.each([
  ['text of a field', textKeyIn({ uuid: entry, listId: 7 }, `${field}_text`), { listId: 7, uuid: entry }, false],
  ['the same, stored by an earlier version', `${entry}_${field}_text`, null, true],
  ['new tag of an entry', `tavrin-new-tag-${entry}-7`, { listId: 7, uuid: entry }, false],
  ['new entry', 'tavrin-new-entry-7', { listId: 7 }, false],
  ['text outside of lists', `${entry}${field}`, null, false],
])('finds the place of a draft: %s', (_, key, place, isFromEarlierVersion) => {
  // Only the listed properties of the place are compared, so `part` and `isNewComment` may hold
  // anything here.
  expect([findPlaceOfDraft(key), namesNoList(key)]).toMatchObject([place, isFromEarlierVersion]);
});
