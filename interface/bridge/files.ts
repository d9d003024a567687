import { ask } from './requests';

const offered = new Map<number, File>();
let lastNumber = 0;

/** The page never learns where a file lies; the host asks the browser for it. */
async function filePath(file: File): Promise<string | null> {
  lastNumber += 1;
  const number = lastNumber;
  offered.set(number, file);
  try {
    return (await ask('shell:file-path', [number])) as string | null;
  } finally {
    offered.delete(number);
  }
}

export function installFiles(): void {
  globalThis.__lorewickFile = (number) => offered.get(number);
  globalThis.lorewickFilePath = filePath;
}
