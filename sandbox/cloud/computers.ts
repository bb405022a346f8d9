// The computers of the people in the sandbox, and how new the program on each is.

/**
 * "modern" speaks mobile sync, "middle" sends messages as views but knows no mobile sync, "old" sends pages and single
 * message events only.
 */
export type Generation = 'modern' | 'middle' | 'old';

export interface ComputerFacts {
  readonly id: string;
  readonly ownerId: number;
  readonly name: string;
  readonly platform: 'darwin' | 'win32' | 'linux';
  readonly generation: Generation;
  readonly agentVersion: string;
  readonly online: boolean;
  readonly workspace: string;
}

export const firstComputers: readonly ComputerFacts[] = [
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
];
