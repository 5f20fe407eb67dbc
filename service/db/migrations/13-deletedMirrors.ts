import type { Step } from '../database';

/** Fields still named the field on the other side of their references after that had been deleted for good. */
export const forgetDeletedMirrors: Step = (database) =>
  database.exec(
    `UPDATE elements SET data = json_remove(data, '$.elementData.mirrorElementUUID')
      WHERE data ->> '$.elementData.mirrorElementUUID' NOT IN (SELECT uuid FROM elements)`,
  );
