// A group message that posts files: JSON that travels as its text.
import { firstUnits } from '../../lib/cut-text';
import { fieldsOf, isNumber, isText, listOf, textOr, type Unchecked, trimmedOf } from '../../lib/json';
import { cardFields } from './card-fields';
import { announcedFiles, writtenText } from './group-files';

/**
 * The decoder looks for this very key, so cards written under another one are read as ordinary
 * text.
 */
const GROUP_ATTACHMENT_CARD_KEY = 'orvoFriendGroupAttachments';

const kinds = ['file', 'image', 'video'] as const;

interface GroupAttachmentFile {
  readonly name: string;
  readonly kind: (typeof kinds)[number];
  readonly mime: string;
  readonly size: number;
  readonly sha256: string;
}

interface GroupDelivery {
  /** An account, or one device of it: "<account>/<device>". */
  readonly to: string;
  readonly requestId: string;
  /**
   * Matched to the card's files by position.
   */
  readonly ids: readonly string[];
}

interface GroupAttachmentCard {
  readonly text: string;
  readonly files: readonly GroupAttachmentFile[];
  readonly deliveries: readonly GroupDelivery[];
}

const MOST_FILES = 8;
const MOST_DELIVERIES = 24;
/** A longer card loses deliveries, and then most of its text. */
const LONGEST_CARD = 14_500;

interface NewGroupCard {
  readonly text?: string;
  readonly files: readonly Unchecked<GroupAttachmentFile>[];
  readonly deliveries: readonly Unchecked<GroupDelivery>[];
}

const newFile = ({ name, kind, mime, size, sha256 }: Unchecked<GroupAttachmentFile>): GroupAttachmentFile => {
  // A missing size counts as 0 and 2.9 becomes 2. Text that is no number gives NaN, which fails
  // the comparison below and also ends as 0.
  const bytes = Math.floor(Number(size ?? 0));
  return {
    name: firstUnits(writtenText(name, 'file'), 255),
    kind: kinds.find((known) => known === kind) ?? 'file',
    mime: firstUnits(writtenText(mime, 'application/octet-stream'), 128),
    size: isNumber(bytes) && bytes > 0 ? bytes : 0,
    sha256: firstUnits(writtenText(sha256, ''), 64),
  };
};

/**
 * Limits each part first and then shortens the whole: deliveries go from the end, though never the
 * last one, and after that the text is cut to 200 units. The files stay as they are throughout.
 */
export function encodeGroupAttachmentCard({ text = '', files, deliveries }: NewGroupCard): string {
  const words = firstUnits(text.trim(), 4000);
  const posted = files.slice(0, MOST_FILES).map(newFile);
  // Blank addresses and request ids are dropped before the cut, so they use up none of the 24
  // places.
  const sent = deliveries
    .filter(({ to, requestId }) => trimmedOf(to) !== '' && trimmedOf(requestId) !== '')
    .slice(0, MOST_DELIVERIES)
    .map(({ to, requestId, ids }) => ({
      to: trimmedOf(to),
      requestId: trimmedOf(requestId),
      ids: listOf(ids)
        .slice(0, MOST_FILES)
        .map((id) => writtenText(id, '')),
    }));
  // The finished JSON is measured anew each time, because keys and escaped characters add to the
  // length of the parts.
  const write = (shown: string, count: number) =>
    JSON.stringify({ [GROUP_ATTACHMENT_CARD_KEY]: 1, text: shown, files: posted, deliveries: sent.slice(0, count) });
  let count = sent.length;
  let card = write(words, count);
  // The count drops before the card is written, so afterwards it still matches what `card` holds,
  // and the next line can reuse it.
  while (card.length > LONGEST_CARD && count > 1) card = write(words, --count);
  return card.length > LONGEST_CARD && words.length > 200 ? write(firstUnits(words, 200), count) : card;
}

/**
 * Answers a list of one or none, so that `flatMap` drops what cannot be used. A file without a
 * name is dropped here, whereas the encoder calls it `file`.
 */
function fileOf(value: unknown): readonly GroupAttachmentFile[] {
  const { name, kind, mime, size, sha256 } = fieldsOf(value);
  if (trimmedOf(name) === '') return [];
  return [
    {
      name: trimmedOf(name),
      kind: kinds.find((known) => known === kind) ?? 'file',
      mime: trimmedOf(mime) || 'application/octet-stream',
      size: isNumber(size) && size >= 0 ? size : 0,
      sha256: textOr(sha256, ''),
    },
  ];
}

function deliveryOf(value: unknown): readonly GroupDelivery[] {
  const { to, requestId, ids } = fieldsOf(value);
  if (trimmedOf(to) === '' || trimmedOf(requestId) === '') return [];
  return [{ to: trimmedOf(to), requestId: trimmedOf(requestId), ids: listOf(ids).filter((id) => isText(id) && id !== '') as string[] }];
}

/** Undefined for any text that is no such card. */
export function decodeGroupAttachmentCard(text: string | undefined): GroupAttachmentCard | undefined {
  // Most messages are none, and each of them is asked.
  if (text?.includes(GROUP_ATTACHMENT_CARD_KEY) !== true) return undefined;
  // Finding the key was only a hint, as an ordinary message may quote it. The text must also parse
  // as a record and hold the number 1 under the key; the text "1" does not count.
  const card = cardFields(text);
  if (card[GROUP_ATTACHMENT_CARD_KEY] !== 1) return undefined;
  // Cut before reading, so a nameless entry still uses up one of the eight places. Deliveries are
  // handled the same way.
  const files = listOf(card['files']).slice(0, MOST_FILES).flatMap(fileOf);
  // Without a usable file it is no card, while an empty list of deliveries is accepted.
  if (files.length === 0) return undefined;
  return { text: textOr(card['text'], ''), files, deliveries: listOf(card['deliveries']).slice(0, MOST_DELIVERIES).flatMap(deliveryOf) };
}

interface Viewer {
  readonly senderAccountId: string;
  readonly ownAccountId: string;
  readonly ownDeviceId?: string;
}

interface GroupDeliveryMatch {
  readonly direction: 'in' | 'out';
  readonly delivery: GroupDelivery;
}

/** Which of a card's deliveries concerns whoever looks at it. */
export function matchGroupDeliveryForViewer({ deliveries }: GroupAttachmentCard, viewer: Viewer): GroupDeliveryMatch | undefined {
  const { senderAccountId, ownAccountId: me, ownDeviceId = '' } = viewer;
  const [first] = deliveries;
  if (first === undefined) return undefined;
  // The sender is shown the first delivery, whoever it is for. An empty sender id never counts as
  // one's own, even if the viewer's account id is empty too.
  if (senderAccountId !== '' && senderAccountId === me) return { direction: 'out', delivery: first };
  // The closest address wins: this device, then the whole account, then another device of the
  // account. On `d2` of account 7, `7` is preferred to `7/d1`. The slash in the last test keeps
  // `77/d2` from matching 7.
  const device = ownDeviceId.trim();
  const delivery =
    (device === '' ? undefined : deliveries.find(({ to }) => to === `${me}/${device}`)) ??
    deliveries.find(({ to }) => to === me) ??
    deliveries.find(({ to }) => to.startsWith(`${me}/`));
  return delivery && { direction: 'in', delivery };
}

/** The card's files as one recipient gets them. */
export const deliveryAttachmentsFor = ({ files }: GroupAttachmentCard, { ids, requestId }: GroupDelivery) =>
  files.map((file, at) => ({ id: ids[at] || file.sha256 || `${requestId}-${at}`, ...file, required: false as const }));

const audio = /\.(mp3|wav|ogg|oga|m4a|aac|flac|opus|weba)$/i;

/**
 * The kind decides first, and only plain files are told apart by name: `voice-1.mp3` is a voice
 * message, `song.mp3` is audio, and `voice-1.pdf` stays a file.
 */
function tagOf({ kind, name }: GroupAttachmentFile): string {
  if (kind === 'image') return '[图片]';
  if (kind === 'video') return '[视频]';
  if (!audio.test(name)) return '[文件]';
  return /^voice[-_]/i.test(name) ? '[语音]' : '[音频]';
}
const described = (file: GroupAttachmentFile) => `${tagOf(file)} ${file.name}`;

/** What a message says, its files by name. */
export function groupMessagePlainText(text = ''): string {
  const card = decodeGroupAttachmentCard(text);
  // Text that is no card may still announce files in the other form, so it is passed on instead of
  // being returned as it is.
  if (card === undefined) return announcedFiles(text);
  const files = `附件：${card.files.map(described).join('、')}`;
  return card.text === '' ? files : `${card.text}\n${files}`;
}

/** The same on one line, for a list of groups. */
export function groupMessagePreviewText(text = ''): string {
  const card = decodeGroupAttachmentCard(text);
  const [first] = card?.files ?? [];
  // A decoded card has at least one file, so the second test serves to narrow the type.
  if (card === undefined || first === undefined) return announcedFiles(text);
  // The number includes the file already named: with three files, the first is shown and the count
  // says 3.
  const more = card.files.length > 1 ? ` 等 ${card.files.length} 个附件` : '';
  return `${card.text === '' ? '' : `${card.text} `}${described(first)}${more}`;
}
