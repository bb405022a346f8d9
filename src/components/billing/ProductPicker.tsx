import { View } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { Button } from '../ui/Button';
import { RowGroup } from '../ui/rows/RowGroup';
import { Text } from '../ui/Text';
import { CHANNEL_META, ChannelRow } from './ChannelRow';
import { PackPicker } from './PackPicker';
import { allowsChannel } from './payment-order';
import type { Recharge } from './recharge';
import { rechargeTexts as texts } from './texts';

/** What there is to buy, and how to pay for it. */
export function ProductPicker({
  state,
  recharge,
}: {
  readonly state: ReturnType<Recharge['state']['getState']>;
  readonly recharge: Recharge;
}) {
  const styles = useStyles();
  const { balance, products, product, loading, error, channel, ordering } = state;
  return (
    <>
      <PackPicker
        balance={balance}
        note={texts.packsNote}
        packs={products}
        chosen={product}
        loading={loading}
        error={error}
        onChoose={recharge.choose}
        onRetry={recharge.reload}
      />
      <Text variant="label" role="heading" style={styles.section}>
        {texts.channels}
      </Text>
      <View role="radiogroup" aria-label={texts.channelsSpoken}>
        <RowGroup>
          {CHANNEL_META.map((each, place) => (
            <ChannelRow
              key={each.id}
              {...each}
              first={place === 0}
              chosen={each.id === channel}
              disabled={!allowsChannel(product, each.id)}
              onChoose={recharge.chooseChannel}
            />
          ))}
        </RowGroup>
      </View>
      <Button
        label={product === null ? texts.chooseFirst : texts.pay(product.price)}
        busy={ordering}
        disabled={product === null}
        onPress={() => void recharge.pay()}
        style={styles.pay}
      />
    </>
  );
}

const useStyles = makeStyles(({ spacing }) => ({
  section: { marginTop: spacing.md },
  pay: { marginTop: spacing.sm },
}));
