import { expect, test } from 'vitest';
import { ObservableValue } from '../../binding/observableValue';
import { editableName } from '../../binding/texts/editableText';
import { testInjector } from '../../framework/testing';
import { makeDraft } from './pageHelpers';

test('a colleague who changes the same setting does not replace what the user has typed', () => {
  const scope = testInjector({ modules: [] }).get('$rootScope').$new();
  const [group$, addresses$] = [ObservableValue({ name: 'Harbour' }), ObservableValue(['10.0.0.1', '10.0.0.2'])];
  const saved: object[] = [];
  const name = editableName(scope, group$, async (changes) => saved.push(changes));
  name.text$.setValue('Harbour Works ');
  group$.setValue({ name: 'Wharf' });
  name.commit();
  expect(saved.splice(0)).toEqual([{ name: 'Harbour Works' }]);

  // typed back to what it was before the colleague's change
  group$.setValue({ name: 'Docks' });
  name.text$.setValue('Docks 2');
  group$.setValue({ name: 'Quay' });
  for (const text of ['Docks', ' ', 'Quay ']) {
    name.text$.setValue(text);
    name.commit();
    expect(name.text$.getValue()).toBe('Quay');
  }
  expect(saved).toEqual([]);

  const draft$ = makeDraft(scope, addresses$);
  draft$.setValue(['10.0.0.1', '10.0.0.2', '10.0.0.3']);
  addresses$.setValue(['10.0.0.2', '10.0.0.4']);
  expect(draft$.getValue()).toEqual(['10.0.0.2', '10.0.0.3', '10.0.0.4']);
});
