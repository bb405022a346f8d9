import { useState } from 'react';
import { View } from 'react-native';
import type { MobileProviderSummary } from '../../../shared/agent-contract/mobile-sync/catalog';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { useOrvoStore } from '../shell/app-core';
import { Chevron } from '../ui/Chevron';
import { FriendButton } from '../ui/FriendButton';
import { Pressable } from '../ui/Pressable';
import { Tag } from '../ui/Tag';
import { Text } from '../ui/Text';
import { askFirst } from './ask-first';
import { EntryCard } from './EntryCard';
import { ListStart } from './ListStart';
import { accountsOf, type ProviderAccount } from './provider-records';
import { ProviderFold } from './ProviderFold';
import { QuotaBar } from './QuotaBar';
import { accountTexts as texts, providerTexts } from './texts';
import { useListPress } from './use-list-press';
import { useProviderList } from './use-provider-list';

/** The accounts with which the computer is signed in at a provider. New ones are added there. */
export function ProviderAccountsCard({ provider: { id, name } }: { readonly provider: MobileProviderSummary }) {
  const styles = useStyles();
  const [open, setOpen] = useState(false);
  const read = useOrvoStore((state) => state.getProviderAccounts);
  const activate = useOrvoStore((state) => state.setActiveProviderAccount);
  const disconnect = useOrvoStore((state) => state.disconnectProviderAccount);
  const enable = useOrvoStore((state) => state.enableProviderAccount);
  const list = useProviderList(async () => accountsOf(await read(id)), open);
  const { busy, act } = useListPress(list);
  const { entries } = list;
  const active = (entries ?? []).filter(({ disabledCause }) => disabledCause === null);
  const disabled = entries?.filter(({ disabledCause }) => disabledCause !== null) ?? [];
  const [current] = active;

  const ask = (title: string, message: string, onPress: () => void) => {
    askFirst(title, message, { text: providerTexts.confirm, style: 'destructive', onPress });
  };
  return (
    <ProviderFold
      provider={name || id}
      title={texts.title}
      spoken={texts.spoken(name || id)}
      tags={
        <>
          {active.length > 0 && <Tag tone="ok" text={texts.active(active.length)} />}
          {disabled.length > 0 && <Tag text={texts.disabled(disabled.length)} />}
        </>
      }
      current={
        <Text variant="caption" tone="quiet" numberOfLines={1}>
          {current?.nickname}
        </Text>
      }
      open={open}
      onFold={() => {
        setOpen(!open);
      }}
    >
      <ListStart list={list} none={texts.none} notRead={texts.notRead} />
      {active.map((account) => (
        <EntryCard
          key={account.id}
          name={account.name}
          dot={account.ok === null ? 'quiet' : account.ok ? 'ok' : 'danger'}
          tag={account === current && <Tag tone="accent" text={providerTexts.current} />}
          end={
            account.expires !== '' && (
              <Text variant="caption" tone="faint">
                {texts.expires(account.expires)}
              </Text>
            )
          }
        >
          {account.reason !== '' && (
            <Text variant="caption" tone="warn" numberOfLines={2}>
              {account.reason}
            </Text>
          )}
          {account.quotas.map((quota, place) => (
            <QuotaBar key={place} quota={quota} />
          ))}
          <View style={styles.actions}>
            {account !== current && (
              <FriendButton
                title={texts.switch}
                disabled={busy === account.id}
                onPress={() => {
                  ask(texts.switchTitle, texts.switchQuestion(account.name), () => {
                    act(account.id, () => activate(id, account.id), texts.notSwitched);
                  });
                }}
              />
            )}
            <FriendButton
              title={texts.signOut}
              disabled={busy === account.id}
              onPress={() => {
                ask(texts.signOutTitle, texts.signOutQuestion(account.name), () => {
                  act(account.id, () => disconnect(id, account.id), texts.notSignedOut);
                });
              }}
            />
          </View>
        </EntryCard>
      ))}
      {disabled.length > 0 && (
        <DisabledAccounts
          accounts={disabled}
          busy={busy}
          onEnable={(account) => {
            act(account, () => enable(id, account), texts.notEnabled);
          }}
        />
      )}
      <Text variant="caption" tone="faint" style={styles.hint}>
        {texts.hint}
      </Text>
    </ProviderFold>
  );
}

interface DisabledAccountsProps {
  readonly accounts: readonly ProviderAccount[];
  readonly busy: string | null;
  readonly onEnable: (id: string) => void;
}

function DisabledAccounts({ accounts, busy, onEnable }: DisabledAccountsProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const [open, setOpen] = useState(false);
  const title = texts.disabledOnes(accounts.length);
  return (
    <>
      <Pressable
        role="button"
        aria-label={title}
        aria-expanded={open}
        onPress={() => {
          setOpen(!open);
        }}
        style={styles.toggle}
      >
        <Chevron open={open} size={16} color={colors.text3} />
        <Text variant="label" tone="quiet">
          {title}
        </Text>
      </Pressable>
      {open &&
        accounts.map(({ id, name, disabledCause }) => (
          <EntryCard
            key={id}
            pale
            name={name}
            end={
              <FriendButton
                title={texts.enable}
                disabled={busy === id}
                onPress={() => {
                  onEnable(id);
                }}
              />
            }
          >
            <Text variant="caption" tone="danger" numberOfLines={2}>
              {disabledCause}
            </Text>
          </EntryCard>
        ))}
    </>
  );
}

const useStyles = makeStyles(({ spacing, size }) => ({
  actions: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'flex-end', gap: spacing.sm },
  toggle: { minHeight: size.touchMin, flexDirection: 'row', alignItems: 'center', gap: spacing.sm, paddingHorizontal: spacing.xs },
  hint: { paddingTop: spacing.xs, paddingHorizontal: spacing.xs },
}));
