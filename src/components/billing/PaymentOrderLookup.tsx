import { useState } from 'react';
import { View } from 'react-native';
import { appConfig } from '../../platform/app-config';
import { clipboard } from '../../platform/clipboard';
import { links } from '../../platform/links';
import { makeStyles } from '../../theme/make-styles';
import { Button } from '../ui/Button';
import { Chip } from '../ui/Chip';
import { Text } from '../ui/Text';
import { TextField } from '../ui/TextField';
import { configuredSupportUrl } from './payment-order';
import { lookupTexts as texts } from './texts';
import { useOrderLookup } from './use-order-lookup';

const supportUrl = configuredSupportUrl(appConfig.paymentSupportUrl);

/** For whoever has paid and waits: the order's number, how it stands, and whom to ask. */
export function PaymentOrderLookup({ orderId }: { readonly orderId: string | undefined }) {
  const styles = useStyles();
  const [open, setOpen] = useState(false);
  const { id, typed, message, busy, say, lookup, type } = useOrderLookup(orderId);
  const ask = busy ? texts.asking : texts.ask;
  const answer = (
    <Text variant="caption" aria-live="polite" style={styles.answer}>
      {message}
    </Text>
  );

  if (orderId === undefined) {
    if (!open) {
      return (
        <Button
          kind="plain"
          label={texts.open}
          onPress={() => {
            setOpen(true);
          }}
        />
      );
    }
    return (
      <View>
        <TextField
          autoFocus
          aria-label={texts.field}
          placeholder={texts.placeholder}
          maxLength={256}
          value={typed}
          onChangeText={type}
          onSubmitEditing={lookup}
          trailing={<Button kind="plain" size="small" label={ask} disabled={busy || id === ''} onPress={lookup} />}
        />
        <View style={styles.below}>{answer}</View>
      </View>
    );
  }
  return (
    <View>
      <Text variant="caption" tone="quiet" selectable>
        {texts.order}
        <Text variant="caption" tone="quiet" style={styles.number}>
          {orderId}
        </Text>
      </Text>
      <View style={styles.chips}>
        <Help
          label={texts.copy}
          onPress={() => {
            clipboard.setText(orderId).catch(() => {
              say(texts.notCopied);
            });
          }}
        />
        <Help label={ask} disabled={busy} onPress={lookup} />
        {supportUrl !== null && (
          <Help
            label={texts.support}
            onPress={() => {
              links.open(supportUrl).catch(() => {
                say(texts.noSupport);
              });
            }}
          />
        )}
      </View>
      {answer}
    </View>
  );
}

function Help({ label, disabled = false, onPress }: { readonly label: string; readonly disabled?: boolean; readonly onPress: () => void }) {
  return (
    <Chip aria-label={label} disabled={disabled} onPress={onPress} look={useStyles().chip}>
      <Text variant="caption" tone="quiet">
        {label}
      </Text>
    </Chip>
  );
}

const useStyles = makeStyles(({ colors, monoFont, spacing, radius }) => ({
  number: { fontFamily: monoFont },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: spacing.sm },
  chip: { minHeight: 32, borderRadius: radius.xl, borderWidth: 0, backgroundColor: colors.inputFill },
  // Kept free, so that the code below does not move while it is being scanned.
  answer: { minHeight: 17 },
  below: { paddingHorizontal: spacing.lg, paddingTop: spacing.sm },
}));
