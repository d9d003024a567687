import { sendRequest } from './requests';

const offered = new Map<number, File>();
let lastNumber = 0;

/** Returns a file's real path. Only the host can ask the browser for it: scripts in a page don't see paths. */
async function filePath(file: File): Promise<string | null> {
  lastNumber += 1;
  const number = lastNumber;
  offered.set(number, file);
  try {
    return (await sendRequest('shell:file-path', [number])) as string | null;
  } finally {
    offered.delete(number);
  }
}

/** Opens the browser's file dialog. Returns an empty list if it is cancelled. */
function chooseFiles(accept: string, multiple: boolean): Promise<File[]> {
  const input = document.createElement('input');
  Object.assign(input, { type: 'file', accept, multiple });
  return new Promise((resolve) => {
    const finish = () => {
      input.remove();
      resolve([...(input.files ?? [])]);
    };
    input.addEventListener('change', finish);
    input.addEventListener('cancel', finish);
    input.hidden = true;
    document.documentElement.append(input); // outside the page, the input could be garbage-collected too early
    input.click();
  });
}

export function installFiles(): void {
  globalThis.__lorewickChooseFiles = chooseFiles;
  globalThis.__lorewickFile = (number) => offered.get(number);
  globalThis.lorewickFilePath = filePath;
}
