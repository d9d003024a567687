// Part of `npm run check`: on Windows and on a Mac letter case doesn't count, and `./Coach` finds `coach.ts`.
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { root } from './ready.mjs';

const folders = ['host', 'interface', 'journeys', 'measure', 'scripts', 'shared'];

/** Every two names that an import can take for each other there, as "name <-> name". */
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
