import { expect, test } from 'vitest';
import { TavrinErrorCodes } from '../errorCodes';
import { describedError, describeError } from './errorOf';

test('describes errors of the server and of the SDK, and leaves out what is only for developers', () => {
  const error = { ...TavrinErrorCodes.NOT_FOUND, message: 'No list 7.' };
  expect(describeError(error)).toBe(error.description);
  expect(describeError({ status: 404, data: { error } })).toBe(error.description);
  expect(describeError({ code: 'C2', message: 'Only a message.' })).toBe('Only a message.');
  expect(describeError(describedError('Please choose another file.'))).toBe('Please choose another file.');
  for (const other of [
    new TypeError('x is undefined'),
    new DOMException('Aborted', 'AbortError'),
    { status: -1, data: null },
    'no',
    undefined,
  ])
    expect(describeError(other)).toBeUndefined();
});
