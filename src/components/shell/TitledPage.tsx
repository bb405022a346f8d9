import type { ReactNode } from 'react';
import { View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { makeStyles } from '../../theme/make-styles';
import { TopBar } from '../ui/TopBar';
import { usePageName } from './place/use-page-name';
import { shellTexts } from './texts';

interface TitledPageProps {
  readonly title: string;
  readonly onBack: () => void;
  readonly centred?: boolean;
  /** Opposite the way back. */
  readonly end?: ReactNode;
  readonly children: ReactNode;
}

/** A page that does not scroll: its title with the way back, and below it one thing. */
export function TitledPage({ title, onBack, centred = false, end, children }: TitledPageProps) {
  const styles = useStyles();
  const { top } = useSafeAreaInsets();
  usePageName(title);
  return (
    <View style={[styles.page, { paddingTop: top }]}>
      <TopBar centred={centred} title={title} back={{ label: shellTexts.back, onPress: onBack }} end={end} />
      {children}
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing }) => ({
  page: { flex: 1, paddingHorizontal: spacing.lg, backgroundColor: colors.bgBase },
}));
