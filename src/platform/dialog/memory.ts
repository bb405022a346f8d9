import type { DialogRequest, ShowDialog } from './port';

export interface MemoryDialog {
  readonly show: ShowDialog;
  /** Requests that nobody has answered, oldest first. */
  readonly open: readonly DialogRequest[];
  /** Presses a button of the oldest request. */
  press(text: string): void;
}

export function createMemoryDialog(): MemoryDialog {
  const open: DialogRequest[] = [];
  return {
    open,
    show(request) {
      open.push(request);
    },
    press(text) {
      const request = open.shift();
      const button = (request?.buttons ?? [{ text: '好' }]).find((candidate) => candidate.text === text);
      if (request === undefined || button === undefined) throw new Error(`no dialog shows the button "${text}"`);
      button.onPress?.();
    },
  };
}
