import { useMemo, useState, type ReactNode } from 'react';
import { View } from 'react-native';
import { Picture } from '../ui/images/Picture';
import { SvgDocument } from '../ui/images/SvgDocument';
import { resolveAvatarSource, type AvatarSource } from './avatar-source';

interface AvatarImageProps {
  readonly avatar: string | undefined;
  readonly accountBaseUrl: string;
  readonly style: { readonly width: number; readonly height: number; readonly borderRadius: number };
  /** In place of a picture that is missing, refused or not to be had. */
  readonly fallback: ReactNode;
}

const spoken = '头像';

export function AvatarImage({ avatar, accountBaseUrl, style, fallback }: AvatarImageProps) {
  const source = useMemo(() => resolveAvatarSource(avatar, accountBaseUrl), [avatar, accountBaseUrl]);
  const [failed, setFailed] = useState<AvatarSource | null>(null);
  if (source === null || source === failed) return fallback;
  const isDrawing = source.kind === 'svg';
  return (
    <View {...(isDrawing && { role: 'img', 'aria-label': spoken })} style={[style, { overflow: 'hidden' }]}>
      {isDrawing ? (
        <SvgDocument xml={source.xml} fallback={fallback} />
      ) : (
        <Picture
          uri={source.uri}
          alt={spoken}
          style={{ width: '100%', height: '100%' }}
          onError={() => {
            setFailed(source);
          }}
        />
      )}
    </View>
  );
}
