import { View } from 'react-native';
import type { RegisteredImage } from '../../features/control-plane/sessions/model/projection/session-records';
import { RegisteredChatImage } from '../pictures/RegisteredChatImage';

/** Small pictures of the computer, two beside each other on most phones. */
export const PictureGrid = ({ images }: { readonly images: readonly RegisteredImage[] }) => (
  <View style={{ flexDirection: 'row', flexWrap: 'wrap', gap: 8 }}>
    {images.map((image) => (
      <RegisteredChatImage key={image.sha256} image={image} fit="cover" style={{ width: 140, height: 110, borderRadius: 8 }} />
    ))}
  </View>
);
