import type { Step } from '../database';

/** A mapping contains only what a user has confirmed. Those without a confirmation only name the list to which entries were moved. */
export const emptyUnconfirmedMappings: Step = (database) =>
  database.exec(
    `UPDATE "elementMappings" SET data = json_set(data, '$.suggestionsMap', json('{}')) WHERE data ->> '$.confirmed_at' IS NULL`,
  );
