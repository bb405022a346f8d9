// The line icons, each drawn with a pen of one width on a field of 24 by 24.

const circle = 'M3 12a9 9 0 1 0 18 0a9 9 0 1 0-18 0';
const waves = 'M2.6 9.2a14 14 0 0 1 18.8 0M5.9 12.8a9.1 9.1 0 0 1 12.2 0M9.1 16.3a4.4 4.4 0 0 1 5.8 0M12 19.7v.01';
const eye = 'M2.5 12S6 5.5 12 5.5 21.5 12 21.5 12 18 18.5 12 18.5 2.5 12 2.5 12zM9.2 12a2.8 2.8 0 1 0 5.6 0a2.8 2.8 0 1 0-5.6 0';
const slash = 'M4 4l16 16';

export const iconShapes = {
  activity: 'M3 12h4l3-8 4.5 16 2.8-8H21',
  'alert-circle': `${circle}M12 7.6v5.2M12 16.3v.01`,
  'arrow-left': 'M19 12H5M11 6l-6 6 6 6',
  check: 'M5 12.6l4.6 4.6L19 7.6',
  'check-circle': `${circle}M8 12.4l2.8 2.8L16 9.6`,
  'chevron-right': 'M9.5 6l6 6-6 6',
  download: 'M12 3.5v12M7 11l5 5 5-5M4.5 20.5h15',
  eye,
  'eye-off': eye + slash,
  globe: `${circle}M3 12h18M12 3c2.6 2.6 3.9 5.6 3.9 9s-1.3 6.4-3.9 9c-2.6-2.6-3.9-5.6-3.9-9S9.4 5.6 12 3z`,
  'help-circle': `${circle}M9.4 9.5a2.7 2.7 0 1 1 3.9 2.4c-.9.5-1.3 1-1.3 1.9M12 16.8v.01`,
  info: `${circle}M12 11.2v5.2M12 7.7v.01`,
  lock: 'M6.5 11h11a1.5 1.5 0 0 1 1.5 1.5v7a1.5 1.5 0 0 1-1.5 1.5h-11A1.5 1.5 0 0 1 5 19.5v-7A1.5 1.5 0 0 1 6.5 11zM8 11V7.5a4 4 0 0 1 8 0V11',
  monitor: 'M4.5 4h15A1.5 1.5 0 0 1 21 5.5v9a1.5 1.5 0 0 1-1.5 1.5h-15A1.5 1.5 0 0 1 3 14.5v-9A1.5 1.5 0 0 1 4.5 4zM12 16v4M8.5 20h7',
  refresh: 'M20 11.5A8 8 0 0 0 5.6 7.2L3.5 9.4M3.5 4.5v4.9h4.9M4 12.5a8 8 0 0 0 14.4 4.3l2.1-2.2M20.5 19.5v-4.9h-4.9',
  shield: 'M12 21.4c5-2.3 7.5-5.4 7.5-9.7V5.6L12 2.8 4.5 5.6v6.1c0 4.3 2.5 7.4 7.5 9.7z',
  smartphone: 'M8 2.8h8a1.7 1.7 0 0 1 1.7 1.7v15a1.7 1.7 0 0 1-1.7 1.7H8a1.7 1.7 0 0 1-1.7-1.7v-15A1.7 1.7 0 0 1 8 2.8zM11 18h2',
  wifi: waves,
  'wifi-off': waves + slash,
  zap: 'M13 2.6L4.6 13.4H11l-1 8 8.4-10.8H12z',
} as const;

export type IconName = keyof typeof iconShapes;
