import { StyleSheet } from 'react-native';
import { LINK_METRICS_VIEW } from '../../features/app-shell/app-view-pool';
import { useAppViewPool } from '../shell/app-core';
import { Place } from '../shell/place/Place';
import { PooledAppView } from './PooledAppView';

/** The mini apps that run. They lie above all pages, and only the one in front is seen. */
export default function AppViewPoolHost() {
  const generation = useAppViewPool((pool) => pool.generation);
  const activeId = useAppViewPool((pool) => pool.activeId);
  const order = useAppViewPool((pool) => pool.order);
  // Always in the same order: a frame that moves in the document begins anew.
  const ids = order.filter((id) => id !== LINK_METRICS_VIEW).sort();
  return ids.map((id) => {
    const isInFront = id === activeId;
    return (
      <Place key={`${generation}:${id}`} isInFront={isInFront} style={[styles.layer, !isInFront && styles.behind]}>
        <PooledAppView id={id} isInFront={isInFront} />
      </Place>
    );
  });
}

const styles = StyleSheet.create({
  layer: StyleSheet.absoluteFill,
  behind: { opacity: 0, zIndex: -1, pointerEvents: 'none' },
});
