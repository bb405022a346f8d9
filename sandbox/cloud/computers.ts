// The computers of the people in the sandbox, and how new the program on each is.

/**
 * "modern" speaks mobile sync, "middle" sends messages as views but knows no mobile sync, "old" sends pages and single
 * message events only.
 */
export const generations = ['modern', 'middle', 'old'] as const;
export type Generation = (typeof generations)[number];

/** The program on a computer. */
export interface Program {
  readonly generation: Generation;
  readonly agentVersion: string;
}

/** What takes the place of another one. */
export const programs: Readonly<Record<Generation, Program>> = {
  modern: { generation: 'modern', agentVersion: '4.12.0' },
  middle: { generation: 'middle', agentVersion: '3.9.4' },
  old: { generation: 'old', agentVersion: '2.8.1' },
};

export interface ComputerFacts extends Program {
  readonly id: string;
  readonly ownerId: number;
  readonly name: string;
  readonly platform: 'darwin' | 'win32' | 'linux';
  readonly online: boolean;
  readonly workspace: string;
  /** How many small sessions it holds besides the told ones, where that is its own matter. */
  readonly chores?: number;
}

const few: readonly ComputerFacts[] = [
  {
    id: 'pc-studio',
    ownerId: 204_811,
    name: '晓禾的工作电脑',
    platform: 'darwin',
    generation: 'modern',
    agentVersion: '4.12.0',
    online: true,
    workspace: '/Users/xiaohe/code/lantern-shop',
  },
  {
    id: 'pc-study',
    ownerId: 204_811,
    name: '书房台式机',
    platform: 'win32',
    generation: 'modern',
    agentVersion: '4.11.3',
    online: false,
    workspace: 'D:\\Projects\\family-archive',
  },
  {
    id: 'pc-attic',
    ownerId: 204_811,
    name: '阁楼旧笔记本',
    platform: 'linux',
    generation: 'old',
    agentVersion: '2.8.1',
    online: true,
    workspace: '/home/xiaohe/weather-station',
  },
  {
    id: 'pc-nordlicht',
    ownerId: 204_977,
    name: "Mara's Studio",
    platform: 'darwin',
    generation: 'middle',
    agentVersion: '3.9.4',
    online: true,
    workspace: '/Users/mara/projects/tidal-atlas',
  },
  {
    id: 'pc-workshop',
    ownerId: 205_130,
    name: '木工房的电脑',
    platform: 'linux',
    generation: 'modern',
    agentVersion: '4.12.0',
    online: true,
    workspace: '/home/zhou/lamps',
    chores: 12,
  },
];

const demo: readonly ComputerFacts[] = [
  ...few,
  {
    id: 'pc-harbour',
    ownerId: 204_977,
    name: 'Harbour office',
    platform: 'darwin',
    generation: 'modern',
    agentVersion: '4.12.0',
    online: true,
    workspace: '/Users/mara/projects/harbour-guide',
  },
];

const big: readonly ComputerFacts[] = [
  {
    id: 'pc-archive',
    ownerId: 204_977,
    name: 'Archive',
    platform: 'linux',
    generation: 'modern',
    agentVersion: '4.12.0',
    online: true,
    workspace: '/srv/projects/atlas-berg-1',
    chores: 2000,
  },
];

export type WorldKind = keyof typeof computersIn;

export const computersIn = {
  /** What most tests want. */
  small: few,
  /** For people who look around: a computer of Mara's has something to show on every page, and assistants ask now and then. */
  demo,
  /** 2,000 sessions in 300 workspaces, on one computer of Mara's. */
  big,
} as const;
