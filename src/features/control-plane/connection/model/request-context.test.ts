import { expect, it } from 'vitest';
import { connectedSeed } from '../../../../../tests/core';
import { requestContext } from './request-context';

it('takes the account’s token to the cloud alone, whatever else the state says', () => {
  const seen = new Set<string>();
  for (const transportMode of ['tunnel', 'webrtc', 'lan-direct'] as const)
    for (const lanTicket of ['ticket', '', null])
      for (const lanBaseUrl of ['http://home', '', undefined]) {
        const runtimeConfig = { ...connectedSeed.runtimeConfig, ...(lanBaseUrl === undefined ? {} : { lanBaseUrl }) };
        const { config, token } = requestContext({ transportMode, lanTicket, accessToken: 'account', runtimeConfig });
        seen.add(`${token} to ${config.lanBaseUrl ?? 'the cloud'}`);
      }
  expect([...seen]).toEqual(['account to the cloud', 'ticket to http://home']);
});
