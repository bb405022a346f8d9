// Everything that a page may ask of the phone: what its app must have declared, what must be right about the question, who answers.
import { fieldsOf, isName, isNumber, isRecord, isText, isWhole, type JsonRecord, listOf, textOr } from '../../../../lib/json';
import { isSha256 } from '../../../../lib/sha256';
import { parseAppDeepLink } from '../../../../shared/app-links/app-deep-link';
import { heavyTransferId } from '../../../../shared/heavy-pool/transfer';
import { base64Length, decodeBase64, encodeBase64 } from '../../../../shared/mobile-net-core/base64';
import type { Clipboard } from '../../../platform/clipboard/port';
import type { Links } from '../../../platform/links/port';
import type { PickedFile, Pickers } from '../../../platform/pickers/port';
import { jpegName, smallJpeg } from '../../../platform/pickers/small-jpeg';
import type { HandedFile, Sharing } from '../../../platform/sharing/port';
import type { SelectionEntry } from '../../../platform/web-page/port';
import type { AppData } from '../../control-plane/storage/create-app-data-kv';
import type { Intent } from '../model/mail';
import type { BridgeEnvelope, PageDocument } from '../open/page-document';
import type { AppComputer } from './app-computer';
import type { AppFiles } from './app-files';
import type { AppRecorder } from './app-recorder';
import type { CallingApp } from './calling-app';
import { Refusal } from './refusal';

/** Who answers. */
export interface BridgeHost {
  readonly app: CallingApp;
  readonly computer: AppComputer;
  readonly files: AppFiles;
  readonly data: AppData;
  readonly recorder: AppRecorder;
  readonly pickers: Pickers;
  readonly links: Links;
  readonly clipboard: Clipboard;
  readonly sharing: Sharing;
  /** Milliseconds. */
  readonly now: () => number;
  /** False when the phone has no such app. */
  readonly openApp: (id: string, intent?: Intent) => Promise<boolean>;
  readonly appLinks: {
    open(href: string): Promise<unknown>;
    pending(): readonly unknown[];
    claim(id: string): boolean;
  };
}

interface CallRow<Question> {
  /** Of the capabilities that an app declares. */
  readonly needs?: string | ((asked: JsonRecord, app: CallingApp) => string | null);
  /**
   * Whether it needs the user's eyes or ears, or acts in their name towards other people. Only the app in front may do that: nobody would
   * know of it, and one that opens something could never be left.
   */
  readonly isForUser: boolean | ((asked: JsonRecord) => boolean);
  readonly read: (asked: JsonRecord, call: BridgeEnvelope) => Question;
  /** The fields of the reply. */
  readonly answer: (who: BridgeHost, question: Question, document: PageDocument) => JsonRecord | Promise<JsonRecord>;
  /** The code of a failure that has none of its own. */
  readonly failure?: string;
}

/** A row without the type of its question, which only the row itself needs. */
export type AnyCall = CallRow<never>;
const call = <Question>(row: CallRow<Question>): AnyCall => row as unknown as AnyCall;

const KIBIBYTE = 1024;
const MOST_PICTURES = 6;
const INLINE_BYTES = 48 * KIBIBYTE;
const LONGEST_TEXT = KIBIBYTE * KIBIBYTE;
const MOST_ENTRIES = 6;
const MAX_SAVE_SHARE_BYTES = 20 * KIBIBYTE * KIBIBYTE;
const THUMBNAIL = { longEdge: 256, quality: 0.6 };

/** What an app may ask of the assistant's own program. In the name of an app means: of the one that calls, always. */
const daemonCalls = new Map<unknown, { readonly isForUser: boolean; readonly isInAppsName: boolean }>([
  ['agent/send', { isForUser: false, isInAppsName: true }],
  ['agent/stop', { isForUser: false, isInAppsName: false }],
  ['session/create', { isForUser: false, isInAppsName: true }],
  ['session/current', { isForUser: false, isInAppsName: false }],
  ['session/list', { isForUser: false, isInAppsName: false }],
  ['model/current', { isForUser: false, isInAppsName: false }],
  ['friends/invite', { isForUser: true, isInAppsName: true }],
  ['friends/update-card', { isForUser: true, isInAppsName: true }],
  // The computer brings the app for the file to the front.
  ['open', { isForUser: true, isInAppsName: false }],
]);

function demand(holds: boolean, code = 'rpc_bad_params'): asserts holds {
  if (!holds) throw new Refusal(code);
}
const nothing = () => ({});

function refOf({ ref }: JsonRecord): string {
  demand(isSha256(ref));
  return ref;
}

/** The one app that makes films also names them by where they lie in the paid pool. */
const FILM_APP = 'pelta-cut';
const fileOrFilm = ({ ref }: JsonRecord): string => {
  demand(isSha256(ref) || heavyTransferId(ref));
  return ref;
};
const checkFilm = ({ id }: CallingApp, ref: unknown) => {
  demand(id === FILM_APP || !heavyTransferId(ref));
};

function bytesOf(dataBase64: unknown): Uint8Array {
  demand(isName(dataBase64));
  try {
    return decodeBase64(dataBase64);
  } catch {
    throw new Refusal('rpc_bad_params');
  }
}

/** Keys are made by the page for this document, so that no other one's entry is ever picked. */
function readSelectionMenu({ items }: JsonRecord, { documentId }: BridgeEnvelope): readonly SelectionEntry[] {
  demand(Array.isArray(items) && items.length <= MOST_ENTRIES && documentId !== undefined);
  const entries = listOf(items).map((item) => {
    const { key, label } = fieldsOf(item);
    demand(isText(key) && /^orvoSelection_[\w-]{1,160}$/.test(key) && key.startsWith(`orvoSelection_${documentId}_`));
    demand(isText(label) && label.trim() !== '' && label.length <= 40);
    return { key, label: label.trim() };
  });
  demand(new Set(entries.map(({ key }) => key)).size === entries.length);
  return entries;
}

async function thumbnailOf(pickers: Pickers, picture: PickedFile): Promise<JsonRecord> {
  try {
    const small = await pickers.toJpeg(picture, THUMBNAIL);
    const bytes = await pickers.bytes(small);
    await pickers.discard(small);
    return bytes.length > INLINE_BYTES ? {} : { thumbDataUrl: `data:image/jpeg;base64,${encodeBase64(bytes)}` };
  } catch {
    return {};
  }
}

/** As any page can show them, and one after another: a phone has no room for several large ones at once. */
async function jpegsOf({ pickers, now }: BridgeHost, taken: readonly PickedFile[]): Promise<readonly PickedFile[]> {
  const jpegs: PickedFile[] = [];
  try {
    for (const picture of taken) jpegs.push({ ...(await smallJpeg(pickers, picture)), name: jpegName(picture.name, `photo-${now()}`) });
    return jpegs;
  } finally {
    for (const picture of taken) await pickers.discard(picture);
  }
}

/** A small picture goes to the page itself, a larger one to the computer. */
async function handOver({ files, pickers }: BridgeHost, picture: PickedFile): Promise<JsonRecord> {
  const { name, mime, size } = picture;
  try {
    if (size <= INLINE_BYTES) return { name, mime, dataBase64: encodeBase64(await pickers.bytes(picture)) };
    const thumbnail = await thumbnailOf(pickers, picture);
    return { ...(await files.uploadPicked(picture)), ...thumbnail };
  } finally {
    await pickers.discard(picture);
  }
}

const address = (needs: string | null) =>
  call({
    ...(needs === null ? {} : { needs }),
    isForUser: false,
    read: needs === null ? fileOrFilm : refOf,
    async answer({ app, files }, ref) {
      checkFilm(app, ref);
      return { url: await files.assetUrl(ref) };
    },
    failure: 'asset_unavailable',
  });
const probe = (needs: string | null) =>
  call({
    ...(needs === null ? {} : { needs }),
    isForUser: false,
    read: refOf,
    async answer({ files }, ref) {
      const size = await files.assetProbe(ref);
      return size === null ? { cached: false } : { cached: true, size };
    },
    failure: 'asset_unavailable',
  });
/** What others see of a file that a page gives away. */
const faceOf = ({ name, mime }: JsonRecord) => ({
  name: textOr(name, '').replace(/^\.+/, '') || 'download',
  mimeType: textOr(mime, '') || 'application/octet-stream',
});
async function share({ app, files, sharing }: BridgeHost, { content, ...face }: HandedFile): Promise<JsonRecord> {
  checkFilm(app, content);
  await sharing.share({ ...face, content: isText(content) ? await files.local(content) : content }, '分享文件');
  return {};
}
const keyOf = ({ key }: JsonRecord) => textOr(key, '');

export const calls: ReadonlyMap<string, AnyCall> = new Map(
  Object.entries({
    callCommand: call({
      isForUser: false,
      read({ command, flags }) {
        demand(isName(command), 'rpc_bad_command');
        return { command, flags: (typeof flags === 'object' && flags !== null ? flags : {}) as JsonRecord };
      },
      answer: async ({ computer }, { command, flags }) => ({ result: await computer.command(command, flags) }),
    }),
    callDaemon: call({
      isForUser: ({ path }) => daemonCalls.get(path)?.isForUser === true,
      read({ path, body }) {
        demand(isText(path) && (daemonCalls.has(path) || /^agent\/status\/[\w-]+$/.test(path)));
        return { path, body: fieldsOf(body) };
      },
      answer: async ({ app, computer }, { path, body }) => ({
        result: await computer.daemon(path, daemonCalls.get(path)?.isInAppsName === true ? { ...body, pluginId: app.id } : body),
      }),
    }),
    dataVersion: call({
      isForUser: false,
      read: nothing,
      answer: async ({ computer }) => ({ version: await computer.dataVersion() }),
      failure: 'data_version_unavailable',
    }),

    pickImage: call({
      needs: ({ source }) => (source === 'camera' ? 'camera' : 'album'),
      isForUser: true,
      read: ({ source }) => source === 'camera',
      async answer(who, isPhoto) {
        const photo = isPhoto ? await who.pickers.camera() : null;
        const picked = isPhoto
          ? [photo].flatMap((one) => (one === null || one === 'refused' ? [] : one))
          : await who.pickers.pictures(MOST_PICTURES);
        demand(picked.length > 0, 'picker_canceled');
        return { files: await Promise.all((await jpegsOf(who, picked)).map((one) => handOver(who, one))) };
      },
    }),
    pickFile: call({
      needs: 'file',
      isForUser: true,
      read: nothing,
      async answer({ pickers, files }) {
        const picked = await pickers.pickDocumentRef();
        demand(picked !== null, 'picker_canceled');
        try {
          return { files: [await files.uploadPicked(picked)] };
        } finally {
          await pickers.discard(picked);
        }
      },
    }),
    recordStart: call({
      needs: 'microphone',
      isForUser: true,
      read: nothing,
      async answer({ app, recorder }) {
        await recorder.start(app.id, app.working().signal);
        return {};
      },
    }),
    recordStop: call({
      needs: 'microphone',
      isForUser: false,
      read: nothing,
      answer: async ({ app, recorder, files }) => ({ file: await recorder.stop(app.id, files.stageOwn) }),
      failure: 'upload_failed',
    }),

    assetProbe: probe(null),
    fileProbe: probe('storage-file'),
    assetUrl: address(null),
    fileOpen: address('storage-file'),
    filePut: call({
      needs: 'storage-file',
      isForUser: false,
      read({ uri, size, dataBase64, name, mime }) {
        demand(!isName(uri) || (isWhole(size) && size > 0));
        const content = isName(uri) ? uri : bytesOf(dataBase64);
        return { content, name: textOr(name, '') || 'file.bin', mime: textOr(mime, '') || 'application/octet-stream' };
      },
      answer: ({ files }, { content, name, mime }) => (isText(content) ? files.filePutUri(content, name, mime) : files.filePut(content)),
      failure: 'asset_unavailable',
    }),
    fileShare: call({
      needs: 'storage-file',
      isForUser: true,
      read: (asked) => ({ ...faceOf(asked), content: fileOrFilm(asked) }),
      answer: share,
      failure: 'asset_unavailable',
    }),
    saveAndShare: call({
      isForUser: true,
      read({ assetRef, dataBase64, ...asked }) {
        if (isName(assetRef)) return { ...faceOf(asked), content: refOf({ ref: assetRef }) };
        demand(!isText(dataBase64) || base64Length(dataBase64) <= MAX_SAVE_SHARE_BYTES, 'too_large');
        return { ...faceOf(asked), content: bytesOf(dataBase64) };
      },
      answer: share,
      failure: 'asset_unavailable',
    }),

    storageGet: call({
      needs: 'storage',
      isForUser: false,
      read: keyOf,
      answer: async ({ data }, key) => ({ value: await data.get(key) }),
      failure: 'storage_error',
    }),
    storageSet: call({
      needs: 'storage',
      isForUser: false,
      read({ key, value }) {
        if (!isText(value)) throw new Refusal('storage_bad_value', 'KV 值必须是字符串(JSON.stringify 后传入)');
        return { key: textOr(key, ''), value };
      },
      async answer({ data }, { key, value }) {
        await data.set(key, value);
        return {};
      },
      failure: 'storage_error',
    }),
    storageDelete: call({
      needs: 'storage',
      isForUser: false,
      read: keyOf,
      async answer({ data }, key) {
        await data.delete(key);
        return {};
      },
      failure: 'storage_error',
    }),
    storageKeys: call({
      needs: 'storage',
      isForUser: false,
      read: nothing,
      answer: async ({ data }) => ({ keys: await data.keys() }),
      failure: 'storage_error',
    }),

    openApp: call({
      needs: 'app-launch',
      isForUser: true,
      read({ appId, intent }) {
        demand(isName(appId));
        const { type, payload } = fieldsOf(intent);
        return { appId, ...(isText(type) ? { intent: { type, ...(isRecord(payload) ? { payload } : {}) } } : {}) };
      },
      async answer({ openApp }, { appId, intent }) {
        demand(await openApp(appId, intent), 'app_not_installed');
        return {};
      },
    }),
    appLink: call({
      needs({ operation, args }, { id }) {
        const link = operation === 'open' ? parseAppDeepLink(fieldsOf(args)['href']) : null;
        return link === null || link.appId === id ? null : 'app-launch';
      },
      isForUser: ({ operation }) => operation === 'open',
      read({ operation, args }) {
        const { href, id } = fieldsOf(args);
        demand(operation !== 'open' || parseAppDeepLink(href) !== null, 'invalid_app_link');
        return { operation, href: textOr(href, ''), id: textOr(id, '') };
      },
      async answer({ appLinks }, { operation, href, id }) {
        if (operation === 'open') return { result: await appLinks.open(href) };
        if (operation === 'pending') return { result: { ok: true, deliveries: appLinks.pending() } };
        demand(operation === 'claim', 'not_available_on_mobile');
        return { result: { ok: true, accepted: appLinks.claim(id) } };
      },
    }),
    pendingIntents: call({
      isForUser: false,
      read: ({ gen }) => (isNumber(gen) ? gen : null),
      async answer({ app }, gen, document) {
        const letters = gen === null || gen === document.number ? await app.takeMail(document) : [];
        return { intents: letters.map(({ intent }) => intent), ids: letters.map(({ id }) => id), gen: document.number };
      },
    }),

    openURL: call({
      isForUser: true,
      read({ url }) {
        demand(isText(url) && /^https?:\/\/[^\s/?#][^\s]*$/i.test(url), 'invalid_url');
        return url;
      },
      async answer({ links }, url) {
        await links.open(url);
        return {};
      },
    }),
    copyText: call({
      isForUser: true,
      read({ text }) {
        demand(isName(text));
        demand(text.length <= LONGEST_TEXT, 'too_large');
        return text;
      },
      async answer({ clipboard }, text) {
        await clipboard.setText(text);
        return {};
      },
    }),
    setSelectionMenu: call({
      isForUser: false,
      read: readSelectionMenu,
      answer({ app }, entries) {
        app.setSelectionMenu(entries);
        return {};
      },
    }),
  }),
);
