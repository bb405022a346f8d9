// Which workspace is shown and used. Of several sources the newest wins.

export interface Workspaces {
  /** `since`: what `mark` answered before the workspace was read. */
  publish(workspace: unknown, since: number): Promise<void>;
  mark(): number;
}
