// What lies on a computer: projects, and in each the sessions that were held there.
import type { JsonRecord } from '../../../lib/json';
import type { MobilePart } from '../../../shared/agent-contract/mobile-sync/view';
import type { Step } from '../turns/step';

export interface Turn {
  readonly user: string;
  readonly steps: readonly Step[];
  readonly parts?: readonly MobilePart[];
}

export interface Story {
  readonly title: string;
  readonly hoursAgo: number;
  readonly model?: string;
  readonly turns: readonly Turn[];
  /** Notices, compactions and changes of settings, by the name under which a page lists them; `hoursAgo` becomes their time. */
  readonly marks?: Readonly<Record<string, readonly JsonRecord[]>>;
}

export interface Project {
  readonly path: string;
  readonly stories: readonly Story[];
  /** What the small daily sessions are about. */
  readonly chores?: Chores;
}

interface Chores {
  readonly language: 'zh' | 'en';
  /** Default: "code". */
  readonly about?: 'code' | 'papers';
  /** A part of the project, and the file where it lives. */
  readonly parts: Readonly<Record<string, string>>;
}
