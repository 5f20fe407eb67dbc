import { execFileSync } from 'node:child_process';

export const environment = 'node';

/** Returns the compressed size of the script that the page needs to start, and its largest parts. */
export default () => {
  const lines = execFileSync(process.execPath, ['scripts/startSize.mjs'], { encoding: 'utf8' }).trim().split('\n');
  const sizes = lines.map((line) => line.trim().split(/ (.*)/)).map(([size, name]) => [`${name}, KB`, Number(size)] as const);
  return Object.fromEntries([sizes.at(-1)!, ...sizes.slice(0, 8)]);
};
