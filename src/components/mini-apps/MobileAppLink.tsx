import type { TextProps } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { useAppsInStep } from '../market/use-apps-in-step';
import { useOrvoStore } from '../shell/app-core';
import { FeedbackText } from '../ui/link-wave/FeedbackText';
import { useAppLink } from './use-app-link';
import { useTextHold } from './use-text-hold';

interface MobileAppLinkProps extends Pick<TextProps, 'children'> {
  readonly id: string;
  readonly href: string;
  /** In the user's own bubble a name keeps the colour of the words around it. */
  readonly isOwn?: boolean;
}

/** The name of a mini app within running text: a tap opens it, and its menu is there for whoever holds it. */
export function MobileAppLink({ id, href, isOwn = false, ...text }: MobileAppLinkProps) {
  const styles = useStyles();
  const isInstalled = useOrvoStore((state) => state.apps.some((app) => app.id === id && app.installed));
  const { open, showMenu, isOpening } = useAppLink(id, href);
  const touches = useTextHold(open, showMenu);
  // Until the computer has said which apps there are, their names are quiet.
  useAppsInStep();
  const color = isOwn ? undefined : isInstalled ? styles.installed : styles.missing;
  const touched = isOpening && (isOwn ? styles.touchedOwn : styles.touched);
  return <FeedbackText {...text} {...touches} role="link" aria-busy={isOpening} style={[styles.name, color, touched]} />;
}

const useStyles = makeStyles(({ colors, ink }) => ({
  name: { textDecorationLine: 'underline' },
  installed: { color: colors.accentBright },
  missing: { color: ink.faint },
  touched: { backgroundColor: colors.accentSoft },
  touchedOwn: { backgroundColor: 'rgba(255,255,255,0.25)' },
}));
