import type { CurrentUser, User } from '../../src/shared/records';
import { emails, type StoredUser, users } from '../db/tables';
import { isOAuthClient } from '../http/caller';
import { found } from '../http/errors';
import { unseal } from './secrets';
import { isTwoFactorEnabled } from './twoFactor';

/** Returns a user as others see them. Strangers do not receive the e-mail address. */
export function toUser(user: StoredUser, { withEmail = true } = {}): User {
  const addresses = emails.where({ userId: user.id });
  const email = addresses.find(({ isPrimary }) => isPrimary)?.email;
  return {
    id: user.id,
    uuid: user.uuid,
    shortId: user.shortId,
    username: user.username,
    fullname: user.fullname,
    displayname: user.fullname || user.username || email || '',
    initials: user.initials,
    ...(withEmail && email ? { email } : {}),
    emailCount: addresses.length,
    imageLink: user.imageLink,
    isImagePreferred: user.isImagePreferred,
    description: user.description,
    coverImageId: user.coverImageId,
    organizationId: user.organizationId,
    registered_at: user.registered_at,
  };
}

/** The people with these ids, each once. */
export const toUsers = (ids: Iterable<number | null | undefined>): User[] =>
  [...new Set(ids)].flatMap((id) => users.get(id) ?? []).map((user) => toUser(user));

/** The signed-in user, as it is at this moment. */
export function toCurrentUser(userId: number): CurrentUser {
  const user = found(users.get(userId));
  const tokens = Object.entries(user.sealedTokens).map(([name, token]) => [name, unseal(token)]);
  return {
    ...toUser(user),
    emails: emails
      .where({ userId })
      .map(({ id, shortId, email, isPrimary, isVerified }) => ({ id, shortId, email, isPrimary, isVerified })),
    settings: user.settings,
    appInstances: user.appInstances,
    providers: user.providers,
    isPasswordGenerated: user.isPasswordGenerated,
    isTwoFactorAuthenticationEnabled: isTwoFactorEnabled(userId),
    api_key: user.sealedApiKey && !isOAuthClient() ? unseal(user.sealedApiKey) : null,
    tokens: isOAuthClient() ? {} : Object.fromEntries(tokens),
    isSuperAdmin: user.isSuperAdmin,
    timezone: user.timezone,
    backgroundId: user.backgroundId,
    terms_accepted_at: user.terms_accepted_at,
    privacy_policy_accepted_at: user.privacy_policy_accepted_at,
    abTests: {},
  };
}
