import { createServer } from 'node:http';
import { fileURLToPath } from 'node:url';
import { build } from './build.mjs';
import { install } from './install.mjs';

const port = Number(process.env.PORT ?? 4300);

/** Fails at once, and not only after the build, if the port is taken. */
async function checkPort() {
  const probe = createServer();
  await new Promise((resolve, reject) => probe.once('error', reject).listen(port, 'localhost', resolve));
  await new Promise((resolve) => probe.close(resolve));
}

process.chdir(fileURLToPath(new URL('..', import.meta.url)));
try {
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
