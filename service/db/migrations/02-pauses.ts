import type { Step } from '../database';

/** Older versions of SQLite report an intact table as damaged if its key is not the first column. */
export const putKeyOfPausesFirst: Step = (database) => {
  if (database.prepare('PRAGMA table_info(pauses)').get().name === 'started') return;
  database.exec(`ALTER TABLE pauses RENAME TO former; CREATE TABLE pauses (started TEXT PRIMARY KEY, stopped TEXT NOT NULL) WITHOUT ROWID;
    INSERT INTO pauses SELECT started, stopped FROM former; DROP TABLE former`);
};
