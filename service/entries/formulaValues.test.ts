import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, onTestFinished } from 'vitest';
import { openDatabase } from '../db/database';
import { keepUntilFieldsChange } from './formulaValues';

it('keeps no first value of a computation that fails, such as that of a chain of thousands of formulas', () => {
  const folder = mkdtempSync(join(tmpdir(), 'tavrin-formulas-'));
  const database = openDatabase(folder);
  onTestFinished(() => {
    database.close();
    rmSync(folder, { recursive: true });
  });
  const depthOf = keepUntilFieldsChange(0, (depth: number): number => {
    if (depth === 3) throw new RangeError('too deep');
    return depthOf(depth + 1);
  });
  for (const depth of [1, 1, 2]) expect(() => database.transaction(() => depthOf(depth))).toThrow('too deep');
});
