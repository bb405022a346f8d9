import { View } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import type { usePress } from '../page-work/use-press';
import { useOrvoStore } from '../shell/app-core';
import { Button } from '../ui/Button';
import { NoteBox } from '../ui/NoteBox';
import { Segments } from '../ui/Segments';
import { TextField } from '../ui/TextField';
import { KeyField } from './KeyField';
import { customTexts as texts } from './texts';

interface TypedProvider {
  readonly api: (typeof texts.types)[number]['value'];
  readonly name: string;
  readonly address: string;
  readonly apiKey: string;
}

export const emptyForm: TypedProvider = { api: 'openai-completions', name: texts.unnamed, address: '', apiKey: '' };

interface CustomProviderFormProps {
  readonly typed: TypedProvider;
  readonly onType: (change: Partial<TypedProvider>) => void;
  readonly connected: boolean;
  readonly saving: ReturnType<typeof usePress<'save'>>;
  readonly error: string | null;
  /** Null: what was wrong before does not matter any more. */
  readonly tell: (failure: unknown) => void;
  readonly onRefuse: (text: string) => void;
  readonly onAdded: () => void;
}

/** A new provider: what it speaks, where it is, and the key for it. */
export function CustomProviderForm({ typed, onType, connected, saving, error, tell, onRefuse, onAdded }: CustomProviderFormProps) {
  const { api, name, address } = typed;
  const styles = useStyles();
  const { busy, press } = saving;
  const add = useOrvoStore((state) => state.addCustomProvider);

  const save = () => {
    const baseUrl = address.trim();
    const apiKey = typed.apiKey.trim();
    if (!/^https?:\/\//.test(baseUrl) || apiKey === '') {
      onRefuse(texts.refused);
      return;
    }
    tell(null);
    void press('save', () => add({ name: name.trim() || texts.unnamed, baseUrl, apiKey, api }), { done: onAdded, failed: tell });
  };
  return (
    <View style={styles.form}>
      <Segments
        label={texts.type}
        choices={texts.types}
        chosen={api}
        onChoose={(type) => {
          onType({ api: type });
          tell(null);
        }}
      />
      <TextField
        autoComplete="off"
        label={texts.name}
        placeholder={texts.unnamed}
        value={name}
        onChangeText={(text) => {
          onType({ name: text });
        }}
      />
      <TextField
        autoComplete="off"
        label={texts.address}
        placeholder={texts.types.find(({ value }) => value === api)?.address}
        inputMode="url"
        value={address}
        onChangeText={(text) => {
          onType({ address: text });
          tell(null);
        }}
      />
      <KeyField
        label={texts.key}
        placeholder={texts.keyHint}
        value={typed.apiKey}
        onChangeText={(text) => {
          onType({ apiKey: text });
        }}
      />
      {error !== null && <NoteBox role="alert" kind="error" text={error} />}
      <Button label={busy === null ? texts.save : texts.saving} disabled={busy !== null || !connected} onPress={save} />
    </View>
  );
}

const useStyles = makeStyles(({ spacing }) => ({
  form: { gap: spacing.md, paddingHorizontal: spacing.lg, paddingBottom: spacing.lg },
}));
