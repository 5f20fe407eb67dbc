import { existsSync, readFileSync } from 'node:fs';
import { createServer } from 'node:http';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { explainStartError, lockFolder } from './db/dataFolder';
import { readClientFiles } from './http/clientFiles';
import { makeService } from './service';

// the built server lies beside the built client
const client = join(dirname(fileURLToPath(import.meta.url)), '../client');

const clientFile = readClientFiles(client);
const indexFile = join(client, 'index.html');
// read once, like the files: those of the next build would not fit; the API also works without a client
const page = existsSync(indexFile) ? readFileSync(indexFile, 'utf8') : undefined;
const folder = process.env.TAVRIN_DATA ?? '.data';
/** Known once the server listens. */
let url = '';

for (const name of ['log', 'warn', 'error'] as const) {
  const print = console[name];
  console[name] = (...values: unknown[]) => print(new Date().toISOString(), ...values);
}

function start() {
  try {
    // before the database is opened, which already writes to it
    lockFolder(folder);
    return makeService({
      folder,
      origin: () => url,
      clientFile,
      ...(page !== undefined && { indexHtml: () => page }),
      withTestSwitches: process.env.TAVRIN_TEST_SWITCHES === 'true',
    });
  } catch (error) {
    const reason = explainStartError(error, folder);
    if (!reason) throw error;
    console.error(reason);
    process.exit(1);
  }
}

const service = start();

// after a long import, the default of five seconds would close idle sockets on which a request is already waiting
const server = createServer({ maxHeaderSize: 128 * 1024, keepAliveTimeout: 120_000 }, service.handle);
server.on('upgrade', service.upgrade);
server.on('error', (error: NodeJS.ErrnoException) => {
  service.close();
  console.error(error.code === 'EADDRINUSE' ? `Port ${process.env.PORT ?? 4300} is taken. Choose another one with PORT.` : error.message);
  process.exit(1);
});
// listen on localhost only: the page of sent mails contains links that sign people in
server.listen(Number(process.env.PORT ?? 4300), 'localhost', () => {
  const address = server.address();
  url = `http://localhost:${typeof address === 'object' && address?.port}`;
  // scripts read the first line, which is the URL alone
  process.stdout.write(`${url}\n`);
  console.log(`No mail leaves this machine. Read what would be sent at ${url}/mails`);
});

// SIGHUP: the terminal was closed
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
  process.once(signal, () => {
    service.close();
    process.exit(0);
  });
}
