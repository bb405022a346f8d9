import { useEffect, useRef, type ReactNode } from 'react';
import { ScrollView, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { makeStyles } from '../../theme/make-styles';
import { TitledPage } from '../shell/TitledPage';
import { useKeyboardDock } from '../shell/use-keyboard-dock';
import { rechargeTexts as texts } from './texts';

/** One column under the title, however credits are paid for. */
export function RechargePage({ onBack, children }: { readonly onBack: () => void; readonly children: ReactNode }) {
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  const { host, onLayout, keyboardOpen, keyboardBottom } = useKeyboardDock(0);
  const scroll = useRef<ScrollView>(null);
  useEffect(() => {
    // Only the field at the page's end can have called it.
    if (keyboardOpen) scroll.current?.scrollToEnd({ animated: true });
  }, [keyboardOpen, keyboardBottom]);
  return (
    <TitledPage centred title={texts.title} onBack={onBack}>
      <View ref={host} onLayout={onLayout} style={styles.body}>
        <ScrollView
          ref={scroll}
          keyboardShouldPersistTaps="handled"
          showsVerticalScrollIndicator={false}
          style={{ marginBottom: keyboardBottom }}
          contentContainerStyle={[styles.content, { paddingBottom: keyboardOpen ? 12 : bottom + 24 }]}
        >
          {children}
        </ScrollView>
      </View>
    </TitledPage>
  );
}

const useStyles = makeStyles(({ spacing }) => ({
  body: { flex: 1 },
  content: { flexGrow: 1, width: '100%', maxWidth: 560, alignSelf: 'center', gap: spacing.md, paddingTop: spacing.sm },
}));
