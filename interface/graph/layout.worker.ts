import { computeGraphLayout } from './layout';

self.onmessage = ({ data }: MessageEvent<Parameters<typeof computeGraphLayout>>) =>
  self.postMessage(computeGraphLayout(...data));
