// Prepares the end-to-end tests: a build in a folder of its own, which no other build can replace, and a browser.
import { buildOrExit } from './build.mjs';
import { ensureBrowser } from './ready.mjs';

const [folder] = process.argv.slice(2);
await buildOrExit(folder);
await ensureBrowser(folder);
