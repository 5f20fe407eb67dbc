import { expect, test, vi } from 'vitest';
import type { InputCell } from '../../controls/contracts';
import { testInjector } from '../../framework/testing';
import { makeGanttViewShortcuts } from './ganttShortcuts';
import type { Gantt } from './timeline';

const press = (key: string) =>
  document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));

test('text typed before the record of the selected entry has loaded goes into its cell, including Enter', async () => {
  const [listEntry, field] = [{ uuid: 'a' }, { uuid: 'f' }];
  document.body.innerHTML = '<div role="grid" tabindex="0"><div list-entry-uuid="a"><div list-element-uuid="f"></div></div></div>';
  document.querySelector<HTMLElement>('[role="grid"]')!.focus();
  const submit = vi.fn();
  const make = vi.fn(({ node }: InputCell) => {
    const element = document.createElement('input');
    element.addEventListener('keydown', ({ key }) => key === 'Enter' && submit(element.value));
    node.append(element);
    return { element, focus: () => element.focus() };
  });
  const injector = testInjector({
    provide: {
      CollectionService: { onVisibleEntriesChanged: () => () => {} },
      CollectionServiceSelectedEntries: {
        onChange: () => () => {},
        getSelectedListEntryUuids: () => [listEntry.uuid],
        getSelectedListElementUuids: () => [field.uuid],
        countSelectedListEntries: () => 1,
      },
      CellInputs: { isTypedInto: () => true, isReadyForTyping: () => true, make },
      TavrinStore: { withOwnChanges: (entry: unknown) => entry, onRevert: () => () => {} },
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
  const unchanging = { onChange: () => () => {} };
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
      rows$: unchanging,
      findRow: () => (isLoaded ? listEntry : undefined),
      getRowIndex: () => 1,
      complete: () => loading,
    },
    timeline: { scrollerLogic: { viewportHeight$: unchanging }, ensureVisibilityOfListEntryRow() {} },
  } as unknown as Gantt);

  onPrintableCharacter(new KeyboardEvent('keypress', { key: '!' }), '!');
  expect(['?', 'Enter'].map(press)).toEqual([false, false]);
  finishLoading();
  await expect.poll(() => submit.mock.calls).toEqual([['!?']]);
  expect(make).toHaveBeenCalledTimes(1);
});
