/*
 * Collects the text ids used in the shared tables and looks each up in the English texts, read
 * relative to the working directory.
 */
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { TavrinErrorCodes } from '../errorCodes';
import { ELEMENT_CATEGORIES } from '../records';
import { TavrinControlsShared } from './index';

test('every text id of the shared tables has an English text, also ids that are composed', () => {
  const texts = JSON.parse(readFileSync('localization/en/shared.json', 'utf8'));
  const triggers = Object.keys(TavrinControlsShared.triggerTypes);
  const ids = new Set([...triggers.map((key) => `TRIGGER_TYPES.${key}`), ...triggers.map((key) => `TRIGGER_TYPE_DESCRIPTIONS.${key}`)]);
  // Serves only to walk the nested tables; the resulting string is dropped. The callback must
  // return the value, or its contents would not be visited.
  JSON.stringify([TavrinControlsShared, TavrinErrorCodes, ELEMENT_CATEGORIES], (key, value) => {
    const isId = /TranslateId$|^translateId$/.test(key) || (typeof value === 'string' && /^(LIST|USER)_ADDONS\./.test(value));
    if (isId && value) ids.add(value);
    return value;
  });
  expect(ids.size).toBeGreaterThan(130);
  expect([...ids].filter((id) => !texts[id])).toEqual([]);
});
