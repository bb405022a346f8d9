// A computer that has seen a lot: some hundred workspaces.
import type { Project } from './project';

const places = 'berg dal elv fjord hav lund nes sund vik øy'.split(' ');
const things = 'atlas bok dagbok film garden hage kart lampe musikk ovn post radio'.split(' ');

export const archiveProjects: readonly Project[] = Array.from({ length: 300 }, (_, at) => {
  // The divisor 120 is 12 things times 10 places, so the number rises when the pairs run out: 0
  // gives atlas-berg-1, 120 gives atlas-berg-2. With a word fewer in either list, names would
  // repeat.
  const name = `${things[at % things.length]}-${places[Math.floor(at / things.length) % places.length]}-${1 + Math.floor(at / 120)}`;
  return {
    path: `/srv/projects/${name}`,
    chores: at % 2 === 0 ? { language: 'en', parts: { [name]: 'index.ts' } } : { language: 'zh', parts: { [name]: 'index.ts' } },
    stories: [],
  };
});
