import type { TakeText } from '../../shared/bridge/documentLists';

const decoder = new TextDecoder('utf-8', { ignoreBOM: true });

/** Reading one text takes 10 ms, all texts of a large library 0.5 s: after 20 single reads, all are read at once. */
const MAX_SINGLE_READS = 20;

/**
 * Lazy loading of a library's texts. They follow the list of documents in the same file, so that the page can draw the
 * list first. A text that is needed before `load` is done is read synchronously.
 */
export class FollowingTexts {
  private at = 0;
  private bytes: Uint8Array | null = null;
  private singleReads = 0;

  constructor(private readonly file: Blob) {}

  readonly take: TakeText = (byteLength) => {
    const start = this.at;
    const end = start + byteLength;
    if (end > this.file.size) throw new Error('The texts of this list are not whole.');
    this.at = end;
    let text: string | undefined;
    return () => (text ??= decoder.decode(this.read(start, end)));
  };

  async load(): Promise<void> {
    this.bytes = new Uint8Array(await this.file.arrayBuffer());
  }

  private read(start: number, end: number): Uint8Array {
    if (!this.bytes && this.singleReads < MAX_SINGLE_READS) {
      this.singleReads += 1;
      return readSync(this.file.slice(start, end));
    }
    this.bytes ??= readSync(this.file);
    return this.bytes.subarray(start, end);
  }
}

/** Reads synchronously, which blocks the page. */
function readSync(file: Blob): Uint8Array {
  // The space comes first, because a byte-order mark at the very start would override the charset.
  const address = URL.createObjectURL(new Blob([' ', file]));
  try {
    const request = new XMLHttpRequest();
    request.open('GET', address, false);
    request.overrideMimeType('text/plain; charset=x-user-defined'); // makes the response one character for each byte
    request.send();
    const characters = request.responseText;
    const bytes = new Uint8Array(file.size);
    for (let at = 0; at < bytes.length; at += 1) bytes[at] = characters.charCodeAt(at + 1);
    return bytes;
  } finally {
    URL.revokeObjectURL(address);
  }
}
