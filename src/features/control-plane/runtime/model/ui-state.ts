// What the user has set, and the one notice that the whole app shows. No owner resets it: it belongs to the phone.
import { withEntry } from '../../../../../lib/records';
import type { Locals } from '../../../../../lib/transition';
import type { SliceChange } from '../../core/owned-slice';
import { DOMAIN_FIELDS } from '../../core/state';
import type { Notice, UiData } from '../../core/state';
import { defineStateDomain } from '../../core/state-domain';
import type { Guard } from '../../core/state-domain';

type Change = SliceChange<(typeof DOMAIN_FIELDS.ui)[number], 'connectionState'>;
type Marks = UiData['conversationReadAtById'];

interface Intent {
  readonly change: Change;
  readonly restoresMarks?: true;
  /** The session whose pin is put on or taken off. */
  readonly pin?: string;
}
type Local = { readonly restored: true } | { readonly pin: string; readonly on: boolean };

const show = (notice: Notice | null) => ({ notice, error: notice?.text ?? null });

/** The later time wins: a session that was read meanwhile stays read. */
function mergeMarks(saved: Marks, current: Marks): Marks {
  const merged = new Map(Object.entries(saved));
  for (const [id, at] of Object.entries(current)) merged.set(id, Math.max(at, merged.get(id) ?? at));
  return Object.fromEntries(merged);
}

export function createUiState() {
  let marksRestored = false;
  /** Taken off before the saved pins were there: they must not bring them back. */
  const unpinned = new Set<string>();

  const domain = defineStateDomain<Intent, Local>()({
    name: 'ui',
    fields: DOMAIN_FIELDS.ui,
    reads: ['connectionState'],
    plan: ({ own, reads, intent }) => ({
      patch: intent?.change(own, reads) ?? {},
      local: intent?.restoresMarks
        ? { restored: true }
        : intent?.pin === undefined
          ? undefined
          : { pin: intent.pin, on: !own.pinnedSessionIds.has(intent.pin) },
    }),
  });
  const update = (change: Change, guard?: Guard) => domain.command({ change }, guard);

  return {
    registration: domain.registration,
    applyLocal(locals: Locals) {
      const local = domain.localOf(locals);
      if (local === undefined) return;
      if ('restored' in local) marksRestored = true;
      else if (local.on) unpinned.delete(local.pin);
      else unpinned.add(local.pin);
    },
    set: (settings: Partial<Omit<UiData, 'pinnedSessionIds' | 'conversationReadAtById' | 'notice' | 'error'>>, guard?: Guard) =>
      update(() => settings, guard),
    togglePin: (id: string) =>
      domain.command({
        pin: id,
        change({ pinnedSessionIds }) {
          const pins = new Set(pinnedSessionIds);
          if (!pins.delete(id)) pins.add(id);
          return { pinnedSessionIds: pins };
        },
      }),
    markRead: (id: string, at: number) =>
      update(({ conversationReadAtById: marks }) => (id === '' ? {} : { conversationReadAtById: withEntry(marks, id, at) })),
    /**
     * Lays saved pins and read marks under what the user has set since the start. Only the first restore counts: one that
     * was read earlier and arrives later would bring back what the user has removed.
     */
    restoreConversationMarks: (pins: ReadonlySet<string>, marks: Marks, guard?: Guard) =>
      domain.command(
        {
          change: ({ pinnedSessionIds, conversationReadAtById }) => ({
            pinnedSessionIds: new Set([...[...pins].filter((id) => !unpinned.has(id)), ...pinnedSessionIds]),
            conversationReadAtById: mergeMarks(marks, conversationReadAtById),
          }),
          restoresMarks: true,
        },
        () => !marksRestored && guard?.() !== false,
      ),
    /** Until then the state lacks what is saved, and must not be saved in its place. */
    marksRestored: () => marksRestored,
    toggleDiagnostics: () => update(({ diagnosticsUnlocked }) => ({ diagnosticsUnlocked: !diagnosticsUnlocked })),
    /** Without a text whatever notice is up goes away. */
    notice: (source: Notice['source'], text: string | null, kind: Notice['kind'] = 'failure', guard?: Guard) =>
      update(() => show(text === null ? null : { source, kind, text }), guard),
    /** What this source has told is true no longer. */
    takeBack: (source: Notice['source'], guard?: Guard) => update(({ notice }) => (notice?.source === source ? show(null) : {}), guard),
    /** After fresh data arrived. */
    clearAfterRefresh: (guard?: Guard) => update((_, { connectionState }) => (connectionState === 'connected' ? show(null) : {}), guard),
  };
}
