// Signing in by a code on the computer's screen.
//
//   scanning ──a login code──▶ confirm ──the user agrees──▶ signed in
//      ▲                         │
//      └──── expired ◀───────────┘  the computer has to show another one
import { createStore, type StoreApi } from 'zustand';
import { numberOr, trimmedOf } from '../../../../lib/json';
import { isOutcomeUnknown } from '../../../../lib/write-or-find';
import type { AccountDoor } from '../../../features/control-plane/account/account-door';
import { OrvoRequestError } from '../../../features/control-plane/clients/model/request-errors';
import type { RuntimeState } from '../../../features/control-plane/runtime/published-state';
import { failureWords } from '../../billing/failure-words';
import { signInTexts } from '../texts';
import type { FormAlert } from '../use-sign-in';
import { parseQrTicketId } from './qr-ticket';
import { qrLoginTexts as texts } from './texts';

interface QrTicket {
  readonly ticketId: string;
  readonly pcName: string;
  /** In seconds; 0 when the service does not say. */
  readonly scannedAt: number;
}

interface QrLoginState {
  readonly phase: 'scanning' | 'confirm' | 'expired';
  readonly ticket: QrTicket | null;
  readonly alert: FormAlert | null;
  readonly confirming: boolean;
}

interface QrLogin {
  readonly state: StoreApi<QrLoginState>;
  /** For every code that the camera tells of. */
  handleScanned(text: string): Promise<void>;
  handleConfirm(): Promise<void>;
  scanAgain(): void;
}

interface QrLoginParts {
  readonly change: AccountDoor['changeAccount'];
  readonly read: () => Pick<RuntimeState, 'runtimeConfig' | 'accountUser' | 'error' | 'ensureQrDeviceIdentity' | 'loginWithQrExchange'>;
}

const start: QrLoginState = { phase: 'scanning', ticket: null, alert: null, confirming: false };

export function createQrLogin({ change, read }: QrLoginParts): QrLogin {
  const state = createStore<QrLoginState>(() => start);
  const { getState: now, setState: set } = state;
  /** The camera reports one code many times a second: only the first report counts. */
  let locked = false;

  const fail = (text: string) => {
    set({ alert: { kind: 'error', text }, confirming: false });
  };
  const restart = (phase: 'scanning' | 'expired', text?: string) => {
    locked = false;
    set({ ...start, phase, alert: text === undefined ? null : { kind: 'error', text } });
  };
  const refuse = (error: unknown, tooOften: string, otherwise: string) => {
    const status = error instanceof OrvoRequestError ? error.status : 0;
    if (status === 404 || status === 410) restart('expired', texts.gone);
    // The code may be spent.
    else if (isOutcomeUnknown(error)) restart('expired', texts.unconfirmed);
    else if (status === 429) fail(tooOften);
    else fail(failureWords(error, otherwise, true) ?? otherwise);
  };

  return {
    state,
    async handleScanned(text) {
      if (locked || now().phase !== 'scanning') return;
      const id = parseQrTicketId(text);
      const { runtimeConfig, ensureQrDeviceIdentity } = read();
      if (id === null) fail(texts.notACode);
      else if (runtimeConfig.accountBaseUrl === '') fail(signInTexts.problems.service);
      else {
        // The last failure stays until there is an answer: a refused code is scanned again and again, and the words would blink.
        locked = true;
        try {
          const { deviceName } = await ensureQrDeviceIdentity();
          const scan = change((client) => client.scanQrTicket(runtimeConfig.accountBaseUrl, id, deviceName));
          const { pcName, scannedAt } = await scan;
          const ticket = { ticketId: id, pcName: trimmedOf(pcName) || texts.computer, scannedAt: numberOr(scannedAt, 0) };
          set({ phase: 'confirm', ticket, alert: null });
        } catch (error) {
          locked = false;
          refuse(error, texts.scannedTooOften, texts.notScanned);
        }
      }
    },
    async handleConfirm() {
      const { ticket, confirming } = now();
      if (ticket === null || confirming) return;
      const { runtimeConfig, ensureQrDeviceIdentity, loginWithQrExchange } = read();
      const { accountBaseUrl } = runtimeConfig;
      if (accountBaseUrl === '') {
        fail(signInTexts.problems.service);
        return;
      }
      set({ confirming: true, alert: null });
      try {
        const { deviceId, deviceName, fingerprint } = await ensureQrDeviceIdentity();
        const { ticketId } = ticket;
        const confirm = change((client) => client.confirmQrTicket(accountBaseUrl, ticketId, deviceId, deviceName, fingerprint));
        await confirm.catch((error: unknown) => {
          // Only a ticket that was confirmed can be exchanged: the next step will tell.
          if (!isOutcomeUnknown(error)) throw error;
        });
        const tokens = await change((client) => client.exchangeQrTicket(accountBaseUrl, ticketId, deviceId));
        set({ alert: { kind: 'ok', text: texts.signingIn } });
        await loginWithQrExchange(tokens);
      } catch (error) {
        const changed = error instanceof OrvoRequestError && (error.status === 403 || error.status === 409);
        if (changed) restart('scanning', texts.changed);
        else refuse(error, texts.confirmedTooOften, texts.notConfirmed);
        return;
      }
      const { accountUser, error } = read();
      if (accountUser === null) fail(error || texts.notSignedIn);
    },
    scanAgain() {
      restart('scanning');
    },
  };
}
