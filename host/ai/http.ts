import { type IncomingMessage, type RequestOptions, request as requestHttp } from 'node:http';
import { request as requestHttps } from 'node:https';

/** The name of the service in error messages. */
export type Service = 'Ollama' | 'API';

interface JsonRequest {
  service: Service;
  baseUrl: string;
  path: string;
  headers?: Record<string, string>;
  /** The JSON to post. Without it, the request is a GET. */
  body?: object;
  timeoutMs: number;
  mostBytes: number;
}

const MEGABYTE = 1_000_000;

export const LIST_LIMITS = { timeoutMs: 6_000, mostBytes: 4 * MEGABYTE };
export const ANSWER_LIMITS = { timeoutMs: 300_000, mostBytes: 32 * MEGABYTE };

/**
 * Sends a request to the server that the author chose. A redirect is an error, because it could send the author's text
 * to an address that nobody has checked. The timeout covers the whole response.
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
    if (size > mostBytes) break; // leaving the loop closes the connection
    chunks.push(chunk);
  }
  return { size, text: Buffer.concat(chunks).toString() };
}

/** The URL of a request. Its scheme is checked, because "localhost:1234" is valid too, with the scheme "localhost". */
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
    // The listener stays after the response has begun: an "error" event without a listener would end the host.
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

/** A parsed JSON value as an object. Anything but an object becomes an empty one. */
export const asObject = (value: unknown): Record<string, unknown> =>
  typeof value === 'object' && value !== null ? (value as Record<string, unknown>) : {};

export const asText = (value: unknown): string => (typeof value === 'string' ? value : '');
