// Finds promises that nobody handles. The linter knows the types of a single file only, and not those of injected services. So the compiler
// checks a copy of the page's code, in which each call that is a statement of its own is the parameter of a function that takes no promise.
import { spawn } from 'node:child_process';
import { existsSync, mkdirSync, readFileSync, rmSync, statSync, utimesSync, writeFileSync } from 'node:fs';
import { dirname, join, relative } from 'node:path';
import { fileURLToPath } from 'node:url';
import { parseSync } from 'vite';
import { filesBelow, isSource } from './loadGraph.mjs';
import { walk } from './sourceIndex.mjs';

const SCRIPT = fileURLToPath(import.meta.url);
const COMPILER = join(dirname(SCRIPT), '../node_modules/.bin/tsc');

/** The router reports its own failures. */
const DECLARATION = `declare function __statement<Value>(
  value: Value extends { transition: object } ? Value : Value extends PromiseLike<unknown> ? ['unhandled'] : Value,
): void;
`;

/** Whether the failure of a call is handled. Timers report errors themselves, and animations have none. */
function isHandled(node) {
  if (node.type === 'ChainExpression') return isHandled(node.expression);
  if (node.type !== 'CallExpression') return false;
  const { callee, arguments: parameters } = node;
  const name = callee.property?.name;
  if (name === 'finally') return isHandled(callee.object);
  if (callee.name === '$timeout' || callee.object?.name === '$animate') return true;
  return name === 'catch' || (name === 'then' && parameters.length > 1);
}

function wrapStatements(file, text) {
  const marks = [];
  walk(parseSync(file, text).program, ({ type, expression }) => {
    const isCall = type === 'ExpressionStatement' && /^(Call|Chain|Logical|Conditional)Expression$/.test(expression.type);
    if (isCall && !isHandled(expression)) marks.push([expression.start, '__statement('], [expression.end, ')']);
  });
  let [copy, position] = ['', 0];
  for (const [index, mark] of marks.sort(([one], [other]) => one - other)) {
    copy += text.slice(position, index) + mark;
    position = index;
  }
  return copy + text.slice(position);
}

/**
 * Brings the copy up to date, and returns whether it has changed. Only changed files are written, so that the compiler checks nothing else
 * again.
 */
function writeCopy(root, folder) {
  const config = join(folder, 'tsconfig.json');
  if (existsSync(config) && statSync(config).mtimeMs < statSync(SCRIPT).mtimeMs) rmSync(folder, { recursive: true });
  const files = filesBelow(join(root, 'src')).filter((file) => isSource(file) || file.endsWith('.d.ts'));
  const copies = new Set(files.map((file) => join(folder, relative(root, file))));
  const removed = filesBelow(join(folder, 'src')).filter((file) => !copies.has(file));
  for (const file of removed) rmSync(file);

  let hasChanged = removed.length > 0;
  for (const file of files) {
    const copy = join(folder, relative(root, file));
    const { mtime } = statSync(file);
    if (existsSync(copy) && Math.round(statSync(copy).mtimeMs) === mtime.getTime()) continue;
    const text = readFileSync(file, 'utf8');
    mkdirSync(dirname(copy), { recursive: true });
    writeFileSync(copy, file.endsWith('.d.ts') ? text : wrapStatements(file, text));
    utimesSync(copy, mtime, mtime);
    hasChanged = true;
  }
  mkdirSync(folder, { recursive: true });
  const { compilerOptions } = JSON.parse(readFileSync(join(root, 'tsconfig.json'), 'utf8'));
  // imports of files outside `src` are resolved in the project
  const options = { ...compilerOptions, rootDirs: ['.', relative(folder, root)], tsBuildInfoFile: 'types.tsbuildinfo' };
  writeFileSync(join(folder, 'statement.d.ts'), DECLARATION);
  writeFileSync(config, JSON.stringify({ compilerOptions: options, include: ['src', 'statement.d.ts'] }));
  return hasChanged;
}

function compile(folder) {
  return new Promise((resolve, reject) => {
    const compiler = spawn(COMPILER, ['--pretty', 'false'], { cwd: folder, stdio: ['ignore', 'pipe', 'inherit'] });
    let output = '';
    compiler.stdout.on('data', (data) => {
      output += data;
    });
    compiler.on('error', reject);
    compiler.on('close', (code) => {
      // errors in the code itself have a place, and `npm run types` reports them
      if (code === null || /^error /m.test(output)) reject(new Error(`The check for promises did not run. ${output}`));
      else resolve(output);
    });
  });
}

/** Returns the faults. The compiler runs in a process of its own, beside the other checks. */
export async function findPromiseFaults(root) {
  // the development server does not watch this folder
  const folder = join(root, '.cache/vite/promises');
  const report = join(folder, 'report.txt');
  const former = existsSync(report) ? readFileSync(report, 'utf8') : null;
  // if this run is ended, the next one must not rely on the former report
  rmSync(report, { force: true });
  const output = writeCopy(root, folder) || former === null ? await compile(folder) : former;
  writeFileSync(report, output);
  const found = output.matchAll(/^(\S+?)\((\d+),\d+\): error .*parameter of type '\["unhandled"\]/gm);
  return [...found].map(([, file, line]) => `${file}:${line}: nobody handles this promise. Await it, catch its failure, or write "void".`);
}
