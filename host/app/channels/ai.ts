import type { Handlers } from '../../../shared/bridge';
import { getAIProviderWithoutKey, saveAppAIProvider } from '../../ai/providerStore';
import { forwards } from './forwards';
import { notBuilt } from './notBuilt';
import type { Sender } from './sender';

/** The provider leaves the host without its key. */
export const ai: Handlers<Sender>['ai'] = {
  ...notBuilt.ai,
  getProvider: getAIProviderWithoutKey,
  saveProvider: async (input) => ({ provider: await saveAppAIProvider(input) }),
};

export const aiMemory: Handlers<Sender>['aiMemory'] = forwards({
  list: 'getAIMemories',
  create: 'createAIMemory',
  delete: 'deleteAIMemory',
});
