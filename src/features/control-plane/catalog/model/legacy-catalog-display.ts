// The catalogue of a computer that keeps no versions: they are made of what it offers, so that equal offers have equal versions.
import { fieldsOf, listOf } from '../../../../../lib/json';
import { sha256HexOfText } from '../../../../../lib/sha256';
import { isSameModel, resolveHomeDefaultModel } from '../../../../../shared/agent-contract/home-defaults';
import {
  decodeMobileCatalogDisplay,
  decodeMobileModelInfo,
  decodeMobileProviderSummary,
  type MobileDefaults,
  type MobileModelInfo,
} from '../../../../../shared/agent-contract/mobile-sync/catalog';
import type { AgentCatalog } from '../../core/state';

const MADE_HERE = 'legacy-sha256:';
const legacyCatalogVersion = (value: unknown) => MADE_HERE + sha256HexOfText(JSON.stringify(value));

/** Such a computer cannot be asked for what has changed since. */
export const isMadeHere = (version: string): boolean => version.startsWith(MADE_HERE);

function defaultsOf(settings: unknown, models: readonly MobileModelInfo[], catalogVersion: string): MobileDefaults {
  const found = resolveHomeDefaultModel(settings, models);
  if (found.status === 'error') return { status: 'error', code: `legacy.${found.code}` };
  const { model: selection, thinkingLevel } = found;
  const model = models.find((one) => isSameModel(one, selection));
  if (selection === null || model === undefined) return { status: 'unset', selection: null, thinkingLevel };
  const { label, capabilities } = model;
  return { status: 'ready', selection, label, capabilities, thinkingLevel, catalogVersion };
}

/** Whole or not at all: one entry that cannot be read refuses the rest. */
export function legacyCatalogDisplay(settings: unknown, offered: readonly unknown[], known: readonly unknown[]): AgentCatalog {
  const models = offered.map(decodeMobileModelInfo);
  const providers = known.map((entry) => {
    const { models: listed, ...provider } = fieldsOf(entry);
    const own = Array.isArray(listed) ? listOf(listed) : models.filter(({ providerId }) => providerId === provider['id']);
    return decodeMobileProviderSummary({ modelCount: own.length, ...provider });
  });
  const version = legacyCatalogVersion(models);
  const defaults = defaultsOf(settings, models, version);
  const contentHead = { models: version, providers: legacyCatalogVersion(providers), defaults: legacyCatalogVersion(defaults) };
  return { ...decodeMobileCatalogDisplay({ version: 1, contentHead, defaults, providers }), models };
}
