// Everything that screens draw with: colours named by purpose, type sizes, spacings and fixed sizes, in a dark and a light palette.

interface Colors {
  /** The screen itself. */
  readonly bgBase: string;
  /** What lies one step above it: bars, sheets. */
  readonly bgElevated: string;
  readonly bgPanel: string;
  readonly bgPanel2: string;
  readonly bgTab: string;
  readonly hairline: string;
  readonly hairlineStrong: string;
  readonly text1: string;
  readonly text2: string;
  readonly text3: string;
  readonly accent: string;
  readonly accentBright: string;
  readonly accentSoft: string;
  readonly accentDeep: string;
  readonly ok: string;
  readonly okSoft: string;
  readonly warn: string;
  readonly danger: string;
  readonly dangerSoft: string;
  readonly overlay: string;
  readonly inputFill: string;
  readonly inputFillFocus: string;
}

const shared = {
  fontSize: { xs: 10, sm: 12, md: 13, base: 14, lg: 15, input: 16, xl: 17, xxl: 18, hero: 27 },
  spacing: { xxs: 2, xs: 4, sm: 8, md: 12, lg: 16, xl: 20, xxl: 26 },
  /** For code, counts and durations. */
  monoFont: 'monospace',
  radius: { sm: 10, md: 12, lg: 14, xl: 16, bubble: 18, pill: 22, sheet: 22, full: 999 },
  size: { touchMin: 44, inputPill: 52, statusDot: 7, drawerWidth: 296 },
  /** Free at the top of every page: a notice lies there and covers nothing. */
  noticeRoom: 32,
  /** From the start to the end of the one button that a screen is about. */
  ctaGradient: ['#7C3AED', '#A855F7'],
  /** The ground of the user's own words: a little darker, so that long white text reads well. */
  bubbleGradient: ['#7235DA', '#9B4EE3'],
} as const;

/** Colours as text, where the palette's own would be too pale to read: a deeper or brighter shade of the same. */
interface Ink {
  /** For what one may overlook. */
  readonly faint: string;
  readonly ok: string;
  readonly warn: string;
  readonly danger: string;
  /** Beside a ring that is amber in both palettes. */
  readonly amber: string;
  /** Under a message whose fate is open, and under one that did not leave. */
  readonly waiting: string;
  readonly unsent: string;
}

/** What the user has written to somebody else. */
interface OwnLetter {
  readonly ground: string;
  readonly text: string;
}

/** What belongs to groups and to assistants in them. */
interface GroupColors {
  readonly tile: string;
  readonly tag: string;
  readonly text: string;
}

interface Palette {
  readonly colors: Colors;
  readonly ink: Ink;
  readonly ownLetter: OwnLetter;
  readonly group: GroupColors;
}

const themeOf = (palette: Palette) => ({
  ...shared,
  ...palette,
  /** The ground of what stands on a page by itself. */
  panel: {
    borderRadius: shared.radius.xl,
    borderWidth: 1,
    borderColor: palette.colors.hairline,
    backgroundColor: palette.colors.bgPanel,
  },
});

export type Theme = ReturnType<typeof themeOf>;

export const charcoalTheme = themeOf({
  colors: {
    bgBase: '#050508',
    bgElevated: '#0D0D13',
    bgPanel: '#13131B',
    bgPanel2: '#1A1A24',
    bgTab: '#0B0B11',
    hairline: 'rgba(255,255,255,0.07)',
    hairlineStrong: 'rgba(255,255,255,0.14)',
    text1: '#F4F4F8',
    text2: '#A9A9BC',
    text3: '#62627A',
    accent: '#A855F7',
    accentBright: '#C084FC',
    accentSoft: 'rgba(168,85,247,0.14)',
    accentDeep: '#7C3AED',
    ok: '#34D399',
    okSoft: 'rgba(52,211,153,0.12)',
    warn: '#FBBF24',
    danger: '#F87171',
    dangerSoft: 'rgba(248,113,113,0.14)',
    overlay: 'rgba(0,0,0,0.55)',
    inputFill: 'rgba(255,255,255,0.06)',
    inputFillFocus: 'rgba(255,255,255,0.09)',
  },
  ink: { faint: '#8484A0', ok: '#34D399', warn: '#FBBF24', danger: '#F87171', amber: '#E8A13C', waiting: '#C98A2E', unsent: '#E05D5D' },
  ownLetter: { ground: '#2E7D4B', text: '#F8FAFC' },
  group: { tile: '#1E293B', tag: '#312E81', text: '#C7D2FE' },
});

export const paperWhiteTheme = themeOf({
  colors: {
    bgBase: '#F6F6F9',
    bgElevated: '#FBFBFD',
    bgPanel: '#FFFFFF',
    bgPanel2: '#F0F0F5',
    bgTab: '#FFFFFF',
    hairline: 'rgba(0,0,0,0.07)',
    hairlineStrong: 'rgba(0,0,0,0.16)',
    text1: '#17171F',
    text2: '#57576A',
    text3: '#9B9BAB',
    accent: '#A855F7',
    accentBright: '#7C3AED',
    accentSoft: 'rgba(168,85,247,0.13)',
    accentDeep: '#7C3AED',
    ok: '#0BA876',
    okSoft: 'rgba(11,168,118,0.12)',
    warn: '#B45309',
    danger: '#DC2626',
    dangerSoft: 'rgba(220,38,38,0.10)',
    overlay: 'rgba(23,23,31,0.42)',
    inputFill: 'rgba(0,0,0,0.05)',
    inputFillFocus: 'rgba(0,0,0,0.08)',
  },
  ink: { faint: '#626275', ok: '#056A4A', warn: '#92400E', danger: '#B91C1C', amber: '#92400E', waiting: '#8A5A12', unsent: '#B91C1C' },
  ownLetter: { ground: '#95EC69', text: '#111827' },
  group: { tile: '#EEF2FF', tag: '#E0E7FF', text: '#4338CA' },
});
