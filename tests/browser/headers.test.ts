import { expect, it } from 'vitest';
import { here, open } from './app';

/** What the page of a mini app, a picture or a drawing needs, tried by the browser itself; answers what was refused. */
const tryAll = async (site: string) => {
  const refused: string[] = [];
  addEventListener('securitypolicyviolation', ({ effectiveDirective, blockedURI }) => refused.push(`${effectiveDirective} ${blockedURI}`));
  const address = (text: string, type: string) => URL.createObjectURL(new Blob([text], { type }));
  const settled = (element: HTMLElement, source: string) =>
    new Promise((resolve) => {
      element.onload = element.onerror = resolve;
      element.setAttribute('src', source);
      document.body.append(element);
    });
  const drawing = document.createElement('iframe');
  drawing.setAttribute('sandbox', 'allow-scripts');
  await settled(drawing, '/');
  await settled(document.createElement('iframe'), site);
  await settled(document.createElement('video'), address('', 'video/mp4'));
  await settled(document.createElement('img'), address('', 'image/png'));
  const kept = await fetch(address('kept', 'text/plain')).then((reply) => reply.text());
  const worked = await new Promise((resolve) => {
    new Worker(address('postMessage("worked")', 'text/javascript')).onmessage = ({ data }) => {
      resolve(data);
    };
  });
  return { refused, kept, worked };
};

it('has the app’s script asked for once', async () => {
  const page = await open();
  await page.reload();
  const scripts = await page.evaluate(() =>
    (performance.getEntriesByType('resource') as PerformanceResourceTiming[]).flatMap(({ name, transferSize }) =>
      name.includes('/_expo/static/') ? transferSize : [],
    ),
  );
  expect(new Set(scripts)).toEqual(new Set([0]));
});

it('lets the built app show frames, media and workers, and others not show it', async () => {
  const page = await open();
  const site = here().addressOf('orvo').replace('//', '//a1b2c3.');
  expect(await page.evaluate(tryAll, `${site}/~site/index.html`)).toEqual({ refused: [], kept: 'kept', worked: 'worked' });
  const frame = page.frames().find((one) => one.url().startsWith(site));
  expect(await frame?.evaluate(() => navigator.serviceWorker.register('/settings.js').then(({ scope }) => scope))).toBe(`${site}/`);

  // Under another name it is a stranger.
  await page.goto(here().url);
  await page.evaluate(
    (app) =>
      new Promise((resolve) => {
        const frame = document.createElement('iframe');
        frame.onload = resolve;
        frame.src = app;
        document.body.append(frame);
      }),
    here().addressOf('orvo'),
  );
  expect(page.frames()[1]?.url()).toBe('chrome-error://chromewebdata/');
});
