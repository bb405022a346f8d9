import { View } from 'react-native';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { ComputerTile } from '../friends/ComputerTile';
import { FriendAvatar } from '../friends/FriendAvatar';
import { dotColors } from '../friends/texts';
import { usePageName } from '../shell/place/use-page-name';
import { IconButton } from '../ui/IconButton';
import { Pressable } from '../ui/Pressable';
import { Text } from '../ui/Text';
import { useIsRoomy } from '../ui/use-is-roomy';
import { talkTexts as texts } from './texts';
import type { Peer } from './use-peer';

interface TalkHeadProps {
  readonly peer: Peer;
  readonly isComputer: boolean;
  /** How what is written here travels. */
  readonly state: string;
  readonly isReading: boolean;
  /** What the menu has begun. */
  readonly isBusy: boolean;
  readonly onBack: () => void;
  readonly onOpenProfile: () => void;
  readonly onRefresh: () => void;
  readonly onOpenMenu: () => void;
}

/** With whom one talks, and how sealed that is. */
export function TalkHead({ peer, isComputer, state, isReading, isBusy, onBack, onOpenProfile, onRefresh, onOpenMenu }: TalkHeadProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const isRoomy = useIsRoomy();
  const { shownName, name, avatar, online } = peer;
  usePageName(shownName);
  return (
    <View style={styles.bar}>
      <IconButton icon="arrow-left" label={texts.back} onPress={onBack} />
      <Pressable role="button" aria-label={`${texts.profileOf(shownName)}，${state}`} onPress={onOpenProfile} style={styles.peer}>
        {!isRoomy ? null : isComputer ? (
          <ComputerTile size={32} dot={dotColors.on} />
        ) : (
          <FriendAvatar avatar={avatar} name={name} size={32} online={online} />
        )}
        <View style={styles.words}>
          <Text variant="reading" inBar numberOfLines={isRoomy ? 1 : 2} style={styles.name}>
            {shownName}
          </Text>
          <Text variant="tiny" tone="faint" inBar numberOfLines={1}>
            {state}
          </Text>
        </View>
      </Pressable>
      <IconButton icon="refresh" label={texts.refresh} color={colors.text2} busy={isReading} onPress={onRefresh} />
      <IconButton icon="more" label={texts.more} busy={isBusy} onPress={onOpenMenu} />
    </View>
  );
}

const useStyles = makeStyles(({ colors, size }) => ({
  bar: {
    minHeight: size.touchMin + 8,
    flexDirection: 'row',
    alignItems: 'flex-start',
    paddingHorizontal: 5,
    borderBottomWidth: 1,
    borderBottomColor: colors.hairline,
  },
  peer: { flex: 1, minWidth: 0, minHeight: size.touchMin, flexDirection: 'row', alignItems: 'center', gap: 10, paddingLeft: 4 },
  words: { flex: 1, minWidth: 0 },
  name: { fontWeight: '600', lineHeight: 20 },
}));
