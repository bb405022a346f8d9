// What one computer may do for another: which operations, on what, how much and until when.
import { canonicalJson } from './canonical-json';
import { FRIENDS_VERSION, MAX_MESSAGE_TTL_MS } from './header';
import { exactObject, hold, integer, isChoice, opaqueId, validateDeviceRef } from './rules';

const EXPORT_KINDS = ['text', 'image', 'file', 'video'];
const CONTRACT_OPS = [
  'intake.review',
  'workspace.read',
  'workspace.write_output',
  'task.execute',
  'task.reply',
  'task.delegate',
  'attachment.receive',
  'attachment.send',
  'task.status',
];

const fields = [
  'version',
  'contractId',
  'requestId',
  'owner',
  'caller',
  'root',
  'generation',
  'grantEpoch',
  'grantRevision',
  'workspaceViewId',
  'writableOutputArea',
  'operations',
  'readableSnapshot',
  'exportRecipients',
  'exportKinds',
  'maxToolCalls',
  'maxOutputBytes',
  'maxCostMicros',
  'deadline',
  'delegationDepth',
];

export function validateTaskContract(value: unknown, now: number): void {
  const contract = exactObject(value, fields);
  hold(contract['version'] === FRIENDS_VERSION, 'unsupported_version');
  for (const id of ['contractId', 'requestId', 'workspaceViewId', 'writableOutputArea']) opaqueId(contract[id]);
  const { owner, caller, root, operations, readableSnapshot, exportRecipients, exportKinds, delegationDepth } = contract;
  validateDeviceRef(owner);
  validateDeviceRef(caller);
  validateDeviceRef(root);
  hold(caller.realm === owner.realm && root.realm === owner.realm, 'realm_mismatch');
  for (const counter of ['generation', 'grantEpoch', 'grantRevision']) integer(contract[counter], 1);
  hold(isChoice(operations, CONTRACT_OPS), 'invalid_operations');
  hold(isListUpTo(128, readableSnapshot) && new Set(readableSnapshot).size === readableSnapshot.length, 'invalid_snapshot');
  for (const id of readableSnapshot) opaqueId(id);
  hold(isListUpTo(10, exportRecipients), 'invalid_recipients');
  for (const recipient of exportRecipients) {
    validateDeviceRef(recipient);
    hold(recipient.realm === owner.realm, 'realm_mismatch');
  }
  hold(new Set(exportRecipients.map((recipient) => canonicalJson(recipient))).size === exportRecipients.length, 'invalid_recipients');
  hold(isChoice(exportKinds, EXPORT_KINDS), 'invalid_export_kinds');
  integer(contract['maxToolCalls'], 0, 1000);
  integer(contract['maxOutputBytes'], 0, 1_073_741_824);
  integer(contract['maxCostMicros'], 0);
  integer(contract['deadline'], now + 1, now + MAX_MESSAGE_TTL_MS);
  integer(delegationDepth, 0, 3);
  hold(delegationDepth === 0 || operations.includes('task.delegate'), 'delegation_not_granted');
  canonicalJson(contract);
}

const isListUpTo = (most: number, value: unknown): value is readonly unknown[] => Array.isArray(value) && value.length <= most;
