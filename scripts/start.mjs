import { createServer } from 'node:http';
import { fileURLToPath } from 'node:url';
import { build } from './build.mjs';
import { install } from './install.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));
const port = Number(process.env.PORT ?? 4300);

/** The build would read these characters as the beginning of a query or a fragment. */
function checkPath() {
  const [character] = /[#?]/.exec(root) ?? [];
  if (character)
    throw new Error(`The project cannot be built in ${root}, because the path contains "${character}". Rename or move the folder.`);
}

/** Fails at once, and not only after the build, if the port is taken. */
async function checkPort() {
  if (!(port >= 0 && port < 65_536)) throw new Error('PORT must be a number below 65536.');
  const probe = createServer();
  await new Promise((resolve, reject) => probe.once('error', reject).listen(port, 'localhost', resolve));
  await new Promise((resolve) => probe.close(resolve));
}

process.chdir(root);
try {
  checkPath();
  await checkPort();
} catch (error) {
  const isTaken = error.code === 'EADDRINUSE';
  const advice = 'If this server is still running there, stop it first. Otherwise choose another port with PORT.';
  console.error(isTaken ? `Port ${port} is taken. ${advice}` : error.message);
  process.exit(1);
}
await install();
await build();
await import('../dist/service/main.js');
