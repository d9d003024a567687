import { createHash, generateKeyPairSync, sign } from 'node:crypto';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { InstallerClient } from './installerClient';
import { signedText } from './release';

const maker = generateKeyPairSync('ed25519');
const stranger = generateKeyPairSync('ed25519');
const installer = Buffer.from('a program for Windows');

const release = (changes: object = {}, { privateKey } = maker, version = '1.10.0') => {
  const sha512 = createHash('sha512').update(installer).digest('hex');
  const unsigned = { version, size: installer.length, sha512 };
  const signature = sign(null, signedText(unsigned), privateKey).toString('base64');
  return { ...unsigned, signature, ...changes };
};

/** A running copy of version 1.9.0, and what the maker's server has for it. */
async function open(published: object, served: Buffer = installer) {
  const server = createServer(({ url }, response) =>
    response.end(url === '/updates/windows.json' ? JSON.stringify(published) : served),
  );
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const folder = mkdtempSync(join(tmpdir(), 'lorewick-update-'));
  onTestFinished(() => {
    server.close();
    rmSync(folder, { recursive: true });
  });
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const install = vi.fn(async (path: string) => void readFileSync(path));
  const client = new InstallerClient({
    folder: `http://127.0.0.1:${(server.address() as AddressInfo).port}/updates/`,
    key: maker.publicKey.export({ type: 'spki', format: 'der' }).toString('base64'),
    currentVersion: '1.9.0',
    downloads: () => join(folder, 'updates'),
    install,
  });
  return { client, install };
}

test('a signed installer is downloaded, and runs unless somebody changed it since', async () => {
  const { client, install } = await open(release());
  expect(await client.checkForUpdates()).toBe('1.10.0');
  await client.downloadUpdate();
  await client.quitAndInstall();
  const [path = ''] = install.mock.calls[0] ?? [];
  expect(readFileSync(path)).toEqual(installer);
  writeFileSync(path, 'a program for Windowz');
  await expect(client.quitAndInstall()).rejects.toThrow('not the one that the maker signed');
  expect(install).toHaveBeenCalledTimes(1);
});

test.each<[string, object, Buffer?]>([
  ['signed by somebody else', release({}, stranger)],
  ['given another version', release({ version: '1.11.0' })],
  ['without a signature', release({ signature: undefined })],
  ['of an older version', release({}, maker, '1.8.0')],
  ['cut short', release(), installer.subarray(1)],
  ['changed on the way', release(), Buffer.from('a program for Windowz')],
  ['longer than announced', release(), Buffer.concat([installer, installer])],
])('an installer %s never runs', async (_, published, served) => {
  const { client, install } = await open(published, served);
  await expect(client.downloadUpdate()).rejects.toThrow('Download failed.');
  await expect(client.quitAndInstall()).rejects.toThrow('No update is ready to install.');
  expect(install).not.toHaveBeenCalled();
});
