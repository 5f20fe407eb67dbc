import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { findFaults } from './check.mjs';

const root = mkdtempSync(join(tmpdir(), 'tavrin-templates-'));
afterAll(() => rmSync(root, { recursive: true }));

const sources = {
  'src/shell/contracts/stateNames.ts': `interface StateNames { index: true }`,
  'src/shared/records.ts': `interface Item { id: number; name: string; length: number; first: Item; getValue(): Item }`,
  'src/ui/screen.ts': `module('a').component('myScreen', { templateUrl: '/templates/screen', controller($scope) {
    const forgotten$ = make();
    expose($scope, { items$, save() {} });
  } });`,
  'src/ui/row.ts': `module('a').component('myRow', { transclude: { title: '?myRowTitle' }, controller($scope, $attrs) {
    const { onPick } = tavgularComponentBindings<Bindings>($scope, $attrs, { item$: '$', label: '@', onPick: '&' });
    onPick({ picked: 1 });
  } }).directive('tavRepeat', make).directive('tavIf', make);`,
};

test.each([
  [
    `<my-row tav-repeat="item$ in items$" item="item$" label="free text" on-pick="save({ key: picked.id })"><my-row-title></my-row-title></my-row>`,
    null,
  ],
  [`<!-- scope: outer --><p>{{ outer | filter: 'a b' }}</p>`, null],
  [`<p ng-if="items$.getValue().length" ng-click="save(items$, (1))" ng-class="{ b: items$.getValue() }" tav-if="items$"></p>`, null],
  [`<p ng-if="items$"></p>`, '"items$" is an observable'],
  [`<p ng-class="{ b: save(items$) && !items$.length }"></p>`, '"items$" is an observable'],
  [`<p>{{ items$ }}</p>`, '"items$" is an observable'],
  [`<p tav-if="!items$.getValue()"></p>`, '"tav-if" reads observables itself'],
  [`<my-rwo></my-rwo>`, 'no component is registered for <my-rwo>'],
  [`<my-row itme="items$"></my-row>`, 'nothing reads the attribute "itme"'],
  [`<b ng-clik="save()"></b>`, 'nothing reads the attribute "ng-clik"'],
  [`<b ng-click="svae()"></b>`, '"svae" is not on the scope'],
  [`<my-row item="forgotten$"></my-row>`, '"forgotten$" is not on the scope'],
  [`<b tav-repeat="entry$ in items$"></b>{{ entry$.getValue().name }}`, '"entry$" is not on the scope'],
  [`<p tav-if="items$ && items$.first.nmae"></p>`, 'no code has a member "nmae"'],
  [`<a ui-sref="indx({ a: 1 })"></a>`, '"indx" is not a state'],
])('template check: %s', (html, fault) => {
  for (const [name, text] of Object.entries({ ...sources, 'templates/screen.html': html })) {
    mkdirSync(dirname(join(root, name)), { recursive: true });
    writeFileSync(join(root, name), text);
  }
  const faults = findFaults(root).filter((message) => message.startsWith('templates/'));
  expect(faults).toEqual(fault ? [expect.stringContaining(`templates/screen.html:1: ${fault}`)] : []);
});
