// Which commands of a mini app may pass through the cloud: those that only read, and that its manifest marks for it.
import { fieldsOf, isRecord, type JsonRecord } from '../../lib/json';

/** The largest request body and reply, in UTF-8 bytes. */
export const MOBILE_CONTROL_REQUEST_BYTES = 16_384;
export const MOBILE_CONTROL_RESPONSE_BYTES = 262_144;

export const MAX_RELAY_COMMANDS = 256;
const NAME = '[A-Za-z0-9][A-Za-z0-9_-]{0,63}';
const COMMAND = new RegExp(`^${NAME}$`);
const COMMAND_TEXT = new RegExp(`^${NAME}(?: ${NAME})?$`);

/** A command's name, or a command's and a subcommand's with one blank between them. */
export const isRelayCommandText = (value: unknown): value is string => typeof value === 'string' && COMMAND_TEXT.test(value);

const qualifies = ({ mode, mobileRelay }: JsonRecord) => mode === 'read' && mobileRelay === 'control-v1';
const named = (value: unknown) =>
  Object.entries(fieldsOf(value)).filter((entry): entry is [string, JsonRecord] => COMMAND.test(entry[0]) && isRecord(entry[1]));

export function mobileRelayCommands(manifest: JsonRecord): readonly string[] {
  const { cli, async_commands: slow } = manifest;
  const texts = named(fieldsOf(cli)['commands']).flatMap(([name, command]) => [
    ...(qualifies(command) ? [name] : []),
    ...named(command['subcommands']).flatMap(([subname, subcommand]) => (qualifies(subcommand) ? [`${name} ${subname}`] : [])),
  ]);
  return texts.filter((text) => !(Array.isArray(slow) && slow.includes(text))).slice(0, MAX_RELAY_COMMANDS);
}

export function mobileRelayBodyAllowed(manifest: JsonRecord, body: unknown): boolean {
  if (!isRecord(body)) return false;
  const { command, flags, ...others } = body;
  return (
    Object.keys(others).length === 0 &&
    typeof command === 'string' &&
    mobileRelayCommands(manifest).includes(command) &&
    (flags === undefined || isRecord(flags))
  );
}
