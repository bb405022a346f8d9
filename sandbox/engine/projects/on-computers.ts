import { home, teaMap, thesis } from './everyday';
import { balcony, familyArchive, meshRadio, posters, recipes, tidalAtlas, weatherStation } from './elsewhere';
import { lanternShop } from './lantern-shop';
import type { Project } from './project';

/** The first is where the computer's owner is working now. */
const projects: Readonly<Record<string, readonly Project[]>> = {
  'pc-studio': [lanternShop, teaMap, thesis, home],
  'pc-study': [familyArchive],
  'pc-attic': [weatherStation, balcony, recipes, meshRadio],
  'pc-nordlicht': [tidalAtlas, posters],
};

export const projectsOn = (computer: string): readonly Project[] => projects[computer] ?? [];
