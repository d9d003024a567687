import { mkdirSync, rmSync } from 'node:fs';
import { open, rm } from 'node:fs/promises';
import { join } from 'node:path';
import {
  findDocuments,
  type ListPath,
  SentDocuments,
  separateTexts,
} from '../../../shared/bridge/documentLists';
import {
  decode,
  encode,
  failureText,
  type HostMessage,
  type RequestMessage,
} from '../../../shared/bridge/wire';
import { origin } from './assets';
import type { DevtoolsSession } from './devtools';

// Longer messages go through a file: the pipe to the browser carries 10 MB a second, a file of 20 MB takes 0.1 s.
const longestMessage = 1_000_000;
const notReceived = 'The answer did not reach the window.';

const isHighSurrogate = (unit: number) => unit >= 0xd800 && unit < 0xdc00;

/** Splits texts into pieces of at most `length`, never within a surrogate pair. */
function* piecesOf(texts: Iterable<string>, length: number): Generator<string> {
  for (const text of texts)
    for (let at = 0; at < text.length; ) {
      const end = at + length;
      const piece = text.slice(at, isHighSurrogate(text.charCodeAt(end - 1)) ? end - 1 : end);
      yield piece;
      at += piece.length;
    }
}

const pieceLength = 2 ** 18;

/** Writes through one small buffer, so that a whole library doesn't need as much memory again. */
async function writeText(path: string, text: Iterable<string>): Promise<void> {
  const file = await open(path, 'w', 0o600);
  try {
    const encoder = new TextEncoder();
    const bytes = new Uint8Array(3 * pieceLength);
    let filled = 0;
    for (const piece of piecesOf(text, pieceLength)) {
      if (filled + 3 * piece.length > bytes.length) {
        await file.writeFile(bytes.subarray(0, filled));
        filled = 0;
      }
      filled += encoder.encodeInto(piece, bytes.subarray(filled)).written;
    }
    await file.writeFile(bytes.subarray(0, filled));
  } finally {
    await file.close();
  }
}

export type RequestHandler = (channel: string, args: unknown[]) => Promise<unknown>;

/** Carries requests, responses and events between the host and the page's top frame. */
export class PageConnection {
  /** The execution context of the page's top frame: it changes with each load, and is null while no page is loaded. */
  private context: number | null = null;
  private lastFile = 0;
  /** The documents that the page already has. */
  private documents = new SentDocuments();
  private lastList: Promise<unknown> = Promise.resolve();

  constructor(
    private readonly cdp: DevtoolsSession,
    private readonly frameId: string,
    private readonly folder: string,
    private readonly handleRequest: RequestHandler,
  ) {
    rmSync(folder, { recursive: true, force: true }); // responses left by a crash
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    this.cdp.on('Runtime.executionContextCreated', ({ context }) => {
      const isPage = context.auxData?.frameId === this.frameId && context.auxData.isDefault;
      if (!isPage || context.origin !== origin) return;
      this.context = context.id;
      this.documents = new SentDocuments();
    });
    this.cdp.on('Runtime.executionContextDestroyed', ({ executionContextId }) => {
      if (executionContextId === this.context) this.context = null;
    });
    this.cdp.on('Runtime.executionContextsCleared', () => {
      this.context = null;
    });
    this.cdp.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
      // Frames that show a book's HTML can call `__lorewickRequest` too, but must not send requests.
      if (name === '__lorewickRequest' && executionContextId === this.context)
        void this.receive(payload, executionContextId).catch(() => {});
    });
  }

  /** Resolves when the page can send requests. */
  async open(): Promise<void> {
    await Promise.all([
      this.cdp.send('Runtime.addBinding', { name: '__lorewickRequest' }),
      this.cdp.send('Runtime.enable'),
      // React creates errors while it loads. For their stack traces the browser would parse our whole code twice.
      this.cdp.send('Runtime.setMaxCallStackSizeToCapture', { size: 0 }),
    ]);
  }

  private async receive(payload: string, context: number): Promise<void> {
    const [id, channel, args] = decode(payload) as RequestMessage;
    try {
      const answer = await this.handleRequest(channel, args);
      const path = findDocuments(answer);
      if (path) await this.deliverDocuments(id, answer, path, context);
      else await this.deliver({ id, answer }, context);
    } catch (error) {
      await this.deliver({ id, failure: failureText(channel, error) }, context);
    }
  }

  /** Sends lists of documents one after the other, because each only contains what differs from the one before. */
  private deliverDocuments(id: number, answer: unknown, path: ListPath, context: number): Promise<void> {
    const delivery = this.lastList.then(async () => {
      const { documents } = this;
      try {
        const packed = documents.pack(answer, path);
        const { outline, texts } = separateTexts(packed, path, Buffer.byteLength);
        const isLong = texts.reduce((sum, { length }) => sum + length, 0) > longestMessage;
        const message = { id, answer: isLong ? outline : packed, documentsAt: path };
        await (isLong ? this.deliverLong(encode(message), texts, context) : this.deliver(message, context));
      } catch (error) {
        // The page may not have received this list of documents, so the next list is sent whole.
        if (this.documents === documents) this.documents = new SentDocuments();
        throw error;
      }
    });
    this.lastList = delivery.catch(() => {});
    return delivery;
  }

  /** Sends an event. It is dropped while no page is loaded. */
  async send(message: HostMessage): Promise<void> {
    if (this.context !== null) await this.deliver(message, this.context);
  }

  private async deliver(message: HostMessage, context: number): Promise<void> {
    const text = encode(message);
    if (text.length > longestMessage) return this.deliverLong(text, [], context);
    const { exceptionDetails } = await this.cdp.send('Runtime.callFunctionOn', {
      functionDeclaration: 'function (text) { __lorewickReceive(text) }',
      executionContextId: context,
      arguments: [{ value: text }],
    });
    if (exceptionDetails) throw new Error(notReceived);
  }

  /** Sends a long message as a file, followed by the `texts` of its documents. */
  private async deliverLong(message: string, texts: string[], context: number): Promise<void> {
    this.lastFile += 1;
    const path = join(this.folder, String(this.lastFile));
    const content = [message, ...texts];
    const length = Buffer.byteLength(message);
    // The page gets the file through an `<input>`. A loading page creates it slowly, so this doesn't wait for the file.
    const input = this.createObject(
      'function () { const i = document.createElement("input"); i.type = "file"; return i }',
      context,
    );
    input.catch(() => {}); // the error is thrown below, where `input` is awaited
    try {
      const isWritten = await writeText(path, content).then(
        () => true,
        () => false,
      );
      // If the disk is full, the message goes through the pipe in pieces: that is slow, but the library still opens.
      await (isWritten
        ? this.deliverFile(path, length, await input)
        : this.deliverPieces(content, length, context));
    } finally {
      await rm(path, { force: true });
    }
  }

  private async deliverFile(path: string, length: number, input: string): Promise<void> {
    const take = 'function (length) { return __lorewickReceiveFile(this.files[0], length) }';
    await Promise.all([
      this.cdp.send('DOM.setFileInputFiles', { files: [path], objectId: input }),
      this.callOn(input, take, length),
    ]);
    await this.cdp.send('Runtime.releaseObject', { objectId: input });
  }

  private async deliverPieces(content: string[], length: number, context: number): Promise<void> {
    const pieces = await this.createObject('function () { return [] }', context);
    for (const piece of piecesOf(content, longestMessage))
      await this.callOn(pieces, 'function (piece) { this.push(piece) }', piece);
    const take = 'function (length) { return __lorewickReceiveFile(new Blob(this), length) }';
    await this.callOn(pieces, take, length);
    await this.cdp.send('Runtime.releaseObject', { objectId: pieces });
  }

  /** Creates an object in the page and returns its DevTools object ID. */
  private async createObject(functionDeclaration: string, executionContextId: number): Promise<string> {
    const { result } = await this.cdp.send('Runtime.callFunctionOn', {
      functionDeclaration,
      executionContextId,
    });
    return result.objectId as string;
  }

  private async callOn(
    objectId: string,
    functionDeclaration: string,
    ...values: (string | number)[]
  ): Promise<void> {
    const { exceptionDetails } = await this.cdp.send('Runtime.callFunctionOn', {
      functionDeclaration,
      objectId,
      arguments: values.map((value) => ({ value })),
      awaitPromise: true,
    });
    if (exceptionDetails) throw new Error(notReceived);
  }

  /**
   * Calls a function on the page's global object ("hook", or "hook.method") with plain data, as if the author had
   * pressed a key.
   */
  async call(hook: string, args: unknown[]): Promise<unknown> {
    if (this.context === null) return undefined;
    const { result, exceptionDetails } = await this.cdp.send('Runtime.callFunctionOn', {
      functionDeclaration: `function (hook, ...args) {
        const [name, method] = hook.split('.');
        return method ? globalThis[name]?.[method](...args) : globalThis[name]?.(...args);
      }`,
      executionContextId: this.context,
      arguments: [hook, ...args].map((value) => (value === undefined ? {} : { value })),
      awaitPromise: true,
      returnByValue: true,
      userGesture: true,
    });
    if (exceptionDetails)
      throw new Error(exceptionDetails.exception?.description ?? `The page's ${hook} failed.`);
    return result.value;
  }

  /** Calls a function of the page that returns a file, a list of files or none. Returns their real paths. */
  async files(hook: string, args: unknown[]): Promise<string[]> {
    if (this.context === null) return [];
    const { result } = await this.cdp.send('Runtime.callFunctionOn', {
      functionDeclaration:
        'async function (hook, ...args) { return [await globalThis[hook](...args)].flat().filter(Boolean) }',
      executionContextId: this.context,
      arguments: [hook, ...args].map((value) => ({ value })),
      awaitPromise: true,
      userGesture: true,
    });
    if (!result.objectId) return [];
    const { result: members } = await this.cdp.send('Runtime.getProperties', {
      objectId: result.objectId,
      ownProperties: true,
    });
    const files = members
      .filter(({ name }) => /^\d+$/.test(name))
      .map(({ value }) => value?.objectId as string);
    const paths = await Promise.all(files.map((objectId) => this.cdp.send('DOM.getFileInfo', { objectId })));
    await this.cdp.send('Runtime.releaseObject', { objectId: result.objectId });
    return paths.map(({ path }) => path).filter((path) => path !== '');
  }
}
