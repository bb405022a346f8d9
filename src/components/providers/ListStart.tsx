import { Button } from '../ui/Button';
import { NoteBox } from '../ui/NoteBox';
import { Spinner } from '../ui/Spinner';
import { Text } from '../ui/Text';
import { refusalText } from './refusal-text';
import { providerTexts } from './texts';
import type { ProviderList } from './use-provider-list';

interface ListStartProps {
  readonly list: ProviderList<unknown>;
  /** What an empty list means. */
  readonly none: string;
  readonly notRead: (reason: string) => string;
}

/** What is to be said of a list before its first entry. */
export function ListStart({ list: { entries, error, reading, isAway, again }, none, notRead }: ListStartProps) {
  if (error !== null)
    return (
      <NoteBox role="alert" kind="error" text={notRead(refusalText(error))}>
        {!isAway && <Button kind="secondary" size="small" label={providerTexts.again} busy={reading} onPress={() => void again()} />}
      </NoteBox>
    );
  if (entries === null && !isAway) return <Spinner />;
  const quiet = entries === null ? providerTexts.awaitsComputer : entries.length === 0 ? none : null;
  return (
    quiet !== null && (
      <Text variant="caption" tone="quiet">
        {quiet}
      </Text>
    )
  );
}
