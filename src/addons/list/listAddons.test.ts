/*
 * Checks the generated colour rules and the assignment of list fields to mail fields. The mail
 * tests share five fields whose ids are their positions in `categories`.
 */
import { expect, it } from 'vitest';
import type { ListElement } from '../../shared/records';
import { getColorRules } from './colorfulEntries';
import { getPossibleElementsForEmailField, withDefaultElements } from './emailMapping';

// Only the first entry has both a valid colour and a numeric id, so both expected backgrounds come
// from it.
it('writes colour rules only for real colours and ids', () => {
  const predefinedCategories = [
    { id: 1, colorHex: '#c0c0ff' },
    { id: 2, colorHex: 'red; } body { display: none' },
    { id: '3 { } body', colorHex: '#000000' },
    { id: 4, colorHex: null },
  ];
  const rules = getColorRules({ elementData: { predefinedCategories } } as unknown as ListElement);
  expect(rules.match(/background: [^;]+/g)).toEqual(['background: #adadec', 'background: #9a9ad9']);
  expect(rules).not.toContain('body');
});

const categories = ['Textfield', 'Textfield', 'Textfield', 'Files', 'Link'];
const elements = categories.map(
  (_, id) => ({ id, isPrimary: id === 0, resourceTags: id === 2 ? [{ appType: 'pemmo', tag: 'notes' }] : [] }) as ListElement,
);
const categoryOf = ({ id }: ListElement) => categories[id];

// Field 2 is tagged for `pemmo` only, hence body 2 there and 1 in `fendra`. A stored -1 counts as
// set and is kept.
it.each([
  ['fendra', {}, { subject: 0, body: 1, attachments: 3 }],
  ['pemmo', {}, { subject: 0, body: 2, attachments: 3 }],
  ['fendra', { body: -1 }, { subject: 0, body: -1, attachments: 3 }],
] as const)('fills only the missing mail fields in %s, given %o', (appType, stored, expected) => {
  expect(withDefaultElements(stored, elements, categoryOf, appType)).toEqual(expected);
});

// Field 0 is taken by the subject and field 3 holds files; field 1 stays because it is the
// sender's own.
it('offers each field to only one mail field', () => {
  const offered = getPossibleElementsForEmailField('sender', { subject: 0, body: -1, sender: 1 }, elements, categoryOf);
  expect(offered.map(({ id }) => id)).toEqual([1, 2, 4]);
});
