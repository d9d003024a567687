import type { Readable, Writable } from 'node:stream';
// Types only: loading puppeteer's code would delay the start.
import type { CDPEvents, CDPSession } from 'puppeteer-core';

interface Message {
  id?: number;
  sessionId?: string;
  method?: string;
  params?: unknown;
  result?: unknown;
  error?: { message: string };
}

interface Waiting {
  resolve(result: unknown): void;
  reject(error: Error): void;
}

/** The browser's DevTools protocol over a pair of pipes: messages of JSON, each ended by a zero byte. */
export class DevtoolsPipe {
  private readonly waiting = new Map<number, Waiting>();
  private readonly sessions = new Map<string, DevtoolsSession>();
  private chunks: Buffer[] = [];
  private lastId = 0;
  isOpen = true;
  /** The session for commands to the browser itself, not to one of its pages. */
  readonly browser = new DevtoolsSession(this, '');

  constructor(
    private readonly output: Writable,
    input: Readable,
  ) {
    this.sessions.set('', this.browser);
    output.on('error', () => this.end());
    input.on('error', () => this.end());
    input.on('close', () => this.end());
    input.on('data', (chunk: Buffer) => this.read(chunk));
  }

  private read(chunk: Buffer): void {
    let start = 0;
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      const text = Buffer.concat([...this.chunks, chunk.subarray(start, end)]).toString('utf8');
      this.chunks = [];
      start = end + 1;
      this.dispatch(JSON.parse(text));
    }
    if (start < chunk.length) this.chunks.push(chunk.subarray(start));
  }

  private dispatch({ id, sessionId = '', method, params, result, error }: Message): void {
    if (id === undefined) {
      this.sessions.get(sessionId)?.emit(method as string, params);
      return;
    }
    const request = this.waiting.get(id);
    this.waiting.delete(id);
    if (error) request?.reject(new Error(error.message));
    else request?.resolve(result);
  }

  private end(): void {
    this.isOpen = false;
    for (const { reject } of this.waiting.values()) reject(new Error('The browser has ended.'));
    this.waiting.clear();
  }

  send(sessionId: string, method: string, params: unknown = {}): Promise<unknown> {
    return new Promise((resolve, reject) => {
      if (!this.isOpen) return reject(new Error('The browser has ended.'));
      this.lastId += 1;
      this.waiting.set(this.lastId, { resolve, reject });
      const target = sessionId === '' ? {} : { sessionId };
      this.output.write(`${JSON.stringify({ id: this.lastId, method, params, ...target })}\0`);
    });
  }

  /** Creates the session for a page, after `Target.attachToTarget`. */
  session(id: string): DevtoolsSession {
    const session = new DevtoolsSession(this, id);
    this.sessions.set(id, session);
    return session;
  }
}

/** Sends commands to one page, or to the browser, and receives its events. */
export class DevtoolsSession {
  private readonly listeners = new Map<string, ((params: never) => void)[]>();

  constructor(
    private readonly pipe: DevtoolsPipe,
    private readonly id: string,
  ) {}

  readonly send = ((method: string, params?: unknown) =>
    this.pipe.send(this.id, method, params)) as CDPSession['send'];

  on<Name extends keyof CDPEvents & string>(name: Name, listener: (params: CDPEvents[Name]) => void): void {
    const all = this.listeners.get(name) ?? [];
    this.listeners.set(name, [...all, listener]);
  }

  once<Name extends keyof CDPEvents & string>(name: Name): Promise<CDPEvents[Name]> {
    return new Promise((resolve) => this.on(name, resolve));
  }

  emit(name: string, params: unknown): void {
    for (const listener of this.listeners.get(name) ?? []) listener(params as never);
  }
}
