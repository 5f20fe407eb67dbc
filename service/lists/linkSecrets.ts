import { omit } from 'lodash-es';
import type { List } from '../../src/shared/records';
import { grantOf, type Holder } from '../access/rights';
import { isWithheld } from '../entries/responses';

/** The settings of the calendar feed and of the list's e-mail address contain a hash that gives access without signing in. */
const MAY_HOLD_SECRETS = /"(?:iCalLink|emails)":\{/;

/** Returns the settings to remove, because their hash would grant rights that the user does not have. */
function hiddenSettings(holder: Holder, listId: number): string[] {
  const grant = grantOf(holder, 'list', listId);
  if (!grant || grant.isPublic || holder.accessId) return ['iCalLink', 'emails'];
  const readsAll = grant.permissions.includes('getListEntries') && !grant.elementRestrictions && !isWithheld(grant);
  const adds = grant.permissions.includes('createListEntries') && !grant.elementRestrictions;
  return [...(readsAll ? [] : ['iCalLink']), ...(adds ? [] : ['emails'])];
}

/** Serializes a response or push message for one receiver. Lists occur in many of them, so their secrets are removed here. */
export function stringifyFor(holder: Holder, value: unknown): string {
  const text = JSON.stringify(value);
  if (!MAY_HOLD_SECRETS.test(text)) return text;
  return JSON.stringify(value, function (this: List, key, settings) {
    const hasSecrets = key === 'settings' && typeof this.id === 'number' && (settings?.iCalLink || settings?.emails);
    return hasSecrets ? omit(settings, hiddenSettings(holder, this.id)) : settings;
  });
}
