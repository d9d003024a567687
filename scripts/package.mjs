// `npm run package` makes an AppImage in dist/package, `npm run package -- windows` an installer.
import { ensurePackages } from './ready.mjs';

ensurePackages();
const [system = 'linux'] = process.argv.slice(2);
const { makePackage } = await import(system === 'windows' ? './package/windows.mjs' : './package/linux.mjs');
console.log(await makePackage());
