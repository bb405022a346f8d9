// Which groups of pictures the user has opened, and how far: so they stay for as long as the app runs.

export interface OpenedGroup {
  readonly open: boolean;
  /** How many pictures show. */
  readonly limit: number;
}

export const PICTURE_PAGE = 24;
const MOST_GROUPS = 256;
const closed: OpenedGroup = { open: false, limit: PICTURE_PAGE };
/** The one changed first leaves first. */
const groups = new Map<string, OpenedGroup>();

export const openedGroup = (key: string): OpenedGroup => groups.get(key) ?? closed;

export function keepOpenedGroup(key: string, group: OpenedGroup): void {
  groups.set(key, group);
  const [first] = groups.keys();
  if (groups.size > MOST_GROUPS && first !== undefined) groups.delete(first);
}
