// Which abilities are in force for one combination of app, engine and cloud versions.
import { isRecord, type JsonRecord } from '../../lib/json';
import { CAPABILITY_CONTRACT, CAPABILITY_PARTICIPANTS, CAPABILITY_VERSION, participantsOf, ROLES, type Role } from './capabilities';

/**
 * The values are kept as declared. negotiateCombination counts an ability as declared only where
 * its value is exactly `true`.
 */
interface CapabilityProfile {
  readonly role: Role;
  readonly capabilities: JsonRecord;
}

/**
 * Each role maps to the name of a profile, not to a version number. decodeCombination makes sure
 * that these names exist in the same fixture.
 */
interface CapabilityCombination extends Readonly<Record<Role, string>> {
  readonly id: string;
  readonly expect: JsonRecord;
}

interface CapabilityFixture {
  readonly contract: typeof CAPABILITY_CONTRACT;
  readonly version: number;
  readonly profiles: ReadonlyMap<string, CapabilityProfile>;
  readonly combinations: readonly CapabilityCombination[];
  /** Only its names matter: abilities that are known besides the table's. */
  readonly capabilities?: JsonRecord;
}

/**
 * The declared `never` lets the compiler narrow types after a failed check, and lets the call
 * stand on the right of `??` or in a conditional without widening the result.
 */
function refuse(reason: string): never {
  throw new TypeError(reason);
}

function decodeProfile(name: string, value: unknown): CapabilityProfile {
  if (!isRecord(value)) refuse(`profile ${name} must be an object`);
  // Returns the entry of ROLES itself, so the result is a Role without a cast.
  const role = ROLES.find((known) => known === value['role']) ?? refuse(`profile ${name} has an invalid role`);
  const capabilities = value['capabilities'];
  return isRecord(capabilities) ? { role, capabilities: { ...capabilities } } : refuse(`profile ${name} capabilities must be an object`);
}

/**
 * Needs the finished map of profiles, so profiles are decoded before combinations.
 */
function decodeCombination(value: unknown, profiles: CapabilityFixture['profiles']): CapabilityCombination {
  if (!isRecord(value)) refuse('combination must be an object');
  // Taken before `id` is checked, so that the error can still say which entry is meant. A missing
  // id shows as "undefined" there.
  const title = String(value['id']);
  const name = (field: 'id' | Role) => {
    const given = value[field];
    return typeof given === 'string' && given !== '' ? given : refuse(`combination ${title} is missing ${field}`);
  };
  const names = { id: name('id'), phone: name('phone'), pc: name('pc'), control: name('control') };
  const expect = value['expect'];
  if (!isRecord(expect)) refuse(`combination ${title} is missing expect`);
  for (const role of ROLES) if (!profiles.has(names[role])) refuse(`combination ${title} references unknown profile ${names[role]}`);
  return { ...names, expect: { ...expect } };
}

export function decodeCapabilityFixture(value: unknown): CapabilityFixture {
  if (!isRecord(value)) refuse('capability fixture must be an object');
  const { contract, version, profiles: declared, combinations, capabilities } = value;
  if (contract !== CAPABILITY_CONTRACT) refuse(`capability contract must be ${CAPABILITY_CONTRACT}`);
  // Number.isSafeInteger turns away strings, NaN and fractions but does not narrow the type, which
  // is why the casts here and below hold.
  if (!Number.isSafeInteger(version) || (version as number) < 1) refuse('capability version must be a positive integer');
  if (!isRecord(declared)) refuse('capability profiles must be an object');
  const profiles = new Map(Object.entries(declared).map(([name, profile]) => [name, decodeProfile(name, profile)]));
  if (!Array.isArray(combinations) || combinations.length !== 8) refuse('exactly the eight compatibility combinations are required');
  return {
    contract: CAPABILITY_CONTRACT,
    version: version as number,
    profiles,
    combinations: combinations.map((combination) => decodeCombination(combination, profiles)),
    ...(isRecord(capabilities) ? { capabilities } : {}),
  };
}

interface NegotiationOptions {
  readonly supportedVersion?: number;
  /** Laid over what the role's profile declares. */
  readonly participantCapabilities?: Partial<Record<Role, JsonRecord>>;
  readonly participantVersions?: Partial<Record<Role, number>>;
  readonly participants?: Readonly<Record<string, readonly Role[]>>;
}

interface Negotiation {
  readonly effective: Readonly<Record<string, boolean>>;
  /** The profile names of phone, computer and cloud. */
  readonly participants: readonly string[];
  /** Somebody speaks another version of the contract: nothing is in force. */
  readonly legacyFallback: boolean;
  /**
   * Abilities that some role's profile or overlay mentions, whatever the value, but that neither
   * the fixture nor the table knows. Each is listed once, sorted.
   */
  readonly unknownDeclared: readonly string[];
  /**
   * Has an entry for every known ability, with an empty list where nobody objects. The lists are
   * filled under a legacy fallback too, so an ability can be off with no veto against it.
   */
  readonly vetoedBy: Readonly<Record<string, readonly Role[]>>;
}

/**
 * An ability is in force when every role it requires declares it and all roles speak the supported
 * version. If it requires phone and control, and control leaves it out, `vetoedBy` holds
 * ['control'] and `effective` is false.
 */
export function negotiateCombination(fixture: CapabilityFixture, id: string, options: NegotiationOptions = {}): Negotiation {
  const combination = fixture.combinations.find((known) => known.id === id) ?? refuse(`unknown combination ${id}`);
  const { supportedVersion = CAPABILITY_VERSION, participantCapabilities = {}, participantVersions = {} } = options;
  // The overlay comes last and wins key by key, so `{ x: false }` withdraws an ability x that the
  // profile declares, while the profile's other abilities stay. A role without an overlay adds
  // nothing.
  const declared = Object.fromEntries(
    ROLES.map((role) => [role, { ...fixture.profiles.get(combination[role])?.capabilities, ...participantCapabilities[role] }]),
  ) as Record<Role, JsonRecord>;
  // A role without a version of its own counts as speaking the fixture's. One role that differs is
  // enough to switch everything off.
  const legacyFallback = ROLES.some((role) => (participantVersions[role] ?? fixture.version) !== supportedVersion);
  // The set holds an ability once even if both the fixture and the table name it.
  const known = new Set([...Object.keys(fixture.capabilities ?? {}), ...Object.keys(CAPABILITY_PARTICIPANTS)]);

  const vetoes = [...known].map((name): readonly [string, readonly Role[]] => {
    // The caller's list replaces the table's for that ability and is not merged with it. An empty
    // list means that nobody can veto.
    const required = options.participants?.[name] ?? participantsOf(name);
    // An ability for which no participants are found is vetoed in the name of control, so it stays
    // off whatever the roles declare.
    return [name, required === undefined ? ['control'] : required.filter((role) => declared[role][name] !== true)];
  });
  return {
    effective: Object.fromEntries(vetoes.map(([name, roles]) => [name, roles.length === 0 && !legacyFallback])),
    participants: ROLES.map((role) => combination[role]),
    legacyFallback,
    unknownDeclared: [...new Set(ROLES.flatMap((role) => Object.keys(declared[role])))].filter((name) => !known.has(name)).sort(),
    vetoedBy: Object.fromEntries(vetoes),
  };
}
