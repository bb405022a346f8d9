import { useIsFocused } from 'expo-router';
import { ScrollView, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { deviceCopy } from '../../features/control-plane/core/copy/copy';
import { failureText } from '../../features/control-plane/core/failure-text';
import { makeStyles } from '../../theme/make-styles';
import { usePages } from '../page-work/use-pages';
import { useRead } from '../page-work/use-read';
import { useOrvoStore } from '../shell/app-core';
import { useSafeBack } from '../shell/back/use-safe-back';
import { chosenComputerOf } from '../shell/chosen-computer';
import { TitledPage } from '../shell/TitledPage';
import { Button } from '../ui/Button';
import { NoteBox } from '../ui/NoteBox';
import { RowGroup } from '../ui/rows/RowGroup';
import { Spinner } from '../ui/Spinner';
import { Text } from '../ui/Text';
import { amount, localTime, statusText } from './amounts';

/** What was paid for transfers through the pool. */
export function HeavyStatementScreen() {
  const back = useSafeBack();
  const owner = useOrvoStore(chosenComputerOf);
  return (
    <TitledPage title={deviceCopy().heavy.statement} onBack={back}>
      <Body key={owner} />
    </TitledPage>
  );
}

function Body() {
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  const { heavy } = deviceCopy();
  const readHeavyStatement = useOrvoStore((state) => state.readHeavyStatement);
  const first = useRead((signal) => readHeavyStatement(undefined, signal), useIsFocused());
  const { busy, error, more, retry } = usePages(first, async (shown) => {
    const next = await readHeavyStatement(shown.nextCursor);
    return { ...next, entries: [...shown.entries, ...next.entries] };
  });
  const { data: statement } = first;
  const isLoading = first.loading || busy !== null;
  const failure = isLoading ? null : (error ?? first.error);

  return (
    <ScrollView
      showsVerticalScrollIndicator={false}
      style={styles.scroll}
      contentContainerStyle={[styles.content, { paddingBottom: bottom + 24 }]}
    >
      {statement !== null && (
        <RowGroup style={styles.balances}>
          <Balance label={heavy.balance} value={statement.experienceMicroYuan} />
          <View style={styles.rule} />
          <Balance label={heavy.net} value={statement.netMicroYuan} />
        </RowGroup>
      )}
      {statement?.entries.map(({ orderId, state, updatedAt, actualBytes, chargedMicroYuan }) => (
        <RowGroup key={orderId} style={styles.order}>
          <Text variant="line" selectable numberOfLines={1} style={styles.id}>
            {orderId}
          </Text>
          <Text variant="caption" tone="quiet" style={styles.digits}>
            {`${statusText(state)} · ${localTime(updatedAt)}`}
          </Text>
          <Text variant="caption" tone="quiet" style={styles.digits}>
            {`${heavy.actualBytes} ${actualBytes.toLocaleString()} B · ${heavy.charge} `}
            <Text variant="caption" style={styles.price}>
              {amount(chargedMicroYuan)}
            </Text>
          </Text>
        </RowGroup>
      ))}
      {statement?.entries.length === 0 && (
        <Text tone="quiet" style={styles.empty}>
          {heavy.noOrders}
        </Text>
      )}
      {failure !== null && <NoteBox role="alert" kind="error" text={failureText(failure, heavy.statementError)} />}
      {isLoading && (
        <View role="status" aria-label={heavy.loading} style={styles.loading}>
          <Spinner />
        </View>
      )}
      {!isLoading && (failure !== null || statement?.nextCursor !== undefined) && (
        <Button
          kind="secondary"
          size="large"
          label={failure === null ? heavy.more : heavy.retry}
          onPress={() => {
            void (failure === null ? more() : retry());
          }}
        />
      )}
    </ScrollView>
  );
}

function Balance({ label, value }: { readonly label: string; readonly value: number }) {
  const styles = useStyles();
  return (
    <View style={styles.balance}>
      <Text variant="reading" tone="quiet" style={styles.grows}>
        {label}
      </Text>
      <Text variant="title" style={styles.digits}>
        {amount(value)}
      </Text>
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing, monoFont }) => ({
  scroll: { flex: 1, marginHorizontal: -spacing.lg },
  content: { gap: spacing.md, paddingTop: spacing.md, paddingHorizontal: spacing.lg },
  balances: { marginBottom: spacing.lg },
  balance: {
    minHeight: 52,
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    alignContent: 'center',
    columnGap: spacing.md,
    paddingVertical: spacing.sm,
    paddingHorizontal: spacing.lg,
  },
  rule: { height: 1, backgroundColor: colors.hairline },
  grows: { flexGrow: 1 },
  order: { gap: 3, paddingVertical: spacing.md, paddingHorizontal: spacing.lg },
  id: { fontFamily: monoFont },
  digits: { fontVariant: ['tabular-nums'] },
  price: { fontWeight: '600', fontVariant: ['tabular-nums'] },
  empty: { textAlign: 'center', paddingVertical: spacing.xl },
  // As tall as the button that it stands for.
  loading: { minHeight: 44, alignItems: 'center', justifyContent: 'center' },
}));
