/*
 * Exercises the Ollama and API clients over real HTTP against a server that plays the model
 * service, so that headers, status codes and broken connections take part. A test puts its answers
 * under a path in `server.answers`, calls a client, and compares the reply or the error message.
 * Where the request matters too, it looks into `server.received`, which lists requests in the
 * order they came. The server is started anew for each test, so neither answers nor recorded
 * requests carry over.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { AIProviderRecord } from '../../shared/records';
import { generateText } from './generate';
import { requestJson } from './http';
import { generateWithOllama, testOllamaConnection } from './ollama';
import { generateWithApi, testApiConnection } from './openaiCompatible';
import { type ModelAnswer, type ModelServer, startModelServer } from './testModelServer';

let server: ModelServer;
beforeEach(async () => {
  server = await startModelServer();
});
afterEach(() => server.close());

/**
 * Turns a rejection into its message, so that one table can hold both replies and failures and
 * compare them with the same `toBe`.
 */
const outcome = (answer: Promise<unknown>) => answer.catch((error: Error) => error.message);
const textOf = (answer: Promise<{ text: string }>) => outcome(answer.then(({ text }) => text));
const choice = (content: unknown) => ({ error: null, choices: [{ message: { content } }] });

test.each<[string, ModelAnswer, string]>([
  ['an answer', { response: ' The tide.\n' }, ' The tide.\n'],
  ['nothing', {}, ''],
  ['an error', { error: 'model not loaded' }, 'model not loaded'],
  ['something that is no JSON', '<html>', 'The answer of Ollama could not be read.'],
  ['a refusal', (response) => response.writeHead(500).end('{}'), 'Ollama returned HTTP 500.'],
  ['a closed connection', (response) => response.destroy(), 'Could not connect to Ollama.'],
  [
    'half an answer',
    (response) => response.write('{"response": "The', () => response.destroy()),
    'The answer of Ollama was cut off.',
  ],
])('Ollama gives %s', async (_, answer, expected) => {
  // Status 500 comes with a body that is valid JSON, so that row passes only if the status is
  // checked before the body is parsed. In the last row the headers have already arrived, so
  // reading fails, not connecting, and the sentence differs.
  server.answers['/api/generate'] = answer;
  // The address ends in a slash here: the client must drop it before it appends its path.
  expect(await textOf(generateWithOllama(`${server.address}/`, 'llama3', 'Go on.'))).toBe(expected);
  // The exact match also proves that a short prompt is sent without `options`.
  expect(server.received[0]?.body).toEqual({ model: 'llama3', prompt: 'Go on.', stream: false });
});

test('Ollama never drops what is asked, however long the book', async () => {
  server.answers['/api/generate'] = (response, { body }) => {
    const { num_ctx: room = 4096, num_keep: kept = 4 } = body.options ?? {};
    const tokens: string[] = body.prompt.match(/[\s\S]{1,4}/g);
    // Cuts the middle out of a prompt that is too long: the first `kept` tokens stay, then the
    // last `room - kept`. With 32,768 and 1000, those are the first 1000 and the last 31,768.
    const read = tokens.length > room ? [...tokens.slice(0, kept), ...tokens.slice(kept - room)] : tokens;
    response.end(JSON.stringify({ response: read.join('') }));
  };
  const task = 'List what is weak in these chapters: ';
  // A chapter is 133 times 9, or 1197 characters. With the 37 of the task, 8 chapters have 9613
  // bytes; a third of that plus 2000 is about 5204 tokens, which needs the size 8192. For 200
  // chapters the estimate is about 81,812, more than any size, so only `num_keep` saves the task.
  for (const chapters of [3, 8, 20, 40, 200]) {
    const { text } = await generateWithOllama(
      server.address,
      'llama3',
      task + 'The bell '.repeat(133 * chapters),
    );
    expect(text.startsWith(task)).toBe(true);
  }
  const rooms = server.received.map(({ body }) => body.options?.num_ctx);
  expect(rooms).toEqual([undefined, 8192, 16_384, 32_768, 32_768]);
});

test.each([
  ['<think>\nShe [the author] wants two words.\n</think>\n\nThe tide.', 'The tide.'],
  ['She wants two words.</think>The tide.', 'The tide.'],
  ['[THINK]Two words.[/THINK]The tide.', 'The tide.'],
  ['<think>She wants two', ''],
  [' I think <i>the</i> tide.\n', ' I think <i>the</i> tide.\n'],
])('of "%s" only the answer is given', async (content, expected) => {
  server.answers['/v1/chat/completions'] = choice(content);
  // Has just the fields that `generateText` reads, hence the cast below.
  const provider = { providerType: 'api', baseUrl: server.address, model: 'big', apiKeyRef: null };
  expect(await textOf(generateText(provider as AIProviderRecord, 'Go on.'))).toBe(expected);
});

test.each<[string, ModelAnswer, string]>([
  ['an answer', choice('The tide.'), 'The tide.'],
  [
    'an answer in parts',
    choice([{ type: 'text', text: 'The ' }, { type: 'x' }, null, { text: 'tide.' }]),
    'The tide.',
  ],
  ['no choice', { choices: [] }, ''],
  ['an error', { error: { message: 'Wrong key: sk-1 !' } }, 'Wrong key: ••• !'],
  ['an error as text', { error: 'overloaded' }, 'overloaded'],
  [
    'another address',
    (response) => response.writeHead(307, { location: '/elsewhere' }).end(),
    'API returned HTTP 307.',
  ],
])('a service gives %s', async (_, answer, expected) => {
  // Parts without text, and even null, must add nothing to the joined answer. The error row
  // repeats the key, which must come back masked.
  server.answers['/v1/chat/completions'] = answer;
  expect(await textOf(generateWithApi(server.address, 'big', 'Go on.', ' sk-1 '))).toBe(expected);
  // A single request shows that the redirect was not followed.
  expect(server.received).toHaveLength(1);
  expect(server.received[0]).toMatchObject({
    headers: { authorization: 'Bearer sk-1' },
    body: { model: 'big', messages: [{ role: 'user', content: 'Go on.' }], stream: false, max_tokens: 4096 },
  });
});

test.each([
  ['length', true],
  ['stop', false],
])('of an answer that ends by "%s" it is known whether its end is missing', async (reason, isCutOff) => {
  // Both services get the same reason, under the field name that each one uses.
  server.answers = {
    '/api/generate': { response: 'The', done_reason: reason },
    '/v1/chat/completions': { choices: [{ message: { content: 'The' }, finish_reason: reason }] },
  };
  const reply = { text: 'The', isCutOff };
  expect(await generateWithOllama(server.address, 'llama3', 'Go on.')).toEqual(reply);
  expect(await generateWithApi(server.address, 'big', 'Go on.', null)).toEqual(reply);
});

test.each([
  ['llama3:8b', true, 'connection is working.'],
  [' ', true, 'connection is working.'],
  ['llama3', false, 'is reachable, but "llama3" was not found.'],
])('a connection is tested for the model "%s"', async (model, ok, message) => {
  // The lists hold entries without a usable name, which must be skipped, and one Ollama entry that
  // has only `model`.
  server.answers = {
    '/api/tags': { models: [{ name: 'qwen' }, null, {}, { model: 'llama3:8b' }] },
    '/v1/models': { data: [{ id: 'qwen' }, 'x', { id: 'llama3:8b' }] },
  };
  // Sorted by name, although both servers list "qwen" first.
  const models = ['llama3:8b', 'qwen'];
  expect(await testOllamaConnection(server.address, model)).toEqual({
    ok,
    models,
    message: `Ollama ${message}`,
  });
  // The address already ends in "/v1/", which must not appear twice in the requested path.
  expect(await testApiConnection(`${server.address}/v1/`, model, '')).toEqual({
    ok,
    models,
    message: `API ${message}`,
  });
  // Index 1 is the request to the API, because the Ollama test before it sent exactly one.
  expect(server.received[1]?.headers.authorization).toBeUndefined();
});

test.each([
  ['an address that nobody listens at', 'http://127.0.0.1:1', 'Could not connect to API.'],
  ['no address', 'localhost:1234', 'The address must begin with http:// or https://.'],
  ['a file', 'data:application/json,{}', 'The address must begin with http:// or https://.'],
])('%s fails with a sentence', async (_, address, message) => {
  expect(await testApiConnection(address, '', null)).toEqual({ ok: false, models: [], message });
});

test('a key that cannot be sent is not repeated in the failure', async () => {
  // The line break is inside the key, so trimming does not remove it and the character check fails
  // before a request is made.
  const { message } = await testApiConnection(server.address, '', 'sk-1\nsk-2');
  expect(message).toBe('The API key has characters that cannot be sent. Enter it again in Settings.');
  expect(server.received).toEqual([]);
});

test('an answer that never ends is given up, by time and by size', async () => {
  // Sends one byte and never ends the response, so only a timeout that also covers the body can
  // stop it.
  const trickle = { '/slow': (response) => void response.write('{') } satisfies Record<string, ModelAnswer>;
  // 2000 characters exceed the limit of 1000 below. The text is no JSON either, so the size must
  // be checked before parsing.
  server.answers = { ...trickle, '/large': 'x'.repeat(2000) };
  const ask = (path: string) =>
    outcome(requestJson({ service: 'API', baseUrl: server.address, path, timeoutMs: 200, mostBytes: 1000 }));
  expect(await ask('/slow')).toBe('API did not answer within 0.2 seconds.');
  expect(await ask('/large')).toBe('The answer of API is too long.');
});
