import { ScrollView } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { Text } from '../ui/Text';
import { historyTexts as texts } from './texts';

const sections = [
  [texts.thisPhone, texts.noChatsHere],
  [texts.otherDevices, texts.noChatsElsewhere],
] as const;

export function ChatTab() {
  const styles = useStyles();
  return (
    <ScrollView style={styles.list} contentContainerStyle={styles.content}>
      {sections.map(([title, nothing]) => (
        <Text key={title} tone="quiet">
          <Text variant="label" tone="faint" role="heading">
            {`${title}\n`}
          </Text>
          {nothing}
        </Text>
      ))}
    </ScrollView>
  );
}

const useStyles = makeStyles(({ spacing }) => ({
  list: { flex: 1 },
  content: { gap: spacing.xxl, padding: spacing.lg },
}));
