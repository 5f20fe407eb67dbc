import { chunk } from 'lodash-es';
import type { ListEntry, Uuid } from '../../shared/records';
import type { Renumbering } from '../../shared/utils/entries/renumbering';

type Values = Readonly<Record<string, unknown>>;

/** Up to this many renumbered entries are sent to the pages in full. */
const MANY = 100;
const PATH = '_path';
/** Comparing this many entries takes a few milliseconds. */
const SLICE = 250;

/** Deep equality for values parsed from JSON. */
function isSame(one: unknown, other: unknown): boolean {
  if (one === other) return true;
  if (!one || !other || typeof one !== 'object' || typeof other !== 'object' || Array.isArray(one) !== Array.isArray(other)) return false;
  const [values, others] = [one as Values, other as Values];
  const keys = Object.keys(values);
  return keys.length === Object.keys(others).length && keys.every((key) => Object.hasOwn(others, key) && isSame(values[key], others[key]));
}

/**
 * Returns the key of the path if only the path has changed, and undefined if nothing has changed. Null means that other values differ
 * too.
 */
function findNewPath(entry: Values, held: Values): string | undefined | null {
  const keys = Object.keys(entry);
  if (keys.length !== Object.keys(held).length) return null;
  let found: string | undefined;
  for (const key of keys) {
    if (key === 'updated_at' || isSame(entry[key], held[key])) continue;
    if (found || !key.endsWith(PATH)) return null;
    found = key;
  }
  return found;
}

type FindHeld = (uuid: Uuid) => ListEntry | undefined;

/** Compares each entry with the stored one, as `findNewPath` does. Pauses regularly, so that changes of the user are handled in between. */
export async function compareWithHeld(entries: readonly ListEntry[], findHeld: FindHeld) {
  const compare = (entry: ListEntry) => {
    const held = findHeld(entry.uuid);
    return { held, newPath: findNewPath(entry, held ?? {}) };
  };
  const known = new Map<ListEntry, ReturnType<typeof compare>>();
  if (entries.length > SLICE) {
    for (const slice of chunk(entries, SLICE)) {
      for (const entry of slice) known.set(entry, compare(entry));
      await new Promise((resolve) => setTimeout(resolve));
    }
  }
  return (entry: ListEntry) => {
    const found = known.get(entry);
    // the stored entry may have changed since
    return (found && found.held === findHeld(entry.uuid) ? found : compare(entry)).newPath;
  };
}

/**
 * A new first entry of a tree changes the paths of all others, and the server then sends all of them. Removes the entries from
 * `changed` in which only the path is new, and returns them by the key of their path. Those under '' are already up to date.
 */
export function takeRenumbered(changed: ListEntry[], findNewPathOf: Awaited<ReturnType<typeof compareWithHeld>>) {
  const renumbered = new Map<string, Set<Uuid>>();
  const others: ListEntry[] = [];
  for (const entry of changed) {
    const key = findNewPathOf(entry);
    if (key === null) others.push(entry);
    else renumbered.set(key ?? '', (renumbered.get(key ?? '') ?? new Set()).add(entry.uuid));
  }
  return changed.length - others.length > MANY ? { renumbered, others } : { renumbered: new Map<never, never>(), others: changed };
}

/** Builds the update for pages that hold the whole tree. */
export function toRenumbering(entries: readonly ListEntry[], pathKey: string): Renumbering {
  const pathOf = (entry: Values) => entry[pathKey] as string;
  return {
    keys: { path: pathKey, parents: pathKey.replace(PATH, '_parents') },
    paths: pathKey ? Object.fromEntries(entries.map((entry) => [entry.uuid, pathOf(entry)])) : {},
    updated_at: entries[0].updated_at,
  };
}
