import type { Step } from '../database';

/** A step of a user can change several fields, one after the other. */
export const listChangesOfSteps: Step = (database) =>
  database.exec(
    `UPDATE "entrySteps" SET data = json_set(data, '$.values', json_array(json(data -> '$.values'))) WHERE json_type(data, '$.values') = 'object'`,
  );
