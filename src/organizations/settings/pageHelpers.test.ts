import { expect, test } from 'vitest';
import { ObservableValue } from '../../binding/observableValue';
import { testInjector } from '../../framework/testing';
import { makeDraft } from './pageHelpers';

test('a colleague who changes the same setting does not replace what the user has typed', () => {
  const scope = testInjector({ modules: [] }).get('$rootScope').$new();
  const addresses$ = ObservableValue(['10.0.0.1', '10.0.0.2']);
  const draft$ = makeDraft(scope, addresses$);
  draft$.setValue(['10.0.0.1', '10.0.0.2', '10.0.0.3']);
  addresses$.setValue(['10.0.0.2', '10.0.0.4']);
  expect(draft$.getValue()).toEqual(['10.0.0.2', '10.0.0.3', '10.0.0.4']);
});
