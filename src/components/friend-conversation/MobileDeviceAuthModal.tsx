import { useEffect, useState, useSyncExternalStore } from 'react';
import { View } from 'react-native';
import { fieldsOf } from '../../../lib/json';
import { MOBILE_NUMBER } from '../../../shared/friends/friend-commands';
import { personName } from '../../features/friends/model/person-name';
import type { OwnComputer } from '../../features/friends/read-computers';
import { createShareCeremony, shareDurations, type ShareCeremony, type ShareDuration } from '../../features/friends/share-ceremony';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { PasswordField } from '../account/PasswordField';
import { friendsErrorMessage } from '../friends/words';
import { useOrvoStore } from '../shell/app-core';
import { SheetModal } from '../status/SheetModal';
import { Button } from '../ui/Button';
import { Icon } from '../ui/Icon';
import { NoteBox } from '../ui/NoteBox';
import { Segments } from '../ui/Segments';
import { Text } from '../ui/Text';
import { TextField } from '../ui/TextField';
import { useIsRoomy } from '../ui/use-is-roomy';
import { requestTexts, shareTexts as texts } from './texts';
import type { Peer } from './use-peer';

/** What was typed and chosen stays for the next time, but for the password. */
export interface ShareWishes {
  readonly duration: ShareDuration;
  readonly phone: string;
}

interface MobileDeviceAuthModalProps {
  readonly peer: Peer;
  readonly selectedDevices: readonly OwnComputer[];
  /** The friend's request that is answered with it. */
  readonly request: string | undefined;
  readonly wishes: ShareWishes;
  readonly onWish: (wish: Partial<ShareWishes>) => void;
  readonly onClose: () => void;
  /** The friend may use these now; none are named where nobody could say. */
  readonly onAuthorized: (opened: readonly string[]) => void;
}

const durations = shareDurations.map((value) => ({ value, label: texts.durations[value] }));

/** Opens computers to a friend, once the owner has shown who is asking. */
export function MobileDeviceAuthModal({
  peer,
  selectedDevices,
  request,
  wishes,
  onWish,
  onClose,
  onAuthorized,
}: MobileDeviceAuthModalProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const isRoomy = useIsRoomy();
  const ceremony = useCeremony(peer.id, request, wishes.duration);
  const { busy, begun, failure, duration } = useSyncExternalStore(ceremony.subscribe, ceremony.state);
  const [password, setPassword] = useState('');
  const { phone } = wishes;
  const isReady = begun !== null && busy === null && MOBILE_NUMBER.test(phone) && password !== '';
  // Whoever leaves now would not learn whether the friend has the computer.
  const close = busy === 'finishing' ? () => undefined : onClose;
  const submit = async () => {
    const opened = isReady ? await ceremony.finish(phone, password) : null;
    if (opened !== null) onAuthorized(opened);
  };
  return (
    <SheetModal
      fields="last"
      title={texts.title}
      beside={texts.beside}
      onClose={close}
      close={texts.close}
      foot={
        <>
          {failure !== null && <NoteBox kind="error" role="alert" text={textOf(failure)} />}
          <View style={styles.buttons}>
            <Button
              kind="secondary"
              size="large"
              label={texts.cancel}
              disabled={busy === 'finishing'}
              onPress={close}
              style={styles.cancel}
            />
            <Button
              {...(isRoomy && { icon: 'check' })}
              label={texts.submit}
              busy={busy !== null}
              disabled={!isReady}
              onPress={() => void submit()}
              style={styles.submit}
            />
          </View>
        </>
      }
    >
      <Receiver peer={peer} name={begun?.peerName} />
      <View style={styles.chips}>
        {selectedDevices.map(({ deviceId, name, local }) => (
          <View key={deviceId} style={styles.chip}>
            <Icon name="monitor" size={13} color={colors.text2} />
            <Text variant="caption" style={styles.shrinks}>
              {personName(name)}
              {local ? requestTexts.local : ''}
            </Text>
          </View>
        ))}
      </View>
      <Segments
        label={texts.durationLabel}
        choices={durations}
        chosen={duration}
        onChoose={(value) => {
          if (busy !== null || value === duration) return;
          onWish({ duration: value });
          void ceremony.begin(value);
        }}
      />
      <Text variant="label" role="heading">
        {texts.section}
      </Text>
      <TextField
        label={texts.phone(begun?.phoneMasked ?? '')}
        placeholder={texts.phoneHint}
        value={phone}
        onChangeText={(text) => {
          onWish({ phone: text.replaceAll(/\D/g, '').slice(0, 11) });
        }}
        inputMode="numeric"
        autoComplete="tel"
      />
      <PasswordField
        label={texts.password}
        placeholder={texts.passwordHint}
        value={password}
        onChangeText={setPassword}
        onSubmitEditing={() => void submit()}
      />
    </SheetModal>
  );
}

/** Begins with the sheet and ends with it. */
function useCeremony(person: string, request: string | undefined, duration: ShareDuration): ShareCeremony {
  const askBridge = useOrvoStore((state) => state.askBridge);
  const openComputer = useOrvoStore((state) => state.openComputer);
  const [ceremony] = useState(() => createShareCeremony({ askBridge, openComputer, person, request, duration }));
  useEffect(() => {
    void ceremony.begin(ceremony.state().duration);
    return ceremony.end;
  }, [ceremony]);
  return ceremony;
}

function textOf({ of, error }: { readonly of: 'begin' | 'finish'; readonly error: unknown }): string {
  if (fieldsOf(error)['code'] === 'pc_bridge_offline') return texts.offline;
  return friendsErrorMessage(error, of === 'begin' ? texts.notBegun : texts.notFinished);
}

/** Anybody can choose a name that looks like somebody else's. So what the user calls them and their number stand beside it. */
function Receiver({ peer: { id, known }, name }: { readonly peer: Peer; readonly name: string | undefined }) {
  const facts = [known?.remark, known?.orvoId, id].map((fact) => personName(fact)).filter((fact) => fact !== '');
  return (
    <View>
      <Text variant="line" tone="quiet">
        {texts.to(personName(name, known?.nickname, id))}
      </Text>
      <Text variant="caption">{facts.join(' · ')}</Text>
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing, size, radius }) => ({
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: spacing.sm },
  chip: {
    maxWidth: '100%',
    minHeight: 28,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    paddingHorizontal: 10,
    paddingVertical: spacing.xs,
    borderRadius: radius.lg,
    backgroundColor: colors.inputFill,
  },
  shrinks: { flexShrink: 1 },
  buttons: { flexDirection: 'row', flexWrap: 'wrap-reverse', gap: spacing.sm },
  cancel: { flexGrow: 1, flexBasis: 96, minHeight: size.inputPill, borderRadius: size.inputPill / 2 },
  submit: { flexGrow: 2, flexShrink: 1 },
}));
