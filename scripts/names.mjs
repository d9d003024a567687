// Part of `npm run check`. Windows and macOS ignore the case of file names: `./Coach` may import a wrong `coach.ts`.
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { root } from './ready.mjs';

const folders = ['host', 'interface', 'journeys', 'measure', 'scripts', 'shared'];

/** Returns the pairs of files that differ only in case, as "name <-> name". */
export function namesThatCollide() {
  const seen = new Map();
  return folders
    .flatMap((folder) =>
      readdirSync(join(root, folder), { recursive: true }).map((name) => join(folder, name)),
    )
    .flatMap((file) => {
      const name = file.replace(/\.\w+$/, '');
      const other = seen.get(name.toLowerCase()) ?? name;
      seen.set(name.toLowerCase(), other);
      return other === name ? [] : [`${other} <-> ${name}`];
    });
}
