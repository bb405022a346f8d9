import { describe, expect, it } from 'vitest';
import { encodeGroupFileTransportText } from '../../../../shared/friends/group-files';
import { encodeShareRequestCard, encodeShareResultCard } from '../../../../shared/friends/share-card';
import { cardReceiptAggregateText, cardSummaryText, readAccountCard } from './account-card';
import { conversationRows } from './conversation-rows';
import { formatMobileDeliveryStatus } from './delivery-label';
import { oneList, oneTimeline } from './one-timeline';
import { formatMobileConversationPreview } from './preview';
import { selectDefaultShareDevices, toggleDeviceSelection } from './share-devices';

describe('letters', () => {
  it('settles a request by an answer of the other side only, and what was shared stays so', () => {
    const request = encodeShareRequestCard({ id: 'req-1' });
    const approved = encodeShareResultCard({ id: 'req-1', state: 'approved', devices: ['书房台式机'] });
    const denied = encodeShareResultCard({ id: 'req-1', state: 'denied' });
    const answerAfter = (...later: readonly (readonly [direction: string, text: string])[]) => {
      const [row] = conversationRows([['in', request] as const, ...later].map(([direction, text], seq) => ({ seq, direction, text })));
      return row?.kind === 'request' ? row.answer : row?.kind;
    };
    expect(answerAfter()).toBe(null);
    expect(answerAfter(['in', approved])).toBe(null);
    expect(answerAfter(['out', approved])).toBe('approved');
    expect(answerAfter(['out', denied], ['in', approved])).toBe('denied');
    expect(answerAfter(['out', approved], ['out', denied])).toBe('approved');
  });

  it('takes whatever else a friend sends for plain text', () => {
    const letters = ['{"orvoFriendShareRequest":"1","id":"req-1","permissions":["device"]}', '[1]', '<img src=x onerror=alert(1)>', null];
    const rows = conversationRows([...letters.map((text) => ({ direction: 'in', text, createdAt: 'today' })), null, 7]);
    expect(rows.map((row) => (row.kind === 'text' ? row.text : row.kind))).toEqual([...letters, null, null]);
    expect(new Set(rows.map(({ id }) => id)).size).toBe(rows.length);
  });

  it('names the files that a group is sent', () => {
    const letter = { direction: 'in', text: encodeGroupFileTransportText({ groupId: 'g', files: ['灯架.pdf', '荷塘.png'] }) };
    expect([formatMobileConversationPreview(letter), conversationRows([letter])[0]]).toMatchObject([
      '附件：灯架.pdf、荷塘.png',
      { text: '附件：灯架.pdf、荷塘.png' },
    ]);
  });

  it('stand in one conversation with cards, by their time, and keep the order in which they came', () => {
    const letters = conversationRows([5000, undefined, 9000, 2000].map((createdAt, seq) => ({ seq, createdAt, text: '' })));
    const cards = [9, 6, 1].flatMap((created_at) => readAccountCard({ id: `at ${created_at}`, created_at }) ?? []);
    const ids = ['card at 1', '0', '1', 'card at 6', '2', '3', 'card at 9'];
    expect(oneTimeline(letters, cards).map(({ id }) => id)).toEqual(ids);
  });

  it('have one line with the cards of the same friend, which says the last word', () => {
    const lines = (...ats: readonly (readonly [key: string, at: number])[]) => ats.map(([key, at]) => ({ key, at, unread: 1 }));
    const list = oneList(lines(['both', 9], ['letters', 7], ['later a card', 3]), lines(['cards', 8], ['later a card', 5], ['both', 1]));
    expect(list.map(({ key, at, unread }) => `${key} ${at} ${unread}`)).toEqual([
      'both 9 2',
      'cards 8 1',
      'letters 7 1',
      'later a card 5 2',
    ]);
  });

  it.each([
    [{ deliveryStatus: { status: 'paused' }, peerRead: true }, '对方已暂停'],
    [{ peerRead: true, state: 'expired' }, '已读'],
    [{ state: 'partial' }, '部分设备已送达'],
    [{ state: 'toString' }, '待发送'],
    [null, '待发送'],
  ])('says of %j: %s', (letter, label) => {
    expect(formatMobileDeliveryStatus(letter).label).toBe(label);
  });

  it.each([
    [{ direction: 'event', eventKind: 'friend.device.revoked' }, '设备共享已取消'],
    [{ direction: 'event', eventKind: 'constructor' }, '好友信息已更新'],
    [{ text: encodeShareResultCard({ id: 'a', state: 'denied' }) }, '[已拒绝设备申请]'],
    [{ text: '' }, ''],
    [{ text: null }, '此消息的本地保存期限已过'],
  ])('has a line for %j: %s', (letter, line) => {
    expect(formatMobileConversationPreview(letter)).toBe(line);
  });

  it('offers no other computer than the one at hand', () => {
    const [gone, far, near] = [
      { deviceId: 'gone', local: true, canShare: true, revoked: true },
      { deviceId: 'far', local: false, canShare: true },
      { deviceId: 'near', local: true, canShare: true },
    ] as const;
    expect([[gone, far, near], [gone, far], [gone]].map(selectDefaultShareDevices)).toEqual([['near'], [], []]);
    expect(toggleDeviceSelection(toggleDeviceSelection(['far'], 'near'), 'far')).toEqual(['near']);
  });
});

describe('cards', () => {
  it.each([
    ['app-invite', '一起盘点', '{"name":"灯笼库存"}', '[邀你加入:灯笼库存 一起盘点]'],
    ['app-invite', '', '[]', '[邀你加入]'],
    ['file', '', '{"name":{"toString":1}}', '[文件]'],
    ['contact-card', '', '{"orvo_id":"zhouyuan"}', '[名片: zhouyuan]'],
    ['toString', ' ', '{', '[消息]'],
  ])('sums up %s %j %j as %s', (type, text, payload, line) => {
    expect(cardSummaryText(type, text, payload)).toBe(line);
  });

  it('can be answered only by whom it was sent to, and only in time', () => {
    const card = { id: 'c', type: 'app-invite', incoming: true, status: 'read', created_at: 5, payload: '{"url":" https://a.example/ "}' };
    expect(readAccountCard(card)).toMatchObject({ isOpen: true, at: 5000, link: 'https://a.example/', receipt: '' });
    expect(readAccountCard({ ...card, expired: true })).toMatchObject({ isOpen: false, receipt: '已过期' });
    expect(readAccountCard({ ...card, status: 'accepted' })).toMatchObject({ isOpen: false, receipt: '已接受' });
    const own = { ...card, incoming: false, progress: '{"joined":2,"total":5}' };
    expect(readAccountCard(own)).toMatchObject({ isOpen: false, receipt: '已读 · 2/5 已加入' });
    expect(readAccountCard({ ...own, progress: '{"joined":"many"}', created_at: 'now' })).toMatchObject({ receipt: '已读', at: 0 });
    expect(readAccountCard({ type: 'text' })).toBe(null);
    expect(cardReceiptAggregateText({ total_count: 4, read_count: 3, accepted_count: 1 })).toBe('3/4 已读，1/4 已加入');
    expect(cardReceiptAggregateText({ total_count: 1, read_count: 1 })).toBe(null);
  });
});
