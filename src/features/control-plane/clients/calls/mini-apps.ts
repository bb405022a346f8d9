// The mini apps that the computer has: their pages and icons, their commands, and which of them the user likes best.
import { tellUser } from '../../../../../lib/coded-error';
import { fieldsOf, textOr, type JsonRecord } from '../../../../../lib/json';
import { getRequestBudget } from '../../../../../lib/request-budget';
import { utf8ByteLength } from '../../../../../lib/utf8';
import { appShellReadOptions, verifyAppShellBundle, verifyAppShellIcon } from '../../../../../shared/mobile-net-core/app-shell-payload';
import { MOBILE_CONTROL_REQUEST_BYTES, MOBILE_CONTROL_RESPONSE_BYTES } from '../../../../../shared/mobile-net-core/mobile-relay';
import { dataChannelRoute } from '../../connection/model/transport-capabilities';
import type { EngineRequests } from '../engine-requests';
import type { EngineTransports } from '../engine-transports';
import { buildAgentPath, resolveAgentBaseUrl } from '../model/engine-address';
import { mapExtList } from '../model/mini-app-records';
import { OrvoRequestError } from '../model/request-errors';
import { engineCalls, LONG_CALL_MS } from './engine-caller';

export interface MiniAppCallsDeps {
  readonly engine: EngineRequests;
  readonly transports: Pick<EngineTransports, 'getWebRtcTransport'>;
  /** SHA-256 in lower-case hexadecimal digits. */
  readonly digest: (bytes: Uint8Array) => Promise<string>;
}

export function miniAppCalls({ engine, transports, digest }: MiniAppCallsDeps) {
  const shellRead = () => appShellReadOptions(() => dataChannelRoute(transports.getWebRtcTransport()) === 'direct');
  const controlled = (bytes: number, limit: number) => {
    if (bytes > limit) throw new Error('mobile.control_too_large');
  };

  return engineCalls({
    listExt: async (pc) => mapExtList(await pc.call('pcRuntimeClient.listExt', {}, undefined, shellRead())),
    async getExt(pc, id: string) {
      const items = mapExtList(await pc.call('pcRuntimeClient.getExt', { id }, undefined, shellRead()));
      return items.find((item) => item.id === id) ?? null;
    },
    fetchExtBundle: async (pc, pluginId: string) =>
      verifyAppShellBundle(
        await pc.call('pcRuntimeClient.fetchExtBundle', { pluginId }, undefined, { ...shellRead(), timeoutMs: LONG_CALL_MS }),
        digest,
      ),
    fetchExtIcon: async (pc, pluginId: string) =>
      verifyAppShellIcon(
        await pc.call('pcRuntimeClient.fetchExtIcon', { pluginId }, undefined, { ...shellRead(), headers: { Accept: 'application/json' } }),
      ),
    extDataVersion: (pc, pluginId: string) => pc.call('pcRuntimeClient.extDataVersion', { pluginId }),
    /** Runs a command of an app; those in `relayCommands` only read and may pass through the cloud. */
    async runExtCommand(pc, pluginId: string, command: string, flags: JsonRecord, relayCommands: readonly string[] = []) {
      if (!relayCommands.includes(command))
        return pc.direct('pcRuntimeClient.runExtCommand', { pluginId }, { command, flags }, { timeoutMs: LONG_CALL_MS });
      const { config, token } = pc;
      const body = JSON.stringify({ command, flags });
      controlled(utf8ByteLength(body), MOBILE_CONTROL_REQUEST_BYTES);
      const checkReply = (count: number) => {
        controlled(count, MOBILE_CONTROL_RESPONSE_BYTES);
      };
      try {
        return await engine.request(
          resolveAgentBaseUrl(config),
          buildAgentPath(config, `/ext/${encodeURIComponent(pluginId)}/relay-read`),
          {
            method: 'POST',
            token,
            body,
            controlRead: true,
            budget: getRequestBudget(config),
            onArriving: checkReply,
            onBytes: checkReply,
          },
        );
      } catch (error) {
        if (error instanceof OrvoRequestError && error.status === 404)
          throw tellUser('当前服务器或电脑暂不支持应用备用通道，请等待直连恢复', { cause: error });
        throw error;
      }
    },
    async appFavorites(pc, expectedUserId: string, commands: readonly unknown[] = []) {
      const write = commands.length > 0;
      const reply = write
        ? await pc.direct('pcRuntimeClient.appFavorites', { write }, { expectedUserId, commands })
        : await pc.direct('pcRuntimeClient.appFavorites', { write }, undefined, { skipDirectWait: true });
      const { ok, error } = fieldsOf(reply);
      if (ok !== true) throw tellUser(textOr(error, '') || '收藏同步失败');
      return reply;
    },
  });
}
