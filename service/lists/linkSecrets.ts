import type { Access, List, ListSettings } from '../../src/shared/records';
import { type Grant, grantOf, type Holder, isActive, may } from '../access/rights';
import { hashToken, sign } from '../auth/secrets';
import { isWithheld } from '../entries/responses';
import { caller } from '../http/caller';
import { failure } from '../http/errors';

/**
 * The URL of a list's calendar feed and its e-mail address contain a hash, and work without signing in. Each member gets a hash of their
 * own, derived from the stored one, and it gives no more than the member's current rights.
 */
const neededRights = {
  iCalLink: (grant: Grant) => grant.permissions.includes('getListEntries') && !grant.elementRestrictions && !isWithheld(grant),
  emails: (grant: Grant) => grant.permissions.includes('createListEntries'),
};
type LinkKey = keyof typeof neededRights;
type Link = NonNullable<ListSettings[LinkKey]>;
export const linkKeys = Object.keys(neededRights) as LinkKey[];
const MAY_HOLD_SECRETS = /"(?:iCalLink|emails|calendarSync|entryRestrictions)":\{/;

export function mayUse(holder: Holder, listId: number, key: LinkKey): boolean {
  const grant = !holder.accessId && isActive(holder.userId) && grantOf(holder, 'list', listId);
  return Boolean(grant && !grant.isPublic && neededRights[key](grant));
}

/** Short, because the part of an e-mail address before the @ has at most 64 characters. */
function deriveHash(list: List, key: LinkKey, { hash }: Link, userId: number): string {
  const signature = Buffer.from(sign('list link', list.id, key, hash, userId), 'base64url');
  return `${userId}_${signature.toString('hex').slice(0, 20)}`;
}

/** The user who has set a hash keeps it, since the client has already shown it. */
const hashFor = (list: List, key: LinkKey, link: Link, userId: number): string =>
  link.userIds?.length === 1 && link.userIds[0] === userId ? link.hash : deriveHash(list, key, link, userId);

/**
 * Returns the users to whom a hash belongs, or none if it gives nothing any more. A hash from the time when all members had the same one
 * ends for everybody as soon as one of them may not use it.
 */
export function findLinkHolders(list: List | undefined, key: LinkKey, hash: string, ip?: string): number[] {
  const link = list?.settings?.[key];
  if (!list || list.deprecated_at || !link?.hash) return [];
  const userId = Number(/^(\d+)_/.exec(hash)?.[1]);
  const isDerived = userId > 0 && hashToken(hash) === hashToken(deriveHash(list, key, link, userId));
  const isStored = hashToken(hash) === hashToken(String(link.hash));
  const holders = isDerived ? [userId] : isStored ? (link.userIds ?? []) : [];
  return holders.every((id) => mayUse({ userId: id, ip }, list.id, key)) ? holders : [];
}

/** Clients send back the hash that they were given when they change other settings of a link. Any other hash is a new one. */
export function withLinkHolders(list: List | null, changes: ListSettings): ListSettings {
  const userId = caller().user?.id;
  const kept = linkKeys.flatMap((key) => {
    const given = changes[key];
    if (!given?.hash) return [];
    if (caller().holder.isDelegated) throw failure('FORBIDDEN', 'The link would outlast the key or the consent.');
    const stored = list?.settings?.[key];
    const isSame = stored && userId && [stored.hash, deriveHash(list, key, stored, userId)].includes(given.hash);
    return [[key, { ...given, ...(isSame ? { hash: stored.hash, userIds: stored.userIds } : { userIds: userId ? [userId] : [] }) }]];
  });
  return { ...changes, ...Object.fromEntries(kept) };
}

/** Returns the settings of a list as its holder sees them. */
export function settingsFor(holder: Holder, list: List, settings: ListSettings): ListSettings {
  const shown = { ...settings };
  // it names the account of whoever has connected the calendar
  const grant = grantOf(holder, 'list', list.id);
  if (!holder.userId || !grant || grant.isPublic) delete shown.calendarSync;
  for (const key of linkKeys) {
    const link = settings[key];
    if (!link) continue;
    const { userIds: _, ...rest } = link;
    if (!holder.userId || holder.isDelegated || !mayUse(holder, list.id, key)) delete shown[key];
    else Object.assign(shown, { [key]: link.hash ? { ...rest, hash: hashFor(list, key, link, holder.userId) } : rest });
  }
  return shown;
}

/**
 * A filter that hides entries from a member tells what is in them. Members who do not assign roles only learn that there is one, which
 * clients need.
 */
const mayReadFilter = (holder: Holder, { listId }: Partial<Access>) => !listId || may(holder, 'assignRolesInList', 'list', listId);

/** Serializes a response or push message for one receiver. Lists and accesses occur in many of them, so their secrets are replaced here. */
export function stringifyFor(holder: Holder, value: unknown): string {
  const text = JSON.stringify(value);
  if (!MAY_HOLD_SECRETS.test(text)) return text;
  return JSON.stringify(value, function (this: List & Partial<Access>, key, part) {
    if (key === 'entryRestrictions' && part && !mayReadFilter(holder, this)) return { filter: {} };
    const hasSecrets = key === 'settings' && typeof this.id === 'number' && (part?.iCalLink || part?.emails || part?.calendarSync);
    return hasSecrets ? settingsFor(holder, this, part) : part;
  });
}
