import { expect, it } from 'vitest';
import { tavrinSDKConstants } from '../../shared/sdkConstants';
import { makeResources } from '../runtime/state/resourceHandlers';
import { makeActionHandlers } from './makeActionHandlers';

it('has every action but the end of the two-factor set-up, which is a command', () => {
  const resourceHandlers = makeResources({ emitResourceChanged() {} });
  const names = Object.keys(makeActionHandlers({ resourceHandlers, tavrinFetch: {}, tavrinFetchPreventSockets: {} } as any));
  const { FINISH_2FA_SETUP, ...others } = tavrinSDKConstants.actions;
  expect(names.sort()).toEqual(Object.keys(others).sort());
  expect(names).toHaveLength(154);
});
