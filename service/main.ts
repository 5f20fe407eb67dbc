import { readFileSync } from 'node:fs';
import { createServer } from 'node:http';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { readClientFiles } from './http/clientFiles';
import { makeService } from './service';

// the built server lies beside the built client
const client = join(dirname(fileURLToPath(import.meta.url)), '../client');

// read once, like the files: those of the next build would not fit
const page = readFileSync(join(client, 'index.html'), 'utf8');

const service = makeService({
  folder: process.env.TAVRIN_DATA ?? '.data',
  clientFile: readClientFiles(client),
  indexHtml: () => page,
  withTestSwitches: process.env.TAVRIN_TEST_SWITCHES === 'true',
});

// after a long import, the default of five seconds would close idle sockets on which a request is already waiting
const server = createServer({ maxHeaderSize: 128 * 1024, keepAliveTimeout: 120_000 }, service.handle);
server.on('upgrade', service.upgrade);
server.on('error', (error: NodeJS.ErrnoException) => {
  console.error(error.code === 'EADDRINUSE' ? `Port ${process.env.PORT ?? 4300} is taken: name another one in PORT.` : error.message);
  process.exit(1);
});
// listen on localhost only: the page of sent mails contains links that sign people in
server.listen(Number(process.env.PORT ?? 4300), 'localhost', () => {
  const address = server.address();
  const url = `http://localhost:${typeof address === 'object' && address?.port}`;
  // scripts read the first line
  console.log(url);
  console.log(`No mail leaves this machine. Read what would be sent at ${url}/mails`);
});

for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.once(signal, () => {
    service.close();
    process.exit(0);
  });
}
