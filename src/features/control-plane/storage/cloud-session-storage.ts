// The cloud chats of one account: one record each, which of them was chosen last, and in which order.
import { codedError } from '../../../../lib/coded-error';
import { isRecord, parseJson } from '../../../../lib/json';
import { createKeyedQueue } from '../../../../lib/serial-queue';
import { sha256HexOfText } from '../../../../lib/sha256';
import { formatSessionTargetKey, parseSessionTargetKey, sessionTargetKey } from '../core/session-target';
import type { SessionTarget } from '../core/session-target';
import type { RawKeys } from './content-cache-store';

interface CloudSessionRecord {
  readonly target: SessionTarget;
  readonly [member: string]: unknown;
}

interface CloudSessionStorage {
  /** The chosen chat first, then those chosen before it. */
  list(): Promise<readonly SessionTarget[]>;
  load(target: SessionTarget): Promise<CloudSessionRecord | null>;
  save(record: CloudSessionRecord): Promise<void>;
  selected(): Promise<SessionTarget | null>;
  select(target: SessionTarget): Promise<void>;
}

/** Answers the storage of an account. All of them share one order of choices, whoever holds them. */
export function createCloudSessionStorages(store: RawKeys): (owner: string) => CloudSessionStorage {
  const selections = createKeyedQueue<string>();

  return (owner) => {
    const base = `orvo.mobile.snapshot.v1.cloud-chat.${sha256HexOfText(owner)}`;
    const recordKey = (targetKey: string) => `${base}.${sha256HexOfText(targetKey)}`;

    const readIndex = async () => {
      const [text, selected] = await Promise.all([store.read(`${base}.index`), store.read(`${base}.selected`)]);
      const index = text === null ? [] : parseJson(text);
      if (!Array.isArray(index)) throw codedError('cloud_chat_invalid_index');
      const targets = new Map<string, SessionTarget>();
      for (const key of [selected, ...(index as readonly unknown[])]) {
        const target = typeof key === 'string' ? parseSessionTargetKey(key) : null;
        if (target !== null) targets.set(key as string, target);
      }
      return targets;
    };

    return {
      list: async () => [...(await readIndex()).values()],
      async load(target) {
        const key = formatSessionTargetKey(target);
        const text = await store.read(recordKey(key));
        if (text === null) return null;
        const record = parseJson(text);
        const found = isRecord(record) && isRecord(record['target']) ? sessionTargetKey(record['target']) : null;
        if (found === null || formatSessionTargetKey(found) !== key) throw codedError('cloud_chat_owner_mismatch');
        return record as CloudSessionRecord;
      },
      async save(record) {
        await store.write(recordKey(formatSessionTargetKey(record.target)), JSON.stringify(record));
      },
      async selected() {
        const key = await store.read(`${base}.selected`);
        return key === null ? null : parseSessionTargetKey(key);
      },
      select: (target) =>
        selections.run(owner, async () => {
          const key = formatSessionTargetKey(target);
          const others = [...(await readIndex()).keys()].filter((one) => one !== key);
          await store.write(`${base}.index`, JSON.stringify([key, ...others]));
          await store.write(`${base}.selected`, key);
        }),
    };
  };
}
