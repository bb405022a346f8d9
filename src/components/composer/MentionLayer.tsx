import { View } from 'react-native';
import { useMobileApps } from '../../features/app-shell/mobile-apps';
import { makeStyles } from '../../theme/make-styles';
import { Text } from '../ui/Text';
import { inputText } from './input-text';
import type { MentionProjection } from './mentions/mention-editor';

/** Draws the text over an input that shows none of its own, so that names can stand out in it. */
export function MentionLayer({ projection, offset }: { readonly projection: MentionProjection; readonly offset: number }) {
  const styles = useStyles();
  const apps = useMobileApps((state) => state.apps);
  const { text, mentions } = projection;
  const parts = mentions.map(({ id, displayStart, displayEnd }, index) => {
    const plain = text.slice(mentions[index - 1]?.displayEnd ?? 0, displayStart);
    const isInstalled = apps.some((app) => app.id === id && app.installed);
    return { plain, name: text.slice(displayStart, displayEnd), tone: isInstalled ? ('accent' as const) : ('quiet' as const) };
  });
  return (
    <View style={styles.layer} aria-hidden>
      <Text style={[inputText, styles.text, { transform: [{ translateY: -offset }] }]} textBreakStrategy="simple">
        {parts.map(({ plain, name, tone }, index) => [
          plain,
          <Text key={index} tone={tone} style={styles.name}>
            {name}
          </Text>,
        ])}
        {text.slice(mentions.at(-1)?.displayEnd)}
      </Text>
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  layer: { position: 'absolute', top: 0, left: 0, right: 0, bottom: 0, overflow: 'hidden', pointerEvents: 'none' },
  text: { color: colors.text1 },
  name: { fontSize: inputText.fontSize, lineHeight: inputText.lineHeight, textDecorationLine: 'underline' },
}));
