import { useState } from 'react';
import { ScrollView, useWindowDimensions, View } from 'react-native';
import { readInvitation, type Invitation } from '../../../shared/friends/invite-token';
import { clipboard } from '../../platform/clipboard';
import { showDialog } from '../../platform/dialog';
import { makeStyles } from '../../theme/make-styles';
import { lazyPart } from '../shell/lazy-part';
import { DialogCard } from '../status/DialogCard';
import { StatusModal } from '../status/StatusModal';
import { Button } from '../ui/Button';
import { ButtonPair } from '../ui/ButtonPair';
import { Text } from '../ui/Text';
import { useFriendAction } from './use-friend-action';
import { dateAndTime, mobileFriendText as f } from './words';

const QrCode = lazyPart(
  async () => ({ default: (await import('../ui/images/camera-codes')).QrCode }),
  ({ size }) => <View style={{ width: size, height: size }} />,
);

const CODE_SIZE = 190;
/** Of the window and the card beside the code. */
const EDGES = 114;

async function copy(link: string): Promise<void> {
  try {
    await clipboard.setText(link);
    showDialog({ title: f('copied'), dismissable: true });
  } catch {
    showDialog({ title: f('error'), dismissable: true });
  }
}

/** The user's own invitation, for the camera of somebody who stands beside them. Another opening begins without one. */
export function MyCardSheet({ onClose }: { readonly onClose: () => void }) {
  const styles = useStyles();
  const size = Math.min(CODE_SIZE, useWindowDimensions().width - EDGES);
  const [invitation, setInvitation] = useState<Invitation | null>(null);
  const { busy, act } = useFriendAction();
  const create = () => {
    act('create', {
      operation: 'invite.create',
      done(reply) {
        setInvitation(readInvitation(reply));
      },
    });
  };
  const revoke = () => {
    if (invitation === null) return;
    act('revoke', {
      operation: 'invite.revoke',
      params: { id: invitation.id },
      done() {
        setInvitation(null);
      },
    });
  };
  return (
    <StatusModal transparent onRequestClose={onClose}>
      <DialogCard label={f('myCard')} beside={{ onPress: onClose }} style={styles.card}>
        <ScrollView style={styles.scroll} contentContainerStyle={styles.content}>
          <View style={styles.words}>
            <Text variant="title" role="heading">
              {f('myCard')}
            </Text>
            <Text variant="caption" tone="quiet">
              {f('inviteHint')}
            </Text>
          </View>
          {invitation !== null && (
            <View style={styles.code}>
              <View style={styles.paper}>
                <QrCode value={invitation.link} size={size} />
              </View>
              <Text variant="caption" tone="quiet">
                {dateAndTime(invitation.expiresAt)}
              </Text>
            </View>
          )}
        </ScrollView>
        <View>
          {invitation === null ? (
            <Button label={f('createInvite')} busy={busy !== null} onPress={create} />
          ) : (
            <ButtonPair
              other={{ label: f('revoke'), busy: busy !== null, onPress: revoke }}
              main={{ label: f('copy'), onPress: () => void copy(invitation.link) }}
            />
          )}
          <Button kind="plain" size="large" label={f('close')} onPress={onClose} style={styles.close} />
        </View>
      </DialogCard>
    </StatusModal>
  );
}

const useStyles = makeStyles(({ spacing, size, radius }) => ({
  card: { gap: spacing.md, paddingBottom: spacing.sm },
  scroll: { flexGrow: 0, flexShrink: 1 },
  content: { gap: spacing.md },
  words: { gap: spacing.xs },
  code: { alignItems: 'center', gap: spacing.sm },
  // Black on white in both palettes, as scanners want it.
  paper: { padding: 16, borderRadius: radius.xl, backgroundColor: '#FFFFFF' },
  close: { minHeight: size.inputPill },
}));
