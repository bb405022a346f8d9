import { View } from 'react-native';
import { Mono } from '../Mono';
import type { ChangeTotals } from './tool-group';

/** Lines added and removed. */
export function ChangeBadge({ totals }: { readonly totals: ChangeTotals | undefined }) {
  if (totals === undefined) return null;
  const { additions, deletions } = totals;
  return (
    <View style={{ flexDirection: 'row', flexShrink: 0 }}>
      {additions > 0 && <Mono tone="ok">{`+${additions}`}</Mono>}
      {deletions > 0 && <Mono tone="danger">{`-${deletions}`}</Mono>}
    </View>
  );
}
