import { StyleSheet, View } from 'react-native';
import { normalizeFriendExternalUrl } from '../../features/friends/model/external-link';
import { useTheme } from '../../theme/AppThemeProvider';
import { AvatarImage } from '../account/AvatarImage';
import { useOrvoStore } from '../shell/app-core';
import { InitialDisc } from '../ui/InitialDisc';

interface FriendAvatarProps {
  /** As the account service gives it. */
  readonly avatar: string | undefined;
  readonly name: string | undefined;
  readonly size: number;
  /** Draws a dot that says so; without it there is none. */
  readonly online?: boolean | undefined;
}

/** Whoever chose the picture is told nothing of this phone's own network, nor asked for anything in it. */
const harmless = (avatar = '') => (/^\s*https?:/i.test(avatar) ? (normalizeFriendExternalUrl(avatar.trim()) ?? '') : avatar);

export function FriendAvatar({ avatar, name, size, online }: FriendAvatarProps) {
  const { colors } = useTheme();
  const accountBaseUrl = useOrvoStore((state) => state.runtimeConfig.accountBaseUrl);
  const dot = Math.max(10, Math.round(size * 0.26));
  return (
    <View style={{ width: size, height: size }}>
      <AvatarImage
        avatar={harmless(avatar)}
        accountBaseUrl={accountBaseUrl}
        style={{ width: size, height: size, borderRadius: size / 2 }}
        fallback={<InitialDisc name={name} size={size} />}
      />
      {online !== undefined && (
        <View
          style={[
            styles.dot,
            { width: dot + 2 * RING, height: dot + 2 * RING, borderRadius: dot, borderColor: colors.bgElevated },
            { backgroundColor: online ? colors.ok : colors.text3 },
          ]}
        />
      )}
    </View>
  );
}

/** Around the dot, in the colour of what lies below. */
const RING = 2;

const styles = StyleSheet.create({
  dot: { position: 'absolute', right: -RING, bottom: -RING, borderWidth: RING },
});
