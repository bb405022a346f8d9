import { useState } from 'react';
import { View } from 'react-native';
import type { LetterRow } from '../../features/friends/model/conversation-rows';
import { inOneParagraph, personName } from '../../features/friends/model/person-name';
import { isShareable, selectDefaultShareDevices, toggleDeviceSelection } from '../../features/friends/model/share-devices';
import type { OwnComputer } from '../../features/friends/read-computers';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { Button } from '../ui/Button';
import { Fold } from '../ui/Fold';
import { Icon } from '../ui/Icon';
import { Pressable } from '../ui/Pressable';
import { Text } from '../ui/Text';
import { TickBox } from '../ui/TickBox';
import { requestTexts as texts } from './texts';

interface RequestCardProps {
  readonly row: LetterRow & { readonly kind: 'request' };
  /** "unsure": the computer has still to say whether it is open. Null: nobody has answered. */
  readonly answer: 'approved' | 'denied' | 'unsure' | null;
  readonly from: string;
  readonly computers: readonly OwnComputer[];
  /** The user has chosen what the friend shall have. */
  readonly onAgree: (computers: readonly OwnComputer[]) => void;
  readonly isRefusing: boolean;
  readonly onRefuse: () => void;
}

/** Somebody asks for the use of a computer. */
export function RequestCard({ row, answer, from, computers, onAgree, isRefusing, onRefuse }: RequestCardProps) {
  const styles = useStyles();
  /** Null while there is nothing to choose. */
  const [chosen, setChosen] = useState<readonly string[] | null>(null);
  const { isOwn, reason } = row;
  const isOpen = !isOwn && answer === null;
  const isChoosing = isOpen && chosen !== null;
  return (
    <View style={[styles.card, isChoosing && styles.choosing]}>
      <Text style={styles.strong}>{isOwn ? texts.own : texts.from(from)}</Text>
      <Text variant="caption" tone="quiet">
        {reason.trim() === '' ? texts.hint : texts.reason(inOneParagraph(reason))}
      </Text>
      {!isOpen && (
        <Text variant="caption" tone={answer === 'approved' ? 'ok' : answer === 'denied' ? 'danger' : 'quiet'} style={styles.strong}>
          {answer === null ? texts.waiting : texts[answer]}
        </Text>
      )}
      {isOpen && (
        <Fold open={!isChoosing} style={styles.buttons}>
          <Button
            kind="quiet"
            label={texts.agree}
            onPress={() => {
              setChosen(selectDefaultShareDevices(computers));
            }}
            style={[styles.main, styles.agree]}
          />
          <Button kind="plain" label={texts.refuse} busy={isRefusing} onPress={onRefuse} style={[styles.other, styles.refuse]} />
        </Fold>
      )}
      {isOpen && (
        <Fold open={isChoosing} style={styles.choice}>
          <Text variant="caption" role="heading" style={styles.strong}>
            {texts.choose}
          </Text>
          <View>
            {computers.map((computer) => (
              <Choice
                key={computer.deviceId}
                computer={computer}
                isChosen={chosen?.includes(computer.deviceId) === true}
                onToggle={() => {
                  setChosen((now) => toggleDeviceSelection(now ?? [], computer.deviceId));
                }}
              />
            ))}
            {computers.length === 0 && (
              <Text variant="caption" tone="quiet">
                {texts.nothingToShare.message}
              </Text>
            )}
          </View>
          <View style={styles.buttons}>
            <Button
              label={texts.confirm}
              disabled={chosen === null || chosen.length === 0}
              onPress={() => {
                onAgree(computers.filter(({ deviceId }) => chosen?.includes(deviceId)));
              }}
              style={styles.main}
            />
            <Button
              kind="plain"
              label={texts.cancel}
              onPress={() => {
                setChosen(null);
              }}
              style={styles.other}
            />
          </View>
        </Fold>
      )}
    </View>
  );
}

interface ChoiceProps {
  readonly computer: OwnComputer;
  readonly isChosen: boolean;
  readonly onToggle: () => void;
}

function Choice({ computer, isChosen, onToggle }: ChoiceProps) {
  const styles = useStyles();
  const { name, local } = computer;
  const label = `${personName(name)}${local ? texts.local : ''}`;
  const hindrance = isShareable(computer) ? null : local ? texts.notReady : texts.elsewhere;
  return (
    <Pressable
      role="checkbox"
      aria-checked={isChosen}
      aria-label={hindrance === null ? label : `${label}，${hindrance}`}
      disabled={hindrance !== null}
      onPress={onToggle}
      style={styles.device}
    >
      <TickBox ticked={isChosen} />
      <View style={styles.words}>
        <Text numberOfLines={1} tone={hindrance === null ? 'plain' : 'quiet'} style={isChosen && styles.strong}>
          {label}
        </Text>
        {hindrance !== null && (
          <Text variant="tiny" tone="faint">
            {hindrance}
          </Text>
        )}
      </View>
    </Pressable>
  );
}

/** How such a request was answered. */
export function ResultCard({ state, devices }: { readonly state: 'approved' | 'denied'; readonly devices: readonly string[] }) {
  const styles = useStyles();
  const { ink } = useTheme();
  const isApproved = state === 'approved';
  return (
    <View style={[styles.card, isApproved ? styles.approved : styles.denied]}>
      <View style={styles.head}>
        <Icon name={isApproved ? 'check-circle' : 'x-circle'} size={16} color={isApproved ? ink.ok : ink.danger} />
        <Text tone={isApproved ? 'ok' : 'danger'} style={[styles.strong, styles.words]}>
          {isApproved ? texts.resultApproved : texts.resultDenied}
        </Text>
      </View>
      {devices.length > 0 && (
        <Text variant="caption" tone="quiet">
          {texts.devices(devices.map((name) => personName(name)))}
        </Text>
      )}
    </View>
  );
}

const useStyles = makeStyles(({ panel, colors, spacing, radius, size }) => ({
  card: {
    ...panel,
    gap: spacing.sm,
    padding: 14,
    paddingBottom: spacing.md,
    borderColor: colors.hairlineStrong,
  },
  choosing: { borderColor: colors.accent },
  approved: { borderColor: colors.ok },
  denied: { borderColor: colors.danger },
  head: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  strong: { fontWeight: '600' },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: spacing.sm, marginTop: spacing.xs },
  main: { flex: 2, minWidth: 112, minHeight: size.touchMin, borderRadius: radius.pill },
  other: { flex: 1, minWidth: 80 },
  agree: { backgroundColor: colors.accentSoft },
  refuse: { backgroundColor: colors.inputFill },
  choice: { gap: spacing.sm, paddingTop: spacing.sm },
  device: { minHeight: 48, flexDirection: 'row', alignItems: 'center', gap: spacing.md },
  words: { flex: 1, minWidth: 0 },
}));
