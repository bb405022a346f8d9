import { useState, useSyncExternalStore } from 'react';
import { View } from 'react-native';
import { NOTIFY_TONES } from '../../features/app-shell/notification-tones';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { useCore } from '../shell/app-core';
import { SheetModal } from '../status/SheetModal';
import { Icon } from '../ui/Icon';
import { Pressable } from '../ui/Pressable';
import { LinkRow } from '../ui/rows/LinkRow';
import { RowGroup } from '../ui/rows/RowGroup';
import { SectionTitle } from '../ui/rows/SectionTitle';
import { SwitchRow } from '../ui/rows/SwitchRow';
import { Text } from '../ui/Text';
import { soundTexts as texts } from './texts';

/** How the phone calls its user when a turn has ended or the computer asks something. */
export function NotifySoundRow() {
  const styles = useStyles();
  const { colors } = useTheme();
  const { notifications } = useCore();
  const { sound, haptic, tone } = useSyncExternalStore(notifications.subscribe, notifications.choice);
  const [choosing, setChoosing] = useState(false);
  const close = () => {
    setChoosing(false);
  };
  return (
    <>
      <SectionTitle title={texts.section} />
      <RowGroup>
        <SwitchRow
          first
          icon="volume"
          {...texts.sound}
          on={sound}
          onTurn={(on) => {
            notifications.choose({ sound: on });
          }}
        />
        <LinkRow
          icon="music"
          {...texts.tone}
          spoken={texts.tone.spoken(tone.name)}
          value={tone.name}
          onPress={() => {
            setChoosing(true);
          }}
        />
        <SwitchRow
          icon="smartphone"
          {...texts.haptic}
          on={haptic}
          onTurn={(on) => {
            notifications.choose({ haptic: on });
          }}
        />
      </RowGroup>
      {choosing && (
        <SheetModal title={texts.tones} beside={texts.closeTones} onClose={close}>
          <View style={styles.tones}>
            {NOTIFY_TONES.map((each) => (
              <Pressable
                key={each.id}
                role="button"
                aria-label={texts.toneSpoken(each.name, each === tone)}
                onPress={() => {
                  notifications.choose({ tone: each });
                  notifications.previewTone(each);
                }}
                style={({ pressed }) => [styles.tone, pressed && styles.pressed, each === tone && styles.chosen]}
              >
                <Text tone={each === tone ? 'accent' : 'plain'} style={each === tone && styles.strong}>
                  {each.name}
                </Text>
                {each === tone && <Icon name="check" size={20} color={colors.accentBright} />}
              </Pressable>
            ))}
          </View>
        </SheetModal>
      )}
    </>
  );
}

const useStyles = makeStyles(({ colors, spacing, radius, size }) => ({
  // The mark reaches beyond the text, which keeps the edge of the title.
  tones: { marginHorizontal: -spacing.lg },
  tone: {
    minHeight: size.touchMin + 4,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    paddingHorizontal: spacing.lg,
    borderRadius: radius.lg,
  },
  pressed: { backgroundColor: colors.inputFill },
  chosen: { backgroundColor: colors.accentSoft },
  strong: { fontWeight: '700' },
}));
