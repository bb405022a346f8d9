import { useMemo, useState, type ReactNode } from 'react';
import { Image, View } from 'react-native';
import { SvgDocument } from '../ui/SvgDocument';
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
  if (source.kind === 'svg') {
    return (
      <View role="img" aria-label={spoken} style={[style, { overflow: 'hidden' }]}>
        <SvgDocument xml={source.xml} fallback={fallback} />
      </View>
    );
  }
  return (
    <Image
      source={{ uri: source.uri }}
      alt={spoken}
      style={style}
      onError={() => {
        setFailed(source);
      }}
    />
  );
}
