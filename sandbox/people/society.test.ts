/*
 * Plays whole stories through the sandbox's HTTP paths, with two people signed in on phones and a
 * third who answers without one. Each test builds its own world with a manual clock and seeded
 * chance, so nothing carries over between tests and time moves only when a test advances it.
 * Account calls go as rows through expectAll, while calls to a computer's friends service go
 * through bridge and command. Inside a test the order matters throughout, because later
 * expectations rest on the friendships, cards and letters that earlier steps left behind.
 */
import { describe, expect, it } from 'vitest';
import { createManualClock } from '../../lib/manual-clock';
import { createSeededRandom } from '../../lib/random';
import { decodeShareCard, encodeShareRequestCard } from '../../shared/friends/share-card';
import { pickUpPhone } from '../hand-phone';
import { createWorld } from '../world';

const F = '/api/v1/user/friends';
const XIAOHE = '204811';
const MARA = '204977';

type Ask = Awaited<ReturnType<typeof pickUpPhone>>['ask'];

/**
 * Signs in both people before a test begins. Anyone without a phone here counts as away and
 * answers by themselves, which the last test relies on.
 */
async function neighbourhood() {
  const clock = createManualClock();
  const world = createWorld({ clock, random: createSeededRandom(9), chores: 0 });
  const [xiaohe, mara] = [await pickUpPhone(world, 'pc-studio'), await pickUpPhone(world, 'pc-nordlicht')];
  return { clock, world, xiaohe: xiaohe.ask, mara: mara.ask };
}

/** What the computer's own friends service answers: the data, or the code of its refusal. */
async function bridge(ask: Ask, path: string, body?: object) {
  // Leaving out the body makes this a GET, so an operation that needs POST must pass at least an
  // empty object.
  const { value } = await ask(body === undefined ? 'GET' : 'POST', `/agent/frends/${path}`, body);
  const { ok, data, error } = value as { readonly ok: boolean; readonly data: unknown; readonly error?: { readonly code: string } };
  // A refusal comes back as a bare code and does not throw. A caller that casts the result to data
  // would find a string there instead.
  return ok ? data : error?.code;
}
const command = (ask: Ask, operation: string, params: object = {}) => bridge(ask, 'command', { operation, params });
const letters = async (ask: Ask, conversation: string) =>
  (await command(ask, 'messages.list', { conversation })) as {
    /**
     * The position that messages.read takes as throughSeq to mark letters as read up to there.
     */
    readonly through: number;
    readonly items: readonly Record<string, unknown>[];
  };

const expectAll = async (rows: readonly (readonly [ask: Ask, call: string, body: object | undefined, answer: unknown])[]) => {
  // Rows run strictly one after another, since many depend on what the row before has changed.
  // Running them in parallel would break the stories.
  for (const [ask, call, body, answer] of rows) {
    const [method = '', path = ''] = call.split(' ');
    const { status, value } = await ask(method, path, body);
    // A string is shorthand for an error reply with that code, and other fields of the reply are
    // ignored. Anything else is compared as it stands, so a plain object must match in full while
    // has() allows more fields.
    const reply: unknown = typeof answer === 'string' ? has({ error: answer }) : answer;
    // The call stands on both sides so that a failure shows which row it was. A reply without a
    // value is compared by its status, which is why some rows expect 204.
    expect({ call, reply: value ?? status }).toEqual({ call, reply });
  }
};
const has = (fields: object): unknown => expect.objectContaining(fields);
/**
 * Length and order of the list must match exactly; only the fields within each item may be more
 * than those named.
 */
const items = (...rows: readonly object[]) => has({ items: rows.map(has) });

describe('the people of the sandbox', () => {
  it('become friends by an invitation, hear of it, and part again', async () => {
    const { clock, xiaohe, mara } = await neighbourhood();
    // Epoch 1 means that they have become friends once. After parting and making up again the same
    // friendship shows epoch 2 further down.
    const friend = { userId: MARA, nickname: 'Mara Lindqvist', orvoId: 'mara_l', remark: '', epoch: 1 };
    await expectAll([
      [xiaohe, `GET ${F}?limit=1`, undefined, has({ items: [has({ userId: '205130', remark: '老周（木工）' })], nextCursor: '205130' })],
      [xiaohe, `GET ${F}?before=205130`, undefined, has({ items: [has(friend)], nextCursor: null })],
      [xiaohe, `GET ${F}/search?q=MARA&type=orvo_id`, undefined, items(friend)],
      [xiaohe, `GET ${F}/search?q=13800138002&type=phone`, undefined, items(friend)],
      [xiaohe, `GET /api/v1/user/search?q=jonas_feld&type=orvo_id`, undefined, { items: [{ user_id: 205342, orvo_id: 'jonas_feld' }] }],
      [xiaohe, `GET ${F}/205342`, undefined, has({ userId: '205342', nickname: 'Jonas Feld' })],
      [xiaohe, `GET ${F}/1`, undefined, 'user_not_found'],
      [xiaohe, `GET /api/v1/user/presence/${MARA}`, undefined, { online: true, visible: true }],
      [xiaohe, `GET /api/v1/user/presence/205342`, undefined, { online: false, visible: false }],
      [xiaohe, `GET ${F}/devices`, undefined, items({ bundle: { deviceId: 'pc-studio' } }, { bundle: { deviceId: 'pc-study' } })],
      [xiaohe, `DELETE ${F}/${MARA}`, undefined, 204],
      [xiaohe, `GET ${F}/notifications/unread-count`, undefined, has({ unreadCount: 0 })],
    ]);

    // The last row above ended the friendship, so claiming this invite has to make a request.
    // Between friends the claim would answer "accepted" at once.
    const { value } = await xiaohe('POST', `${F}/invites`);
    const { token, id } = value as { readonly token: string; readonly id: string };
    // 32 bytes are 256 bits: 42 characters carry 252 of them and the last one the remaining 4,
    // followed by two zero bits. Only 16 characters can therefore stand at the end.
    expect(token).toMatch(/^[\w-]{42}[AEIMQUYcgkosw048]$/);
    await expectAll([
      [xiaohe, `POST ${F}/invites/claim`, { token }, 'friend_invite_invalid'],
      [mara, `POST ${F}/invites/claim`, { token }, { status: 'pending' }],
      [mara, `POST ${F}/invites/claim`, { token }, { status: 'pending' }],
      [xiaohe, `GET ${F}/invites`, undefined, items({ id, claimedBy: MARA, revokedAt: null })],
      [xiaohe, `DELETE ${F}/invites/${id}`, undefined, 204],
      [xiaohe, `GET ${F}/notifications?unread=true`, undefined, has({ unreadCount: 1, items: [has({ kind: 'friend.request.received' })] })],
    ]);
    // The request is incoming for the one who invited, because the claimer counts as the
    // requester. Its id is needed for the answers below.
    const { value: asked } = await xiaohe('GET', `${F}/requests?direction=incoming`);
    const [request] = (asked as { readonly items: readonly { readonly id: string }[] }).items;
    // Fetched now because read-all is given this very reply as its body.
    const { value: bell } = await xiaohe('GET', `${F}/notifications`);
    // The claimer cannot accept their own request, and a second answer meets a settled state.
    // Blocking later ends the renewed friendship as well, so the other's list then begins with
    // somebody else; unblocking only empties the list of blocks.
    await expectAll([
      [mara, `POST ${F}/requests/${request?.id}/accept`, {}, 'friend_request_not_found'],
      [xiaohe, `POST ${F}/requests/${request?.id}/accept`, {}, 204],
      [xiaohe, `POST ${F}/requests/${request?.id}/decline`, {}, 'friend_request_state'],
      [mara, `GET ${F}/requests?direction=outgoing`, undefined, items({ status: 'accepted', recipientId: XIAOHE })],
      [xiaohe, `POST ${F}/notifications/read-all`, bell as object, 204],
      [xiaohe, `GET ${F}/notifications/unread-count`, undefined, has({ unreadCount: 0 })],
      [xiaohe, `PUT ${F}/${MARA}/remark`, { remark: 'M' }, 204],
      [xiaohe, `GET ${F}?limit=1`, undefined, items({ userId: MARA, remark: 'M', epoch: 2 })],
      [xiaohe, `POST ${F}/${MARA}/block`, {}, 204],
      [xiaohe, `GET ${F}/blocks`, undefined, items({ peerId: MARA, peerOrvoId: 'mara_l' })],
      [mara, `GET ${F}?limit=1`, undefined, items({ userId: '205342' })],
      [xiaohe, `DELETE ${F}/${MARA}/block`, undefined, 204],
      [xiaohe, `GET ${F}/blocks`, undefined, { items: [], nextCursor: null }],
    ]);
    await clock.advance(1);
  });

  it('send each other cards, which the account service keeps', async () => {
    const { xiaohe, mara } = await neighbourhood();
    const C = '/api/v1/user/cards';
    const card = { to: [MARA], type: 'text', text: '在吗', payload: '', expires_in: 0 };
    // Each refused card differs from the valid one in a single field, so the code can be traced to
    // that field. The 51 recipients are one person repeated, which shows that repeats count
    // towards the limit.
    await expectAll([
      [xiaohe, `POST ${C}`, { ...card, to: [XIAOHE] }, 'cannot_card_self'],
      [xiaohe, `POST ${C}`, { ...card, type: 'hologram' }, 'card_type_invalid'],
      [xiaohe, `POST ${C}`, { ...card, payload: '{' }, 'card_payload_invalid'],
      [xiaohe, `POST ${C}`, { ...card, to: Array.from({ length: 51 }, () => MARA) }, 'card_too_many_recipients'],
      [xiaohe, `POST ${C}`, { ...card, to: ['205342'] }, 'card_not_friend'],
      [xiaohe, `POST ${C}`, card, has({ incoming: false, status: 'delivered' })],
      [
        mara,
        `GET ${C}/conversations?box=friend`,
        undefined,
        items({ peer_id: XIAOHE, unread_count: 1, last_card: { type: 'text', text: '在吗' } }),
      ],
      [mara, `POST ${C}/read-with`, { peer_id: XIAOHE }, 204],
      [xiaohe, `POST ${C}`, { ...card, type: 'app-invite', payload: '{"name":"茶"}' }, has({ progress: '{"joined":0,"total":1}' })],
    ]);
    const { value } = await mara('GET', `${C}/with/${XIAOHE}`);
    // This list runs oldest first, so the last two are the text and then the invitation, in the
    // order they were sent.
    const [text, invite] = (value as { readonly items: readonly { readonly id: string; readonly status: string }[] }).items.slice(-2);
    expect(text?.status).toBe('read');
    await expectAll([
      [xiaohe, `POST ${C}/${invite?.id}/accept`, {}, 'card_forbidden'],
      [mara, `POST ${C}/${invite?.id}/accept`, {}, 204],
      [mara, `POST ${C}/${invite?.id}/decline`, {}, 'card_invalid_state'],
      [mara, `POST ${C}/1/accept`, {}, 'card_not_found'],
    ]);
  });

  it('write letters that wait for a sleeping computer, and open theirs to each other only as long as they are friends', async () => {
    const { clock, world, xiaohe, mara } = await neighbourhood();
    // A conversation is named after the person at the other end, so the same exchange has a
    // different name on each side.
    const [toMara, toXiaohe] = [`person:${MARA}`, `person:${XIAOHE}`];
    // Must come before sending: with none of her computers on, the letter has to wait as "queued".
    world.computer('pc-nordlicht').power.turn(false);
    const request = encodeShareRequestCard({ id: 'req-1' });
    // The same idempotencyKey twice must leave one letter. That is why the second newest below is
    // an older text and not the request again.
    for (const text of [request, request]) await command(xiaohe, 'send', { to: MARA, text, idempotencyKey: 'k1' });
    const newest = async () => (await letters(xiaohe, toMara)).items.slice(0, 2);
    expect(await newest()).toMatchObject([{ text: request, state: 'queued', peerRead: false }, { text: expect.stringContaining('月兔') }]);

    // Switching the computer on is enough to have the waiting letter delivered; nothing is sent
    // again.
    world.computer('pc-nordlicht').power.turn(true);
    expect(await newest()).toMatchObject([{ state: 'delivered' }, {}]);
    const { items: got, through } = await letters(mara, toXiaohe);
    expect(got[0]).toMatchObject({ text: request, direction: 'in' });
    await command(mara, 'messages.read', { conversation: toXiaohe, throughSeq: through });
    expect(await newest()).toMatchObject([{ peerRead: true }, {}]);

    const { id } = (await bridge(mara, 'chat/share/client/begin', { peer: XIAOHE, duration: 'month' })) as { readonly id: string };
    const finish = (password: string) => bridge(mara, 'chat/share/client/finish', { id, phone: '13800138002', password });
    // A wrong password does not use up the started share, and finishing it twice gives the same
    // empty answer both times.
    expect([await finish('wrong'), await finish('Orvo2027'), await finish('Orvo2027')]).toEqual(['auth_failed', {}, {}]);
    expect(await bridge(mara, 'chat/me')).toMatchObject({
      devices: [{ deviceId: 'pc-nordlicht', local: true, shares: [{ revoked: false }] }],
    });
    expect(await command(xiaohe, 'devices.list', { peer: MARA })).toMatchObject({ items: [{ deviceId: 'pc-nordlicht' }] });

    const job = () => bridge(xiaohe, 'reception/send', { to: `${MARA}/pc-nordlicht`, text: 'Check the tides' });
    await job();
    // The work runs on the manual clock, so a minute has to pass before the assistant's answer can
    // be read.
    await clock.advance(60_000);
    expect((await letters(xiaohe, `device:${MARA}:${MARA}:pc-nordlicht`)).items[0]).toMatchObject({ direction: 'in', senderRole: 'agent' });
    expect(world.computer('pc-nordlicht').engine.sessions.all()[0]?.title).toBe('林晓禾：Check the tides');

    // Blocking parts the two, which also closes the shared computer. Letters, jobs and new shares
    // are then refused, while the list of devices is merely empty.
    await mara('POST', `${F}/${XIAOHE}/block`);
    expect([await job(), await command(xiaohe, 'send', { to: MARA, text: '?' })]).toEqual(['friend_unavailable', 'friend_unavailable']);
    expect(await command(xiaohe, 'devices.list', { peer: MARA })).toEqual({ items: [] });
    expect(await bridge(mara, 'chat/share/client/begin', { peer: XIAOHE })).toBe('friend_unavailable');
  });

  it('answer by themselves while nobody is signed in as them', async () => {
    const { clock, xiaohe } = await neighbourhood();
    // Nobody picks up a phone for this person, so the replies below come without any step by the
    // test.
    const ZHOU = '205130';
    await command(xiaohe, 'send', { to: ZHOU, text: '周末来取样品' });
    await command(xiaohe, 'send', { to: ZHOU, text: encodeShareRequestCard({ id: 'req-2' }) });
    await clock.advance(5000);
    // Letters come newest first: the result and a phrase in reply, then the request they followed.
    // The first text sent lies further back and is not looked at.
    const {
      items: [result, phrase, request],
    } = await letters(xiaohe, `person:${ZHOU}`);
    // The result carries the id of the request card, which ties the answer to what was asked.
    expect(decodeShareCard(String(result?.['text']))).toMatchObject({ kind: 'result', id: 'req-2', state: 'approved' });
    expect([phrase?.['direction'], request?.['peerRead']]).toEqual(['in', true]);
    expect(await command(xiaohe, 'devices.list', { peer: ZHOU })).toMatchObject({ items: [{ deviceId: 'pc-workshop' }] });
  });
});
