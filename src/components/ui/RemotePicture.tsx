import { Image } from 'react-native';

interface RemotePictureProps {
  readonly address: string;
  readonly headers: Readonly<Record<string, string>>;
  readonly onError: () => void;
}

/** A picture that has to be asked for in somebody's name. It fills its place. */
export const RemotePicture = ({ address, headers, onError }: RemotePictureProps) => (
  <Image source={{ uri: address, headers }} style={{ width: '100%', height: '100%' }} onError={onError} />
);
