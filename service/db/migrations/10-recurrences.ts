import { CODES } from '../../../src/shared/records';
import { repeatReminders } from '../../activity/reminders';
import { currentEntryOf, modelOf, occurrencesOf, planAgain, recurrenceRules } from '../../entries/recurrence';
import { getEntry } from '../../entries/store';
import { now, type Step } from '../database';

/**
 * Archiving all entries once ended a recurrence. Those that had ended in this way wait for their newest entry, as if it was moved to another
 * list. All others go on, and repeat their reminders from now on.
 */
export const letRecurrencesWait: Step = (database) => {
  for (const rule of recurrenceRules.select('"deprecated_at" IS NULL')) {
    const { id, updated_at, isPaused } = rule as typeof rule & { isPaused?: boolean };
    if (isPaused === false) continue;
    const held = occurrencesOf(rule);
    const hasEnded = isPaused ?? (rule.type === CODES.recurrence.types.auto && held.every(({ deprecated_at }) => deprecated_at));
    const left = getEntry(rule.leftWith)?.deprecated_at ? rule.leftWith : undefined;
    const leftWith = left ?? (hasEnded ? currentEntryOf(rule)?.id : undefined);
    const changed = recurrenceRules.update(id, { leftWith, updated_at });
    const model = modelOf(changed);
    if (model && held[0].occurrence?.sequence === 0 && model.id !== held[0].id) repeatReminders(held[0], model, rule.elementId, now());
    planAgain(changed);
  }
  database.exec(`UPDATE "recurrenceRules" SET data = json_remove(data, '$.isPaused')`);
};
