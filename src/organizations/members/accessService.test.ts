import { expect, test } from 'vitest';
import { testInjector } from '../../framework/testing';
import type { Access } from '../../shared/records';
import './accessService.dialogs';

const user = { userId: 1 } as Access;
const group = { groupId: 1 } as Access;
const everybody = { provider: 'PUBLIC' } as Access;

test.each([
  [[user, user, group, everybody], 'USER_AND_GROUP_COUNT {"users":2,"groups":1}'],
  [[user, everybody], 'USER_COUNT {"users":1}'],
  [[group], 'GROUP_COUNT {"groups":1}'],
  [[everybody], 'NO_ACCESSES'],
])('who has access by %j', (accesses, text) => {
  // Appends the values as JSON, so that each row checks the counts as well as the chosen text id.
  const $translate = { instant: (id: string, values?: object) => (values ? `${id} ${JSON.stringify(values)}` : id) };
  const injector = testInjector({ modules: ['kelbro.access.management'], provide: { $translate } });
  expect(injector.get('AccessService').getSummaryForAccesses(accesses)).toBe(text);
});
