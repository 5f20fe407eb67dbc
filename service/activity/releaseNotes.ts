import type { ReleaseNote } from '../../src/shared/records';
import { table } from '../db/database';

export const releaseNotes = table<ReleaseNote>('releaseNotes', { columns: [] });
