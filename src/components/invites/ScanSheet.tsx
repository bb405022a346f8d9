import { useRef, useState } from 'react';
import { View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { isAbort } from '../../../lib/coded-error';
import { fieldsOf, textOr } from '../../../lib/json';
import { failureDialog } from '../../features/control-plane/core/failure-text';
import { parseInviteTarget } from '../../features/friends/model/invite-link';
import { clock } from '../../platform/clock';
import { showDialog } from '../../platform/dialog';
import { DarkTheme, useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { ScanView } from '../account/qr/ScanView';
import { useCameraAccess } from '../account/qr/use-camera-access';
import { inviteTexts, scanTexts as texts } from '../friends/texts';
import { claimText, friendsErrorMessage } from '../friends/words';
import { usePress } from '../page-work/use-press';
import { useOrvoStore } from '../shell/app-core';
import { websiteUrl } from '../shell/open';
import { StatusModal } from '../status/StatusModal';
import { Icon } from '../ui/Icon';
import { IconButton } from '../ui/IconButton';
import { Text } from '../ui/Text';

interface ScanSheetProps {
  readonly onClose: () => void;
  readonly onResolvedUser: (userId: string) => void;
  readonly onInviteClaimed: () => void;
}

/** Reads a friend's code: their card, or an invitation, which is claimed at once since the user has pointed at it. */
export function ScanSheet(props: ScanSheetProps) {
  const { onClose } = props;
  const styles = useStyles();
  const { colors } = useTheme();
  const { top } = useSafeAreaInsets();
  const { access } = useCameraAccess();
  const { hint, isHandling, read } = useScan(props);
  const isGranted = access?.granted === true;
  const isDenied = access !== null && !isGranted && !access.mayAsk;
  return (
    <StatusModal animationType="slide" onRequestClose={onClose}>
      <View style={[styles.page, { paddingTop: top }]}>
        <View style={styles.bar}>
          <Text variant="title" role="heading" inBar style={styles.title}>
            {texts.title}
          </Text>
          <IconButton icon="x" label={texts.close} onPress={onClose} style={styles.close} />
        </View>
        <View style={[styles.box, isGranted && styles.picture]}>
          {isGranted ? (
            <DarkTheme>
              <ScanView running={!isHandling} camera onCode={read} />
            </DarkTheme>
          ) : (
            <>
              {isDenied && <Icon name="camera-off" size={28} color={colors.text2} />}
              <Text tone="quiet" style={styles.words}>
                {isDenied ? texts.denied : texts.asking}
              </Text>
            </>
          )}
        </View>
        <View aria-live="polite" style={styles.hint}>
          <Text tone={hint === null ? 'quiet' : 'plain'} style={styles.words}>
            {hint ?? texts.hint}
          </Text>
        </View>
      </View>
    </StatusModal>
  );
}

const TIME_TO_TURN_MS = 3000;

function useScan({ onClose, onResolvedUser, onInviteClaimed }: ScanSheetProps) {
  const claimInvite = useOrvoStore((state) => state.claimInvite);
  const askAccount = useOrvoStore((state) => state.askAccount);
  const [hint, setHint] = useState<string | null>(null);
  const { busy, press } = usePress<'code'>();
  /** The camera reports a code again and again. One that led nowhere is ignored until the user has read so and had time to turn away. */
  const refused = useRef({ code: '', until: 0 });
  const tell = (words: { readonly title: string; readonly message: string }) => {
    refused.current.until = Infinity;
    const onPress = () => {
      refused.current.until = clock.monotonic() + TIME_TO_TURN_MS;
    };
    showDialog({ ...words, buttons: [{ text: inviteTexts.understood, style: 'cancel', onPress }] });
  };
  const fail = (title: string) => (error: unknown) => {
    if (!isAbort(error)) tell(failureDialog(error, title, friendsErrorMessage(error)));
  };

  const find = async (orvoId: string) => {
    const found = (await askAccount((calls) => calls.searchUsers(orvoId, 'orvo_id'))).map(fieldsOf);
    const id = found.find((user) => textOr(user['orvo_id'], '').toLowerCase() === orvoId)?.['user_id'];
    return typeof id === 'number' ? String(id) : textOr(id, null);
  };
  const read = (code: string) => {
    const { code: last, until } = refused.current;
    if (until === Infinity || (code === last && clock.monotonic() < until)) return;
    refused.current = { code, until: 0 };
    const target = parseInviteTarget(code, websiteUrl);
    setHint(target === null ? texts.unknown : null);
    if (target?.kind === 'user') {
      void press('code', () => find(target.orvoId), {
        done(userId) {
          if (userId === null) {
            tell({ title: texts.notFound, message: texts.notFoundDetails(target.orvoId) });
            return;
          }
          onClose();
          onResolvedUser(userId);
        },
        failed: fail(texts.searchFailed),
      });
    }
    if (target?.kind === 'invite') {
      void press('code', () => claimInvite(target.ticket), {
        done(status) {
          showDialog({ title: claimText(status), dismissable: true });
          onClose();
          onInviteClaimed();
        },
        failed: fail(inviteTexts.notAdded),
      });
    }
  };
  return { hint, isHandling: busy !== null, read };
}

const useStyles = makeStyles(({ panel, colors, spacing, radius, size, noticeRoom }) => ({
  page: { flex: 1, paddingHorizontal: spacing.lg, backgroundColor: colors.bgBase },
  bar: { minHeight: size.touchMin, marginTop: noticeRoom, flexDirection: 'row', alignItems: 'center' },
  title: { flex: 1 },
  close: { marginRight: -11 },
  box: {
    ...panel,
    width: '100%',
    maxWidth: 420,
    aspectRatio: 1,
    alignSelf: 'center',
    alignItems: 'center',
    justifyContent: 'center',
    gap: spacing.md,
    marginTop: 64,
    marginBottom: spacing.xxl,
    overflow: 'hidden',
    borderRadius: radius.sheet,
  },
  picture: { backgroundColor: '#0B0B11' },
  hint: { minHeight: 44, alignItems: 'center' },
  words: { maxWidth: 300, textAlign: 'center' },
}));
