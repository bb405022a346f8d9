// What has no call of its own: the paid pool, and a file that the computer opens in its app.
import { POOL } from '../../../shared/heavy-pool/transfer';
import { sampleBytes } from '../../sample-bytes';
import { play, told, type Home, type Play } from './play';

const order = ({ phone }: Home) => {
  const uri = `${phone.files.cacheDirectory}plan.pdf`;
  phone.files.writeBytes(uri, 0, sampleBytes(1000));
  return phone.state().startPickedHeavyUpload({ uri, name: 'plan.pdf', mime: 'application/pdf', size: 1000 });
};
const billsOf = ({ world }: Home) => world.heavyPool.money.bills(204_811).length;
const isInPool = async ({ phone }: Home, wanted: string) =>
  (await phone.answer(phone.state().listHeavyUploads())).rows.some(({ id, state }) => id === wanted && state === 'complete');

export const elsewhere: Readonly<Record<'order a place in the pool' | 'take it out again' | 'open a file in its app', Play>> = {
  'order a place in the pool': play({
    request: { method: 'POST', path: POOL },
    act: (home) => told(order(home)),
    isDone: (home) => billsOf(home) === 1,
  }),
  'take it out again': play<string>({
    request: { method: 'DELETE', path: POOL },
    async prepare(home) {
      const id = await home.phone.answer(order(home));
      await home.clock.advance(5000);
      return id;
    },
    act: ({ phone }, id) => told(phone.state().controlHeavyUpload({ id }, 'delete')),
    isDone: async (home, id) => !(await isInPool(home, id)),
  }),
  'open a file in its app': play({
    request: { method: 'POST', path: '/agent/sysapp/open' },
    act: ({ phone }) => told(phone.state().openPathInApp('/Users/xiaohe/Movies/a.mp4')),
    isDone: ({ world }) => world.log.find({ path: /sysapp\/open/ }).some(({ status }) => status === 200),
    isUnseen: true,
  }),
};
