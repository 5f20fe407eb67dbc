/*
 * Tests the choice controls in a real DOM: how their inputs, labels and observables stay in step,
 * how a read-only switch leaves the toggling to its list row, and how the task checkbox goes
 * through the store. The store, sound and event services are fakes, so the last test publishes the
 * changed entries itself.
 */
import { expect, test, vi } from 'vitest';
import { ObservableValue } from '../../../binding/observableValue';
import { draw, kitInjector, nextFrame } from '../../testing/kit';
import '../list';
import '../taskCheckbox/later';
import './index';

test('switches and checkboxes are bound to their observable, and clicking their labels toggles them', () => {
  const injector = kitInjector();
  // Covers both ways of binding: three controls get an observable, and one gets a plain property
  // of the scope.
  const values = { on$: ObservableValue(true), box$: ObservableValue(false), plain: true, chosen$: ObservableValue(false) };
  const { element, scope, digest, release } = draw(
    injector,
    `<div>
      <tavrin-ui-switch tav-model="on$"></tavrin-ui-switch>
      <tavrin-ui-checkbox tav-model="box$">Remember me</tavrin-ui-checkbox>
      <tavrin-ui-checkbox checkbox-model="plain">Plain</tavrin-ui-checkbox>
      <tavrin-ui-radio tav-model="chosen$">Choose</tavrin-ui-radio>
    </div>`,
    values,
  );
  const ticked = () =>
    element
      .find('input')
      .toArray()
      .map((input) => (input as HTMLInputElement).checked);
  const labels = element.find('label').toArray();

  expect(ticked()).toEqual([true, false, true, false]);
  // The label finds its input by id, so a duplicate id would make a click toggle the wrong
  // control.
  expect(
    new Set(
      element
        .find('input')
        .toArray()
        .map(({ id }) => id),
    ).size,
  ).toBe(4);
  // Each click flips one control, so the expected states are the exact opposite of those above.
  for (const label of labels) label.click();
  digest();
  expect(ticked()).toEqual([false, true, false, true]);
  expect([values.on$.getValue(), values.box$.getValue(), scope.plain, values.chosen$.getValue()]).toEqual([false, true, false, true]);

  // Now the change comes from outside. The other two controls are already ticked by the clicks, so
  // all four are ticked afterwards.
  values.on$.setValue(true);
  scope.plain = true;
  digest();
  expect(ticked()).toEqual([true, true, true, true]);
  release();
});

test('a read-only switch only shows the state, and its row toggles it', () => {
  const injector = kitInjector();
  const on$ = ObservableValue(false);
  const { element, release } = draw(
    injector,
    `<tavrin-ui-list-section>
      <tavrin-ui-list-row selectable ng-click="on$.setValue(!on$.getValue())">
        <tavrin-ui-list-row-title>Sounds</tavrin-ui-list-row-title>
        <tavrin-ui-list-row-right><tavrin-ui-switch tav-model="on$" readonly></tavrin-ui-switch></tavrin-ui-list-row-right>
      </tavrin-ui-list-row>
      <tavrin-ui-list-row>
        <tavrin-ui-list-row-title>Still</tavrin-ui-list-row-title>
        <tavrin-ui-list-row-right><tavrin-ui-switch tav-model="on$" readonly></tavrin-ui-switch></tavrin-ui-list-row-right>
      </tavrin-ui-list-row>
    </tavrin-ui-list-section>`,
    { on$ },
  );
  const [row] = element.find('.tavrin-ui-list__row').toArray();
  const [input, still] = element.find('input').toArray() as HTMLInputElement[];
  const [label, stillLabel] = element.find('label').toArray();
  // The row takes over the role and state of the switch inside it.
  expect([row.getAttribute('role'), row.getAttribute('aria-checked')]).toEqual(['switch', 'false']);

  // The click bubbles from the label to the row, whose handler flips the value once. If the label
  // toggled its input as well, the two changes could cancel each other out.
  label.click();
  expect([on$.getValue(), input.checked, row.getAttribute('aria-checked')]).toEqual([true, true, 'true']);
  // This row has no click handler, so the shared value has to stay true.
  stillLabel.click();
  expect([on$.getValue(), still.checked]).toEqual([true, true]);
  release();
});

const taskData = { listElement: { id: 7 }, listElementKey: 'e_categories', todo: { id: 1, name: 'To do' }, done: { id: 2, name: 'Done' } };

test('the task checkbox changes the entry in the store and shows its published state', async () => {
  const dispatch = vi.fn();
  const hasPermissions = vi.fn(async () => true);
  const rights: { setValue(isGranted: boolean): void }[] = [];
  // Grants the right at once and keeps its observable, so that the test can withdraw it at the
  // end.
  const follow = (right$: (typeof rights)[number]) => {
    rights.push(right$);
    right$.setValue(true);
    return () => {};
  };
  const events = { didCursorMoveDuringLastClick: vi.fn(() => false) };
  const injector = kitInjector({
    SoundService: { isSoundEnabled: () => false },
    TavrinGlobalEventService: events,
    TavrinStore: {
      dispatch,
      currentUser: () => ({ hasPermissions, setupObservablePermissions: () => follow }),
      // The actions are plain objects that name the method and its arguments, which lets the test
      // see whether the entry was updated or reordered.
      entry: () => ({ update: (change: object) => ({ update: change }), reorder: (place: object) => ({ reorder: place }) }),
    },
    utils: { isVirtualOccurrence: (entry: any) => Boolean(entry.isVirtual), getListEntryNameForList: () => 'task' },
  });
  const entry$ = ObservableValue<any>({ uuid: 'a', listId: 3, e_categories: [1] });
  const values = { entry$, list$: ObservableValue({ id: 3, workspaceId: 4 }), taskData$: ObservableValue(taskData), onChange: vi.fn() };
  const { element, digest, release } = draw(
    injector,
    `<div><tavrin-ui-task-checkbox list-entry="entry$" list="list$" task-data="taskData$" reorder-on-check="true" on-change="onChange(value)">
    </tavrin-ui-task-checkbox></div>`,
    values,
  );
  // The handler waits for the permission before it dispatches, so the test has to wait too before
  // it looks at the calls.
  const click = async () => {
    element.find('label')[0].click();
    await nextFrame();
  };
  const isTicked = () => (element.find('input')[0] as HTMLInputElement).checked;

  await click();
  // The entry is in category 1, to do, so the click asks for category 2, done. As it was not
  // ticked before, it goes to the start of its new group.
  expect(dispatch.mock.calls).toEqual([[{ reorder: { valuesX: [2], elementIdX: 7, beforeAnchorUuid: null, shouldBeLastInGroup: false } }]]);
  // The fake store has published nothing yet, so the box must still be empty despite the click.
  expect(isTicked()).toBe(false);
  // Plays the part of the store, which publishes the changed entry.
  entry$.setValue({ ...entry$.getValue(), e_categories: [2] });
  digest();
  expect(isTicked()).toBe(true);
  expect(element.find('.tavrin-ui-task-checkbox-checked')).toHaveLength(1);
  expect(values.onChange).toHaveBeenCalledWith(true);
  // an entry that is done and has a third stage does not count as done
  entry$.setValue({ ...entry$.getValue(), e_categories: [2, 3] });
  digest();
  expect(isTicked()).toBe(false);

  // a drag, a computed occurrence, and a user who may not change entries
  events.didCursorMoveDuringLastClick.mockReturnValueOnce(true);
  // The fake reports a drag for this click alone, so the next click is stopped by isVirtual and
  // not by the drag.
  await click();
  entry$.setValue({ ...entry$.getValue(), isVirtual: true });
  await click();
  entry$.setValue({ ...entry$.getValue(), isVirtual: false });
  // The clicks before this one return before they ask for permission, so this single refusal is
  // used up by the next click.
  hasPermissions.mockResolvedValueOnce(false);
  await click();
  rights[0].setValue(false);
  expect(element.find('input').prop('disabled')).toBe(true);
  // The one call is from the first click, so none of the blocked clicks reached the store.
  expect(dispatch).toHaveBeenCalledTimes(1);
  release();
});
