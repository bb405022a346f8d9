import { useState } from 'react';
import { View } from 'react-native';
import type { MobileProviderSummary } from '../../../shared/agent-contract/mobile-sync/catalog';
import { makeStyles } from '../../theme/make-styles';
import { useOrvoStore } from '../shell/app-core';
import { FriendButton } from '../ui/FriendButton';
import { Tag } from '../ui/Tag';
import { Text } from '../ui/Text';
import { AddKey } from './AddKey';
import { askFirst } from './ask-first';
import { EntryCard } from './EntryCard';
import { ListStart } from './ListStart';
import { keysOf, type ApiKeyEntry } from './provider-records';
import { ProviderFold } from './ProviderFold';
import { keyTexts as texts, providerTexts } from './texts';
import { useListPress } from './use-list-press';
import { useNewKey } from './use-new-key';
import { useProviderList } from './use-provider-list';

/** The keys that the computer has for a provider. A new one goes there, and only its mask comes back. */
export function ProviderApiKeysCard({ provider: { id, name } }: { readonly provider: MobileProviderSummary }) {
  const styles = useStyles();
  const [open, setOpen] = useState(false);
  const read = useOrvoStore((state) => state.getApiKeyPool);
  const activate = useOrvoStore((state) => state.activateApiKey);
  const remove = useOrvoStore((state) => state.removeApiKey);
  const list = useProviderList(async () => keysOf(await read(id)), open);
  const { busy, act } = useListPress(list);
  const newKey = useNewKey(id, list);
  const { entries } = list;
  const current = entries?.find(({ isCurrent }) => isCurrent);

  const askToUse = (key: ApiKeyEntry) => {
    const onPress = () => {
      act(key.id, () => activate(id, key.id), texts.notSwitched);
    };
    askFirst(texts.switchTitle, texts.switchQuestion(key.label || key.preview), { text: texts.switch, style: 'primary', onPress });
  };
  const askToRemove = (key: ApiKeyEntry) => {
    const onPress = () => {
      act(key.id, () => remove(id, key.id), texts.notRemoved);
    };
    const question = texts.removeQuestion(key.label || key.preview, key.isCurrent);
    askFirst(texts.removeTitle, question, { text: providerTexts.remove, style: 'destructive', onPress });
  };
  return (
    <ProviderFold
      provider={name || id}
      title={texts.title}
      spoken={texts.spoken(name || id)}
      tags={entries !== null && entries.length > 0 && <Tag text={texts.count(entries.length)} />}
      current={
        <Text variant="caption" tone="ok" numberOfLines={1} style={styles.mono}>
          {current?.preview}
        </Text>
      }
      open={open}
      onFold={() => {
        setOpen(!open);
      }}
    >
      <ListStart list={list} none={texts.none} notRead={texts.notRead} />
      {entries?.map((key) => (
        <EntryCard
          key={key.id}
          name={key.label || texts.unnamed}
          dot={key.isCurrent ? 'ok' : 'quiet'}
          tag={key.isCurrent && <Tag tone="accent" text={providerTexts.current} />}
          end={
            <Text variant="caption" tone="quiet" style={styles.mono}>
              {key.preview}
            </Text>
          }
        >
          <View style={styles.foot}>
            <Text variant="caption" tone="faint" style={styles.added}>
              {key.added === '' ? '' : texts.added(key.added)}
            </Text>
            {!key.isCurrent && (
              <FriendButton
                title={texts.makeCurrent}
                disabled={busy === key.id}
                onPress={() => {
                  askToUse(key);
                }}
              />
            )}
            <FriendButton
              title={providerTexts.remove}
              disabled={busy === key.id}
              onPress={() => {
                askToRemove(key);
              }}
            />
          </View>
        </EntryCard>
      ))}
      <AddKey {...newKey} />
    </ProviderFold>
  );
}

const useStyles = makeStyles(({ spacing, monoFont }) => ({
  mono: { fontFamily: monoFont },
  foot: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', justifyContent: 'flex-end', gap: spacing.sm },
  added: { flexGrow: 1 },
}));
