// Models, their providers and keys, and the settings of the engine.
import { fieldsOf, listOf, type JsonRecord } from '../../../../../lib/json';
import { engineCalls } from './engine-caller';

export const modelCalls = engineCalls({
  listAgentProviders: async (pc) => listOf(fieldsOf(await pc.inWorkspace('agentApi.listProviders', {}))['providers']),
  listAgentModels: async (pc) => listOf(fieldsOf(await pc.inWorkspace('agentApi.listModels', {}))['models']),
  addCustomProvider: (pc, provider: JsonRecord) => pc.inWorkspace('agentApi.addCustomProvider', {}, provider),
  refreshCustomProviderModels: (pc, id: string) => pc.inWorkspace('agentApi.refreshProviderModels', { id }, {}),
  getCustomProviderModelSelection: (pc, providerId: string) => pc.inWorkspace('agentApi.getProviderModelSelection', { providerId }),
  setCustomProviderModelSelected: (pc, providerId: string, modelId: string, selected: boolean) =>
    pc.inWorkspace('agentApi.setProviderModelSelected', { providerId }, { modelId, selected }),
  disconnectCustomProvider: (pc, id: string) => pc.inWorkspace('agentApi.disconnectProvider', { id }, {}),
  getProviderAccounts: (pc, providerId: string) => pc.inWorkspace('agentApi.getProviderAccounts', { providerId }),
  disconnectProviderAccount: (pc, providerId: string, credentialId: string) =>
    pc.inWorkspace('agentApi.disconnectProviderAccount', { providerId, credentialId }),
  setActiveProviderAccount: (pc, providerId: string, credentialId: string) =>
    pc.inWorkspace('agentApi.setActiveProviderAccount', { providerId, credentialId }),
  enableProviderAccount: (pc, providerId: string, credentialId: string) =>
    pc.inWorkspace('agentApi.enableProviderAccount', { providerId, credentialId }),
  getApiKeyPool: (pc, providerId: string) => pc.inWorkspace('agentApi.getApiKeyPool', { providerId }),
  addApiKey: (pc, providerId: string, key: JsonRecord) => pc.inWorkspace('agentApi.addApiKey', { providerId }, key),
  activateApiKey: (pc, providerId: string, keyId: string) => pc.inWorkspace('agentApi.activateApiKey', { providerId, keyId }),
  removeApiKey: (pc, providerId: string, keyId: string) => pc.inWorkspace('agentApi.removeApiKey', { providerId, keyId }),
  renameApiKey: (pc, providerId: string, keyId: string, label: string) =>
    pc.inWorkspace('agentApi.renameApiKey', { providerId, keyId }, { label }),
  getAgentSettings: (pc) => pc.inWorkspace('agentApi.getSettings', {}),
  putAgentSettings: (pc, settings: JsonRecord) => pc.inWorkspace('agentApi.putSettings', {}, settings),
  putToolGroupStyle: (pc, style: string) => pc.inWorkspace('agentApi.putToolGroupStyle', {}, { style }),
  getAgentUsageStats: (pc, range: string) => pc.inWorkspace('agentApi.getUsageStats', { range }),
  syncAgentUsageNow: (pc) => pc.inWorkspace('agentApi.syncUsageNow', {}),
});
