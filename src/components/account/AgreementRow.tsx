import { StyleSheet, View } from 'react-native';
import { showDialog } from '../../platform/dialog';
import { makeStyles } from '../../theme/make-styles';
import { Pressable } from '../ui/Pressable';
import { Text } from '../ui/Text';
import { TickBox } from '../ui/TickBox';
import { signInTexts } from './texts';

const { agree, and, agreements } = signInTexts;
const [terms, privacy] = agreements;

interface AgreementRowProps {
  readonly agreed: boolean;
  /** It is what holds up the sign-in: the eye finds the spot. */
  readonly missing: boolean;
  readonly onChange: (agreed: boolean) => void;
}

/** A tap anywhere in the row ticks the box, but reading an agreement never does. */
export function AgreementRow({ agreed, missing, onChange }: AgreementRowProps) {
  const styles = useStyles();
  const toggle = () => {
    onChange(!agreed);
  };
  return (
    <View style={styles.row}>
      <Pressable accessible={false} aria-hidden tabIndex={-1} onPress={toggle} style={StyleSheet.absoluteFill} />
      <Pressable
        role="checkbox"
        aria-checked={agreed}
        aria-label={agree + terms.link + and + privacy.link}
        onPress={toggle}
        style={styles.checkbox}
      >
        <TickBox ticked={agreed} missing={missing} />
        <Text variant="caption" tone="quiet">
          {agree}
        </Text>
      </Pressable>
      <AgreementLink {...terms} />
      <Text variant="caption" tone="quiet" aria-hidden style={styles.through}>
        {and}
      </Text>
      <AgreementLink {...privacy} />
    </View>
  );
}

function AgreementLink({ link, title, message }: (typeof agreements)[number]) {
  const styles = useStyles();
  return (
    <Pressable
      role="link"
      onPress={() => {
        showDialog({ title, message });
      }}
      style={styles.link}
    >
      <Text variant="caption" tone="accent">
        {link}
      </Text>
    </Pressable>
  );
}

const useStyles = makeStyles(({ spacing, size }) => ({
  row: { minHeight: size.touchMin, flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center' },
  checkbox: { minHeight: size.touchMin, flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  link: { minHeight: size.touchMin, justifyContent: 'center' },
  through: { pointerEvents: 'none' },
}));
