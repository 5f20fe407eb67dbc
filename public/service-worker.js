// Keeps the client's files, so that it opens at once and without a connection. The build puts the files and their version into this line.
const build = { version: 'development', files: [] };

const cacheName = `tavrin-client-${build.version}`;
/** What the service answers by itself: none of it is a file of the client. */
const isAnswer = (path) => /^\/(api|test|alive|about-us|mails|webhook-deliveries|trello|stand-ins)(\/|$)/.test(path);
/** Every address without an ending shows the client. Other products show it in a frame, which needs a page of its own. */
const isClientPage = ({ mode }, path) => mode === 'navigate' && !path.includes('.') && !path.startsWith('/msteams/');

/** A few at a time: the page that is in use needs the connection too. */
async function keepFiles() {
  const cache = await caches.open(cacheName);
  const files = build.files.values();
  const keepNext = async () => {
    for (const file of files) await cache.add(new Request(file, { priority: 'low' }));
  };
  await Promise.all([keepNext(), keepNext()]);
}

self.addEventListener('install', (event) => {
  event.waitUntil(keepFiles());
  self.skipWaiting();
});

self.addEventListener('activate', (event) => {
  // a tab that is still open loads its next files from the version before: that one stays until the next update
  const outdated = async () => (await caches.keys()).filter((name) => name.startsWith('tavrin-client-')).slice(0, -2);
  event.waitUntil(outdated().then((names) => Promise.all(names.map((name) => caches.delete(name)))));
});

/** The files of one version belong together. When there is a newer one, the browser brings it with a new service worker. */
async function load(request) {
  const path = new URL(request.url).pathname;
  const wanted = isClientPage(request, path) ? '/' : request;
  const cache = await caches.open(cacheName);
  const kept = await cache.match(wanted, { ignoreSearch: true });
  if (kept) return kept;
  const former = await caches.match(request.mode === 'navigate' ? '/' : request, { ignoreSearch: true });
  // names under /assets hold a hash of what is in the file
  if (former && path.startsWith('/assets/')) return former;
  return fetch(request).catch((error) => {
    if (former) return former;
    throw error;
  });
}

self.addEventListener('fetch', (event) => {
  const { request } = event;
  const url = new URL(request.url);
  if (request.method === 'GET' && url.origin === self.location.origin && !isAnswer(url.pathname)) event.respondWith(load(request));
});
