/*
 * Runs convertDrafts on a test storage that holds one draft under an old name, then looks at the
 * single key that is left. Each row gives a name and the place it must turn into: an object is
 * compared with the JSON in the new key, a string with a key that must stay as it was, and
 * undefined means that the text must move to the lost texts.
 */
import { expect, test } from 'vitest';
import { makeTestStorage } from '../testing/dialogs';
import { convertDrafts } from './convertDrafts';

const [entry, field] = ['0958cc39-303b-422d-b757-f1f3531a6a1d', '82139161-07eb-4386-b9f3-f586cb669855'];

test.each([
  ['text of a field', `${entry}_7_${field}_text`, { listId: 7, uuid: entry, part: `${field}_text` }],
  ['item of a checklist', `${entry}_7_${field}_Close the\nvalve`, { listId: 7, uuid: entry, part: field, item: 'Close the\nvalve' }],
  ['title of a page', `${entry}_7_first_title`, { listId: 7, uuid: entry, part: 'first_title' }],
  ['new item', `tavrin-new-checklist-item-${entry}--7`, { listId: 7, uuid: entry, part: 'new-checklist-item', isNew: true }],
  ['new subentry', `tavrin-new-subentry-${entry}-${field}-7`, { listId: 7, uuid: entry, part: 'new-subentry', item: field, isNew: true }],
  ['new entry', 'tavrin-new-entry-7', { listId: 7, part: 'new-entry', isNew: true }],
  ['comment', `tavrin-chat--list--7--list-entry--${entry}----message`, { listId: 7, uuid: entry, part: 'new-comment', isNew: true }],
  ['description of a workspace', `${entry}_description`, `${entry}_description`],
  ['cell of a table', `${entry}_${field}_cell`, undefined],
])('finds the draft of an earlier version: %s', (_, name, place) => {
  const storage = makeTestStorage();
  storage.setItem(`draft:3:${name}`, JSON.stringify({ text: 'Typed' }));
  // The second run must change nothing: converted names begin with a brace, which convertDrafts
  // skips.
  for (let start = 0; start < 2; start++) convertDrafts(storage, 'draft:');
  // Any further key would mean that the old draft was kept beside the new one.
  const [key, ...further] = storage.getKeys();
  expect(further).toEqual([]);
  // The prefix "draft:3:" has 8 characters, so slice(8) leaves just the name.
  if (place === undefined) expect(storage.getItem('tavrin-lost-texts:3')).toBe('[{"name":"","text":"Typed"}]');
  else expect(typeof place === 'string' ? key.slice(8) : JSON.parse(key.slice(8))).toEqual(place);
});
