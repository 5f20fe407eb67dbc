import type { Step } from '../database';

/** Who had opened the link of a published list. Pages name their links themselves by now. */
export const dropOpenedLinks: Step = (database) => database.exec('DROP TABLE IF EXISTS "openedLinks"');
