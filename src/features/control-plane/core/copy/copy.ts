// Texts that exist in Chinese and in English, one file a subject. The device's language chooses the half.
import { attachmentsCopy } from './attachments';
import { cloudChatCopy } from './cloud-chat';
import { connectionCopy } from './connection';
import { deliveryCopy } from './delivery';
import { diagnosticsCopy } from './diagnostics';
import { heavyPoolCopy } from './heavy-pool';
import { outcomeCopy } from './outcome';
import { relayCopy } from './relay';
import { workHistoryCopy } from './work-history';

type ConnectionLocale = 'zh' | 'en';

const zh = {
  ...connectionCopy.zh,
  ...relayCopy.zh,
  ...deliveryCopy.zh,
  ...outcomeCopy.zh,
  attachments: attachmentsCopy.zh,
  heavy: heavyPoolCopy.zh,
  workHistory: workHistoryCopy.zh,
  cloudChat: cloudChatCopy.zh,
  diagnostics: diagnosticsCopy.zh,
};
export type ConnectionCopy = typeof zh;

export const CONNECTION_COPY: Readonly<Record<ConnectionLocale, ConnectionCopy>> = {
  zh,
  en: {
    ...connectionCopy.en,
    ...relayCopy.en,
    ...deliveryCopy.en,
    ...outcomeCopy.en,
    attachments: attachmentsCopy.en,
    heavy: heavyPoolCopy.en,
    workHistory: workHistoryCopy.en,
    cloudChat: cloudChatCopy.en,
    diagnostics: diagnosticsCopy.en,
  },
};

export const resolveConnectionLocale = (locale = ''): ConnectionLocale => (locale.trim().toLowerCase().startsWith('en') ? 'en' : 'zh');

/** Asked anew for each text: the device's language may change while the app runs. */
export function deviceConnectionLocale(): ConnectionLocale {
  try {
    // Both know the language; the first date format costs a slow browser a tenth of a second.
    // oxlint-disable-next-line no-restricted-properties -- used where there is one
    const format = 'PluralRules' in Intl ? new Intl.PluralRules() : Intl.DateTimeFormat();
    return resolveConnectionLocale(format.resolvedOptions().locale);
  } catch {
    return 'zh';
  }
}

/** All texts in the device's language. */
export const deviceCopy = (): ConnectionCopy => CONNECTION_COPY[deviceConnectionLocale()];
