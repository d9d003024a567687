import { mkdirSync, rmSync } from 'node:fs';
import { open, rm } from 'node:fs/promises';
import { join } from 'node:path';
import {
  findDocuments,
  type ListPlace,
  SentDocuments,
  setTextsApart,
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

// The pipe to the browser carries about 10 MB a second; a file that the page reads takes 0.1 s for 20 MB.
const longestMessage = 1_000_000;
const notReceived = 'The answer did not reach the window.';

const isFirstHalf = (unit: number) => unit >= 0xd800 && unit < 0xdc00;

/** None is longer than `length`, and none ends within a character. */
function* piecesOf(texts: Iterable<string>, length: number): Generator<string> {
  for (const text of texts)
    for (let at = 0; at < text.length; ) {
      const end = at + length;
      const piece = text.slice(at, isFirstHalf(text.charCodeAt(end - 1)) ? end - 1 : end);
      yield piece;
      at += piece.length;
    }
}

const pieceLength = 2 ** 18;

/** Through one small buffer: fresh memory for all the bytes of a library costs ten times as much as writing them. */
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

type Answerer = (channel: string, args: unknown[]) => Promise<unknown>;

/** The road of requests, answers and events between the host and the page's top frame. */
export class PageConnection {
  /** The script context of the interface's top frame: it changes with each load. */
  private context: number | null = null;
  private lastFile = 0;
  /** What the page holds, and the delivery that changes it. */
  private documents = new SentDocuments();
  private lastList: Promise<unknown> = Promise.resolve();

  constructor(
    private readonly cdp: DevtoolsSession,
    private readonly frameId: string,
    private readonly folder: string,
    private readonly answer: Answerer,
  ) {
    rmSync(folder, { recursive: true, force: true }); // answers left by a crash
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
      // The binding exists in every frame, also in one that shows a book's HTML.
      if (name === '__lorewickRequest' && executionContextId === this.context)
        void this.receive(payload, executionContextId).catch(() => {});
    });
  }

  /** Once it is answered, the page can send requests. */
  async open(): Promise<void> {
    await Promise.all([
      this.cdp.send('Runtime.addBinding', { name: '__lorewickRequest' }),
      this.cdp.send('Runtime.enable'),
      // React makes errors while it loads: for the places in them the browser would read our whole code twice.
      this.cdp.send('Runtime.setMaxCallStackSizeToCapture', { size: 0 }),
    ]);
  }

  private async receive(payload: string, context: number): Promise<void> {
    const [id, channel, args] = decode(payload) as RequestMessage;
    try {
      const answer = await this.answer(channel, args);
      const place = findDocuments(answer);
      if (place) await this.deliverDocuments(id, answer, place, context);
      else await this.deliver({ id, answer }, context);
    } catch (error) {
      await this.deliver({ id, failure: failureText(channel, error) }, context);
    }
  }

  /** One after the other: each list tells only what differs from the one before. */
  private deliverDocuments(id: number, answer: unknown, place: ListPlace, context: number): Promise<void> {
    const delivery = this.lastList.then(async () => {
      const { documents } = this;
      try {
        const packed = documents.pack(answer, place);
        const { outline, texts } = setTextsApart(packed, place, Buffer.byteLength);
        const isLong = texts.reduce((sum, { length }) => sum + length, 0) > longestMessage;
        const message = { id, answer: isLong ? outline : packed, documentsAt: place };
        await (isLong ? this.deliverLong(encode(message), texts, context) : this.deliver(message, context));
      } catch (error) {
        // Whether the page has got it is unknown: the next list goes whole.
        if (this.documents === documents) this.documents = new SentDocuments();
        throw error;
      }
    });
    this.lastList = delivery.catch(() => {});
    return delivery;
  }

  /** Dropped when no interface is loaded. */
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

  /** `texts` belong to the message, and follow it. */
  private async deliverLong(message: string, texts: string[], context: number): Promise<void> {
    this.lastFile += 1;
    const path = join(this.folder, String(this.lastFile));
    const content = [message, ...texts];
    const length = Buffer.byteLength(message);
    // Meanwhile: a page that starts is slow to answer.
    const input = this.make(
      'function () { const i = document.createElement("input"); i.type = "file"; return i }',
      context,
    );
    input.catch(() => {}); // awaited below, unless the disk is full
    try {
      const isWritten = await writeText(path, content).then(
        () => true,
        () => false,
      );
      // Slowly, but a full disk must not keep the author from the library.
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
    const pieces = await this.make('function () { return [] }', context);
    for (const piece of piecesOf(content, longestMessage))
      await this.callOn(pieces, 'function (piece) { this.push(piece) }', piece);
    const take = 'function (length) { return __lorewickReceiveFile(new Blob(this), length) }';
    await this.callOn(pieces, take, length);
    await this.cdp.send('Runtime.releaseObject', { objectId: pieces });
  }

  /** An object of the page, by the name that the browser gives it. */
  private async make(functionDeclaration: string, executionContextId: number): Promise<string> {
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

  /** The real paths of the files that a function of the page answers: one, a list or none. */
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
