import { isPlainObject, omit } from 'lodash-es';
import { accessProviders } from '../../../shared/constants/access';
import { passwordWasNotKept } from '../../../shared/sdkConstants';
import type { NewAction } from '../../types';
import { payloadValues } from '../actionHandler';

function withoutKeys<Action extends Pick<NewAction, 'payload'>>(action: Action, keys: string[]): Action {
  // payloads that are texts, lists or files contain no named values
  if (!isPlainObject(action.payload)) return action;
  const payload = payloadValues(action);
  const hasOwn = keys.some((key) => key in payload);
  const inner = isPlainObject(payload.providerData) ? (payload.providerData as object) : {};
  const hasInner = 'password' in inner;
  if (!hasOwn && !hasInner) return action;
  const remaining = omit(payload, keys);
  return { ...action, payload: hasInner ? { ...remaining, providerData: omit(inner, 'password') } : remaining };
}

/** Returns the action without passwords, as it may be stored. */
export const withoutPasswords = <Action extends Pick<NewAction, 'payload'>>(action: Action): Action => withoutKeys(action, ['password']);

/** Returns the action as it may be logged, also without keys of external services. */
export const printable = <Action extends Pick<NewAction, 'payload'>>(action: Action): Action =>
  withoutKeys(action, ['password', 'trello_token', 'token']);

/**
 * Passwords are not stored, so they are lost after a restart. Without its password, the link would be open to everybody. The user has
 * to set it up again.
 */
export function assertHasItsPassword(request: NewAction): void {
  const { provider, providerData } = payloadValues(request) as { provider?: string; providerData?: { password?: string } };
  if (request.action !== 'CREATE_LIST_ACCESS' || provider !== accessProviders.PASSWORD || providerData?.password) return;
  throw passwordWasNotKept;
}
