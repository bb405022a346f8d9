// Somebody who writes on one computer: for tests of whatever keeps or sends that.
import type { OutboxScope } from '../src/features/control-plane/core/owner-keys';
import { buildSnapshotOwner } from '../src/features/control-plane/core/snapshot-owner';
import type { ComposerAttachment } from '../src/features/control-plane/prompts/model/prompt-attachment';

export const scope: OutboxScope = {
  accountId: 'ann',
  environment: 'test',
  accountBaseUrl: 'https://a',
  serverBaseUrl: 'https://s',
  deviceId: 'pc',
  directory: '/w',
};
export const owner = buildSnapshotOwner({ ...scope, workspacePath: scope.directory });

export const picture = (id: string): ComposerAttachment => ({
  stagingId: `inline:${id}`,
  inlineDataUrl: 'data:image/png;base64,AAAA',
  name: `${id}.png`,
  mime: 'image/png',
  size: 3,
  kind: 'image',
});
