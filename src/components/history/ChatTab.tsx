import { ScrollView } from 'react-native';
import { deviceCopy } from '../../features/control-plane/core/copy/copy';
import { makeStyles } from '../../theme/make-styles';
import { useCore } from '../shell/app-core';
import { Button } from '../ui/Button';
import { Text } from '../ui/Text';
import { historyTexts as texts } from './texts';

const sections = [
  [texts.thisPhone, texts.noChatsHere],
  [texts.otherDevices, texts.noChatsElsewhere],
] as const;

export function ChatTab({ onOpenCloudChat }: { readonly onOpenCloudChat: () => void }) {
  const styles = useStyles();
  const { hasCloudChat } = useCore();
  return (
    <ScrollView style={styles.list} contentContainerStyle={styles.content}>
      {hasCloudChat && <Button kind="secondary" icon="cloud" label={deviceCopy().cloudChat.title} onPress={onOpenCloudChat} />}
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
