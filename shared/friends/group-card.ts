// A group message that posts files: JSON that travels as its text.
import { fieldsOf, isNumber, isText, listOf, parseJson, textOr } from '../../lib/json';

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
  readonly ids: readonly string[];
}

interface GroupAttachmentCard {
  readonly text: string;
  readonly files: readonly GroupAttachmentFile[];
  readonly deliveries: readonly GroupDelivery[];
}

const trimmed = (value: unknown) => textOr(value, '').trim();

function fileOf(value: unknown): readonly GroupAttachmentFile[] {
  const { name, kind, mime, size, sha256 } = fieldsOf(value);
  if (trimmed(name) === '') return [];
  return [
    {
      name: trimmed(name),
      kind: kinds.find((known) => known === kind) ?? 'file',
      mime: trimmed(mime) || 'application/octet-stream',
      size: isNumber(size) && size >= 0 ? size : 0,
      sha256: textOr(sha256, ''),
    },
  ];
}

function deliveryOf(value: unknown): readonly GroupDelivery[] {
  const { to, requestId, ids } = fieldsOf(value);
  if (trimmed(to) === '' || trimmed(requestId) === '') return [];
  return [{ to: trimmed(to), requestId: trimmed(requestId), ids: listOf(ids).filter((id) => isText(id) && id !== '') as string[] }];
}

/** Undefined for any text that is no such card. */
function decodeGroupAttachmentCard(text: string | undefined): GroupAttachmentCard | undefined {
  // Most messages are none, and each of them is asked.
  if (text?.startsWith('{') !== true || !text.includes(GROUP_ATTACHMENT_CARD_KEY)) return undefined;
  const card = fieldsOf(parseJson(text));
  if (card[GROUP_ATTACHMENT_CARD_KEY] !== 1) return undefined;
  const files = listOf(card['files']).slice(0, 8).flatMap(fileOf);
  if (files.length === 0) return undefined;
  return { text: textOr(card['text'], ''), files, deliveries: listOf(card['deliveries']).slice(0, 24).flatMap(deliveryOf) };
}

const audio = /\.(mp3|wav|ogg|oga|m4a|aac|flac|opus|weba)$/i;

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
  if (card === undefined) return text;
  const files = `附件：${card.files.map(described).join('、')}`;
  return card.text === '' ? files : `${card.text}\n${files}`;
}

/** The same on one line, for a list of groups. */
export function groupMessagePreviewText(text = ''): string {
  const card = decodeGroupAttachmentCard(text);
  const [first] = card?.files ?? [];
  if (card === undefined || first === undefined) return text;
  const more = card.files.length > 1 ? ` 等 ${card.files.length} 个附件` : '';
  return `${card.text === '' ? '' : `${card.text} `}${described(first)}${more}`;
}
