import { Pressable as LibraryPressable, type PressableProps } from 'react-native';
import { withPressedLook } from './touch/pressed-look';

export const Pressable = (props: PressableProps) => <LibraryPressable {...withPressedLook(props)} />;
