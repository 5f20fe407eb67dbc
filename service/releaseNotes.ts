import type { ReleaseNote } from '../src/shared/records';
import { table } from './database';

export const releaseNotes = table<ReleaseNote>('releaseNotes', { columns: [] });
