// Lets a call through that must not pass through the cloud, once there is a way for it.
import { dataChannelRoute } from '../connection/model/transport-capabilities';
import type { EngineCall } from './engine-request-options';
import type { EngineTransports } from './engine-transports';
import { DirectOnlyUnavailableError } from './model/request-errors';

const MAX_WAIT_MS = 5000;
/** Of the call's time: what is left is for saying why nothing was sent. */
const SHARE_OF_CALL = 0.9;

export async function passDirectOnlyGate(call: EngineCall, transports: EngineTransports): Promise<void> {
  const { baseUrl, path, options, budget, preparedLan } = call;
  /** Assets never pass through a relay, whoever asks. */
  const wholePathDirect = options.directPathOnly === true || /\/asset(?:[/?]|$)/.test(path);

  const lanCarries = () => {
    const lan = transports.getLanTransportHandler();
    return lan !== null && baseUrl !== '' && baseUrl === lan.currentLanBaseUrl() && (lan.isCurrentLanActive?.(baseUrl) ?? true);
  };
  const carried = () => {
    if (lanCarries()) return true;
    const route = options.skipRtc === true ? 'none' : dataChannelRoute(transports.getWebRtcTransport());
    return route === 'direct' || (route === 'relay' && !wholePathDirect);
  };

  if (preparedLan && !lanCarries()) throw new DirectOnlyUnavailableError('应用连接已变化，请重试连接');
  if (carried()) return;
  if (options.skipDirectWait === true) throw new DirectOnlyUnavailableError('直连尚未就绪，请重试连接');
  const ready = await transports.awaitDirectTransport(Math.min(MAX_WAIT_MS, budget.remaining() * SHARE_OF_CALL));
  budget.remaining();
  if (!ready || !carried()) throw new DirectOnlyUnavailableError('需 WiFi 局域网或蜂窝直连（App 面零中继）');
}
