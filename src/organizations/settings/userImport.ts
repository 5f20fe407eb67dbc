/** Converts the rows of a CSV file into users to import. */
import { isValidEmail } from '../../shared/utils/names';

export interface Column {
  index: number;
  name: string;
}
export interface ParsedFile {
  data: string[][];
  errors: unknown[];
}
interface ParsedUser {
  email: string;
  name: string;
}

export function findColumns(rows: string[][], hasHeader: boolean, getTitle: (number: number) => string): Column[] {
  if (hasHeader) return (rows[0] ?? []).map((name, index) => ({ index, name }));
  const length = rows.reduce((longest, row) => Math.max(longest, row.length), 0);
  return Array.from({ length }, (_, index) => ({ index, name: getTitle(index + 1) }));
}

export function guessColumns(columns: readonly Column[]) {
  const find = (wanted: string, unwanted: string) =>
    columns.find(({ name }) => {
      // "E-mail" and "e mail" are the same as "email"
      const title = name.toLowerCase().replace(/[\s_-]/g, '');
      return title.includes(wanted) && !title.includes(unwanted);
    });
  return { email: find('email', 'name'), name: find('name', 'email') };
}

export function readUsers(rows: string[][], hasHeader: boolean, { email, name }: { email?: Column; name?: Column }): ParsedUser[] {
  if (!email || !name) return [];
  return rows.slice(hasHeader ? 1 : 0).map((row) => ({ email: (row[email.index] ?? '').trim(), name: (row[name.index] ?? '').trim() }));
}

/** Returns the translation id of the first problem that prevents the import. */
export function findImportMistake(file: ParsedFile | null, users: readonly ParsedUser[]): string | null {
  if (!file) return null;
  if (file.errors.length) return 'ORGANIZATION_USER_IMPORT_COULD_NOT_PARSE_FILE';
  if (!file.data.length) return 'ORGANIZATION_USER_IMPORT_FILE_IS_EMPTY';
  if (users.some(({ email }) => !isValidEmail(email))) return 'ORGANIZATION_USER_IMPORT_FILE_CONTAINS_INVALID_EMAILS';
  const addresses = new Set(users.map(({ email }) => email.toLowerCase()));
  return addresses.size < users.length ? 'ORGANIZATION_USER_IMPORT_FILE_CONTAINS_DUPLICATE_EMAILS' : null;
}
