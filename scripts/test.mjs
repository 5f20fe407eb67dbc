// `npm test` runs all checks and tests, from types to journeys. The last line contains the number of tests.
import { spawn } from 'node:child_process';
import { existsSync, mkdirSync, readFileSync, rmSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { ensureChromium } from './chromium.mjs';
import { install } from './install.mjs';
import { readJourneyReport, readUnitReport } from './testReports.mjs';

process.chdir(fileURLToPath(new URL('..', import.meta.url)));

/** A process without output for this long is considered stuck. */
const SILENCE = 5 * 60_000;

/** Runs a command and prints its output when it ends. Resolves with whether it succeeded. */
function run(title, command, args) {
  const started = Date.now();
  return new Promise((resolve) => {
    const child = spawn(command, args, { stdio: ['ignore', 'pipe', 'pipe'], env: process.env });
    let output = '';
    const giveUp = () => {
      output += `\n${title}: ended after ${SILENCE / 60_000} minutes of silence.\n`;
      child.kill();
      // child browsers may keep the output open
      setTimeout(() => {
        child.kill('SIGKILL');
        child.stdout.destroy();
        child.stderr.destroy();
      }, 10_000).unref();
    };
    let silence = setTimeout(giveUp, SILENCE);
    const hear = (data) => {
      output += data;
      clearTimeout(silence);
      silence = setTimeout(giveUp, SILENCE);
    };
    child.stdout.on('data', hear);
    child.stderr.on('data', hear);
    child.on('close', (code) => {
      clearTimeout(silence);
      console.log(`${code === 0 ? '✓' : '✗'} ${title} (${((Date.now() - started) / 1000).toFixed(1)} s)`);
      if (code !== 0) console.log(output);
      resolve(code === 0);
    });
  });
}

const bin = (name) => `node_modules/.bin/${name}`;
const reports = '.cache/reports';

// let a complete run use the whole machine
process.env.CI ??= 'true';
await install();
process.env.CHROMIUM = ensureChromium();
rmSync(reports, { recursive: true, force: true });
mkdirSync(reports, { recursive: true });

const counted = { passed: 0, failed: 0, retried: [] };
function readReport(file, read) {
  if (!existsSync(file)) return;
  const { passed, failed, retried } = read(JSON.parse(readFileSync(file, 'utf8')), `${process.cwd()}/`);
  counted.passed += passed;
  counted.failed += failed;
  counted.retried.push(...retried);
}

const checks = await Promise.all([
  run('types', bin('tsc'), ['--noEmit']),
  run('lint', bin('biome'), ['check', '--diagnostic-level=error', '.']),
  run('texts, modules, borders', process.execPath, ['scripts/check.mjs']),
  run('build', process.execPath, ['scripts/build.mjs']).then(
    (isBuilt) => isBuilt && run('size of the first screen', process.execPath, ['scripts/checkSize.mjs']),
  ),
]);

const unitTests = await run('tests in Node and in the page', bin('vitest'), [
  'run',
  '--reporter=default',
  '--reporter=json',
  `--outputFile.json=${reports}/unit.json`,
]);
readReport(`${reports}/unit.json`, readUnitReport);

process.env.PLAYWRIGHT_JSON_OUTPUT_NAME = `${reports}/journeys.json`;
const journeys = await run('journeys', bin('playwright'), ['test', '--reporter=list,json']);
readReport(`${reports}/journeys.json`, readJourneyReport);

// the first lines of an error name the element that a journey was waiting for
const shorten = (reason) => reason.trim().split('\n', 6).join('\n    ');
for (const { name, reason } of counted.retried) console.log(`! passed only when retried: ${name}\n    ${shorten(reason)}`);

const hasFailed = ![...checks, unitTests, journeys].every(Boolean);
// count a check that fails without a failing test as one failure
if (hasFailed && counted.failed === 0) counted.failed = 1;
console.log(`${counted.passed} passed, ${counted.failed} failed`);
process.exit(hasFailed ? 1 : 0);
