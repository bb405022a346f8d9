import { useState } from 'react';
import { View } from 'react-native';
import { failureText } from '../../../features/control-plane/core/failure-text';
import type { ChangeRound, SessionExtras } from '../../../features/control-plane/sessions/model/rows/chat-row';
import { showDialog } from '../../../platform/dialog';
import { useTheme } from '../../../theme/AppThemeProvider';
import { makeStyles } from '../../../theme/make-styles';
import { ChangeBadge } from '../../conversation-rows/tools/ChangeBadge';
import { usePress } from '../../page-work/use-press';
import { useOrvoStore } from '../../shell/app-core';
import { Chevron } from '../../ui/Chevron';
import { Fold } from '../../ui/Fold';
import { Icon } from '../../ui/Icon';
import { PathText } from '../../ui/PathText';
import { Pressable } from '../../ui/Pressable';
import { RowName } from '../../ui/rows/RowName';
import { Spinner } from '../../ui/Spinner';
import { NothingHere } from './ExtrasLine';
import { extrasTexts as texts } from './texts';

interface ChangesListProps {
  readonly extras: SessionExtras;
  readonly onClose: () => void;
}

/** The files that were changed, by what the user had asked for; the newest first. A tap opens one in the app that is made for it. */
export function ChangesList({ extras: { changes }, onClose }: ChangesListProps) {
  const styles = useStyles();
  if (changes.rounds.length === 0) return <NothingHere>{texts.noChanges}</NothingHere>;
  return (
    <View style={styles.rounds}>
      {[...changes.rounds].reverse().map((round) => (
        <Round key={round.key} round={round} onOpened={onClose} />
      ))}
    </View>
  );
}

function Round({ round, onOpened }: { readonly round: ChangeRound; readonly onOpened: () => void }) {
  const styles = useStyles();
  const { ink } = useTheme();
  const [open, setOpen] = useState(false);
  const openPathInApp = useOrvoStore((state) => state.openPathInApp);
  const { busy, press } = usePress();
  const show = (path: string) =>
    press(path, () => openPathInApp(path), {
      done: onOpened,
      failed(error) {
        showDialog({ title: texts.notOpened, message: failureText(error, texts.notReached) });
      },
    });
  const { key, preview, additions, deletions, files } = round;
  const title = key === 'pre' ? texts.beforeFirst : preview || texts.noText;
  return (
    <View style={styles.round}>
      <Pressable
        role="button"
        aria-label={texts.round(title, additions, deletions)}
        aria-expanded={open}
        onPress={() => {
          setOpen(!open);
        }}
        style={styles.head}
      >
        <Chevron open={open} size={16} color={ink.faint} />
        <RowName variant="label" style={styles.title}>
          {title}
        </RowName>
        <ChangeBadge totals={round} />
      </Pressable>
      <Fold open={open}>
        {files.map((file) => (
          <Pressable
            key={file.path}
            role="button"
            aria-label={texts.open(file.path)}
            aria-busy={busy === file.path}
            onPress={() => void show(file.path)}
            style={styles.file}
          >
            {busy === file.path ? <Spinner size={16} /> : <Icon name="file-text" size={16} color={ink.faint} />}
            <PathText variant="caption" path={file.path} style={styles.path} />
            <ChangeBadge totals={file} />
          </Pressable>
        ))}
      </Fold>
    </View>
  );
}

const useStyles = makeStyles(({ panel, colors, spacing, radius, monoFont }) => ({
  rounds: { gap: spacing.sm },
  round: { ...panel, borderRadius: radius.lg, overflow: 'hidden' },
  head: { minHeight: 48, flexDirection: 'row', alignItems: 'center', gap: 9, paddingHorizontal: 14 },
  title: { flex: 1, minWidth: 0 },
  file: {
    minHeight: 44,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 9,
    paddingHorizontal: 14,
    borderTopWidth: 1,
    borderTopColor: colors.hairline,
  },
  path: { flex: 1, minWidth: 0, fontFamily: monoFont },
}));
