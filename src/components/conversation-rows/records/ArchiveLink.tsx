import { useTheme } from '../../../theme/AppThemeProvider';
import { makeStyles } from '../../../theme/make-styles';
import { Icon } from '../../ui/Icon';
import { Pressable } from '../../ui/Pressable';
import { Text } from '../../ui/Text';
import { rowTexts as texts } from '../texts';

export type OpenArchive = (compactionId: string) => void;

interface ArchiveLinkProps {
  readonly compactionId: string | undefined;
  readonly onOpenArchive: OpenArchive | undefined;
  readonly centred?: boolean;
}

/** Leads to the messages as they were before a compaction, where these were kept. */
export function ArchiveLink({ compactionId, onOpenArchive, centred = false }: ArchiveLinkProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  if (!compactionId || onOpenArchive === undefined) return null;
  return (
    <Pressable
      role="button"
      aria-label={texts.openArchive}
      onPress={() => {
        onOpenArchive(compactionId);
      }}
      style={[styles.link, centred && styles.centred]}
    >
      <Icon name="archive" size={14} color={colors.accentBright} />
      <Text variant="label" tone="accent">
        {texts.openArchive}
      </Text>
    </Pressable>
  );
}

const useStyles = makeStyles(({ size }) => ({
  link: { alignSelf: 'flex-start', minHeight: size.touchMin, flexDirection: 'row', alignItems: 'center', gap: 6 },
  centred: { alignSelf: 'center' },
}));
