/*
 * Runs makeTitles against a small fake title service and checks which title remains when details
 * overlap or the page changes.
 */
import { expect, test } from 'vitest';
import { makeTitles } from './titles';

test('the title is that of the newest details, and that of the page once all are closed', () => {
  const service: any = {
    currentTitle: 'List',
    setTitle: (...parts: string[]) => Object.assign(service, { currentTitle: parts.join(' | ') }),
  };
  const open = makeTitles(service);
  const first = open();
  first.show('A', 'List');
  // the next entry opens while the first one is still closing
  const second = open();
  second.show('B', 'List');
  // The current title is "B | List" by now, so ending the first details changes nothing.
  first.end();
  expect(service.currentTitle).toBe('B | List');
  second.end();
  expect(service.currentTitle).toBe('List');

  const third = open();
  third.show('C', 'List');
  service.setTitle('Home');
  third.end();
  expect(service.currentTitle).toBe('Home');
});
