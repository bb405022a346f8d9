/** How the headline of a run of tool calls sums it up: their number, an icon for each, one for each tool, or the last titles. */
export type ToolGroupStyle = 'count' | 'icons' | 'grouped' | 'recent';

const GROUP_STYLES: readonly unknown[] = ['count', 'icons', 'grouped', 'recent'] satisfies readonly ToolGroupStyle[];

/** For anything else the default. */
export const groupStyle = (value: unknown): ToolGroupStyle => (GROUP_STYLES.includes(value) ? (value as ToolGroupStyle) : 'count');
