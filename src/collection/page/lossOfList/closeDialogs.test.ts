/*
 * Opens four dialogs, types into a form about list 7 and into a page above it, then closes what
 * concerns that list. The mocked toast service records the typed texts that are offered, and the
 * outcomes show which dialogs were closed.
 */
import '../../../ui/dialogs';
import '../../../ui/shortcuts';
import '../../../ui/testing/allWidgets';
import { afterEach, expect, test, vi } from 'vitest';
import { ObservableValue } from '../../../binding/observableValue';
import type { ToastRow } from '../../../ui/contracts';
import { dialogKit } from '../../../ui/testing/dialogs';
import { draw } from '../../../ui/testing/kit';
import { closeDialogs } from './closeDialogs';

afterEach(() => document.body.replaceChildren());

test('closes menus, dialogs about the lost list and the pages above them, which offer what was typed', async () => {
  const create = vi.fn();
  const kit = dialogKit({ ToastService: { toasts$: ObservableValue([]), create } });
  draw(kit.injector, '<tavrin-ui-dockable-dialogs-container dock-mode="innerRight"></tavrin-ui-dockable-dialogs-container>');
  const form = { isForm: true, template: '<input autocomplete="new-password"><input>' };
  const [, menu, lost, docked] = [
    kit.open({ title: 'other list', listId: 8 }),
    kit.open({ mode: 'dropdown', toggleElement: document.body }),
    // answers of a form
    kit.open({ ...form, listId: 7, containerKey: 'lost', isOfState: true }),
    kit.open({ mode: 'overlay', listId: 7, dockableAs: 'filter', alwaysDocked: true }),
  ];
  const type = async (text: string) => {
    await kit.settle();
    // The last two inputs are those of the newest form, so typing "above" leaves "below" in the
    // page underneath.
    for (const input of [...document.querySelectorAll('input')].slice(-2)) {
      input.focus();
      input.value = input.autocomplete ? 'secret' : text;
      // Setting a value from a script fires no input event by itself.
      input.dispatchEvent(new Event('input', { bubbles: true }));
    }
  };
  await type('below');
  const above = kit.open({ ...form, containerKey: 'lost' });
  await type('above');

  const closing = closeDialogs(kit.injector, 7);
  await kit.closed();
  await closing;
  await vi.waitFor(() => expect(create).toHaveBeenCalledTimes(2));
  // The last toast lists both pages, the upper one first. Neither "secret" appears, because
  // password fields are left out.
  expect(create.mock.calls.at(-1)![0].rows.map(({ text }: ToastRow) => text)).toEqual(['above', 'below']);
  expect([menu, lost, above, docked].map(({ outcome }) => outcome.reason)).toEqual([...Array(3).fill('list lost'), undefined]);
  // The dialog about list 8 and the docked one remain.
  expect(kit.boxes()).toHaveLength(2);
});
