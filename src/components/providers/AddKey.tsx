import { View } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { Button } from '../ui/Button';
import { Text } from '../ui/Text';
import { TextField } from '../ui/TextField';
import { KeyField } from './KeyField';
import { keyTexts as texts } from './texts';
import type { useNewKey } from './use-new-key';

/** Where a new key is pasted. */
export function AddKey({ label, typedKey, error, busy, onType, onAdd }: ReturnType<typeof useNewKey>) {
  const styles = useStyles();
  return (
    <View style={styles.add}>
      <Text variant="label">{texts.heading}</Text>
      <TextField
        aria-label={texts.label}
        placeholder={texts.label}
        value={label}
        onChangeText={(text) => {
          onType({ label: text });
        }}
        autoComplete="off"
      />
      <KeyField
        aria-label={texts.key}
        placeholder={texts.key}
        value={typedKey}
        onChangeText={(text) => {
          onType({ typedKey: text });
        }}
      />
      <Text variant="caption" tone={error === null ? 'faint' : 'danger'} role={error === null ? undefined : 'alert'}>
        {error ?? texts.rule}
      </Text>
      <Button kind="quiet" label={busy ? texts.adding : texts.add} disabled={busy} onPress={onAdd} style={styles.button} />
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing }) => ({
  add: { gap: spacing.sm, paddingTop: spacing.sm, paddingHorizontal: spacing.xs },
  button: { backgroundColor: colors.accentSoft },
}));
