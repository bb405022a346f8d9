import { expect, it } from 'vitest';
import { classifySse } from '../../../../../shared/agent-contract/event-categories';
import { classifyAccountPath, classifyDcEnvelope, classifyRestPath, safeTrafficPath } from './traffic-categories';

it.each<[what: string, classify: (text: string) => string, table: Readonly<Record<string, string>>]>([
  [
    'calls to the computer',
    classifyRestPath,
    {
      '/sessions/abc/messages?limit=20': 'rest.messages',
      'sessions/abc/subagents/x/abort': 'rest.subagent-abort',
      'sessions/abc/abort': 'rest.session-op',
      sessions: 'rest.sessions',
      'ext/market/x': 'rest.market',
      'ext/market/bundle': 'rest.bundle',
      'ext/notes/run': 'rest.ext',
      providers: 'rest.catalog',
      'providers/a': 'rest.catalog',
      providersX: 'rest.other',
      asr: 'asr.up',
    },
  ],
  [
    'calls to the account service',
    classifyAccountPath,
    { '/api/v1/auth/sms/send?x=qr': 'account.sms', '/oauth/token': 'account.token', '/api/v1/user/points': 'account.other' },
  ],
  [
    'events',
    classifySse,
    { 'message.delta': 'sse.delta', 'message.done': 'sse.message', ping: 'sse.heartbeat', 'queue.x': 'sse.misc', '': 'sse.other' },
  ],
  ['frames of a data channel', classifyDcEnvelope, { response: 'dc.response', stream_end: 'dc.stream-ctl', constructor: 'dc.other' }],
  [
    'paths that can be shown',
    safeTrafficPath,
    {
      'https://a.test/api/devices/pc1/agent/sessions/abc/messages?x=1&profile=mobile-window-v1':
        '/sessions/:id/messages?profile=mobile-window-v1',
      '/api/v1/mobile/devices/pc1/agents?profile=a%20b': '/api/v1/mobile/devices/:id/agents',
    },
  ],
])('%s', (_what, classify, table) => {
  expect(Object.fromEntries(Object.keys(table).map((text) => [text, classify(text)]))).toEqual(table);
});
