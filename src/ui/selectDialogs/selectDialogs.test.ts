import { afterEach, expect, test, vi } from 'vitest';
import { reasonsToCloseDialog } from '../../shared/constants/dialogs';
import type { DialogOptions, MultiSelectDialogParams, SelectDialogParams } from '../contracts';
import { lazyDialogKit } from '../testing/lazyDialogs';
import './selectDialogs.dialogs';

const { clickOutside, escKeyPress } = reasonsToCloseDialog;

afterEach(() => document.body.replaceChildren());

const names = ['Ada', 'Alan', 'Barbara', 'Donald', 'Edsger', 'Grace', 'Joanna', 'Ken'];
const people = names.map((name, index) => ({ id: index + 1, name, group: index < 4 ? 10 : 2 }));

async function choose(kind: 'TavrinUiSelectDialog' | 'TavrinUiMultiSelectDialog', params: object, options: DialogOptions = {}) {
  const kit = lazyDialogKit();
  const dialog = kit.get(kind)({ options: people, key: 'id', displayKey: 'name', ...params } as SelectDialogParams &
    MultiSelectDialogParams);
  const toggleElement = document.createElement('button');
  document.body.append(toggleElement);
  const outcome = kit.follow(dialog.open({ ...(options.mode === 'dropdown' ? { toggleElement } : {}), ...options }));
  await kit.until(() => expect(kit.texts('.tavrin-ui-dialog__content, tavrin-ui-dialog-content, p').length).toBeGreaterThan(0));
  const marked = () => kit.box().find('.tvi-check-ios').length;
  return { ...kit, dialog, outcome, marked };
}

test('a dropdown answers with the first click, a modal with its button', async () => {
  const dropdown = await choose('TavrinUiSelectDialog', {}, { mode: 'dropdown' });
  dropdown.clickRow('Grace');
  await dropdown.until(() => expect(dropdown.outcome).toEqual({ result: people[5] }));
  await dropdown.closed();

  const modal = await choose('TavrinUiSelectDialog', { initialOption: people[0] });
  modal.clickRow('Grace');
  await modal.settle();
  expect(modal.outcome).toEqual({});
  modal.click('.tavrin-button-primary');
  await modal.until(() => expect(modal.outcome).toEqual({ result: people[5] }));
});

test('eight options can be searched; groups that are numbers stand in their order', async () => {
  const few = await choose('TavrinUiSelectDialog', { options: people.slice(0, 7) });
  expect(few.box().find('input').length).toBe(0);
  few.dialog.cancel();
  await few.closed();

  const kit = await choose('TavrinUiSelectDialog', { groupBy: 'group', getTitleForGroup: (key: string) => `Group ${key}` });
  const titles = () => kit.texts('.tavrin-ui-list__section__header');
  await kit.until(() => expect(titles()).toEqual(['Group 2', 'Group 10']));
  await kit.settle();
  kit.type('ANNA');
  await kit.until(() => expect([kit.rows().includes('Joanna'), titles()]).toEqual([true, ['Group 2']]));
  expect(kit.rows()).not.toContain('Ada');
});

test('whoever may choose nothing gets null; others get no answer without a choice', async () => {
  const nullable = await choose('TavrinUiSelectDialog', { nullable: true, nullOptionTitle: 'Nobody' });
  expect(nullable.marked()).toBe(1);
  nullable.dialog.submit();
  await nullable.until(() => expect(nullable.outcome).toEqual({ result: null }));
  await nullable.closed();

  const strict = await choose('TavrinUiSelectDialog', {});
  strict.dialog.submit('done');
  await strict.until(() => expect(strict.outcome).toEqual({ reason: 'done' }));
});

test('a disabled option stays unchosen; a created one is the answer', async () => {
  const createOption = vi.fn(async () => ({ id: 99, name: 'Linus' }));
  const kit = await choose('TavrinUiSelectDialog', { isOptionDisabled: ({ id }: any) => id === 2, createOption }, { mode: 'dropdown' });
  kit.clickRow('Alan');
  await kit.settle();
  expect(kit.outcome).toEqual({});
  kit.clickRow('BUTTONS.CREATE');
  await kit.until(() => expect(kit.outcome).toEqual({ result: { id: 99, name: 'Linus' } }));
});

test('several are chosen in order; a click beside the list confirms, Escape does not', async () => {
  // what was kept elsewhere may carry more than the option
  const initialOptions = [{ ...people[0], isOnline: true }];
  const kit = await choose('TavrinUiMultiSelectDialog', { initialOptions });
  expect(kit.marked()).toBe(1);
  kit.clickRow('Ada');
  expect(kit.marked()).toBe(1);
  kit.clickRow('Ken');
  kit.clickRow('Alan');
  kit.clickRow('Ada');
  kit.dialog.cancel(clickOutside);
  await kit.until(() => expect(kit.outcome).toEqual({ result: [people[7], people[1]] }));
  await kit.closed();

  const empty = await choose('TavrinUiMultiSelectDialog', { initialOptions: [people[0]], allowEmptySelection: true });
  empty.clickRow('Ada');
  empty.dialog.cancel(clickOutside);
  await empty.until(() => expect(empty.outcome).toEqual({ result: [] }));
  await empty.closed();

  const cancelled = await choose('TavrinUiMultiSelectDialog', { initialOptions: [people[0]] });
  cancelled.dialog.cancel(escKeyPress);
  await cancelled.until(() => expect(cancelled.outcome).toEqual({ reason: escKeyPress }));
});
