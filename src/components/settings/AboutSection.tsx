import { useEffect, useRef, useState } from 'react';
import { entryOf } from '../../../lib/records';
import { appConfig } from '../../platform/app-config';
import { clock } from '../../platform/clock';
import { showDialog } from '../../platform/dialog';
import { makeStyles } from '../../theme/make-styles';
import { BrandMark } from '../account/BrandMark';
import { useOrvoStore } from '../shell/app-core';
import { DialogCard } from '../status/DialogCard';
import { StatusModal } from '../status/StatusModal';
import { Button } from '../ui/Button';
import { Pressable } from '../ui/Pressable';
import { LinkRow } from '../ui/rows/LinkRow';
import { RowGroup } from '../ui/rows/RowGroup';
import { SectionTitle } from '../ui/rows/SectionTitle';
import { Text } from '../ui/Text';
import { aboutTexts as texts } from './texts';

const TAPS = 7;
const FORGOTTEN_MS = 2000;
const version = appConfig.version || 'dev';

/** Which app this is. Seven quick taps on its version show or hide what developers look at. */
export function AboutSection() {
  const styles = useStyles();
  const environment = useOrvoStore((state) => state.runtimeConfig.environment);
  const tap = useVersionTaps();
  const [open, setOpen] = useState(false);
  const close = () => {
    setOpen(false);
  };
  return (
    <>
      <SectionTitle title={texts.section} />
      <RowGroup>
        <LinkRow
          first
          icon="info"
          title={texts.row}
          value={texts.version(version)}
          onPress={() => {
            setOpen(true);
          }}
        />
      </RowGroup>
      <StatusModal visible={open} transparent onRequestClose={close}>
        <DialogCard label={texts.row} beside={{ label: texts.closeSpoken, onPress: close }} style={styles.card}>
          <BrandMark size={64} />
          <Text variant="heading" role="heading" style={styles.centred}>
            {texts.name}
          </Text>
          <Pressable role="button" aria-label={texts.versionSpoken(version)} hitSlop={10} onPress={tap} style={styles.version}>
            <Text tone="quiet" selectable={false}>
              {texts.version(version)}
            </Text>
          </Pressable>
          <Text variant="caption" tone="accent" style={styles.badge}>
            {entryOf<string>(texts.environments, environment) ?? environment}
          </Text>
          <Text tone="quiet" style={styles.centred}>
            {texts.tagline}
          </Text>
          <Button kind="secondary" label={texts.close} onPress={close} style={styles.close} />
        </DialogCard>
      </StatusModal>
    </>
  );
}

function useVersionTaps(): () => void {
  const toggleDiagnosticsUnlocked = useOrvoStore((state) => state.toggleDiagnosticsUnlocked);
  const taps = useRef({ count: 0, forget: () => undefined as void });
  useEffect(() => {
    const { current } = taps;
    return () => {
      current.forget();
    };
  }, []);

  const toggle = async () => {
    try {
      showDialog((await toggleDiagnosticsUnlocked()) ? texts.diagnosticsOn : texts.diagnosticsOff);
    } catch {
      // The page itself shows whether they are there.
    }
  };
  return () => {
    const { current } = taps;
    current.forget();
    current.count++;
    current.forget = clock.schedule(() => {
      current.count = 0;
    }, FORGOTTEN_MS);
    if (current.count < TAPS) return;
    current.count = 0;
    current.forget();
    void toggle();
  };
}

const useStyles = makeStyles(({ colors, spacing, radius, size }) => ({
  card: { alignItems: 'center', gap: spacing.md },
  version: { minHeight: size.touchMin, minWidth: 88, marginVertical: -spacing.lg, alignItems: 'center', justifyContent: 'center' },
  badge: { paddingHorizontal: spacing.sm + 2, paddingVertical: spacing.xs, borderRadius: radius.full, backgroundColor: colors.accentSoft },
  centred: { textAlign: 'center' },
  close: { alignSelf: 'stretch', marginTop: spacing.sm },
}));
