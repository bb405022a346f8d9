import { useEffect } from 'react';
import { View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useStore } from 'zustand';
import { deviceCopy } from '../../features/control-plane/core/copy/copy';
import { formatSessionTargetKey } from '../../features/control-plane/core/session-target';
import { makeStyles } from '../../theme/make-styles';
import { TalkList } from '../friend-conversation/TalkList';
import { TitledPage } from '../shell/TitledPage';
import { useKeyboardDock } from '../shell/use-keyboard-dock';
import { Button } from '../ui/Button';
import { Text } from '../ui/Text';
import type { CloudChatVisit } from './cloud-chat-visit';
import { CloudChatDock } from './CloudChatDock';

interface CloudChatProps {
  readonly visit: CloudChatVisit;
  readonly isSeen: boolean;
  readonly onBack: () => void;
}

/** The open chat and the way to the others. Each time it comes in sight it begins with what is saved. */
export function CloudChat({ visit, isSeen, onBack }: CloudChatProps) {
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  const { host, onLayout, keyboardOpen, keyboardBottom } = useKeyboardDock(0);
  useEffect(() => {
    if (!isSeen) return undefined;
    void visit.begin();
    return visit.end;
  }, [visit, isSeen]);
  const { record, chats, busy } = useStore(visit.store);
  const texts = deviceCopy().cloudChat;
  const openKey = record && formatSessionTargetKey(record.target);
  const others = (
    <>
      <Button kind="secondary" icon="plus" label={texts.create} disabled={busy} onPress={() => void visit.create()} />
      {chats.map(({ target, title }) => {
        const key = formatSessionTargetKey(target);
        if (key === openKey) return null;
        return (
          <Button
            key={key}
            kind="quiet"
            label={title || texts.untitled}
            disabled={busy}
            onPress={() => void visit.open(target)}
            style={styles.chat}
          />
        );
      })}
    </>
  );
  const turns = (record?.prompts ?? []).map(({ id, text }) => {
    const replies = record?.messages.filter(({ request_id }) => request_id === id) ?? [];
    return {
      id,
      length: [text, ...replies.map((reply) => reply.text)].join('').length,
      content: (
        <View style={styles.turn}>
          <Text variant="reading" tone="accent" selectable>
            {text}
          </Text>
          {replies.map((reply) => (
            <Text key={reply.id} variant="reading" selectable>
              {reply.text}
            </Text>
          ))}
        </View>
      ),
    };
  });
  return (
    <TitledPage title={record?.title || texts.title} onBack={onBack}>
      <View ref={host} onLayout={onLayout} style={[styles.page, { paddingBottom: keyboardOpen ? keyboardBottom : bottom }]}>
        <TalkList key={openKey} items={[{ id: 'chats', length: 0, content: others }, ...turns]} endSpace={0} />
        <CloudChatDock visit={visit} />
      </View>
    </TitledPage>
  );
}

const useStyles = makeStyles(({ spacing }) => ({
  page: { flex: 1 },
  chat: { alignSelf: 'flex-start', maxWidth: '100%', paddingHorizontal: 0 },
  turn: { gap: spacing.sm },
}));
