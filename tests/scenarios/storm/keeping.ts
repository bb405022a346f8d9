// What the phone keeps for its user, and what it brings to others whole and once: favourites, what mini apps store, files in prompts
// and in the paid pool.
import { sha256Hex } from '../../../lib/sha256';
import { openComposer } from '../../composer';
import { sampleBytes } from '../../sample-bytes';
import { people, type Day, type Use } from './day';

const [owner] = people;
const APPS = ['echo', 'links', 'lantern-stock', 'workbench'];

/** Values that are set again and again. Each is the last one that was confirmed, or one that was asked for since. */
function createWishes<Value>(first: Value) {
  const asked = new Map<string, readonly { readonly value: Value }[]>();
  const of = (key: string) => asked.get(key) ?? [{ value: first }];
  return {
    async set(key: string, value: Value, done: Promise<boolean>) {
      const wish = { value };
      asked.set(key, [...of(key), wish]);
      if (await done) asked.set(key, of(key).slice(Math.max(0, of(key).indexOf(wish))));
    },
    broken: (name: string, find: (key: string) => Value) =>
      [...asked].flatMap(([key, wishes]) =>
        wishes.some(({ value }) => value === find(key))
          ? []
          : [`${name} ${key} is ${String(find(key))}, not ${String(wishes.at(-1)?.value)}`],
      ),
  };
}

export function favourites({ world, phone, user, begin, pick, upTo }: Day): Use {
  const wishes = createWishes(false);
  return {
    acts: {
      'marks an app': () => {
        if (user() !== owner) return;
        const [id, isWanted] = [pick(APPS), upTo(1) === 1];
        void wishes.set(id, isWanted, begin(`marks ${id}`, phone().state().setMobileFavorite(id, isWanted)));
      },
    },
    async check() {
      await begin('favourites', phone().state().refreshMobileFavorites());
      const { order } = world.computer(owner.computer).engine.apps.favorites();
      const isSame = phone().state().favorites?.ids.join() === order.join();
      return [...wishes.broken('favourite', (id) => order.includes(id)), ...(isSame ? [] : ['phone and computer have other favourites'])];
    },
  };
}

export function appData({ phone, begin, pick, words }: Day): Use {
  const wishes = createWishes<string | null>(null);
  const data = () => phone().deps.storage.createAppDataKv('echo', 'owner');
  return {
    acts: {
      'an app stores something': () => {
        const [key, value] = [pick(['a', 'b', 'c']), words('值')];
        void wishes.set(key, value, begin(`stores ${key}`, data().set(key, value)));
      },
    },
    async check() {
      const found = new Map(await Promise.all(['a', 'b', 'c'].map(async (key) => [key, await data().get(key)] as const)));
      return wishes.broken('app data', (key) => found.get(key) ?? null);
    },
  };
}

export function files({ world, clock, phone, user, begin, words, upTo }: Day): Use {
  const prompts = new Map<string, string>();
  const uploads = new Map<string, string>();
  const messages = () =>
    world.computers.flatMap(({ engine }) => engine.sessions.all().flatMap(({ items }) => items.map(({ message }) => message)));
  return {
    acts: {
      'sends a file': async () => {
        const session = phone().state().activeSessionId;
        if (user() === undefined || session === null) return;
        const { editor, picking, taken, send, inBox } = openComposer(phone(), session);
        await clock.advance(500);
        if (inBox().length === 0 && editor.store.getState().text === '') {
          const text = words('文件');
          const bytes = sampleBytes(50_000 + upTo(200_000), text.length);
          taken.push([{ name: `${text}.pdf`, mime: 'application/pdf', bytes }]);
          await Promise.race([begin(`picks ${text}`, picking.pick('document', false)), clock.advance(20_000)]);
          if (inBox().length > 0) prompts.set(text, sha256Hex(bytes));
          editor.write(text, text.length);
        }
        await Promise.race([begin('sends', send()), clock.advance(20_000)]);
        editor.leave();
      },
      'uploads to the pool': () => {
        if (user() !== owner || phone().state().selectedDeviceId === null) return;
        const name = words('视频');
        const bytes = sampleBytes(1_100_000 + upTo(1_500_000), name.length);
        const uri = `${phone().files.cacheDirectory}${name}`;
        try {
          phone().files.writeBytes(uri, 0, bytes);
        } catch {
          return;
        }
        const picked = { uri, name, mime: 'application/pdf', size: bytes.length };
        void begin(name, phone().state().startPickedHeavyUpload(picked)).then((isOrdered) => {
          if (isOrdered) uploads.set(name, sha256Hex(bytes));
        });
      },
    },
    async check() {
      const list = await phone().state().listHeavyUploads();
      const all = messages();
      return [
        ...[...prompts].flatMap(([text, file]) => {
          const found = all.filter(({ parts }) => parts.some((part) => part.text === text));
          const isWhole = found.every(({ parts }) => JSON.stringify(parts).includes(file));
          return found.length > 1 || !isWhole ? [`${text} arrived ${found.length} times, ${isWhole ? 'whole' : 'without its file'}`] : [];
        }),
        ...[...uploads].flatMap(([name, sha256]) => {
          const rows = list.rows.filter((row) => row.sha256 === sha256);
          return rows.length === 1 && rows[0]?.state === 'complete' ? [] : [`${name}: ${rows.map(({ state }) => state).join() || 'lost'}`];
        }),
      ];
    },
  };
}
