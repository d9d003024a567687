// Collects the licences of everything that a package contains.
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join, resolve } from 'node:path';

const packagePath = /^.*\/node_modules\/(?:@[^/]+\/)?[^/]+/;

export class LicenceList {
  #texts = new Map();

  /** A Vite plugin that adds the licences of all packages in the build. */
  collector() {
    const add = (folder) => this.addPackage(folder);
    return {
      name: 'licences',
      generateBundle(_, bundle) {
        const files = Object.values(bundle).flatMap((part) => part.moduleIds ?? part.originalFileNames);
        for (const file of files) {
          const [folder] = packagePath.exec(resolve(this.environment.config.root, file)) ?? [];
          if (folder) add(folder);
        }
      },
    };
  }

  addPackage(folder) {
    const { name, version, license } = JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8'));
    const files = readdirSync(folder).filter((file) =>
      /^(licen[cs]e|copying|notice|third.party)/i.test(file),
    );
    const texts = files.map((file) => readFileSync(join(folder, file), 'utf8').trim());
    this.#texts.set(`${name} ${version}`, [`Licence: ${license}`, ...texts].join('\n\n'));
  }

  /** Adds the licences of all packages in a "node_modules" folder. */
  addFolder(folder) {
    for (const name of readdirSync(folder)) {
      const path = join(folder, name);
      if (name.startsWith('@')) this.addFolder(path);
      else if (existsSync(join(path, 'package.json'))) this.addPackage(path);
    }
  }

  addDebian(name) {
    this.#texts.set(name, readFileSync(`/usr/share/doc/${name}/copyright`, 'utf8').trim());
  }

  text() {
    const parts = [...this.#texts].sort(([one], [other]) => one.localeCompare(other));
    return `# Licences\n\n${parts.map(([name, text]) => `## ${name}\n\n${text}\n`).join('\n')}`;
  }
}
