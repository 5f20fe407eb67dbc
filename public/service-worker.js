// Keeps the client's files, so that it opens without a connection. The build puts the files and their version into this line.
const build = { version: 'development', files: [] };

const cacheName = `tavrin-client-${build.version}`;
/** What the service answers by itself: none of it is a file of the client. */
const isAnswer = (path) => /^\/(api|test|alive|mails|trello)(\/|$)/.test(path);

self.addEventListener('install', (event) => {
  event.waitUntil(caches.open(cacheName).then((cache) => cache.addAll(build.files)));
  self.skipWaiting();
});

self.addEventListener('activate', (event) => {
  // a tab that is still open loads its next files from the version before: that one stays until the next update
  const outdated = async () => (await caches.keys()).filter((name) => name.startsWith('tavrin-client-')).slice(0, -2);
  event.waitUntil(outdated().then((names) => Promise.all(names.map((name) => caches.delete(name)))));
});

async function load(request) {
  const path = new URL(request.url).pathname;
  const kept = await caches.match(request.mode === 'navigate' ? '/' : request, { ignoreSearch: true });
  // names under /assets hold a hash of what is in the file
  if (kept && path.startsWith('/assets/')) return kept;
  return fetch(request).catch((error) => {
    if (kept) return kept;
    throw error;
  });
}

self.addEventListener('fetch', (event) => {
  const { request } = event;
  const url = new URL(request.url);
  if (request.method === 'GET' && url.origin === self.location.origin && !isAnswer(url.pathname)) event.respondWith(load(request));
});
