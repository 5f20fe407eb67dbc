/*
 * Writes a small project into a temporary folder, runs findFaults over it once, and compares the
 * complete list of messages. The project mixes planted faults with similar code that has to stay
 * unreported, so the one comparison covers both missed faults and false alarms.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { findFaults } from './check.mjs';

const root = mkdtempSync(join(tmpdir(), 'tavrin-check-'));
afterAll(() => rmSync(root, { recursive: true }));

test('reports faults that the compiler cannot find, with their files', () => {
  // Some entries are here because they must yield no message. "ROLES.OWNER" counts as used only
  // through the computed `ROLES.${name}`, "NOT.A_TEXT" stands in a comment, and the type import
  // from shell/contracts is allowed where the import of shell/lazy/main is not. "TWICE.HERE" is
  // used in built.ts, so it is reported as a duplicate but not as unused. The \n marks set the
  // reported lines: the import in page.ts that spans three lines is reported at 3, where its path
  // stands.
  const files = {
    'localization/en/a.json': '{ "LISTS.NAME": "Name", "TWICE.HERE": "x" }',
    'localization/en/b.json': '{ "TWICE.HERE": "y", "ROLES.OWNER": "Owner", "LEFT.OVER": "z" }',
    'localization/en/refusals.json': '{ "ERRORS.FULL": "Full" }',
    'src/shared/errorCodes.ts': `const table = {\n  FULL: { code: 'C1', nameTranslateId: 'ERRORS.FULL' },\n  GONE: { code: 'C1' } };`,
    'templates/a/screen.html': `<b>{{ 'LISTS.NAME' | translate }}{{ 'LISTS.MISSING' | translate }}</b>`,
    'src/shell/lazy/main.ts': `export default { name: 'tavrin.a' } satisfies LazyModule;`,
    'src/ui/lazy/main.ts': `export default { name: 'tavrin.a' } satisfies LazyModule;\nimport '../../shell/lazy/main';\nimport type { X } from '../../shell/contracts';`,
    'src/views/board/lazyModule.ts': `export default { name: 'tavrin.board', viewTypes: ['KANBAN'] } satisfies LazyModule;`,
    'src/views/board/cards/card.ts': `import { drag } from '../drag';\nimport { page } from '../../pages/page';`,
    'src/views/pages/page.ts': `import {\n  drag,\n} from '../board/drag';\nconst load = () => import('../board/cards/card');`,
    'src/ui/contracts.ts': `declare module '../framework/injectables' {\n  interface Injectables {\n    Built: Built;\n    Forgotten: Forgotten;\n  }\n}`,
    'src/ui/built.ts': `module('tavrin.ui').factory('Built', make); // 'NOT.A_TEXT' in a comment\nconst role = (name: string) => \`ROLES.\${name}\` + 'TWICE.HERE';`,
    'service/access/store.ts': 'export const endAccess = (id: number) => accesses.remove(id);',
    'service/access/groups.ts': 'const held = accesses.where({ groupId });\nfor (const { id } of held) accesses.remove(id);',
  };
  for (const [name, text] of Object.entries(files)) {
    // writeFileSync does not create folders, and `recursive` also accepts one that an earlier file
    // has already made.
    mkdirSync(dirname(join(root, name)), { recursive: true });
    writeFileSync(join(root, name), text);
  }
  // The order counts too, and an additional message fails the test.
  expect(findFaults(root)).toEqual([
    'localization/en/b.json: the text "TWICE.HERE" stands in localization/en/a.json too.',
    'src/shared/errorCodes.ts:2: "ERRORS.FULL" is in refusals.json, which the page does not load.',
    'templates/a/screen.html:1: "LISTS.MISSING" has no English text.',
    'localization/en/b.json: the text "LEFT.OVER" is used nowhere.',
    'src/shared/errorCodes.ts:3: another error has the code "C1" too.',
    'src/ui/lazy/main.ts:1: the module "tavrin.a" is declared in src/shell/lazy/main.ts too.',
    'src/ui/lazy/main.ts:2: "ui" may not import shell/lazy/main.',
    'src/views/pages/page.ts:3: only the view itself may import views/board/drag. Move what views share.',
    'src/views/pages/page.ts:4: only the view itself may import views/board/cards/card. Move what views share.',
    'service/access/groups.ts:2: only service/access/store.ts writes accesses.',
    'src/ui/contracts.ts:2: "Forgotten" is promised, but not registered.',
  ]);
});
