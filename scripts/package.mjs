// `npm run package`: the application as one file that an author opens, in dist/package.
import { ensurePackages } from './ready.mjs';

ensurePackages();
const { packageForLinux } = await import('./package/linux.mjs');
console.log(await packageForLinux());
