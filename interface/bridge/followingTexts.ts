import type { TakeText } from '../../shared/bridge/documentLists';

const decoder = new TextDecoder('utf-8', { ignoreBOM: true });

/** One takes about 10 ms, and all of a large library 0.5 s. */
const MOST_READ_ALONE = 20;

/**
 * The texts of a library, which follow its list in one file. The page can draw before they are here, and most are not
 * read in a sitting; whoever reads one gets it, from the file if need be.
 */
export class FollowingTexts {
  private at = 0;
  private bytes: Uint8Array | null = null;
  private readAlone = 0;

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
    if (!this.bytes && this.readAlone < MOST_READ_ALONE) {
      this.readAlone += 1;
      return readNow(this.file.slice(start, end));
    }
    this.bytes ??= readNow(this.file);
    return this.bytes.subarray(start, end);
  }
}

/** Holds the page until the bytes are here. */
function readNow(file: Blob): Uint8Array {
  // A byte-order mark at the beginning would decide how the others are read.
  const address = URL.createObjectURL(new Blob([' ', file]));
  try {
    const request = new XMLHttpRequest();
    request.open('GET', address, false);
    request.overrideMimeType('text/plain; charset=x-user-defined'); // each byte as a letter
    request.send();
    const letters = request.responseText;
    const bytes = new Uint8Array(file.size);
    for (let at = 0; at < bytes.length; at += 1) bytes[at] = letters.charCodeAt(at + 1);
    return bytes;
  } finally {
    URL.revokeObjectURL(address);
  }
}
