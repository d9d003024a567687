// `npm run package`: the application as one file that an author opens, in dist/package.
import { ensurePackages } from './ready.mjs';

ensurePackages();
const { imagePath, packageForLinux } = await import('./package/linux.mjs');
await packageForLinux();
console.log(imagePath);
