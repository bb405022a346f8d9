import { randomUUID } from 'expo-crypto';
import TcpSocket from 'react-native-tcp-socket';
import { clock } from '../clock';
import { createSites, type SiteServer } from './serve-sites';

export const sites = createSites({
  clock,
  createServer: (onConnection) => TcpSocket.createServer({}, onConnection as Parameters<typeof TcpSocket.createServer>[1]) as SiteServer,
  newName: () => randomUUID().replaceAll('-', ''),
});
