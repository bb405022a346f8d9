import { useState } from 'react';
import { ScrollView, useWindowDimensions, View } from 'react-native';
import { asWritten } from '../../../lib/as-written';
import type { PermissionReply } from '../../features/control-plane/clients/calls/interactions';
import type { PendingPermission } from '../../features/control-plane/prompts/model/pending-request';
import { makeStyles } from '../../theme/make-styles';
import { useIsEarly } from '../page-work/use-is-early';
import { Button } from '../ui/Button';
import { CodeText } from '../ui/CodeText';
import { Pressable } from '../ui/Pressable';
import { Text } from '../ui/Text';
import { useIsRoomy } from '../ui/use-is-roomy';
import { Bounded, DecisionDialog } from './DecisionDialog';
import { buildDetailsPreview, permissionText, readable } from './permission-details';
import { dialogTexts as texts } from './texts';
import { useLast } from './use-last';

interface PermissionModalProps {
  readonly request: PendingPermission | null;
  readonly active: boolean;
  /** How many wait in this session, with the one on display. */
  readonly queueCount: number;
  readonly submitting: boolean;
  readonly onRespond: (reply: PermissionReply) => void;
}

/** A tool may not go on by itself: the user reads what it wants to do, and decides. */
export function PermissionModal({ request: open, active, queueCount, submitting, onRespond }: PermissionModalProps) {
  const styles = useStyles();
  const request = useLast(open);
  const isRoomy = useIsRoomy();
  const early = useIsEarly(active && open !== null && open.id);
  const reply = (kind: PermissionReply, look: 'primary' | 'secondary' | 'plain', spoken?: string) => (
    <Button
      key={kind}
      size="large"
      kind={look}
      label={texts[kind]}
      {...(spoken === undefined ? {} : { spoken })}
      disabled={submitting}
      early={early}
      style={[look === 'secondary' && styles.lasting, look === 'secondary' && isRoomy && styles.beside, submitting && styles.off]}
      onPress={() => {
        onRespond(kind);
      }}
    />
  );
  if (request === null) return null;
  const { id, permission, always: rules, sessionApproval } = request;
  const details = permissionText(request);
  return (
    <DecisionDialog
      requestId={id}
      active={active && open !== null}
      steady
      share={0.8}
      eyebrow={texts.needsPermission}
      title={asWritten(readable(permission))}
      foot={
        <>
          {(rules.length > 0 || queueCount > 1) && (
            <View style={styles.notes}>
              {rules.length > 0 && (
                <Bounded height={RULES_HEIGHT}>
                  <Text variant="caption" tone="faint">
                    {texts.savedRules(rules.map((rule) => asWritten(readable(rule))))}
                  </Text>
                </Bounded>
              )}
              {queueCount > 1 && (
                <Text variant="caption" tone="warn">
                  {texts.waitingPermissions(queueCount)}
                </Text>
              )}
            </View>
          )}
          {reply('once', 'primary')}
          <View style={isRoomy ? styles.pair : styles.column}>
            {sessionApproval !== undefined && reply('session', 'secondary', sessionApproval.label)}
            {reply('always', 'secondary')}
          </View>
          {reply('reject', 'plain')}
        </>
      }
    >
      {(room) => details !== '' && <Details key={id} text={details} room={Math.min(room, MOST_HEIGHT)} />}
    </DecisionDialog>
  );
}

function Details({ text, room }: { readonly text: string; readonly room: number }) {
  const styles = useStyles();
  const { fontScale } = useWindowDimensions();
  const isRoomy = useIsRoomy();
  const [expanded, setExpanded] = useState(false);
  /** Of the whole text. */
  const [height, setHeight] = useState(0);
  const { preview, end, truncated } = buildDetailsPreview(text, isRoomy ? undefined : SHORT_END);
  const line = LINE * fontScale;
  const lines = Math.min(Math.max(Math.floor((room - TOGGLE) / line) - END_LINES, LEAST_LINES), MOST_LINES);
  // What would not become shorter stays whole; then all of the dialog scrolls.
  const isLong = truncated || height > Math.max(room, (lines + END_LINES) * line + TOGGLE);
  const isCut = isLong && !expanded;
  // Cut inside a line, so that one sees that it goes on.
  const unfolded = { maxHeight: PADDING + (Math.max(Math.floor((room - TOGGLE) / line), LEAST_LINES) + 0.5) * line };
  return (
    <View style={styles.details}>
      <ScrollView
        nestedScrollEnabled
        style={[styles.scroll, isLong && expanded && unfolded]}
        contentContainerStyle={[styles.scrolled, isLong && styles.above]}
        onContentSizeChange={(_width, whole) => {
          if (!isCut) setHeight((known) => Math.max(known, whole));
        }}
      >
        <CodeText variant="caption" selectable {...(isCut ? { numberOfLines: lines } : {})} style={styles.command}>
          {isCut ? preview : text}
        </CodeText>
        {isCut && (
          <CodeText variant="caption" selectable style={[styles.command, styles.end]}>
            {end}
          </CodeText>
        )}
      </ScrollView>
      {isLong && (
        <Pressable
          role="button"
          aria-label={expanded ? texts.collapse : texts.expand}
          aria-expanded={expanded}
          onPress={() => {
            setExpanded(!expanded);
          }}
          style={styles.toggle}
        >
          <Text variant="label" tone="accent">
            {expanded ? texts.collapse : texts.expandLines(text.split('\n').length)}
          </Text>
        </Pressable>
      )}
    </View>
  );
}

const MOST_HEIGHT = 260;
const RULES_HEIGHT = 59;
const LINE = 19;
const PADDING = 10;
/** The beginning of a long text, and what its end takes for the most part. */
const LEAST_LINES = 2;
const MOST_LINES = 5;
const END_LINES = 3;
/** With large letters the answers stay in sight too. */
const SHORT_END = 50;
/** The button below a long text, with the distance above it. */
const TOGGLE = 60;

const useStyles = makeStyles(({ colors, spacing, radius, size, monoFont }) => ({
  notes: { gap: spacing.xs },
  pair: { flexDirection: 'row', gap: 10 },
  column: { gap: 10 },
  lasting: { borderWidth: 0, backgroundColor: colors.bgPanel2 },
  beside: { flex: 1 },
  off: { opacity: 0.4 },
  details: { marginHorizontal: spacing.xl, borderRadius: radius.sm, backgroundColor: colors.bgBase },
  scroll: { flexGrow: 0, flexShrink: 1 },
  scrolled: { padding: PADDING },
  above: { paddingBottom: 0 },
  command: { fontFamily: monoFont, lineHeight: LINE, letterSpacing: -0.2 },
  end: { marginTop: spacing.xs },
  toggle: { minHeight: size.touchMin, paddingHorizontal: PADDING, justifyContent: 'center' },
}));
