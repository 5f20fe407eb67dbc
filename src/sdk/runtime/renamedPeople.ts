/*
 * Writes the current names, pictures and addresses of given people over the copies held on the
 * device: users, list entries, and the activities of lists and workspaces. renamePeople indexes
 * the people by id, updates the users, tells the pages which data to load again, and then goes
 * through the synchronized lists and workspaces in turn. The helpers return a new record, or an
 * empty array if nothing differs, so flatMap passes on just the records to be stored. The result
 * tells the caller whether some synchronized list was still incomplete.
 */
import { isEqual, keyBy, omit } from 'lodash-es';
import type { Activity, ChangedData, ListEntry, RenamedPerson, User, ValueChange } from '../../shared/records';
import { mergePeople } from '../loaders/mergePeople';
import type { CommandTools, ResourceHandler, SdkEventOf } from '../types';

/**
 * The undefined in the value type makes callers handle the usual case that an id belongs to nobody
 * who was renamed.
 */
type ById = Record<number, RenamedPerson | undefined>;

/** The names of these users are stored in each entry. */
const authors = {
  created_by: 'created_by_displayname',
  updated_by: 'updated_by_displayname',
  deprecated_by: 'deprecated_by_displayname',
} as const;

/**
 * Object.entries types its keys as plain strings. This cast keeps the literal keys, so that
 * entry[idKey] below is typed; at run time nothing differs.
 */
const entriesOf = Object.entries as <Key extends string, Value>(record: Record<Key, Value>) => [Key, Value][];

/** Returns the record with these values, or nothing if it has them already. */
function changed<Item extends object>(record: Item, values: Partial<Record<string, unknown>>): Item | [] {
  // The comparison is deep, so a rebuilt array with equal content is no news. For { a: 1, b: 2 },
  // the values { b: 2 } give [], and { b: 3 } gives { a: 1, b: 3 }. Without any values the result
  // is [] too.
  const isNews = Object.entries(values).some(([key, value]) => !isEqual(value, record[key as keyof Item]));
  return isNews ? { ...record, ...values } : [];
}

function renamed(user: User, people: ById): User {
  const person = people[user.id];
  // a former e-mail address does not stay if the new one is not shown
  return person ? { ...omit(user, 'email'), ...person } : user;
}

function renameInEntry(entry: ListEntry, people: ById): ListEntry | [] {
  const values: Record<string, unknown> = {};
  for (const [key, value] of Object.entries(entry)) {
    // The array is rebuilt even if nobody in it was renamed; changed() below finds out whether it
    // differs.
    if (key.endsWith('_persons_sort') && Array.isArray(value)) values[key] = value.map((user: User) => renamed(user, people));
  }
  for (const [idKey, nameKey] of entriesOf(authors)) {
    // An entry without such an author looks up id 0, which finds nobody unless a person with that
    // id was passed in.
    const author = people[entry[idKey] ?? 0];
    if (author) values[nameKey] = author.displayname;
  }
  return changed(entry, values);
}

/** Renames the people who were added to or removed from a list, workspace or field. */
function renameInChange(change: ChangedData, people: ById): ChangedData {
  const { user } = change;
  // A change with a user ends here, so its persons are not looked at. A name is kept if the user
  // is not among the renamed people.
  if (user) return { ...change, user: { ...user, fullname: people[user.id ?? 0]?.displayname ?? user.fullname } };
  const persons = change.persons as ValueChange | undefined;
  if (!persons?.valueToAsStrings) return change;
  // Names and ids are parallel arrays. With the names ['Ann', 'Bo'], the ids [4, 9] and a new name
  // 'Bob' for 9, the result is ['Ann', 'Bob']. The ids are not read if there are no names.
  const rename = (names: string[] | undefined, ids: unknown) =>
    names?.map((name, index) => people[(ids as number[])[index]]?.displayname ?? name);
  const valueFromAsStrings = rename(persons.valueFromAsStrings, persons.valueFrom);
  return { ...change, persons: { ...persons, valueFromAsStrings, valueToAsStrings: rename(persons.valueToAsStrings, persons.valueTo) } };
}

function renameInActivity(activity: Activity, people: ById): Activity | [] {
  const author = people[activity.userId ?? 0];
  // Without a renamed author the spread adds nothing, and the activity changes only if its
  // changedData does.
  return changed(activity, {
    changedData: activity.changedData && renameInChange(activity.changedData, people),
    ...(author && {
      userDisplayname: author.displayname,
      userFullname: author.fullname,
      userEmail: author.email,
      userUsername: author.username,
      userInitials: author.initials,
      userImagelink: author.imageLink,
      userIsImagePreferred: author.isImagePreferred,
    }),
  });
}

/**
 * Replaces the names and pictures of these people in everything that is stored on this device, and in the open pages. Resolves to false if
 * it has to be repeated, because a list was still being downloaded.
 */
export async function renamePeople(
  { inMemoryDb, optimisticState, resourceHandlers, emitEvent }: CommandTools,
  users: readonly RenamedPerson[],
): Promise<boolean> {
  // With nobody to rename there is nothing to repeat, hence true.
  if (!users.length) return true;
  const people: ById = keyBy(users, 'id');
  await mergePeople(inMemoryDb, { users: inMemoryDb.getData().users?.map((user) => renamed(user, people)) });

  const { elementsPerList, accessesPerList, accessesPerWorkspace } = inMemoryDb.getData();
  // the pages load the members again
  const publishAccesses = (kind: 'ACCESSES_PER_LIST' | 'ACCESSES_PER_WORKSPACE', key: string, held: Record<number, unknown> = {}) => {
    const { publish }: ResourceHandler = resourceHandlers[kind];
    // Object keys are strings while identifiers hold numbers, so '12' becomes 12. Nothing is
    // published if no accesses are held.
    for (const [id, resource] of Object.entries(held)) {
      if (resource) publish({ identifiers: { [key]: Number(id) }, publishType: 'CHANGED', resource });
    }
  };
  publishAccesses('ACCESSES_PER_LIST', 'listId', accessesPerList);
  publishAccesses('ACCESSES_PER_WORKSPACE', 'workspaceId', accessesPerWorkspace);
  const notifyPages = (...args: SdkEventOf<'legacyEvent'>['args']) => emitEvent({ name: 'legacyEvent', args });
  for (const listId of Object.keys(elementsPerList).map(Number)) {
    // Entries and activities are checked separately, because a list can have one of them complete
    // on the device and not the other.
    if (!inMemoryDb.isListAvailableOffline({ listId })) notifyPages('tavrin-entries-might-be-outdated', { listId });
    if (!inMemoryDb.areAllListActivitiesAvailableOffline({ listId })) notifyPages('tavrin-activities-might-be-outdated', { listId });
  }

  const copies = Object.keys(inMemoryDb.getActiveListSynchronizations()).map(Number);
  const complete = copies.filter((listId) => inMemoryDb.isListAvailableOffline({ listId }));
  // one after the other, because there may be many
  for (const listId of complete) {
    // The state has to be loaded before getData() is read, otherwise the records of this list
    // could be missing from it and would keep the former names.
    await inMemoryDb.ensureListStateIsLoaded({ listId });
    const data = inMemoryDb.getData();
    const listEntries = Object.values(resourceHandlers.LIST_ENTRIES.get(data, { listId }) ?? {}).flatMap((entry) =>
      renameInEntry(entry, people),
    );
    await optimisticState.onListEntriesArrived({ listId, listEntries, publishChanges: true });
    const listActivities = Object.values(resourceHandlers.ACTIVITIES.get(data, { listId }) ?? {}).flatMap((activity) =>
      renameInActivity(activity, people),
    );
    await optimisticState.onListActivitiesArrived({ listId, listActivities, publishChanges: true });
  }
  for (const workspaceId of Object.keys(inMemoryDb.getActiveWorkspaceSynchronizations()).map(Number)) {
    await inMemoryDb.ensureWorkspaceStateIsLoaded({ workspaceId });
    const held = resourceHandlers.ACTIVITIES_PER_WORKSPACE.get(inMemoryDb.getData(), { workspaceId }) ?? {};
    const workspaceActivities = Object.values(held).flatMap((activity) => renameInActivity(activity, people));
    await optimisticState.onWorkspaceActivitiesArrived({ workspaceId, workspaceActivities, publishChanges: true });
  }
  // With three synchronized lists of which two are complete, this is false, and the caller has to
  // repeat the call. Workspaces do not affect the result.
  return complete.length === copies.length;
}
