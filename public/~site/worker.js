// Answers the requests of a page with what the app hands over, piece by piece.
let way;
let ask;
/** What the app has handed over before it was asked for; each file serves one request. */
let ahead = new Map();

const loaderPath = '/~site/';
const isLoader = ({ url }) => new URL(url).pathname.startsWith(loaderPath);

/** After a rest the worker knows nobody: the loader above the page brings it together with the app again. */
const findWay = () =>
  (way ??= new Promise((resolve) => {
    ask = resolve;
    clients
      .matchAll({ includeUncontrolled: true, type: 'window' })
      .then((all) => all.filter(isLoader).forEach((one) => one.postMessage('way?')));
  }));

addEventListener('install', () => skipWaiting());
addEventListener('activate', (event) => event.waitUntil(clients.claim()));
addEventListener('message', ({ data, ports: [port] }) => {
  if (data?.way === undefined) return;
  ahead = new Map(data.way);
  ask?.(port);
  ask = undefined;
  way = Promise.resolve(port);
});

async function answer({ method, url, headers }) {
  const app = await findWay();
  const { pathname, search } = new URL(url);
  const known = method === 'GET' && !headers.has('range') && ahead.get(pathname + search);
  if (known) {
    ahead.delete(pathname + search);
    return new Response(known.bytes, known);
  }
  const { port1: line, port2 } = new MessageChannel();
  const next = () => new Promise((resolve) => (line.onmessage = ({ data }) => resolve(data)));
  const first = next();
  app.postMessage({ method, target: pathname + search, range: headers.get('range') ?? undefined }, [port2]);
  const { status, headers: given, hasBody } = await first;
  const body = hasBody
    ? new ReadableStream({
        async pull(controller) {
          const piece = next();
          line.postMessage('more');
          const bytes = await piece;
          if (bytes === 'failed') controller.error(new Error('The file has ended early.'));
          else if (bytes === null) controller.close();
          else controller.enqueue(bytes);
        },
        cancel: () => line.postMessage('enough'),
      })
    : null;
  return new Response(body, { status, headers: given });
}

addEventListener('fetch', (event) => {
  const { origin, pathname } = new URL(event.request.url);
  if (origin === location.origin && !pathname.startsWith(loaderPath)) event.respondWith(answer(event.request));
});
