import { ScrollView, View } from 'react-native';
import type { TrafficMatrix } from '../../features/control-plane/diagnostics/model/traffic-accumulator';
import { showDialog } from '../../platform/dialog';
import { makeStyles } from '../../theme/make-styles';
import { Pressable } from '../ui/Pressable';
import { Text } from '../ui/Text';
import { categoryLabel, cellText, heatMapOf, surfaceLabel } from './traffic-view';

/** Which screen has caused how much of which kind. The screens' names stay while the kinds scroll. */
export function HeatMap({ matrix }: { readonly matrix: TrafficMatrix }) {
  const styles = useStyles();
  const { categories, rows } = heatMapOf(matrix);
  return (
    <View style={styles.map}>
      <View style={styles.names}>
        <View style={styles.corner} />
        {rows.map(({ surface }) => (
          <View key={surface} style={styles.name}>
            <Text variant="caption" tone="quiet" inBar numberOfLines={1}>
              {surfaceLabel(surface)}
            </Text>
          </View>
        ))}
      </View>
      <ScrollView horizontal showsHorizontalScrollIndicator={false}>
        <View>
          <View style={styles.row}>
            {categories.map((category) => (
              <View key={category} style={[styles.cell, styles.corner]}>
                <Text variant="tiny" tone="quiet" inBar numberOfLines={1}>
                  {categoryLabel(category)}
                </Text>
              </View>
            ))}
          </View>
          {rows.map(({ surface, cells }) => (
            <View key={surface} style={styles.row}>
              {cells.map(({ strength, cell }, place) => {
                const name = `${surfaceLabel(surface)} / ${categories[place] ?? ''}`;
                if (cell === undefined) return <View key={place} style={styles.cell} />;
                return (
                  <Pressable
                    key={place}
                    role="button"
                    aria-label={name}
                    onPress={() => {
                      showDialog({ title: name, message: cellText(cell) });
                    }}
                    style={styles.cell}
                  >
                    <View style={[styles.heat, { opacity: strength }]} />
                  </Pressable>
                );
              })}
            </View>
          ))}
        </View>
      </ScrollView>
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing }) => ({
  map: { flexDirection: 'row', gap: spacing.sm },
  names: { width: 72 },
  corner: { height: 20, alignItems: 'center', justifyContent: 'center' },
  name: { height: 36, justifyContent: 'center' },
  row: { flexDirection: 'row' },
  cell: { width: 52, height: 36, padding: 1.5 },
  heat: { flex: 1, borderRadius: 4, backgroundColor: colors.accent },
}));
