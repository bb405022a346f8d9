import { Image } from 'react-native';
import type { RemotePictureProps } from './remote-picture-props';

/** A picture that has to be asked for in somebody's name. It fills its place. */
export const RemotePicture = ({ address, headers, onError }: RemotePictureProps) => (
  <Image source={{ uri: address, headers }} style={{ width: '100%', height: '100%' }} onError={onError} />
);
