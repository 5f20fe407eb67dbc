import type { AllId, List, ListElement, ShortId, Uuid } from '../../src/shared/records';
import { copyDependencies } from '../../src/shared/utils/entries/dependencies';
import { getEntryValue } from '../../src/shared/utils/entries/entryValue';
import { makeShortId } from '../db/database';
import { copyFile, files, type StoredFile } from '../files/files';
import { isOwnHost } from '../http/ownHost';
import { categoryOf, isOfCategory } from '../lists/elements';
import { announceEntries, type StoredEntry } from './store';

/**
 * Everything that is copied together has one mapping of ids. It replaces the ids of the originals by those of their copies wherever they
 * appear: in values, texts, links and settings. Ids of anything else stay as they are.
 */

/** Determines what the numbers under a key are ids of. The first match counts. */
const idKeys = [
  ['element', /elementId/i],
  ['option', /categories$|categoryIds?$/i],
  ['filter', /filterId$/],
  ['list', /listIds?$/i],
  ['workspace', /workspaceIds?$/i],
] as const;
type Kind = (typeof idKeys)[number][0];

/** Texts name pictures by the short id, and linked files by the number. */
const fileUrl = /(https?:\/\/[^\s"'<>/]+)?\/api\/v1\/lists\/\d+\/files\/([\w-]+)/;
/** The URL of an entry names its list, too. */
const entryUrl = /\/i\/[\w-]+\/([\w-]+)([^\s"'<>()]*)/;
const uuid = /[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}/;
const shortId = /(?<![\w-])[a-z][a-z\d]{9}(?![\w-])/;
const names = new RegExp([fileUrl, entryUrl, uuid, shortId].map(({ source }) => source).join('|'), 'gi');

/** Returns the ids of all files in these fields. */
export const filesIn = (entries: readonly StoredEntry[], fields: readonly ListElement[]) =>
  new Set(fields.filter(isOfCategory('Files')).flatMap((field) => entries.flatMap((entry) => getEntryValue(entry, field, 'files') ?? [])));

/** Returns the ids of the files that a text shows or links to. */
export const filesNamedIn = (text: string) =>
  new Set([...text.matchAll(new RegExp(fileUrl, 'gi'))].map(([, , allId]) => files.find(allId)?.id));

type Named = { id: number; uuid: Uuid; shortId: ShortId };
/** A field, and the field that receives its values. */
export type FieldPair = readonly [from: ListElement, to: ListElement];
type FilePlace = Pick<StoredFile, 'listId' | 'elementId'> & Partial<Pick<StoredFile, 'userId'>>;

export interface IdMapping {
  add(kind: Kind, from: Named, to: Named): void;
  /** For records whose id appears nowhere, only their uuid or short id. */
  addNames(from: Omit<Named, 'id'>, to: Omit<Named, 'id'>): void;
  /** Names the copies of entries before they are created, since entries can refer to each other. */
  addEntries(from: readonly StoredEntry[], list: List, uuidOf?: (entry: StoredEntry) => Uuid | undefined): void;
  newIdOf(kind: Kind, id: number | null | undefined): number | undefined;
  /** Returns the uuid for a uuid, and the short id for a short id. */
  newNameOf(name: string): string | undefined;
  /** Replaces the ids in texts, records and lists of any depth. The key of a number tells which kind of id it is. */
  replaceIds<Value>(value: Value, key?: string): Value;
  /** Returns the values for the copy of an entry, with copies of its files. */
  copyValues(entry: StoredEntry, pairs: readonly FieldPair[]): Record<string, unknown>;
}

/**
 * `findPlace` returns where the copy of a file belongs, or nothing if the file must not be copied because a text names it. `findCopy` returns the
 * copy if there is one already.
 */
export function makeIdMapping(
  findPlace: (file: StoredFile) => FilePlace | undefined,
  findCopy: (file: StoredFile) => StoredFile | undefined = () => undefined,
): IdMapping {
  const ids: Record<Kind, Map<number, number>> = {
    element: new Map(),
    option: new Map(),
    filter: new Map(),
    list: new Map(),
    workspace: new Map(),
  };
  const newNames = new Map<string, string>();
  /** The short ids of the lists that contain the copies, by the uuids and short ids of the original entries. */
  const listOfEntry = new Map<string, ShortId>();
  const copiedFiles = new Map<number, StoredFile | undefined>();

  function copyOf(allId: AllId): StoredFile | undefined {
    const file = files.find(allId);
    if (!file) return undefined;
    if (!copiedFiles.has(file.id)) {
      const place = findPlace(file);
      copiedFiles.set(file.id, findCopy(file) ?? (place && copyFile(file, place)));
    }
    return copiedFiles.get(file.id);
  }

  const replaceInText = (text: string): string =>
    text.replace(names, (match, origin: string | undefined, fileId?: string, entryName?: string, rest?: string) => {
      if (fileId) {
        const isHere = !origin || isOwnHost(origin.replace(/^https?:\/\//i, ''));
        const file = isHere ? copyOf(fileId) : undefined;
        return file ? `${origin ?? ''}/api/v1/lists/${file.listId}/files/${/^\d+$/.test(fileId) ? file.id : file.shortId}` : match;
      }
      if (!entryName) return newNames.get(match) ?? match;
      const list = listOfEntry.get(entryName);
      return list ? `/i/${list}/${newNames.get(entryName)}${replaceInText(rest ?? '')}` : match;
    });

  function work(value: unknown, key: string): unknown {
    if (typeof value === 'string') return replaceInText(value);
    if (typeof value === 'number') {
      const kind = idKeys.find(([, pattern]) => pattern.test(key))?.[0];
      return (kind && ids[kind].get(value)) ?? value;
    }
    if (Array.isArray(value)) return value.map((item) => work(item, key));
    if (typeof value !== 'object' || value === null) return value;
    return Object.fromEntries(Object.entries(value).map(([name, member]) => [replaceInText(name), work(member, name)]));
  }

  const addNames: IdMapping['addNames'] = (from, to) => void newNames.set(from.uuid, to.uuid).set(from.shortId, to.shortId);
  return {
    addNames,
    add(kind, from, to) {
      ids[kind].set(from.id, to.id);
      addNames(from, to);
    },
    addEntries(entries, { id, shortId }, uuidOf) {
      for (const entry of entries) {
        const uuid = uuidOf?.(entry) ?? crypto.randomUUID();
        addNames(entry, { uuid, shortId: makeShortId() });
        listOfEntry.set(entry.uuid, shortId).set(entry.shortId, shortId);
        announceEntries(id, [uuid]);
      }
    },
    newIdOf: (kind, id) => ids[kind].get(id ?? 0),
    newNameOf: (name) => newNames.get(name),
    replaceIds: <Value>(value: Value, key = '') => work(value, key) as Value,
    copyValues(entry, pairs) {
      const values: Record<string, unknown> = {};
      for (const [from, to] of pairs) {
        for (const suffix of Object.keys(categoryOf(from).businessDataDefinition)) {
          const value = entry[`${from.uuid}_${suffix}`];
          if (value === undefined) continue;
          values[`${to.uuid}_${suffix}`] =
            suffix === 'files' ? ((value ?? []) as number[]).flatMap((id) => copyOf(id)?.id ?? []) : work(value, suffix);
        }
        if (!isOfCategory('Dependencies')(from) || !getEntryValue(entry, from, 'references')?.length) continue;
        // a duplicate still depends on the entries that were not duplicated
        const isInSameList = from.listId === to.listId;
        const nameOf = (target: Uuid) => newNames.get(target) ?? (isInSameList ? target : undefined);
        Object.assign(values, copyDependencies(entry, from, to, nameOf));
      }
      return values;
    },
  };
}
