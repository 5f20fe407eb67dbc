import { expect, test } from 'vitest';
import './emptyLinks';

test('a click inside a link with an empty href does not navigate', () => {
  const link = Object.assign(document.createElement('a'), { href: '', innerHTML: '<b>text</b>' });
  document.body.append(link);
  const click = new MouseEvent('click', { bubbles: true, cancelable: true });
  link.firstChild?.dispatchEvent(click);
  link.remove();
  expect(click.defaultPrevented).toBe(true);
});
