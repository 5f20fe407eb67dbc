import { pickBy } from 'lodash-es';
import { originProviders } from '../../src/shared/constants/activities';
import { type Activity, CODES, type ValueChange } from '../../src/shared/records';
import { userIdsOf } from '../access/accesses';
import { type Grant, grantOf } from '../access/rights';
import { toUser } from '../auth/people';
import { lists, users, workspaces } from '../db/tables';
import { isWithheld, visibleOf } from '../entries/responses';
import { entriesByUuid, getEntry } from '../entries/store';
import { nameInSentence, toReadableText } from '../entries/titles';
import { files, toFileRecord } from '../files/files';
import { caller } from '../http/caller';
import { translate } from '../http/translate';
import { allElementsOf, elements, isVisible, toElement } from '../lists/elements';
import type { StoredActivity } from './activities';
import { linkMetadata } from './linkMetadata';
import { readReceipts } from './notificationStore';

const { activityTypes } = CODES;

/** Removes activities about entries and fields that the caller may not see. */
export function visibleActivities(listId: number, grant: Grant, held: readonly StoredActivity[]): readonly StoredActivity[] {
  if (!grant.elementRestrictions && !isWithheld(grant)) return held;
  const shown = new Set(
    allElementsOf(listId)
      .filter((element) => isVisible(element, grant))
      .map(({ id }) => id),
  );
  const ofShownFields = held.filter(({ elementId }) => !elementId || shown.has(elementId));
  if (!isWithheld(grant)) return ofShownFields;
  const entries = [...new Set(ofShownFields.flatMap(({ listEntryId }) => listEntryId ?? []))].flatMap((id) => getEntry(id) ?? []);
  const visible = new Set(visibleOf(listId, entries).map(({ id }) => id));
  return ofShownFields.filter(({ listEntryId }) => !listEntryId || visible.has(listEntryId));
}

export const isRestricted = (grant: Grant) => Boolean(grant.elementRestrictions) || isWithheld(grant);

export const right = { listId: 'getListActivities', workspaceId: 'getWorkspaceActivities' } as const;

/** An activity that the caller may read; null otherwise. */
export function readable(activity: StoredActivity | undefined): StoredActivity | null {
  if (!activity) return null;
  const { listId, workspaceId } = activity;
  const [resource, id] = listId ? (['list', listId] as const) : (['workspace', workspaceId ?? 0] as const);
  const grant = grantOf(caller().holder, resource, id);
  if (!grant?.permissions.includes(right[`${resource}Id`])) return null;
  return listId && !visibleActivities(listId, grant, [activity]).length ? null : activity;
}

/* --------------------------------------------------------------------- responses */

/** Titles of the entries that a change log names, as far as the caller may see these. */
function titlesOf(held: readonly StoredActivity[]): Map<string, string> {
  const uuids = held.flatMap(({ changedData }) => {
    const { valueFrom, valueTo } = (changedData?.references ?? {}) as ValueChange;
    return [valueFrom, valueTo].flatMap((value) => (Array.isArray(value) ? (value as string[]) : []));
  });
  const entries = uuids.length ? entriesByUuid([...new Set(uuids)]) : [];
  const listIds = new Set(entries.map(({ listId }) => listId));
  const visible = [...listIds].flatMap((listId) =>
    visibleOf(
      listId,
      entries.filter((entry) => entry.listId === listId),
    ),
  );
  return new Map(visible.map((entry) => [entry.uuid, nameInSentence(entry)]));
}

const once = <Key, Value>(read: (key: Key) => Value) => {
  const known = new Map<Key, Value>();
  return (key: Key): Value => {
    if (!known.has(key)) known.set(key, read(key));
    return known.get(key)!;
  };
};

/** Adds the names of everything that the activities mention, as far as the caller may see them. */
export function toActivities(held: readonly StoredActivity[]): Activity[] {
  const viewer = caller().user;
  const titles = titlesOf(held);
  const listOf = once((id: number | null) => lists.get(id));
  const workspaceOf = once((id: number | null) => workspaces.get(id));
  const entryOf = once((id: number | null) => (id ? getEntry(id) : undefined));
  const nameOf = once(nameInSentence);
  const elementOf = once((id: number | null) => elements.get(id));
  // visitors of a public list do not receive e-mail addresses
  const isMember = once((listId: number | null) => viewer !== null && (!listId || userIdsOf({ listId }).includes(viewer.id)));
  const authorOf = once((key: string) => {
    const [id, withEmail] = key.split(' ');
    const user = users.get(Number(id));
    return user && toUser(users.get(user.successorId) ?? user, { withEmail: withEmail === 'true' });
  });
  const personOf = (id: number) => authorOf(`${id} false`);

  /** The texts of a note as the outline shows them, unless only the formatting has changed. */
  function withReadableTexts(change: ValueChange, entry: Parameters<typeof toReadableText>[1]): ValueChange {
    const stored = [change.valueFrom, change.valueTo].map((text) => (typeof text === 'string' ? text : ''));
    const [from, to] = stored.map((text) => toReadableText(text, entry));
    const isPlain = from === stored[0] && to === stored[1];
    return isPlain || from === to ? change : { valueFromAsString: from, valueToAsString: to, ...change };
  }

  const mayOpen = once((shortId: string) => grantOf(caller().holder, 'list', lists.find(shortId)?.id ?? 0) !== null);
  /** Entries are also moved between lists that not everybody can open. */
  const isShown = (value: unknown, key: string) =>
    (key !== 'listFrom' && key !== 'listTo') || mayOpen((value as { shortId: string }).shortId);

  const withNames = (given: Record<string, unknown> | null, entry: Parameters<typeof toReadableText>[1] | null) => {
    const change = given && pickBy(given, isShown);
    // people may have changed their names since, or deleted their accounts
    if (change?.user) {
      const { id, fullname } = change.user as { id?: number; fullname: string };
      const person = id ? personOf(id) : undefined;
      return { ...change, user: { id: person?.id, fullname: person?.displayname || fullname } };
    }
    const persons = change?.persons as ValueChange | undefined;
    if (persons?.valueToAsStrings) {
      const namesOf = (ids: unknown) => ((ids ?? []) as number[]).flatMap((id) => personOf(id)?.displayname ?? []);
      const [valueFromAsStrings, valueToAsStrings] = [namesOf(persons.valueFrom), namesOf(persons.valueTo)];
      return { ...change, persons: { ...persons, valueFromAsStrings, valueToAsStrings } };
    }
    if (change?.text && entry) return { ...change, text: withReadableTexts(change.text, entry) };
    if (!change?.references) return change;
    // Without any name for a withheld or deleted entry, adding it would read as clearing the field.
    const namesOf = (value: unknown) =>
      Array.isArray(value) ? value.map((uuid) => titles.get(uuid) ?? translate('ACTIVITIES.UNAVAILABLE_ENTRY')) : [];
    const references = change.references as { valueFrom: unknown; valueTo: unknown };
    const { valueFrom, valueTo } = references;
    return { references: { ...references, valueFromAsStrings: namesOf(valueFrom), valueToAsStrings: namesOf(valueTo) } };
  };

  return held.map(({ entry: kept, elementId, accessName, automationUUID, automationName, movedTo: _, toggledWith: __, ...activity }) => {
    const list = listOf(activity.listId);
    const workspace = workspaceOf(activity.workspaceId ?? list?.workspaceId ?? null);
    const entry = entryOf(activity.listEntryId);
    const named = entry ?? (kept && { displayString: kept.title, listId: activity.listId! });
    const element = elementOf(elementId);
    const author = activity.userId ? authorOf(`${activity.userId} ${isMember(activity.listId)}`) : undefined;
    const isBulk = activity.bulk_rowcount !== null;
    return {
      ...activity,
      changedData: withNames(activity.changedData, named),
      changedDataElementId: elementId,
      ...(element ? { elementName: element.name, elementData: toElement(element).elementData } : {}),
      isBulk,
      bulk_rowcount: activity.bulk_rowcount ?? undefined,
      enrichments: (activity.deprecated_at ? [] : activity.enrichments).map((enrichment) => {
        const file = enrichment.fileId ? files.get(enrichment.fileId) : undefined;
        if (file) return { ...enrichment, file: toFileRecord(file) };
        return enrichment.data ? { ...enrichment, data: { ...enrichment.data, metadata: linkMetadata(enrichment.data.url) } } : enrichment;
      }),
      ...(activity.workspaceId && activity.type === activityTypes.COMMENT ? readReceipts(activity.id) : {}),
      workspaceId: workspace?.id ?? null,
      workspaceShortId: workspace?.shortId,
      workspaceName: workspace?.name,
      listShortId: list?.shortId,
      listName: list?.name,
      listEntryUUID: kept?.uuid ?? null,
      listEntryShortId: entry?.shortId,
      listEntryDisplayString: named ? nameOf(named) : undefined,
      listEntryDeprecated_at: entry ? entry.deprecated_at : activity.listEntryId ? activity.updated_at : null,
      userDisplayname: author?.displayname,
      userFullname: author?.fullname,
      userEmail: author?.email,
      userUsername: author?.username,
      userInitials: author?.initials,
      userImagelink: author?.imageLink,
      userIsImagePreferred: author?.isImagePreferred,
      originProvider: activity.userId ? null : originProviders.tavrin.id,
      originData: accessName ? { accessName } : null,
      ...(automationUUID && { originProvider: originProviders.automation.id, originData: { automationUUID, automationName } }),
    };
  });
}

export const toActivity = (activity: StoredActivity): Activity => toActivities([activity])[0];
