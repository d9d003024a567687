import { createServer, type IncomingHttpHeaders, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';

export interface ModelRequest {
  path: string;
  headers: IncomingHttpHeaders;
  // biome-ignore lint/suspicious/noExplicitAny: tests read what they expect to have been sent
  body: any;
}

/** The response of a path: an object is sent as JSON, a string as it is, and a function writes the response itself. */
export type ModelAnswer = object | string | ((response: ServerResponse, request: ModelRequest) => void);

export interface ModelServer {
  address: string;
  /** The requests received so far, in their order. */
  received: ModelRequest[];
  /** The responses by path. All other paths return 404. */
  answers: Record<string, ModelAnswer>;
  close(): void;
}

/** Starts a fake model server. The paths in `answers` decide whether it is an Ollama or an OpenAI-compatible one. */
export async function startModelServer(answers: Record<string, ModelAnswer> = {}): Promise<ModelServer> {
  const received: ModelRequest[] = [];
  const server = createServer(async (request, response) => {
    const text = (await request.toArray()).join('');
    const path = request.url ?? '';
    const asked = { path, headers: request.headers, body: text && JSON.parse(text) };
    received.push(asked);
    const answer = model.answers[path];
    if (typeof answer === 'function') return answer(response, asked);
    response.statusCode = answer === undefined ? 404 : 200;
    response.end(typeof answer === 'object' ? JSON.stringify(answer) : answer);
  });
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready));
  const model: ModelServer = {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    received,
    answers,
    close() {
      server.closeAllConnections();
      server.close();
    },
  };
  return model;
}
