// `npm run package`: the application as one file that an author opens, in dist/package: an AppImage, or with
// `npm run package -- windows` an installer.
import { ensurePackages } from './ready.mjs';

ensurePackages();
const [system = 'linux'] = process.argv.slice(2);
if (system === 'windows') {
  const { installerPath, packageForWindows } = await import('./package/windows.mjs');
  await packageForWindows();
  console.log(installerPath);
} else {
  const { imagePath, packageForLinux } = await import('./package/linux.mjs');
  await packageForLinux();
  console.log(imagePath);
}
