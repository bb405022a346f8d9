// How far a question with several choices has come, as the computer tells it.
import { isNameUpTo, isRecord, isText, isWhole, orMissing, parseJson } from '../../../../../../lib/json';

/** The name under which the computer tells of it. */
export const ASK_STATE_STATUS = 'orvo.ask-state';

interface AskSelectionState {
  readonly sessionId: string;
  readonly toolCallId: string;
  readonly questionId: string;
  readonly title: string;
  readonly selectedOptions: readonly string[];
  readonly doneOption?: string;
  /** Rises with every choice. */
  readonly revision: number;
}

const LONGEST = 32_768;
const MOST_OPTIONS = 128;

const RULES: Readonly<Record<keyof AskSelectionState, (value: unknown) => boolean>> = {
  sessionId: isNameUpTo(200),
  toolCallId: isNameUpTo(200),
  questionId: isNameUpTo(128),
  title: isNameUpTo(4096),
  selectedOptions: (value) =>
    Array.isArray(value) && value.length <= MOST_OPTIONS && new Set(value).size === value.length && value.every(isNameUpTo(1024)),
  doneOption: orMissing(isNameUpTo(256)),
  revision: (value) => isWhole(value) && value > 0,
};

/** Null for anything that breaks a rule. */
export function decodeAskSelectionState(text: unknown): AskSelectionState | null {
  if (!isText(text) || text.length > LONGEST) return null;
  const value = parseJson(text);
  const isSound =
    isRecord(value) &&
    Object.keys(value).every((name) => Object.hasOwn(RULES, name)) &&
    Object.entries(RULES).every(([name, holds]) => holds(value[name]));
  return isSound ? (value as unknown as AskSelectionState) : null;
}
