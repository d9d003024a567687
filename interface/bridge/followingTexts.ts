import type { TakeText } from '../../shared/bridge/documentLists';

const decoder = new TextDecoder('utf-8', { ignoreBOM: true });

/**
 * The texts of a library, which follow its list in one file. The page can draw before they are here, and most are not
 * read in a sitting; whoever reads one gets it, from the file if need be.
 */
export class FollowingTexts {
  private at = 0;
  private bytes: Uint8Array | null = null;

  constructor(private readonly file: Blob) {}

  readonly take: TakeText = (byteLength) => {
    const start = this.at;
    const end = start + byteLength;
    if (end > this.file.size) throw new Error('The texts of this list are not whole.');
    this.at = end;
    let text: string | undefined;
    return () =>
      (text ??= decoder.decode(this.bytes?.subarray(start, end) ?? readNow(this.file.slice(start, end))));
  };

  async load(): Promise<void> {
    this.bytes = new Uint8Array(await this.file.arrayBuffer());
  }
}

/** Holds the page until the bytes are here. */
function readNow(file: Blob): Uint8Array {
  const address = URL.createObjectURL(file);
  try {
    const request = new XMLHttpRequest();
    request.open('GET', address, false);
    request.overrideMimeType('text/plain; charset=x-user-defined'); // each byte as a letter
    request.send();
    return Uint8Array.from(request.responseText, (letter) => letter.charCodeAt(0));
  } finally {
    URL.revokeObjectURL(address);
  }
}
