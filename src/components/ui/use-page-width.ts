import { useWindowDimensions } from 'react-native';

/** Longer lines are hard to read, and their ends far apart: in a wider window a page is a column in its middle. */
export const MOST_PAGE_WIDTH = 760;

export const usePageWidth = (): number => Math.min(useWindowDimensions().width, MOST_PAGE_WIDTH);
