/** How the headline of a run of tool calls sums it up: their number, an icon for each, one for each tool, or the last titles. */
export type ToolGroupStyle = 'count' | 'icons' | 'grouped' | 'recent';
