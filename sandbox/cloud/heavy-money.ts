// What the paid pool costs, and who has paid what for it. Amounts are whole micro-yuan.
import type { Clock } from '../../lib/clock';
import { Refusal, json } from '../wire/reply';

/**
 * Keeps purses, price quotes and bills in memory for the paid pool, and does the arithmetic
 * between them. A quote fixes a price for one owner and one size, open turns it into a reserved
 * bill, and charge settles that bill as bytes are taken out. Money leaves a purse in charge and
 * nowhere else here; open only looks whether there is enough.
 */
interface HeavyPrice {
  readonly version: string;
  /** For 1,000,000,000 bytes. */
  readonly baseMicroYuanPerGb: number;
  /** For storing them, in hundredths of a per cent of the rest. */
  readonly surchargeBps: number;
}

interface Purse {
  experience: number;
  monthly: number;
  paid: number;
}

/** What one transfer has cost so far. */
interface Bill {
  readonly orderId: string;
  readonly owner: number;
  readonly price: HeavyPrice;
  state: 'reserved' | 'settled' | 'refunded';
  updatedAt: number;
  actualBytes: number;
  chargedMicroYuan: number;
}

const PAGE = 20;
/** A price holds for so long after somebody was told. */
const QUOTE_MS = 600_000;

/**
 * Whole-number arithmetic that drops fractions twice. 1,048,576 bytes at 1,000,000 for a gigabyte
 * give 1,048, the surcharge of 2000 adds 209, and the cost is 1,257. The number of bytes must be
 * whole, since BigInt throws on a fraction or NaN.
 */
function costOf(bytes: number, { baseMicroYuanPerGb, surchargeBps }: HeavyPrice): number {
  const base = (BigInt(bytes) * BigInt(baseMicroYuanPerGb)) / 1_000_000_000n;
  return Number(base + (base * BigInt(surchargeBps)) / 10_000n);
}

export type HeavyMoney = ReturnType<typeof createHeavyMoney>;

export function createHeavyMoney(clock: Clock) {
  const purses = new Map<number, Purse>();
  const bills: Bill[] = [];
  const quoted = new Map<string, { readonly price: HeavyPrice; readonly until: number }>();
  let price: HeavyPrice = { version: 'p1', baseMicroYuanPerGb: 1_000_000, surchargeBps: 2000 };

  const purseOf = (owner: number): Purse => {
    const purse = purses.get(owner) ?? { experience: 20_000, monthly: 0, paid: 12_500_000 };
    purses.set(owner, purse);
    return purse;
  };

  return {
    purseOf,
    bills: (owner: number): readonly Readonly<Bill>[] => bills.filter((bill) => bill.owner === owner),
    raise(): void {
      // A new object takes the place of the old one, so quotes and bills that hold the former
      // price keep it.
      price = { ...price, version: `${price.version}+`, baseMicroYuanPerGb: price.baseMicroYuanPerGb * 2 };
    },

    quote(owner: number, bytes: number) {
      quoted.set(`${owner} ${bytes}`, { price, until: clock.wall() + QUOTE_MS });
      const { experience, monthly, paid } = purseOf(owner);
      const balance = { experienceMicroYuan: experience, monthlyMicroYuan: monthly, paidMicroYuan: paid };
      return { bytes, price, balance, totalMicroYuan: costOf(bytes, price) };
    },

    /** Refuses with 402 when the purse does not cover it. */
    open(orderId: string, owner: number, bytes: number, onlyTrial: boolean): Bill {
      const told = quoted.get(`${owner} ${bytes}`);
      // The quote counts only for the same owner and the very same number of bytes, and for ten
      // minutes; otherwise the price of now applies.
      const agreed = told !== undefined && told.until > clock.wall() ? told.price : price;
      const { experience, monthly, paid } = purseOf(owner);
      if (costOf(bytes, agreed) > experience + (onlyTrial ? 0 : monthly + paid))
        throw new Refusal(json({ error: 'balance_insufficient' }, 402));
      const bill: Bill = {
        orderId,
        owner,
        price: agreed,
        state: 'reserved',
        updatedAt: clock.wall(),
        actualBytes: 0,
        chargedMicroYuan: 0,
      };
      // Newest first: statement pages through this order without sorting.
      bills.unshift(bill);
      return bill;
    },

    /** This many more bytes were taken out. */
    charge(bill: Bill, bytes: number): void {
      bill.actualBytes += bytes;
      // The cost is worked out for all bytes so far, less what was charged, so rounding does not
      // pile up. At the first price 500 bytes cost 0 and the next 500 cost 1, the same as 1,000 at
      // once.
      let due = costOf(bill.actualBytes, bill.price) - bill.chargedMicroYuan;
      // Has to come before the loop, which counts due down. With 20,000 in experience and nothing
      // in monthly, a due of 25,000 takes 20,000 there and 5,000 from paid.
      bill.chargedMicroYuan += due;
      Object.assign(bill, { state: 'settled', updatedAt: clock.wall() });
      const purse = purseOf(bill.owner);
      for (const pocket of ['experience', 'monthly', 'paid'] as const) {
        const taken = Math.min(due, purse[pocket]);
        purse[pocket] -= taken;
        due -= taken;
      }
    },

    statement(owner: number, before: string) {
      const { experience, monthly, paid } = purseOf(owner);
      const own = bills.filter((bill) => bill.owner === owner);
      // The cursor is the last order already shown, so new bills in front do not shift the next
      // page. An unknown one gives -1 + 1 = 0, the first page.
      const from = before === '' ? 0 : own.findIndex(({ orderId }) => orderId === before) + 1;
      const page = own.slice(from, from + PAGE);
      return {
        experienceMicroYuan: experience,
        netMicroYuan: monthly + paid,
        entries: page.map(({ owner: _owner, price: _price, ...entry }) => entry),
        ...(from + PAGE < own.length ? { nextCursor: page.at(-1)?.orderId } : {}),
      };
    },
  };
}
