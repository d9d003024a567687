import type { Handlers } from '../../../shared/bridge';
import { getAIProviderWithoutKey, saveAppAIProvider } from '../../ai/providerStore';
import { notBuilt } from './notBuilt';
import type { Sender } from './sender';

export const ai: Handlers<Sender>['ai'] = {
  ...notBuilt.ai,
  getProvider: getAIProviderWithoutKey,
  saveProvider: async (input) => ({ provider: await saveAppAIProvider(input) }),
};
