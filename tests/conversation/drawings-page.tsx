// What the benchmark of formulas and diagrams opens in a browser.
import { createRoot } from 'react-dom/client';
import { Drawing } from '../../src/platform/drawings';
import type { DrawingProps } from '../../src/platform/drawings/port';

type Drawn = Pick<DrawingProps, 'kind' | 'source'>;

const page = {
  /** Answers after how many milliseconds all of them stand there with their letters. */
  async draw(drawings: readonly Drawn[]): Promise<number> {
    const place = document.body.appendChild(document.createElement('div'));
    const start = performance.now();
    createRoot(place).render(drawings.map((drawing, at) => <Drawing key={at} {...drawing} color="#000" />));
    const count = () => place.querySelectorAll('.katex-html, img').length;
    while (count() < drawings.length) await new Promise(requestAnimationFrame);
    for (const image of place.querySelectorAll('img')) await image.decode();
    await document.fonts.ready;
    return performance.now() - start;
  },
};
export type DrawingsPage = typeof page;
Object.assign(globalThis, { drawings: page });
