/** Loads complete records shortly before their rows come into view. Long lists keep no others. */
import { debounce } from 'lodash-es';
import { onScopeEnd } from '../../binding/screen';
import { makeRetries } from '../entryData/retries';
import { drawOnChange } from '../timeAxis/drawing';
import type { Slot } from './entryTable';
import type { Schedule } from './schedule';
import type { Gantt } from './timeline';

/** Records are loaded when they are within this number of rows from the view. */
const NEAR = 50;
/** Each request also loads the rows up to this distance, so that scrolling needs fewer requests. */
const AROUND = 100;
/** Keeps records out of view until scrolling has ended. */
const RELEASE_DELAY_MS = 500;

export function followRecordsInView({ $injector, scope, list, rows, timeline }: Gantt, { findDependencies, milestones$ }: Schedule) {
  const selection = $injector.get('CollectionServiceSelectedEntries');
  const { firstRenderedRowIndex$, lastRenderedRowIndex$ } = timeline.scrollerLogic;

  function findSlots(distance: number): Set<Slot> {
    const { find } = rows.entries$.getValue();
    const [first, last] = [firstRenderedRowIndex$.getValue(), lastRenderedRowIndex$.getValue()];
    const slots = new Set(rows.getRows(first - distance, last + distance).map(({ slot }) => slot));
    for (const { slot } of milestones$.getValue()) slots.add(slot);
    // an arrow shows the names of both entries
    for (const { source, target } of findDependencies(first - distance, last + distance))
      slots.add(find(source.uuid)).add(find(target.uuid));
    // keyboard shortcuts work for a single selected entry, even out of view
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
    // After a jump, load the records in view first.
    const inView = findMissing(0);
    const missing = inView.length > 0 ? inView : findMissing(NEAR).length > 0 ? findMissing(AROUND) : [];
    if (await rows.complete(missing)) await update();
  }
  const sources = [rows.rows$, rows.needsAllRecords$, firstRenderedRowIndex$, lastRenderedRowIndex$];
  const request = drawOnChange(scope, sources, () => void attempt(update));
  onScopeEnd(scope, selection.onChange(request), releaseSoon.cancel);
}
