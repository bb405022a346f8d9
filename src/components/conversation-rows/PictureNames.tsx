import { View } from 'react-native';
import { FileName } from '../rich-text/FileName';

interface NamedImage {
  readonly sha256: string;
  readonly name: string;
}

/** Images that the computer holds, by their names. */
export const PictureNames = ({ images }: { readonly images: readonly NamedImage[] }) => (
  <View style={{ gap: 4 }}>
    {images.map(({ sha256, name }) => (
      <FileName key={sha256} name={name} />
    ))}
  </View>
);
