import { arrangeGraph, type GraphShape } from './layout';

self.onmessage = ({ data }: MessageEvent<GraphShape>) => self.postMessage(arrangeGraph(data));
