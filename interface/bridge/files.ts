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

/** The browser's own dialog, in which only existing files can be chosen; an empty list when cancelled. */
function chooseFiles(accept: string, multiple: boolean): Promise<File[]> {
  const input = document.createElement('input');
  Object.assign(input, { type: 'file', accept, multiple });
  return new Promise((resolve) => {
    const answer = () => {
      input.remove();
      resolve([...(input.files ?? [])]);
    };
    input.addEventListener('change', answer);
    input.addEventListener('cancel', answer);
    input.hidden = true;
    document.documentElement.append(input); // a loose one could be collected while the dialog is open
    input.click();
  });
}

export function installFiles(): void {
  globalThis.__lorewickChooseFiles = chooseFiles;
  globalThis.__lorewickFile = (number) => offered.get(number);
  globalThis.lorewickFilePath = filePath;
}
