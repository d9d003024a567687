import { type IncomingMessage, type RequestOptions, request as requestHttp } from 'node:http';
import { request as requestHttps } from 'node:https';

/** Begins the sentence in which a failure is told. */
export type Service = 'Ollama' | 'API';

interface JsonRequest {
  service: Service;
  baseUrl: string;
  path: string;
  headers?: Record<string, string>;
  /** Posted as JSON; without it the request only reads. */
  body?: object;
  timeoutMs: number;
  mostBytes: number;
}

const MEGABYTE = 1_000_000;

export const LIST_LIMITS = { timeoutMs: 6_000, mostBytes: 4 * MEGABYTE };
export const ANSWER_LIMITS = { timeoutMs: 300_000, mostBytes: 32 * MEGABYTE };

/**
 * One request to the server that the author chose, and to no other: a redirect counts as a refusal, or the chapter
 * would travel on to an address that nobody has seen. The time limit covers the whole answer.
 */
export async function requestJson(request: JsonRequest): Promise<Record<string, unknown>> {
  const { service, timeoutMs, mostBytes } = request;
  const url = serverAddress(request);
  const signal = AbortSignal.timeout(timeoutMs);
  const failWith = (sentence: string) => () => {
    throw new Error(
      signal.aborted ? `${service} did not answer within ${timeoutMs / 1000} seconds.` : sentence,
    );
  };
  const response = await send(url, request, signal).catch(failWith(`Could not connect to ${service}.`));
  const { size, text } = await read(response, mostBytes).catch(
    failWith(`The answer of ${service} was cut off.`),
  );
  const status = response.statusCode ?? 0;
  if (status < 200 || status > 299) throw new Error(`${service} returned HTTP ${status}.`);
  if (size > mostBytes) throw new Error(`The answer of ${service} is too long.`);
  return parseObject(text, service);
}

async function read(response: IncomingMessage, mostBytes: number) {
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of response) {
    size += chunk.length;
    if (size > mostBytes) break; // which also ends the connection
    chunks.push(chunk);
  }
  return { size, text: Buffer.concat(chunks).toString() };
}

/** "localhost:1234" is an address too, of the scheme "localhost". */
function serverAddress({ baseUrl, path }: JsonRequest): URL {
  const address = baseUrl.trim().replace(/\/$/, '') + path;
  if (!/^https?:/i.test(address) || !URL.canParse(address))
    throw new Error('The address must begin with http:// or https://.');
  return new URL(address);
}

function send(url: URL, { headers, body }: JsonRequest, signal: AbortSignal): Promise<IncomingMessage> {
  return new Promise((resolve, reject) => {
    const options: RequestOptions = { method: body ? 'POST' : 'GET', headers, signal };
    const begin = url.protocol === 'https:' ? requestHttps : requestHttp;
    // Stays listening after the answer has begun: an error without a listener would end the host.
    begin(url, options, resolve)
      .on('error', reject)
      .end(body && JSON.stringify(body));
  });
}

function parseObject(text: string, service: Service): Record<string, unknown> {
  try {
    return asObject(JSON.parse(text));
  } catch {
    throw new Error(`The answer of ${service} could not be read.`);
  }
}

/** What a server sent, for reading fields from it: anything but an object has none. */
export const asObject = (value: unknown): Record<string, unknown> =>
  typeof value === 'object' && value !== null ? (value as Record<string, unknown>) : {};

export const asText = (value: unknown): string => (typeof value === 'string' ? value : '');
