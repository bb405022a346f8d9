import { LaterPage } from '../src/components/shell/LaterPage';
import { CONNECTION_COPY } from '../src/features/control-plane/connection/model/connection-copy';
import { deviceConnectionLocale } from '../src/features/control-plane/connection/model/connection-path-view';

export default function HeavyPoolScreen() {
  return <LaterPage title={CONNECTION_COPY[deviceConnectionLocale()].heavy.title} />;
}
