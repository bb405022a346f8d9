// A member of a group as a command names it: "123", "agent:123/pc-1:Scout", "self-device:pc-1".
import { codedError } from '../../lib/coded-error';
import type { GroupMember, GroupMemberType } from './group-records';

type GroupMemberSpec = Pick<GroupMember, 'accountId' | 'deviceId' | 'memberType'> & { readonly displayName?: string };

/**
 * Up to 19 digits without a leading zero. It stays text, since a number could not hold 19 digits
 * exactly.
 */
const account = /^[1-9]\d{0,18}$/;

/** What stands before the first such sign, and after it; undefined without the sign. */
function splitAt(text: string, sign: string): readonly [string, string] | undefined {
  const at = text.indexOf(sign);
  return at < 0 ? undefined : [text.slice(0, at), text.slice(at + 1)];
}

export function parseGroupMemberSpec(text: string, ownAccountId = ''): GroupMemberSpec {
  const spec = text.trim();
  // Typed as never, so it can stand where a value is expected, after ?? or ||, and leave the type
  // of the other side as it is.
  const refuse = (code: string, what = spec): never => {
    throw codedError(`${code}: ${what}`);
  };
  if (spec === '') throw codedError('empty_member_spec');
  if (account.test(spec)) return { accountId: spec, memberType: 'human' };
  const [kind, rest] = splitAt(spec, ':') ?? refuse('invalid_member_spec');
  const type = kind.toLowerCase();
  // Only the first colon parts id and name, so "123: 阿青 : 染布" keeps the second one within the
  // name.
  const [id, name] = splitAt(rest, ':') ?? [rest, ''];
  const named = name.trim() === '' ? {} : { displayName: name.trim() };

  // The id is not trimmed here, so a blank before the account is refused.
  if (type === 'human') return { accountId: account.test(id) ? id : refuse('invalid_account_id', id), memberType: 'human', ...named };
  if (type === 'self-device' || type === 'self-agent') {
    if (ownAccountId === '') throw codedError('own_account_id_required');
    const memberType: GroupMemberType = type === 'self-device' ? 'device' : 'agent';
    // The account is the caller's own, so the id is the device alone and needs no slash.
    return { accountId: ownAccountId, deviceId: id.trim() || refuse('invalid_device_id'), memberType, ...named };
  }
  if (type !== 'device' && type !== 'agent') return refuse('unsupported_member_type', type);
  // Without a slash both parts are empty, which gives the same refusal as "/pc-1". Later slashes
  // stay in the device.
  const [accountId, device] = splitAt(id, '/') ?? ['', ''];
  if (accountId === '') refuse('device_spec_requires_account_slash_device');
  if (!account.test(accountId) || device.trim() === '') refuse('invalid_device_spec');
  return { accountId, deviceId: device.trim(), memberType: type, ...named };
}
