// Which way a peer connection has taken, out of its statistics.
import { fieldsOf, isName, present, textOr, type JsonRecord } from '../../../../lib/json';
import { CAND_TYPES, PROTOS } from '../../../../shared/link-telemetry/link-record';
import type { PeerConnection } from '../../../platform/peer-connection/port';
import type { CandidatePair } from '../diagnostics/model/link-attempt';

export interface SelectedPair {
  /** The kinds of both ends, this phone's first: "host-v4↔srflx-v4". */
  readonly text: string;
  readonly shape: CandidatePair;
}

const SIDE = '(?:host|srflx|prflx)(?:-v[46])?';
const DIRECT = new RegExp(`^${SIDE}↔${SIDE}$`);

/** Whether nobody stands between the two machines. */
export const isDirectPair = (text: string | null): boolean => text !== null && DIRECT.test(text);

const familyOf = (side: JsonRecord) => {
  const address = textOr(side['ip'], '') || textOr(side['address'], '');
  return address === '' ? undefined : address.includes(':') ? 'v6' : 'v4';
};
const nameOf = (side: JsonRecord) => [textOr(side['candidateType'], '') || '?', familyOf(side)].filter(isName).join('-');

/** What may be reported of it: kinds, never addresses. */
function shapeOf(local: JsonRecord, remote: JsonRecord): CandidatePair {
  const known = <Kind extends string>(kinds: readonly Kind[], value: unknown) => kinds.find((kind) => kind === value && kind !== 'na');
  return present({
    local: known(CAND_TYPES, local['candidateType']),
    remote: known(CAND_TYPES, remote['candidateType']),
    proto: known(PROTOS, local['protocol']),
    family: familyOf(local),
    relayProto: known(PROTOS, local['relayProtocol']),
  });
}

/** Null while there is none, or when the platform cannot tell. */
export async function readSelectedPair(connection: PeerConnection): Promise<SelectedPair | null> {
  try {
    const reports = (await connection.statistics()).map(fieldsOf);
    const chosen = reports.findLast((report) => report['type'] === 'transport' && isName(report['selectedCandidatePairId']));
    const pair = reports.find((report) =>
      chosen === undefined
        ? report['type'] === 'candidate-pair' && report['nominated'] === true
        : report['id'] === chosen['selectedCandidatePairId'],
    );
    if (pair === undefined) return null;
    const side = (name: string) => fieldsOf(reports.find(({ id }) => id !== undefined && id === pair[name]));
    const local = side('localCandidateId');
    const remote = side('remoteCandidateId');
    return { text: `${nameOf(local)}↔${nameOf(remote)}`, shape: shapeOf(local, remote) };
  } catch {
    return null;
  }
}
