// The browser draws by itself: the library would come with the first script, for the few drawings that the app has.
import type { SVGProps } from 'react';

const firm = { flexShrink: 0 };

export const Svg = (props: SVGProps<SVGSVGElement>) => <svg style={firm} {...props} />;

export const Circle = 'circle';
export const Path = 'path';
export const Polyline = 'polyline';
