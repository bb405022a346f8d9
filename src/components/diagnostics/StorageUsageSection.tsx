import { View } from 'react-native';
import { fieldsOf, isNumber } from '../../../lib/json';
import { isInReach } from '../../features/control-plane/connection/model/how-connected';
import { makeStyles } from '../../theme/make-styles';
import { useRead } from '../page-work/use-read';
import { useOrvoStore, useCore } from '../shell/app-core';
import { Text } from '../ui/Text';
import { LongButton } from './LongButton';
import { usageTexts as texts } from './page-texts';
import { Panel } from './Panel';
import { routeLines, fmtBytes, usageRows, type DataVersions } from './usage-rows';

/** What mini apps cost: on the phone, and on the computer as far as that can say it now. */
export function StorageUsageSection() {
  const styles = useStyles();
  const isConnected = useOrvoStore(isInReach);
  const { phone, computer } = useUsage(isConnected);
  const { assets = null, media, apps = new Map() } = phone.data ?? {};
  const { versions = new Map() as DataVersions, routes = null, isReachable = isConnected } = computer.data ?? {};
  const rows = usageRows(apps, assets?.byOwner ?? new Map(), versions);
  return (
    <Panel title={texts.title}>
      {media !== undefined && (
        <Text variant="caption" tone="quiet">
          {texts.media(media.requests, fmtBytes(media.bytes), media.fetches, media.pending)}
        </Text>
      )}
      <LongButton
        label={computer.loading ? texts.reading : texts.refresh}
        onPress={() => {
          void phone.again();
          void computer.again();
        }}
      />
      <Text variant="caption">{assets === null ? texts.noTotal : texts.total(fmtBytes(assets.total), assets.byOwner.size)}</Text>
      {rows.length === 0 && (
        <Text variant="caption" tone="quiet">
          {texts.none}
        </Text>
      )}
      {rows.map(({ id, lines }) => (
        <View key={id} style={styles.app}>
          <Text variant="label" numberOfLines={1}>
            {id}
          </Text>
          {lines.map((line) => (
            <Text key={line} variant="caption" tone="quiet">
              {line}
            </Text>
          ))}
        </View>
      ))}
      {routes !== null && (
        <View style={styles.app}>
          <Text variant="label">{texts.routes(routes.length)}</Text>
          {(routes.length === 0 ? [texts.noRoutes] : routes).map((line) => (
            <Text key={line} variant="caption" tone="quiet">
              {line}
            </Text>
          ))}
        </View>
      )}
      {routes === null && !computer.loading && !isReachable && (
        <Text variant="caption" tone="quiet">
          {texts.unavailable}
        </Text>
      )}
    </Panel>
  );
}

interface OnComputer {
  readonly versions: DataVersions;
  /** Null until they have been read once; then the last ones stay. */
  readonly routes: readonly string[] | null;
  readonly isReachable: boolean;
}

function useUsage(isConnected: boolean) {
  const { diagnostics } = useCore();
  const readAssetUse = useOrvoStore((state) => state.readAssetUse);
  const readComputer = useOrvoStore((state) => state.readComputer);
  const { appUse, mediaUse } = diagnostics.apps;
  const assetUse = () => readAssetUse().catch(() => null);

  const phone = useRead(async () => ({ apps: appUse(), media: mediaUse(), assets: await assetUse() }), true);
  const computer = useRead<OnComputer>(async (_signal, shown) => {
    const ids = Array.from(new Set([...appUse().keys(), ...((await assetUse())?.byOwner.keys() ?? [])]));
    const versionOf = async (id: string) => {
      const reply = await readComputer((calls) => calls.extDataVersion(id)).catch(() => null);
      const { ok, v } = fieldsOf(reply);
      return [id, ok === true && isNumber(v) ? v : 'err'] as const;
    };
    const [metrics, versions] = await Promise.all([
      readComputer((calls) => calls.diagMetrics()).then(routeLines, () => null),
      Promise.all(ids.map(versionOf)),
    ]);
    const isReachable = metrics !== null || versions.some(([, version]) => version !== 'err');
    return { versions: new Map(versions), routes: metrics ?? shown?.routes ?? null, isReachable };
  }, isConnected);
  return { phone, computer };
}

const useStyles = makeStyles(({ colors, spacing }) => ({
  app: { paddingTop: spacing.sm, borderTopWidth: 1, borderTopColor: colors.hairline },
}));
