// Credits as the account service counts them, in whole micro-credits, and as people read them.

const MICROCREDITS_PER_CREDIT = 1_000_000;

export const ucrToCredits = (microcredits: number): number => microcredits / MICROCREDITS_PER_CREDIT;

interface WalletReply {
  /** Micro-credits as decimal text, so that no digit of a large balance is lost. */
  readonly balanceUcr?: unknown;
  readonly balance?: unknown;
}

export function walletBalanceToCredits({ balanceUcr, balance }: WalletReply): number {
  if (balanceUcr === undefined) {
    if (typeof balance !== 'number' || !Number.isFinite(balance)) throw new Error('Invalid wallet balance');
    return balance;
  }
  const text = typeof balanceUcr === 'number' && Number.isSafeInteger(balanceUcr) ? String(balanceUcr) : balanceUcr;
  const parts = typeof text === 'string' ? /^(-?)(0|[1-9]\d{0,18})$/.exec(text) : null;
  if (parts === null) throw new Error('Invalid wallet µcr balance');
  const [, sign, digits = ''] = parts;
  const largest = sign === '-' ? '9223372036854775808' : '9223372036854775807';
  if (digits.length === largest.length && digits > largest) throw new Error('Wallet µcr balance exceeds int64');
  const credits = Number(digits.slice(0, -6)) + Number(digits.slice(-6)) / MICROCREDITS_PER_CREDIT;
  return sign === '-' && credits !== 0 ? -credits : credits;
}

const formatNumber = (credits: number, maximumFractionDigits: number, locale: string) =>
  Number.isFinite(credits) ? new Intl.NumberFormat(locale, { maximumFractionDigits }).format(credits).replace(/^-0$/, '0') : '—';

export const formatCreditBalance = (credits: number, locale = 'zh-CN'): string => formatNumber(credits, 6, locale);
export const formatCreditBalanceInteger = (credits: number, locale = 'zh-CN'): string => formatNumber(credits, 0, locale);

type StatementFlow = 'spent' | 'received' | 'zero';

/** In a statement a positive amount left the wallet. */
export function statementFlow(microcredits: number): StatementFlow {
  if (microcredits > 0) return 'spent';
  return microcredits < 0 ? 'received' : 'zero';
}

/** Short and without grouping: whole numbers from 100 on, two decimals from a hundredth on, else six. */
export function formatCreditsValue(credits: number): string {
  if (!Number.isFinite(credits)) return '—';
  const size = Math.abs(credits);
  if (size >= 100) return String(Math.round(credits));
  return credits.toFixed(size >= 0.01 ? 2 : 6).replace(/\.?0+$/, '');
}

export function formatSignedCreditsUcr(microcredits: number, format: (credits: number) => string = formatCreditsValue): string {
  const flow = statementFlow(microcredits);
  if (flow === 'zero') return '0';
  return (flow === 'spent' ? '-' : '+') + format(ucrToCredits(Math.abs(microcredits)));
}
