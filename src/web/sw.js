/** Lets the installed web app start without a network. The network comes first, so a new version shows at once. */
const CACHE = 'page-files';
const NAMES = ['./', 'app.js', 'styles.css', 'zodaz-seed-db.js', 'zodaz-boq-studio.js'];
const FILES = NAMES.map((file) => new URL(file, self.location).href);

self.addEventListener('install', (event) => {
  self.skipWaiting();
  event.waitUntil(
    caches.open(CACHE).then((cache) => Promise.allSettled(FILES.map((file) => cache.add(file)))),
  );
});

async function networkFirst(request, key) {
  const cache = await caches.open(CACHE);
  try {
    const response = await fetch(request);
    // A copy of the body alone: the response's address may be an invitation with its passcode.
    if (response.ok) void cache.put(key, new Response(response.clone().body, response));
    return response;
  } catch (error) {
    const cached = await cache.match(key);
    if (!cached) throw error;
    return cached;
  }
}

self.addEventListener('fetch', (event) => {
  const key = event.request.url.replace(/(index\.html)?([?#].*)?$/, '');
  if (event.request.method === 'GET' && FILES.includes(key))
    event.respondWith(networkFirst(event.request, key));
});
