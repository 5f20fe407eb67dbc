import { isPlainObject, omit } from 'lodash-es';
import { accessProviders } from '../../../shared/constants/access';
import { passwordWasNotKept } from '../../../shared/sdkConstants';
import type { NewAction } from '../../types';

function withoutKeys<Action extends Pick<NewAction, 'payload'>>(action: Action, keys: string[]): Action {
  const { payload } = action;
  // payloads that are texts, lists or files stay what they are
  if (!isPlainObject(payload)) return action;
  const hasOwn = keys.some((key) => key in payload);
  const hasInner = isPlainObject(payload.providerData) && 'password' in payload.providerData;
  if (!hasOwn && !hasInner) return action;
  const remaining = omit(payload, keys);
  return { ...action, payload: hasInner ? { ...remaining, providerData: omit(payload.providerData, 'password') } : remaining };
}

/** The action as it may be stored. */
export const withoutPasswords = <Action extends Pick<NewAction, 'payload'>>(action: Action): Action => withoutKeys(action, ['password']);

/** The action as it may be printed: without the keys to other services as well. */
export const printable = <Action extends Pick<NewAction, 'payload'>>(action: Action): Action =>
  withoutKeys(action, ['password', 'trello_token', 'token']);

/** A restart loses the password, and without one the server would let everybody in. The user has to set it up again. */
export function assertHasItsPassword({ action, payload }: NewAction): void {
  if (action !== 'CREATE_LIST_ACCESS' || payload?.provider !== accessProviders.PASSWORD || payload.providerData?.password) return;
  throw passwordWasNotKept;
}
