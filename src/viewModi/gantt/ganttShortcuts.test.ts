import { expect, test, vi } from 'vitest';
import { type HeldKey, holdKeysDuring, holdLate } from '../../binding/keys/typeAhead';
import { testInjector } from '../../framework/testing';
import { makeGanttViewShortcuts } from './ganttShortcuts';
import type { Gantt } from './timeline';

const press = (key: string) =>
  document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));

test('text typed before the record of the selected entry has loaded goes into its editor, including Enter', async () => {
  const [listEntry, field] = [{ uuid: 'a' }, { uuid: 'f' }];
  document.body.innerHTML = '<div list-entry-uuid="a"><div list-element-uuid="f"></div></div><input>';
  const input = document.querySelector('input')!;
  const submit = vi.fn();
  input.addEventListener('keydown', ({ key }) => key === 'Enter' && submit(input.value));
  const enterControlEditMode = vi.fn(async () => {
    input.focus();
    return true;
  });
  const injector = testInjector({
    provide: {
      CollectionServiceSelectedEntries: {
        onChange: () => () => {},
        getSelectedListEntryUuids: () => [listEntry.uuid],
        getSelectedListElementUuids: () => [field.uuid],
        countSelectedListEntries: () => 1,
      },
      enterControlEditMode,
      CellTexts: {
        type(_target: unknown, key: HeldKey, openEditor: () => PromiseLike<unknown>) {
          holdKeysDuring(openEditor);
          holdLate(key);
        },
      },
      TavrinStore: { withOwnChanges: (entry: unknown) => entry },
    },
  });
  let isLoaded = false;
  let finishLoading = () => {};
  const loading = new Promise<void>((resolve) => {
    finishLoading = () => {
      isLoaded = true;
      resolve();
    };
  });
  const { onPrintableCharacter } = makeGanttViewShortcuts({
    $injector: injector,
    scope: injector.get('$rootScope'),
    list: { id: 1 },
    element: document.body,
    fields: {
      visibleListElements$: { getValue: () => [field] },
      canUpdateListEntries$: { getValue: () => true },
      list$: { getValue: () => ({ id: 1 }) },
    },
    rows: {
      rows$: { onChange: () => () => {} },
      findRow: () => (isLoaded ? listEntry : undefined),
      getRowIndex: () => 1,
      complete: () => loading,
    },
    timeline: { ensureVisibilityOfListEntryRow() {} },
  } as unknown as Gantt);

  onPrintableCharacter(new KeyboardEvent('keypress', { key: '!' }));
  expect(['?', 'Enter'].map(press)).toEqual([false, false]);
  finishLoading();
  await expect.poll(() => submit.mock.calls).toEqual([['!?']]);
  expect(enterControlEditMode).toHaveBeenCalledTimes(1);
});
