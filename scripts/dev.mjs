import { readFileSync } from 'node:fs';
import { createServer as createHttpServer } from 'node:http';
import { fileURLToPath } from 'node:url';
import { install } from './install.mjs';

process.chdir(fileURLToPath(new URL('..', import.meta.url)));
await install();
const { createServer } = await import('vite');

const server = createHttpServer({ maxHeaderSize: 128 * 1024 });
const vite = await createServer({ server: { middlewareMode: { server }, hmr: { server } } });
const urlOfServer = () => `http://localhost:${server.address()?.port}`;
const { ssr } = vite.environments;
const folder = process.env.TAVRIN_DATA ?? '.data';
const { explainStartError, lockFolder } = await ssr.runner.import('/service/db/dataFolder.ts');

/** Loads the current version of the server from its source files. */
async function load() {
  const { makeService } = await ssr.runner.import('/service/service.ts');
  const { runOnServer } = await ssr.runner.import('/src/shared/host.ts');
  runOnServer();
  return makeService({
    folder,
    origin: urlOfServer,
    indexHtml: (path) => vite.transformIndexHtml(path, readFileSync('index.html', 'utf8')),
  });
}

async function start() {
  try {
    lockFolder(folder);
    return await load();
  } catch (error) {
    const reason = explainStartError(error, folder);
    if (!reason) throw error;
    console.error(reason);
    process.exit(1);
  }
}

let service = await start();
let reloading = Promise.resolve();

async function reload(file) {
  ssr.moduleGraph.onFileChange(file);
  ssr.runner.clearCache();
  try {
    const next = await load();
    service.close();
    service = next;
  } catch (error) {
    console.error('The service keeps running as it was:', error);
  }
}

vite.watcher.on('all', (event, file) => {
  const isOfService = /\/(service|src\/shared)\/.*\.ts$/.test(file) && !file.endsWith('.test.ts');
  if (isOfService && event !== 'addDir') reloading = reloading.then(() => reload(file));
});

server.on('request', (request, response) => vite.middlewares(request, response, () => service.handle(request, response)));
server.on('upgrade', (request, socket, head) => {
  // ignore the sockets that Vite uses to reload the page
  if (!request.headers['sec-websocket-protocol']?.startsWith('vite-')) service.upgrade(request, socket, head);
});
server.listen(Number(process.env.PORT ?? 4300), 'localhost', () => console.log(urlOfServer()));
