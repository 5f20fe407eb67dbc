/*
 * Compares the names of the built handlers with the action constants, so a constant without a
 * handler fails.
 */
import { expect, it } from 'vitest';
import { tavrinSDKConstants } from '../../shared/sdkConstants';
import { makeResources } from '../runtime/state/resourceHandlers';
import { makeActionHandlers } from './makeActionHandlers';

it('contains all actions except the last step of setting up two-factor authentication, which is a command', () => {
  const resourceHandlers = makeResources({ emitResourceChanged() {} });
  // Empty clients are enough here, because they are wrapped with a key only when a save runs.
  const names = Object.keys(makeActionHandlers({ resourceHandlers, tavrinFetch: {}, tavrinFetchPreventSockets: {} } as any));
  const { FINISH_2FA_SETUP, ...others } = tavrinSDKConstants.actions;
  expect(names.sort()).toEqual(Object.keys(others).sort());
  expect(names).toHaveLength(155);
});
