import { expect, test } from 'vitest';
import '../binding/testing/all';
import { ObservableValue } from '../binding/observableValue';
import { module } from '../framework/modules';
import { draw, testInjector } from '../framework/testing';
import '../shell/apps/dynamicComponent';
import './activityElements';

for (const name of ['tavrinActivityComment', 'tavrinSystemActivity']) module('kelbro.activity').component(name, {});

const injector = testInjector({
  modules: ['tavgular', 'kelbro.ui.controls', 'kelbro.utils', 'kelbro.activity', 'tavrin.apps'],
  provide: {
    appConfig: { getComponent: (name: string) => name },
  },
});

test('an activity is rendered by the component for its type, with the inputs of its renderer', () => {
  const mine$ = ObservableValue({ type: 7 });
  const markup = '<div><div tavrin-ui-activity activity="mine$" chat-input-logic="logic" dialog-container-key="\'key\'"></div></div>';
  const page = draw(injector, markup, { mine$, activity$: ObservableValue({ type: 1 }), logic: { name: 'input' } });
  const drawn = () => page.element.find('[tavrin-ui-activity]').children();

  expect(drawn().get(0)!.localName).toBe('tavrin-activity-comment');
  expect(drawn().attr('show-full-activity')).toBeUndefined();
  const given = drawn().scope() as any;
  expect([given.activity$.getValue(), given.chatInputLogic, given.dialogContainerKey]).toEqual([{ type: 7 }, { name: 'input' }, 'key']);
  mine$.setValue({ type: 1 });
  page.digest();
  expect(drawn().get(0)!.localName).toBe('tavrin-system-activity');
  page.release();
});
