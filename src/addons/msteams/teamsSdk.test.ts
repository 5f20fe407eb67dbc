import { expect, test } from 'vitest';
import { getScriptAttributes } from './teamsSdk';

test('the SDK is loaded from another origin only with a known version and a matching hash', () => {
  const url = (version: string) => `https://cdn.example.com/teams-js/${version}/js/sdk.min.js`;
  expect(getScriptAttributes('/stand-ins/teams/sdk.js', '')).toEqual({});
  expect(getScriptAttributes(url('2.8.0'), 'sha384-abc')).toEqual({ integrity: 'sha384-abc', crossorigin: 'anonymous' });
  expect(() => getScriptAttributes(url('2.8.0'), '')).toThrow('integrity');
  expect(() => getScriptAttributes(url('12.8.0'), 'sha384-abc')).toThrow('2.8.0');
});
