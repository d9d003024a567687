// Part of `npm run check`: a folder may only import from those before it in `halves`. Types may come from anywhere.
import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join, relative, sep } from 'node:path';
import { root } from './ready.mjs';

/** The folders of the interface and of the host, the lowest layer first. */
const halves = {
  interface: 'i18n ui session editor preview journey storybible library graph ai books settings shell',
  host: 'shell database storybible graph ai export safety import workspace portable app',
};
const runtimeImport =
  /^(?:import|export)\s+(?!type\b)(?:[^'";]*?\sfrom\s+)?'(\.[^']+)'|\bimport\('(\.[^']+)'\)/gm;
const isTest = /(^|[/\\])test[A-Z]\w*\.tsx?$|\.test\.tsx?$/;

/** Returns the imports from a higher layer, as "file -> imported file". */
export function importsThatLeadUp() {
  return Object.entries(halves).flatMap(([half, names]) => {
    const folder = join(root, half);
    const height = (file) => names.split(' ').indexOf(relative(folder, file).split(sep)[0]);
    const files = readdirSync(folder, { recursive: true }).map((name) => join(folder, name));
    return files
      .filter((file) => /\.tsx?$/.test(file) && !isTest.test(file) && height(file) >= 0)
      .flatMap((file) =>
        [...readFileSync(file, 'utf8').matchAll(runtimeImport)]
          .map(([, whole, part]) => join(dirname(file), whole ?? part))
          .filter((target) => height(target) > height(file))
          .map((target) => `${relative(root, file)} -> ${relative(root, target)}`),
      );
  });
}
