/** A long list holds whole records only of what can be seen. This asks for them before they come into view. */
import { debounce } from 'lodash-es';
import { onScopeEnd } from '../../binding/screen';
import { makeRetries } from '../hierarchy/retries';
import { drawOnChange } from '../timeAxis/drawing';
import type { Slot } from './entryTable';
import type { Schedule } from './schedule';
import type { Gantt } from './timeline';

/** Records so many rows from the view are asked for. */
const NEAR = 50;
/** Together with these, so that scrolling asks for many at once. */
const AROUND = 100;
/** Records out of view stay until scrolling has ended. */
const RELEASE_DELAY_MS = 500;

export function followRecordsInView({ $injector, scope, list, rows, timeline }: Gantt, { findDependencies, milestones$ }: Schedule) {
  const selection = $injector.get('CollectionServiceSelectedEntries');
  const { firstRenderedRowIndex$, lastRenderedRowIndex$ } = timeline.scrollerLogic;

  function findSlots(distance: number): Set<Slot> {
    const { find } = rows.entries$.getValue();
    const [first, last] = [firstRenderedRowIndex$.getValue(), lastRenderedRowIndex$.getValue()];
    const slots = new Set(rows.getRows(first - distance, last + distance).map(({ slot }) => slot));
    for (const { slot } of milestones$.getValue()) slots.add(slot);
    // an arrow names both of its ends
    for (const { source, target } of findDependencies(first - distance, last + distance))
      slots.add(find(source.uuid)).add(find(target.uuid));
    // the keys for one selected entry work wherever it is
    const selected = selection.getSelectedListEntryUuids({ listId: list.id });
    if (selected.length === 1 && find(selected[0]) >= 0) slots.add(find(selected[0]));
    return slots;
  }
  function findMissing(distance: number) {
    const entries = rows.entries$.getValue();
    return [...findSlots(distance)].filter((slot) => !entries.getRecord(slot)).map(entries.getUuid);
  }

  const findKept = () => (rows.needsAllRecords$.getValue() ? undefined : findSlots(AROUND));
  const releaseSoon = debounce(() => void rows.keepRecords(findKept), RELEASE_DELAY_MS);

  const attempt = makeRetries($injector, scope);
  async function update() {
    releaseSoon();
    if (rows.entries$.getValue().isWhole()) return;
    // After a jump those in view come first.
    const inView = findMissing(0);
    const missing = inView.length > 0 ? inView : findMissing(NEAR).length > 0 ? findMissing(AROUND) : [];
    if (await rows.complete(missing)) await update();
  }
  const sources = [rows.rows$, rows.needsAllRecords$, firstRenderedRowIndex$, lastRenderedRowIndex$];
  const request = drawOnChange(scope, sources, () => void attempt(update));
  onScopeEnd(scope, selection.onChange(request), releaseSoon.cancel);
}
