import { useState } from 'react';
import { View } from 'react-native';
import { isAbort } from '../../../lib/coded-error';
import type { MobileProviderSummary } from '../../../shared/agent-contract/mobile-sync/catalog';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { usePress } from '../page-work/use-press';
import { Fold } from '../ui/Fold';
import { Icon } from '../ui/Icon';
import { NoteBox } from '../ui/NoteBox';
import { Pressable } from '../ui/Pressable';
import { RowGroup } from '../ui/rows/RowGroup';
import { SectionTitle } from '../ui/rows/SectionTitle';
import { useRowStyles } from '../ui/rows/use-row-styles';
import { Text } from '../ui/Text';
import { CustomProvider } from './CustomProvider';
import { CustomProviderForm, emptyForm } from './CustomProviderForm';
import { refusalText } from './refusal-text';
import { customTexts as texts } from './texts';

interface CustomProvidersCardProps {
  readonly providers: readonly MobileProviderSummary[];
  readonly connected: boolean;
}

/** Providers that the user has added by an address. */
export function CustomProvidersCard({ providers, connected }: CustomProvidersCardProps) {
  const styles = useStyles();
  const rows = useRowStyles();
  const { colors } = useTheme();
  const [adds, setAdds] = useState(false);
  // What is typed and what is being saved outlast the form, which may be closed meanwhile.
  const [typed, setTyped] = useState(emptyForm);
  const saving = usePress<'save'>();
  const [error, setError] = useState<string | null>(null);
  const selecting = usePress<string>();
  const refreshing = usePress<string>();
  const tell = (failure: unknown) => {
    setError(failure === null || isAbort(failure) ? null : refusalText(failure));
  };
  return (
    <>
      <SectionTitle title={texts.section} />
      <RowGroup>
        {providers.map((provider, place) => (
          <CustomProvider
            key={provider.id}
            first={place === 0}
            provider={provider}
            connected={connected}
            selecting={selecting}
            refreshing={refreshing}
            tell={tell}
          />
        ))}
        <Pressable
          role="button"
          aria-label={texts.add}
          aria-expanded={adds}
          disabled={!connected}
          onPress={() => {
            setAdds(!adds);
          }}
          style={[rows.row, providers.length > 0 && rows.divided, !connected && rows.disabled]}
        >
          <View style={styles.sign}>
            <Icon name={adds ? 'chevron-down' : 'plus'} size={18} color={colors.accentBright} />
          </View>
          <Text tone="accent" style={styles.add}>
            {texts.add}
          </Text>
        </Pressable>
        <Fold open={adds}>
          <CustomProviderForm
            typed={typed}
            onType={(change) => {
              setTyped({ ...typed, ...change });
            }}
            connected={connected}
            saving={saving}
            error={error}
            tell={tell}
            onRefuse={setError}
            onAdded={() => {
              setTyped(emptyForm);
              setAdds(false);
            }}
          />
        </Fold>
      </RowGroup>
      {error !== null && !adds && <NoteBox role="alert" kind="error" text={error} />}
    </>
  );
}

const useStyles = makeStyles(({ colors, radius }) => ({
  sign: {
    width: 34,
    height: 34,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.sm,
    backgroundColor: colors.inputFill,
  },
  add: { flex: 1, fontWeight: '500' },
}));
