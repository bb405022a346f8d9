import { View } from 'react-native';
import { formatCreditBalance as formatPoints } from '../../features/control-plane/clients/model/credits';
import { makeStyles } from '../../theme/make-styles';
import { ProfileGroup } from '../profile/ProfileGroup';
import { Button } from '../ui/Button';
import { Spinner } from '../ui/Spinner';
import { Text } from '../ui/Text';
import { CHANNEL_META, ChannelRow } from './ChannelRow';
import { PackCard } from './PackCard';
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
  const { balance, product, channel, ordering } = state;
  return (
    <>
      <ProfileGroup style={styles.balance}>
        <Text variant="caption" tone="quiet">
          {texts.balance}
        </Text>
        <View aria-label={texts.balanceSpoken} style={styles.line}>
          <Text variant="heading" style={styles.number}>
            {balance === null ? texts.nothing : formatPoints(balance)}
          </Text>
          <Text variant="line" tone="quiet">
            {texts.credits}
          </Text>
        </View>
        <Text variant="caption" tone="faint">
          {texts.balanceNote}
        </Text>
      </ProfileGroup>
      <View style={[styles.line, styles.section]}>
        <Text variant="label" role="heading">
          {texts.packs}
        </Text>
        <Text variant="caption" tone="faint">
          {texts.packsNote}
        </Text>
      </View>
      <Packs state={state} recharge={recharge} />
      <Text variant="label" role="heading" style={styles.section}>
        {texts.channels}
      </Text>
      <View role="radiogroup" aria-label={texts.channelsSpoken}>
        <ProfileGroup>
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
        </ProfileGroup>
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

function Packs({ state, recharge }: Parameters<typeof ProductPicker>[0]) {
  const styles = useStyles();
  const { loading, error, products, product } = state;
  if (loading || error !== null || products.length === 0) {
    return (
      <View aria-live="polite" aria-busy={loading} style={styles.instead}>
        {loading && <Spinner />}
        <Text tone={!loading && error !== null ? 'danger' : 'quiet'} style={styles.words}>
          {loading ? texts.loading : (error ?? texts.noPacks)}
        </Text>
        {!loading && error !== null && <Button kind="secondary" label={texts.retry} onPress={recharge.reload} />}
      </View>
    );
  }
  const pairs = products.flatMap((each, place) => (place % 2 === 0 ? [[each, products[place + 1]] as const] : []));
  return (
    <View role="radiogroup" aria-label={texts.packsSpoken} style={styles.packs}>
      {pairs.map(([left, right]) => (
        <View key={left.id} style={styles.pair}>
          <PackCard pack={left} chosen={left === product} onChoose={recharge.choose} />
          {right === undefined ? (
            <View style={styles.cell} />
          ) : (
            <PackCard pack={right} chosen={right === product} onChoose={recharge.choose} />
          )}
        </View>
      ))}
    </View>
  );
}

const useStyles = makeStyles(({ spacing }) => ({
  balance: { paddingHorizontal: spacing.lg, paddingTop: spacing.md, paddingBottom: spacing.lg - 2 },
  line: { flexDirection: 'row', alignItems: 'baseline', gap: spacing.xs },
  number: { fontVariant: ['tabular-nums'], flexShrink: 1 },
  section: { marginTop: spacing.md, gap: spacing.sm },
  // As high as two rows of packs, so that the button below stays where it is.
  instead: { minHeight: 236, alignItems: 'center', justifyContent: 'center', gap: spacing.md },
  words: { textAlign: 'center' },
  packs: { gap: spacing.md },
  pair: { flexDirection: 'row', gap: spacing.md },
  cell: { flex: 1 },
  pay: { marginTop: spacing.sm },
}));
