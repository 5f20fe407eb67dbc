import type { Step } from '../database';
import { makeEntryWriter, makeListDater } from './changeEntry';

const FORMULA = 17;
const MOST_DIGITS = 12;
/** What is left of amounts that cancel each other out. */
const REMAINDER = 1e-9;

/** Returns what a calculation on paper gives, or undefined if that has as many digits, as a third has. */
function correct(value: number): number | undefined {
  const digits = (number: number) => number.toExponential().replace(/e.*|\D/g, '').length;
  const rounded = Number(value.toPrecision(15));
  if (digits(value) <= MOST_DIGITS) return undefined;
  if (Math.abs(value) < REMAINDER) return 0;
  return digits(rounded) <= MOST_DIGITS ? rounded : undefined;
}

/** Results of formulas had the remainder of binary fractions, for example 5.6e-17 instead of 0, or 0.30000000000000004. */
export const dropFormulaRemainders: Step = (database) => {
  // a server that computed them again in the background has noted here in which lists, and what was left to do
  const hasBegun = database.prepare("SELECT name FROM sqlite_master WHERE name = 'recalculations'").get();
  const noted = `SELECT "listId", "after", data ->> 'changedIn' AS "changedIn" FROM recalculations`;
  const lists = hasBegun ? database.prepare(noted).all() : [];
  for (const { listId, changedIn } of lists) if (changedIn) makeListDater(database)(listId);
  database.exec('DROP TABLE IF EXISTS recalculations');
  if (lists.length && lists.every(({ after }) => after === null)) return;
  const formulas = database.prepare(`SELECT "listId", uuid || '_value' AS key FROM elements WHERE "elementcategory" = ?`).all(FORMULA);
  const find = database.prepare(
    `SELECT id, value FROM (SELECT id, data ->> ('$."' || ? || '"') AS value FROM entries WHERE "listId" = ?)
      WHERE typeof(value) = 'real' AND value <> round(value, 6)`,
  );
  const write = makeEntryWriter(database);
  for (const { listId, key } of formulas) {
    for (const { id, value } of find.all(key, listId)) {
      const result = correct(value);
      if (result !== undefined) write(id, { [key]: result });
    }
  }
};
