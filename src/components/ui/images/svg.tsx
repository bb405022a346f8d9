// What vector drawings consist of.
export { Circle, default as Svg, Path, Polyline } from 'react-native-svg';
