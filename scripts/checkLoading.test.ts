/*
 * Tests the loading check on small projects in temporary folders. Each case changes a project
 * without faults in a few files, so that the expected messages come from that change alone. The
 * last test looks at the load graph beneath the check: which files a lazy folder brings along.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join, relative } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { findLoadingFaults } from './checkLoading.mjs';
import { filesOfLazyModule, withNeededDialogs } from './loadGraph.mjs';

/**
 * Every file here is reached from main.ts. Its globs find shell/index.ts and board/lazyModule.ts,
 * and the latter brings in view.ts from its folder. That file imports page.html and names
 * view.html, which includes card.html. Leaving out one link makes other cases fail too.
 */
const sound = {
  'src/main.ts': `import.meta.glob(['./*/index.ts', '/src/**/lazyModule.ts'], { eager: true });`,
  'src/shell/index.ts': `import.meta.glob(['./*.ts', './router/*.ts', '!./*.dialogs.ts'], { eager: true });`,
  'src/shell/router/states.ts': `screen('/templates/board/page');`,
  'src/board/lazyModule.ts': `export default { name: 'board' };`,
  'src/board/view.ts': `import '/templates/board/page.html';\nlazyModule('board').component('view', { templateUrl: '/templates/board/view' });`,
  'templates/board/page.html': '',
  'templates/board/view.html': `<i ng-include="'/templates/board/card'"></i>`,
  'templates/board/card.html': '',
};

/**
 * Lays `files` over the sound project: a text adds or replaces a file, and null leaves out a sound
 * one. It has to be called while a test runs, because onTestFinished registers the removal of the
 * folder there.
 */
function makeProject(files: Record<string, string | null>) {
  const root = mkdtempSync(join(tmpdir(), 'tavrin-loading-'));
  onTestFinished(() => rmSync(root, { recursive: true }));
  for (const [name, text] of Object.entries({ ...sound, ...files })) {
    if (text === null) continue;
    mkdirSync(dirname(join(root, name)), { recursive: true });
    writeFileSync(join(root, name), text);
  }
  return root;
}

// Each row holds the end of the test's title, the changes to the sound project, and a part of each
// expected message. In the last row, "Late" is registered in a file that only a dynamic import
// reaches, so it comes later. "Known" does too, but early.ts lists it. The controller in b.ts may
// inject "Late" because it also takes $dialog and so runs after the second part has loaded, while
// the component's controller in a.ts may not.
test.each<[string, Record<string, string | null>, string[]]>([
  ['nothing', {}, []],
  [
    'a misspelt key',
    { 'src/shell/a.ts': `\nf('/templates/board/veiw');` },
    ['src/shell/a.ts:2: the template "/templates/board/veiw" has no'],
  ],
  ['a misspelt key in a template', { 'templates/board/card.html': null }, ['templates/board/view.html:1: the template']],
  ['a computed key', { 'src/shell/a.ts': 'f(`/templates/board/${name}`);' }, ['src/shell/a.ts:1: write the template key']],
  [
    'a template that only the router names',
    { 'src/shell/router/more.ts': `screen('/templates/lost');`, 'templates/lost.html': '' },
    ['templates/lost.html: nothing loads'],
  ],
  ['a folder without a glue file', { 'src/shell/new/a.ts': `module('kelbro').factory('A');` }, ['src/shell/new/a.ts: nothing loads']],
  [
    'a lazy folder without a glue file',
    { 'src/tree/a.ts': `lazyModule('tree').factory('A');` },
    ['src/tree/a.ts:1: "tree" needs a lazyModule.ts', 'src/tree/a.ts: nothing loads'],
  ],
  ['a registration on another module', { 'src/board/a.ts': `module('kelbro').factory('A');` }, ['src/board/a.ts:1: this file loads with']],
  [
    'a service of the second part that the first one injects',
    {
      'src/shell/early.ts': `export default {\n  Known: () => ({}),\n};`,
      'src/shell/a.ts': `import './early';\nmodule('a').factory('A', inject(['Known', 'Late'], make)).component('b', {\n controller: inject(['Late']) });`,
      'src/shell/b.ts': `open({ controller: inject(['$dialog', 'Late'], make) });\nimport('./more/c');`,
      'src/shell/more/c.ts': `module('a').factory('Late', make).factory('Known', make);`,
    },
    ['src/shell/a.ts:2: "Late" is loaded later', 'src/shell/a.ts:3: "Late" is loaded later'],
  ],
])('the loading check finds %s', (_, files, faults) => {
  // The number and order of the messages must match, but each one only needs to contain its part.
  expect(findLoadingFaults(makeProject(files))).toEqual(faults.map((fault) => expect.stringContaining(fault)));
});

test('a lazy folder loads its files together with the dialogs that they need, and the rest on demand', () => {
  const dialog = (registration: string) => `lazyModule('tavrin.dialogs').${registration};`;
  // Three dialogs differ in how the folder refers to them: one is injected, one is drawn as an
  // element in a template, and one is only named in a call. The last is left to load on demand,
  // like pdf.ts behind its dynamic import. The settings folder has its own lazyModule.ts and stays
  // out.
  const root = makeProject({
    'src/board/cards/card.ts': `lazyModule('board').factory('Card', inject(['Injected'], () => [import('./pdf'), open('Opened')]));`,
    'src/board/cards/pdf.ts': `import 'jspdf';`,
    'src/board/settings/lazyModule.ts': `export default { name: 'board.settings' };`,
    'templates/board/card.html': '<drawn-row></drawn-row>',
    'src/shell/injected.dialogs.ts': dialog(`factory('Injected')`),
    'src/shell/drawn.dialogs.ts': dialog(`component('drawnRow')`),
    'src/shell/opened.dialogs.ts': dialog(`factory('Opened')`),
  });
  const files = withNeededDialogs(root, filesOfLazyModule(root, join(root, 'src/board/lazyModule.ts')));
  expect(files.map((file) => relative(root, file))).toEqual([
    'src/board/cards/card.ts',
    'src/board/view.ts',
    'src/shell/injected.dialogs.ts',
    'src/shell/drawn.dialogs.ts',
  ]);
});
