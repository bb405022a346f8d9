import { useMemo, type ReactNode } from 'react';
import { View } from 'react-native';
import { Picture } from '../ui/images/Picture';
import { SvgDocument } from '../ui/images/SvgDocument';
import { resolveAvatarSource } from './avatar-source';

interface AvatarImageProps {
  readonly avatar: string | undefined;
  readonly accountBaseUrl: string;
  readonly style: { readonly width: number; readonly height: number; readonly borderRadius: number };
  /** In place of a picture that is missing, refused, not to be had or still on its way. */
  readonly fallback: ReactNode;
  /** The user's own picture. */
  readonly isOwn?: boolean;
}

const spoken = '头像';

export function AvatarImage({ avatar, accountBaseUrl, style, fallback, isOwn = false }: AvatarImageProps) {
  const source = useMemo(() => resolveAvatarSource(avatar, accountBaseUrl), [avatar, accountBaseUrl]);
  if (source === null) return fallback;
  const isDrawing = source.kind === 'svg';
  return (
    <View {...(isDrawing && { role: 'img', 'aria-label': spoken })} style={[style, { overflow: 'hidden' }]}>
      {isDrawing ? (
        <SvgDocument xml={source.xml} fallback={fallback} />
      ) : (
        <Picture uri={source.uri} isChosen={isOwn} alt={spoken} style={{ width: '100%', height: '100%' }} fallback={fallback} />
      )}
    </View>
  );
}
