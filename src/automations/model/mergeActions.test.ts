/*
 * Checks the three-way merge of whole automations and of single actions, using small comment
 * actions. Each case passes the common former state, then the own edit, then the edit of the other
 * user, and compares the merged value together with the flag for lines kept twice.
 */
import { expect, test } from 'vitest';
import {
  buildAutomationTriggerEntryExpression,
  buildConstantExpression,
  buildTemplateExpression,
} from '../../shared/automations/expressions';
import { textsIn } from '../../shared/utils/texts/textsIn';
import { mergeAction, mergeAutomation } from './mergeActions';

const placeholder = buildAutomationTriggerEntryExpression();
/**
 * The part '*' becomes the placeholder and any other part constant text, so ['Dear ', '*'] is
 * "Dear " followed by the trigger entry.
 */
const toMessage = (parts: readonly string[]) =>
  buildTemplateExpression(parts.map((part) => (part === '*' ? placeholder : buildConstantExpression(part))));
const comment = (uuid: string, message: string[], listId = 1) =>
  ({ uuid, type: 'createEntryComment', inputs: { listId: buildConstantExpression(listId), message: toMessage(message) } }) as const;

test('merges an automation of which two users edit different actions', () => {
  const former = { name: 'Greet', actions: [comment('a', ['Hello']), comment('b', ['Bye'])] };
  const mine = { name: 'Greet', actions: [comment('a', ['Hello all']), comment('b', ['Bye'])] };
  // Only action a differs in `mine`, while the name, b and c differ here, so no change competes
  // with another.
  const theirs = { name: 'Welcome', actions: [comment('a', ['Hello']), comment('b', ['See you']), comment('c', ['Thanks'])] };
  const actions = [comment('a', ['Hello all']), comment('b', ['See you']), comment('c', ['Thanks'])];
  expect(mergeAutomation(former, mine, theirs)).toEqual({ merged: { name: 'Welcome', actions }, hasBothVersions: false });
});

test('merges the message of an action by lines, and keeps both versions of a line', () => {
  const former = comment('a', ['Dear ', '*', '\nwelcome\nBye']);
  const mine = comment('a', ['Dear ', '*', '\nwelcome\nBye, ', '*']);
  // The list changes from 1 to 2 on one side only, so 2 is kept although the message has edits
  // from both.
  expect(mergeAction(former, mine, comment('a', ['Hello ', '*', '\nwelcome\nBye'], 2))).toEqual({
    merged: comment('a', ['Hello ', '*', '\nwelcome\nBye, ', '*'], 2),
    hasBothVersions: false,
  });
  // Both sides change the last line, so the other version comes first and the own one below it.
  expect(mergeAction(former, mine, comment('a', ['Dear ', '*', '\nwelcome\nCheers']))).toEqual({
    merged: comment('a', ['Dear ', '*', '\nwelcome\nCheers\nBye, ', '*']),
    hasBothVersions: true,
  });
  expect(textsIn(mine)).toEqual(['Dear […]\nwelcome\nBye, […]']);
});
