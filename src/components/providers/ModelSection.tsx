import { useState } from 'react';
import { isAbort } from '../../../lib/coded-error';
import { entryOf } from '../../../lib/records';
import type { MobileProviderSummary } from '../../../shared/agent-contract/mobile-sync/catalog';
import { ModelSheet } from '../models/ModelSheet';
import { ThinkingSheet } from '../models/ThinkingSheet';
import { useReach } from '../page-work/use-reach';
import { useRead } from '../page-work/use-read';
import { useOrvoStore } from '../shell/app-core';
import { chosenComputerOf } from '../shell/chosen-computer';
import { useFocusedForeground } from '../shell/use-focused-foreground';
import { LinkRow } from '../ui/rows/LinkRow';
import { ListRow } from '../ui/rows/ListRow';
import { RowGroup } from '../ui/rows/RowGroup';
import { RowNote } from '../ui/rows/RowNote';
import { SectionTitle } from '../ui/rows/SectionTitle';
import { Text } from '../ui/Text';
import { CustomProvidersCard } from './CustomProvidersCard';
import { LetterTile } from './LetterTile';
import { ProviderAccountsCard } from './ProviderAccountsCard';
import { ProviderApiKeysCard } from './ProviderApiKeysCard';
import { providerTexts as texts } from './texts';
import { useChatDefaults } from './use-chat-defaults';

/** Whose models the computer uses, with which accounts and keys, and with which of them it starts. Each computer has its own. */
export function ModelSection() {
  return <OfComputer key={useOrvoStore(chosenComputerOf)} />;
}

/** As high as the rows of most computers, so that nothing below them moves. */
const awaited = { minHeight: 240 };

function OfComputer() {
  const contents = useOrvoStore((state) => state.catalogContents);
  const reach = useReach();
  const isAway = reach === 'away';
  const hasFailed = useContents(reach === 'near');
  const { model, modelText, level, saving, choose } = useChatDefaults();
  /** Whose models are to choose from; "" for all. */
  const [asked, ask] = useState<string | null>(null);
  const [asksLevel, askLevel] = useState(false);
  if (contents === null && !hasFailed)
    return (
      <>
        <SectionTitle title={texts.section} />
        <RowGroup style={!isAway && awaited}>
          <ListRow first disabled icon="cpu" {...(isAway ? texts.away : { title: texts.none.title, subtitle: texts.reading })} />
        </RowGroup>
      </>
    );

  const all = contents?.providers ?? [];
  const providers = all.filter((provider) => provider.connected && provider.kind !== 'custom');
  const disabled = saving || isAway;
  return (
    <>
      <SectionTitle title={texts.section} />
      {isAway && <RowNote icon="wifi-off" text={texts.offline} />}
      <RowGroup>
        {providers.length === 0 && (
          <ListRow first disabled icon="cpu" title={texts.none.title} subtitle={contents === null ? texts.reading : texts.none.subtitle} />
        )}
        {providers.map(({ id, name, modelCount }, place) => (
          <LinkRow
            key={id}
            first={place === 0}
            icon={<LetterTile name={name || id} />}
            title={name || id}
            subtitle={texts.provider(modelCount)}
            spoken={texts.providerSpoken(name || id, modelCount)}
            disabled={disabled}
            onPress={() => {
              ask(id);
            }}
          />
        ))}
        {providers.filter(hasAccounts).map((provider) => (
          <ProviderAccountsCard key={provider.id} provider={provider} />
        ))}
        {providers.filter(hasKeys).map((provider) => (
          <ProviderApiKeysCard key={provider.id} provider={provider} />
        ))}
        <LinkRow
          icon="cpu"
          title={texts.defaultModel}
          value={modelText}
          disabled={disabled}
          onPress={() => {
            ask('');
          }}
        />
        <LinkRow
          icon="activity"
          title={texts.defaultLevel}
          value={entryOf<string>(texts.levels, level) ?? level}
          disabled={disabled}
          onPress={() => {
            askLevel(true);
          }}
        />
      </RowGroup>
      <CustomProvidersCard providers={all.filter(({ kind }) => kind === 'custom')} connected={!isAway} />
      <Text variant="caption" tone="faint">
        {texts.hint}
      </Text>
      {hasFailed && (
        <Text variant="caption" tone="danger" role="alert">
          {texts.notRead}
        </Text>
      )}
      <ModelSheet
        open={asked !== null}
        chosen={model}
        providerFilter={asked || undefined}
        onClose={() => {
          ask(null);
        }}
        onChoose={(selection) => {
          ask(null);
          choose({ selection });
        }}
      />
      {asksLevel && (
        <ThinkingSheet
          model={model}
          currentLevel={level}
          onClose={() => {
            askLevel(false);
          }}
          onChoose={(thinkingLevel) => {
            askLevel(false);
            choose({ thinkingLevel });
          }}
        />
      )}
    </>
  );
}

const hasAccounts = ({ authType }: MobileProviderSummary) => authType === 'oauth';
const hasKeys = ({ auth, authType }: MobileProviderSummary) => auth?.apiKeySupported ?? authType === 'apikey';

/** Keeps providers and defaults in step while somebody looks; without the computer, those that were kept. Answers whether that fails. */
function useContents(connected: boolean): boolean {
  const isSeen = useFocusedForeground();
  const showCatalogContents = useOrvoStore((state) => state.showCatalogContents);
  const show = async () => {
    await showCatalogContents();
    return true;
  };
  useRead(show, isSeen && !connected);
  const { error } = useRead(show, isSeen && connected);
  return error !== null && !isAbort(error);
}
