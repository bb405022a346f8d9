// Which projects each computer has.
import { archiveProjects } from './archive';
import { balcony, familyArchive, lamps, meshRadio, posters, recipes, tidalAtlas, weatherStation } from './elsewhere';
import { home, teaMap, thesis } from './everyday';
import { bergenLanterns, chineseNotes, choir, harbourGuide } from './harbour';
import { lanternShop } from './lantern-shop';
import type { Project } from './project';
import { showroom } from './showroom';

/**
 * Builds a new project and a new list, so the imported one keeps its own stories and can be used
 * elsewhere without the extra session. The showroom comes last and is the same object in both
 * projects that get it.
 */
const withShowroom = (project: Project): Project => ({ ...project, stories: [...project.stories, showroom] });

/** The first is where the computer's owner is working now. */
const projects: Readonly<Record<string, readonly Project[]>> = {
  'pc-studio': [withShowroom(lanternShop), teaMap, thesis, home],
  'pc-study': [familyArchive],
  'pc-attic': [weatherStation, balcony, recipes, meshRadio],
  'pc-nordlicht': [tidalAtlas, posters],
  'pc-harbour': [withShowroom(harbourGuide), bergenLanterns, choir, chineseNotes],
  'pc-workshop': [lamps],
  'pc-archive': archiveProjects,
};

/**
 * A computer that is not in the table has an empty list, so callers can loop without a check.
 */
export const projectsOn = (computer: string): readonly Project[] => projects[computer] ?? [];
