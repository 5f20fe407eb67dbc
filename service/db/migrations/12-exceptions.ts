import { CODES } from '../../../src/shared/records';
import { occurrencesOf, recurrenceRules } from '../../entries/recurrence';
import { dateOfSequence } from '../../entries/recurrenceDates';
import { now, type Step } from '../database';
import { makeEntryWriter } from './changeEntry';

/**
 * Nothing told whether somebody had changed an entry of a recurrence before its day. So those that lie ahead, and those that were opened before
 * their day, are for that day only. The rules named the latter among the dates without an entry.
 */
export const markExceptions: Step = (database) => {
  const write = makeEntryWriter(database, { isShown: false });
  for (const rule of recurrenceRules.select('true')) {
    const { id, type, updated_at, released, nextSequence } = rule;
    if (type === CODES.recurrence.types.task) continue;
    const held = occurrencesOf(rule).filter(({ occurrence }) => occurrence!.sequence > 0);
    const isBehind = ({ occurrence }: (typeof held)[number]) => {
      const day = dateOfSequence(rule, occurrence!.sequence)?.startOf('day').toISOString();
      return day !== undefined && day <= now();
    };
    // every calculation of a date begins at the start of the rule
    const lastBehind = held.findLastIndex(isBehind);
    for (const [index, entry] of held.entries()) {
      const { sequence } = entry.occurrence!;
      if (index > lastBehind || sequence >= nextSequence || released.includes(sequence))
        write(entry.id, { occurrence: { isException: true } });
    }
    const taken = new Set(held.map(({ occurrence }) => occurrence!.sequence));
    const rest = released.filter((sequence) => !taken.has(sequence));
    if (rest.length < released.length) recurrenceRules.update(id, { released: rest, updated_at });
  }
};
